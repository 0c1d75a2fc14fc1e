/*
 * Tests the table from the outside, through a real page in a window of 600 by 400. Page holds the
 * selection and a log of what was tapped. The table reports clicks and keys through its callbacks,
 * Page changes its set and asks for a rebuild, and build() hands the set back to the table. The
 * fixture presses rows by their spoken label or sends keys to the focused widget, then looks at
 * the page's state. A separate test checks without any window how actions are split between row
 * and menu.
 */
#include <QElapsedTimer>
#include <QScrollBar>
#include <gmock/gmock.h>

#include "app/ui/kit/panel_testing.h"
#include "app/ui/kit/table.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/panel.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {
namespace {

TEST(TableActions, standInTheRowOrInItsMenu) {
    const KRowAction::Props open{.label = "Open"};
    const KRowAction::Props accept{.label = "Accept", .pinned = true};
    const KRowAction::Props remove{.label = "Delete", .tone = KRowActionTone::danger};
    struct {
        std::vector<KRowAction::Props> actions;
        const char* shown;
        // Labels expected in the menu, joined by spaces, so their order counts too. An open action
        // stands in the row when alone, but joins the menu as soon as Delete is there, unless it
        // is pinned or leads.
        const char* more;
    } const cases[] = {
        {{open}, "Open", ""},
        {{remove}, "", "Delete"},
        {{open, remove}, "", "Open Delete"},
        {{accept, open}, "Accept", "Open"},
        {{{.label = "Open", .leads = true}, remove}, "Open", "Delete"},
        {{accept}, "Accept", ""},
        {{}, "", ""},
    };
    const auto labels = [](const std::vector<KRowAction::Props>& actions) {
        QStringList all;
        for (const KRowAction::Props& action : actions) all << action.label;
        return all.join(' ');
    };
    for (const auto& each : cases) {
        std::vector<KRowAction::Props> more;
        EXPECT_EQ(labels(splitRowActions(each.actions, more)), each.shown);
        EXPECT_EQ(labels(more), each.more);
    }
}

/// A page with a long table below a short one.
class Page final : public Panel {
public:
    int count = 2000;
    std::set<int> selected;
    QStringList done;

protected:
    View build() override {
        KTable::Props table{
            .columns = {{.title = "Name"}, {.title = "Size", .width = 60, .numeric = true}},
            .onToggle =
                [this](int index, bool on) {
                    // Both calls return something different, so the casts to void give the two
                    // branches one type.
                    on ? void(selected.insert(index)) : void(selected.erase(index));
                    requestRebuild();
                },
            .onSelectAll =
                [this](bool on) {
                    selected.clear();
                    // With `on` false the loop ends at once and the set stays empty, as cleared
                    // above.
                    for (int i = 0; on && i < count; ++i) selected.insert(i);
                    requestRebuild();
                },
        };
        table.selected = selected;
        for (int i = 0; i < count; ++i) {
            const auto note = [this, i](QString what) {
                return [this, i, what] { done << what + QString::number(i); };
            };
            table.entries.push_back({.key = i,
                                     .texts = {QStringLiteral("File %1").arg(i), "1 MB"},
                                     .actions = {{.label = "Rename", .onTap = note("rename ")},
                                                 {.label = "Delete", .onTap = note("delete ")}},
                                     .onTap = note("open ")});
        }
        // The table is as high as all its rows, so the scroller around it does the scrolling.
        return scrolling(column({space(40), view<KTable>(std::move(table))}));
    }
};

struct Tables : testing::Test {
    // The page has to be the active window, or focusWidget() would give key() nothing to send to.
    Tables() : shown(page, {600, 400}) { QApplication::setActiveWindow(&page); }
    void key(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(QApplication::focusWidget(), key, modifiers);
        shown.settle();
    }

    // Stands before `shown`, which is built from it.
    Page page;
    ShownPanel shown;
};

TEST_F(Tables, makeOnlyTheRowsInSightOfTheirPage) {
    const auto controls = [&] { return page.findChildren<KControl*>().size(); };
    EXPECT_LT(controls(), 80);
    auto* scroller = page.findChild<ScrollBase*>();
    QScrollBar* bar = scroller->verticalScrollBar();
    // Above 40000 for 2000 rows: the height counts rows that were never made.
    EXPECT_GT(bar->maximum(), 2000 * 20);
    QElapsedTimer clock;
    qint64 longest = 0;
    // Each step jumps about 20 rows, and the last lands exactly on the maximum, where File 1999
    // must be seen.
    for (int i = 0; i <= 100; ++i) {
        clock.start();
        bar->setValue(bar->maximum() * i / 100);
        // Handles pending events within the measured time, so work put off by the scrolling counts
        // too.
        QCoreApplication::processEvents();
        longest = std::max(longest, clock.elapsed());
    }
    EXPECT_TRUE(shown.says("File 1999, 1 MB"));
    EXPECT_LT(controls(), 80);
    EXPECT_LT(longest, 100);
    RecordProperty("longest_step_ms", int(longest));
}

TEST_F(Tables, areUsedByKeyboard) {
    shown.press("File 1, 1 MB");
    EXPECT_THAT(page.done, testing::ElementsAre("open 1"));
    // Row 1 has the focus from the press, so Down leads to row 2 and the space bar selects it. Two
    // more lead to row 4, and Shift with space fills the range from the last toggled row: 2, 3, 4.
    key(Qt::Key_Down);
    key(Qt::Key_Space);
    EXPECT_TRUE(shown.says("1 selected"));
    key(Qt::Key_Down);
    key(Qt::Key_Down);
    key(Qt::Key_Space, Qt::ShiftModifier);
    EXPECT_THAT(page.selected, testing::ElementsAre(2, 3, 4));
    key(Qt::Key_End);
    key(Qt::Key_Return);
    EXPECT_EQ(page.done.last(), "open 1999");
    key(Qt::Key_A, Qt::ControlModifier);
    EXPECT_EQ(page.selected.size(), 2000u);
    shown.press("Clear selection");
    EXPECT_TRUE(page.selected.empty());
}

TEST_F(Tables, offerWhatCanBeDoneWithARow) {
    shown.press("File 1, 1 MB");
    shown.press("Actions");
    shown.press("Rename");
    // The first press has already logged "open 1", so only the last entry is compared.
    EXPECT_EQ(page.done.last(), "rename 1");
}

}  // namespace
}  // namespace quillo
