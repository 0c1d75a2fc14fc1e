#include <QLineEdit>
#include <QScrollBar>
#include <gmock/gmock.h>

#include "app/ui/kit/choice_rows.h"
#include "app/ui/kit/commit_on_leave_field.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/pads.h"
#include "app/ui/kit/panel_strip.h"
#include "app/ui/kit/panel_testing.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text_field_row.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"
#include "app/ui/view/panel.h"

namespace quillo {
namespace {

using testing::ElementsAre;

class RowPanel final : public Panel {
public:
    explicit RowPanel(std::function<View()> describe) : describe_(std::move(describe)) {}

protected:
    View build() override { return describe_(); }

private:
    std::function<View()> describe_;
};

QString focused() {
    const auto* control = qobject_cast<KControl*>(QApplication::focusWidget());
    return control ? control->info().label : QString();
}

void press(int key, Qt::KeyboardModifiers held = {}) {
    QTest::keyClick(QApplication::focusWidget(), Qt::Key(key), held);
}

TEST(Strips, areOneStopForTabAndArrowsGoFromPartToPart) {
    useBuiltAssets();
    int value = 2;
    int taps = 0;
    RowPanel panel([&] {
        return column({
            view<KActionStrip>({.actions = {{.label = "New", .onTap = [&] { ++taps; }}, {.label = "Done"}}}),
            view<KSegmentedChoice<int>>({.segments = {{.value = 1, .label = "Step"},
                                                      {.value = 2, .label = "Hold"},
                                                      {.value = 3, .label = "Off", .enabled = false},
                                                      {.value = 4, .label = "Toggle"}},
                                         .value = value,
                                         .onChanged = [&](int chosen) { value = chosen; }}),
            view<KIconButton>({.icon = "x", .tooltip = "Close", .onTap = [] {}}),
        });
    });
    ShownPanel shown(panel);
    shown.press("New");
    shown.press("Done");
    shown.press("Off");
    EXPECT_EQ(taps, 1);
    EXPECT_EQ(value, 2);

    shown.find("New")->setFocus();
    press(Qt::Key_Tab);
    EXPECT_EQ(focused(), "Hold");
    press(Qt::Key_Right);
    EXPECT_EQ(focused(), "Toggle");
    press(Qt::Key_Space);
    EXPECT_EQ(value, 4);
    press(Qt::Key_Tab);
    EXPECT_EQ(focused(), "Close");
    press(Qt::Key_Backtab, Qt::ShiftModifier);
    press(Qt::Key_Home);
    EXPECT_EQ(focused(), "Step");
}

TEST(Row, tellsHowItWasTapped) {
    QStringList log;
    RowPanel panel([&] {
        return column({view<KRow>(
            {.title = "Hair",
             .fold = KRowFold::folded,
             .trailing = {view<KIconButton>({.icon = "eye", .tooltip = "Hide", .onTap = [&] { log << "hide"; }})},
             .onTap = [&](Qt::KeyboardModifiers held) { log << QString("tap %1").arg(held != 0); },
             .onContextMenu = [&](QPoint) { log << "menu"; },
             .onToggle = [&] { log << "fold"; },
             .onRenameStart = [&] { log << "rename"; }})});
    });
    ShownPanel shown(panel);
    QWidget* row = shown.find("Hair");
    shown.press("Hair");
    shown.press("Hair", Qt::ControlModifier);
    shown.press("Hide");
    QTest::mouseClick(row, Qt::LeftButton, {}, {16, 10});
    QContextMenuEvent menu(QContextMenuEvent::Mouse, {60, 10}, row->mapToGlobal(QPoint(60, 10)));
    QCoreApplication::sendEvent(row, &menu);
    row->setFocus();
    for (const int key : {Qt::Key_Right, Qt::Key_F2, Qt::Key_Return}) press(key);
    press(Qt::Key_Space, Qt::ShiftModifier);
    EXPECT_EQ(log.join(", "), "tap 0, tap 1, hide, fold, menu, fold, rename, tap 0, tap 1");
}

TEST(Row, keepsF2FromShortcutsOnceItWasChosen) {
    bool selected = false, keepsF2 = true;
    RowPanel panel([&] {
        return view<KRow>(
            {.title = "Hair", .selected = selected, .onTap = [] {}, .onRenameStart = [] {}, .keepsF2 = keepsF2});
    });
    ShownPanel shown(panel);
    shown.press("Hair");
    QWidget* const row = shown.find("Hair");
    row->setFocus(Qt::MouseFocusReason);
    const auto isWanted = [row](Qt::Key key) {
        QKeyEvent question(QEvent::ShortcutOverride, key, {});
        question.ignore();
        QCoreApplication::sendEvent(row, &question);
        return question.isAccepted();
    };
    EXPECT_FALSE(isWanted(Qt::Key_F2));
    selected = true;
    panel.rebuildNow();
    EXPECT_TRUE(isWanted(Qt::Key_F2));
    EXPECT_FALSE(isWanted(Qt::Key_Space)) << "after a click keys stay with the studio";
    keepsF2 = false;
    panel.rebuildNow();
    EXPECT_FALSE(isWanted(Qt::Key_F2));
}

TEST(Row, isRenamedInPlaceAndTellsTheEndOnce) {
    struct Case {
        const char* typed;
        std::function<void(QWidget*)> end;
        const char* name;
    };
    const auto key = [](Qt::Key key) { return [key](QWidget* edit) { QTest::keyClick(edit, key); }; };
    for (const Case& test :
         {Case{"Side lock", key(Qt::Key_Return), "Side lock"}, Case{"Side lock", key(Qt::Key_Escape), "Hair"},
          Case{"Side lock", [](QWidget* edit) { edit->clearFocus(); }, "Side lock"},
          Case{"", key(Qt::Key_Return), "Hair"}}) {
        bool renaming = true;
        QStringList names;
        std::unique_ptr<RowPanel> panel;
        panel = std::make_unique<RowPanel>([&] {
            return view<KRow>({.title = "Hair",
                               .onTap = [] {},
                               .renaming = renaming,
                               .onRenamed =
                                   [&](QString name) {
                                       names << name;
                                       renaming = false;
                                       panel->requestRebuild();
                                   }});
        });
        ShownPanel shown(*panel);
        auto* edit = panel->findChild<QLineEdit*>();
        ASSERT_TRUE(edit && edit->hasSelectedText());
        if (*test.typed) QTest::keyClicks(edit, test.typed);
        test.end(edit);
        shown.settle();
        EXPECT_EQ(names, QStringList{test.name});
        EXPECT_EQ(panel->findChild<QLineEdit*>(), nullptr);
    }
}

TEST(Row, mayEndWithItsPanelWhileItIsRenamed) {
    int told = 0;
    {
        RowPanel panel(
            [&] { return view<KRow>({.title = "Hair", .renaming = true, .onRenamed = [&](QString) { ++told; }}); });
        ShownPanel shown(panel);
    }
    EXPECT_EQ(told, 0);
}

TEST(Row, isDraggedToItsPlace) {
    QStringList drops;
    RowPanel panel([&] {
        return column({each(std::vector<int>{1, 2, 3}, [&](int id) {
            return view<KRow>(
                {.title = QString::number(id),
                 .onTap = [&drops] { drops << "tap"; },
                 .dragging = {.id = id,
                              .kind = id == 3 ? "other" : "layer",
                              .accepts = [](std::int64_t, KRowDrop place) { return place != KRowDrop::into; },
                              .onDrop =
                                  [&drops, id](std::int64_t dragged, KRowDrop place) {
                                      drops << QString("%1 %2 %3")
                                                   .arg(dragged)
                                                   .arg(place == KRowDrop::before ? "before" : "after")
                                                   .arg(id);
                                  }}});
        })});
    });
    ShownPanel shown(panel);
    const auto drag = [&](const char* from, const char* to, int y, bool escape = false) {
        QWidget* row = shown.find(from);
        const QPoint target = shown.find(to)->mapTo(&panel, QPoint(60, y));
        QTest::mousePress(row, Qt::LeftButton, {}, {60, 10});
        for (const int step : {1, 2}) {
            const QPointF at = row->mapFrom(&panel, target) + QPointF(step, 0);
            QMouseEvent move(QEvent::MouseMove, at, row->mapToGlobal(at), Qt::NoButton, Qt::LeftButton, {});
            QCoreApplication::sendEvent(row, &move);
        }
        if (escape) QTest::keyClick(row, Qt::Key_Escape);
        QTest::mouseRelease(row, Qt::LeftButton, {}, row->mapFrom(&panel, target));
    };
    drag("1", "2", 20);
    drag("2", "1", 3);
    drag("1", "3", 3);
    drag("1", "2", 20, true);
    EXPECT_EQ(drops.join(", "), "1 after 2, 2 before 1");
}

TEST(Row, arrowsWalkThroughALongList) {
    RowPanel panel([] {
        return column({view<KIconButton>({.icon = "x", .tooltip = "Close", .onTap = [] {}}),
                       view<LazyList>({.count = 1000,
                                       .rowHeight = 28,
                                       .row =
                                           [](int index) {
                                               const auto tap = index == 3 ? TapCallback() : TapCallback([] {});
                                               return view<KRow>({.title = QString::number(index),
                                                                  .selected = index == 2,
                                                                  .onTap = tap})
                                                   .key(index);
                                           }})
                           .expand()});
    });
    ShownPanel shown(panel, {200, 100});
    shown.find("Close")->setFocus();
    press(Qt::Key_Tab);
    EXPECT_EQ(focused(), "2");
    press(Qt::Key_Down);
    EXPECT_EQ(focused(), "4");  // nothing can be done with 3
    for (int i = 0; i < 40; ++i) press(Qt::Key_Down);
    EXPECT_EQ(focused(), "44");
    EXPECT_FALSE(shown.find("44")->visibleRegion().isEmpty());
}

TEST(CommitOnLeaveField, tellsOnlyAnotherTextAndOnlyOnce) {
    QStringList told;
    RowPanel panel([&] {
        return column({view<CommitOnLeaveField>(
            {.value = "#112233", .onCommit = [&](QString text) { told << text; }, .label = "Colour"})});
    });
    ShownPanel shown(panel);
    auto* edit = panel.findChild<QLineEdit*>();
    shown.type("Colour", "#112233");
    edit->clearFocus();
    EXPECT_EQ(told, QStringList());
    shown.type("Colour", "#445566");
    edit->clearFocus();
    EXPECT_EQ(told, QStringList{"#445566"});
    shown.type("Colour", "#77", Qt::Key_Escape);
    EXPECT_EQ(edit->text(), "#445566");
    EXPECT_EQ(told.size(), 1);
}

TEST(Pads, tellWhereTheyAreHeld) {
    for (const auto& [at, value] : std::vector<std::pair<QPointF, QPointF>>{
             {{75, 75}, {0, 0}}, {{0, 0}, {-1, -1}}, {{150, 37.5}, {1, -0.5}}, {{900, -3}, {1, -1}}}) {
        EXPECT_EQ(normaliseJoystickPosition(at, 150), value);
    }
    EXPECT_EQ(normaliseJoystickPosition({5, 5}, 0), QPointF(0, 0));

    QStringList log;
    KPointPad pad;
    pad.setProps(
        {.points = {{0.5, 1}, {0.5, 0.5}, {0.5, 0.5}},
         .onMove = [&](int index, QPointF at) { log << QString("%1: %2 %3").arg(index).arg(at.x()).arg(at.y()); },
         .onEnd = [&](int index) { log << QString("end %1").arg(index); }});
    pad.resize(200, 100);
    pad.show();
    const auto drag = [&](QPoint from, QPoint to) {
        QTest::mousePress(&pad, Qt::LeftButton, {}, from);
        QMouseEvent move(QEvent::MouseMove, to, pad.mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&pad, &move);
        QTest::mouseRelease(&pad, Qt::LeftButton, {}, to);
    };
    drag({30, 30}, {60, 60});     // nothing near
    drag({102, 51}, {150, -20});  // of two at one place the upper
    drag({100, 3}, {50, 50});
    EXPECT_EQ(log.join(", "), "2: 0.75 1, end 2, 0: 0.25 0.5, end 0");
}

TEST(PanelStrip, movesSidewaysWithCtrlAndSharesWhereItIsAsked) {
    RowPanel panel([] { return view<PanelStrip>({.panels = {space(0).width(300), space(0).width(300)}}); });
    ShownPanel shown(panel, {400, 100});
    auto* strip = panel.findChild<PanelStrip*>();
    QWidget* first = strip->viewport()->findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly).first();
    const auto turn = [&](int notches, Qt::KeyboardModifiers held) {
        QWheelEvent wheel({10, 10}, first->mapToGlobal(QPointF(10, 10)), {}, {0, -120 * notches}, Qt::NoButton, held,
                          Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(first, &wheel);
        return -first->x();
    };
    EXPECT_EQ(turn(1, {}), 0);
    EXPECT_GT(turn(1, Qt::ControlModifier), 0);
    EXPECT_EQ(turn(50, Qt::ControlModifier), 200);
    EXPECT_EQ(turn(-50, Qt::ControlModifier), 0);

    const EqualShareScope scope(&panel);
    panel.resize(420, 100);
    shown.settle();
    EXPECT_EQ(first->width(), 210);
    EXPECT_EQ(turn(1, Qt::ControlModifier), 0);
}

TEST(PanelStrip, letsElasticSectionsTakeRoomAndGiveSome) {
    const auto card = [](KToolSection::Props second) {
        return view<KToolCard>({.title = "Pose",
                                .key = "pose",
                                .sections = {toolSection({.title = "Head", .width = KToolWidth::pad, .elastic = true}),
                                             toolSection(std::move(second))}});
    };
    RowPanel panel([&] {
        return view<PanelStrip>({.panels = {card({.title = "Names", .width = KToolWidth::narrow, .elastic = true}),
                                            card({.title = "Clip", .width = KToolWidth::narrow})}});
    });
    ShownPanel shown(panel, {2000, 200});
    const auto widthsIn = [&](int room) {
        panel.resize(room, 200);
        shown.settle();
        std::vector<int> widths;
        for (const auto* section : panel.findChildren<KToolSection*>()) widths.push_back(section->width());
        return widths;
    };
    const int fixed = 2 * 22 + 150;
    EXPECT_THAT(widthsIn(2000), testing::ElementsAre(510, 225, 510, 150));
    EXPECT_THAT(widthsIn(fixed + 830), testing::ElementsAre(340, 150, 340, 150));
    EXPECT_THAT(widthsIn(fixed + 747), testing::ElementsAre(306, 135, 306, 150));
    EXPECT_THAT(widthsIn(fixed + 777), testing::ElementsAre(318, 141, 318, 150)) << "no pixel is left over";
    EXPECT_THAT(widthsIn(400), testing::ElementsAre(262, 116, 262, 150)) << "it scrolls, with two sections whole in sight";
    EXPECT_THAT(widthsIn(380), testing::ElementsAre(340, 150, 340, 150)) << "and none is squeezed for nothing";
}

TEST(PanelStrip, showsThePanelThatWasOpened) {
    const auto panels = [](int count, int document = 0) {
        Views all;
        for (int i = 0; i < count; ++i) all.add(space(0).width(300).key(i == 2 ? 100 * document + i : i));
        return all;
    };
    PanelStrip strip;
    ShownPanel shown(strip, {400, 100});
    strip.setProps({.panels = panels(2)});
    shown.settle();
    EXPECT_EQ(strip.horizontalScrollBar()->value(), 0);
    strip.setProps({.panels = panels(3)});
    shown.settle();
    EXPECT_EQ(strip.horizontalScrollBar()->value(), 500);
    strip.horizontalScrollBar()->setValue(0);
    strip.setProps({.panels = panels(3, 1)});
    shown.settle();
    EXPECT_EQ(strip.horizontalScrollBar()->value(), 0) << "the same panel of another document";
}

TEST(PanelWindowRoot, givesAControlTheFocusOnlyWhenSomebodyChoseIt) {
    int taps = 0;
    double size = 0.5;
    QWidget window;
    auto* const panel = new RowPanel([&] {
        return column({view<KNumberSlider>({.label = "Size", .value = size, .onChanged = [&](double value) { size = value; }}), view<KNumberSlider>({.label = "Turn"}),
                       view<KIconButton>({.icon = "x", .tooltip = "Close", .onTap = [&] { ++taps; }})});
    });
    PanelWindowRoot root{std::unique_ptr<QWidget>(panel)};
    root.setParent(&window);
    root.resize(300, 200);
    ShownPanel shown(window);
    EXPECT_EQ(QApplication::focusWidget(), &window);
    const auto tab = [&] {
        moveFocusInOrder(&window, true);
        return QApplication::focusWidget()->accessibleName();
    };
    EXPECT_EQ(tab(), "Size");  // a slider and its number are one stop
    press(Qt::Key_Up);
    EXPECT_DOUBLE_EQ(size, 0.51);
    press(Qt::Key_Return);
    EXPECT_EQ(tab(), "Turn");
    moveFocusInOrder(&window, true);
    press(Qt::Key_Space);
    EXPECT_EQ(taps, 1);
}

TEST(TextFieldRow, takesTheTextWhileNothingCanBeDoneWithIt) {
    bool enabled = false;
    QString added;
    RowPanel panel([&] {
        return view<KTextFieldRow>({.hint = "Name", .button = "Add", .enabled = enabled, .onSubmit = [&](QString text) { added = text; }});
    });
    ShownPanel shown(panel);
    shown.type("Name", "Smile");
    EXPECT_EQ(added, "");
    enabled = true;
    panel.rebuildNow();
    shown.settle();
    shown.press("Add");
    EXPECT_EQ(added, "Smile");
}

}  // namespace
}  // namespace quillo
