/*
 * Checks panels, focus and lazy lists with real widgets and a turning event loop. Most tests give
 * a TestPanel a function that describes its content from local variables, change these, request a
 * rebuild and let turn() handle the posted events. What they then compare is the visible labels,
 * their geometry, the focused widget or a count of builds and widgets made. The counters in Label
 * and Left are static and shared by all tests, so a test that needs a fresh count resets it.
 */
#include "app/ui/view/panel.h"

#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QScrollBar>
#include <QTest>
#include <gmock/gmock.h>

#include "app/ui/view/boxes.h"
#include "app/ui/view/focus.h"
#include "app/ui/view/lazy_list.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {
namespace {

// The counter tells newly made widgets from those that a rebuild has kept, which only get
// setProps().
class Label : public QLabel {
public:
    struct Props {
        QString text = {};
    };
    explicit Label(QWidget* parent) : QLabel(parent) { ++made; }
    void setProps(Props next) { setText(next.text); }
    static inline int made = 0;
};

class Paragraph : public Label {
public:
    explicit Paragraph(QWidget* parent) : Label(parent) { setWordWrap(true); }
};

/// Counts how often the pointer has left it.
class Left : public Label {
public:
    using Label::Label;
    static inline int times = 0;

protected:
    void leaveEvent(QEvent*) override { ++times; }
};

// It has nothing to set, so text and cursor change only if the widget itself is replaced.
class Field : public QLineEdit {
public:
    struct Props {};
    using QLineEdit::QLineEdit;
    void setProps(Props) {}
};

class TestPanel : public Panel {
public:
    // Has to be set before the panel is first shown, measured or rebuilt, as build() calls it
    // without a check.
    std::function<View(TestPanel&)> describe;
    int builds = 0;
    using Panel::watch;

    QStringList texts() const {
        QStringList texts;
        for (const auto* label : findChildren<QLabel*>()) {
            // isHidden() asks about the label alone, so labels count even when the panel around
            // them isn't visible.
            if (!label->isHidden()) texts << label->text();
        }
        return texts;
    }
    void turn() { QCoreApplication::processEvents(); }

protected:
    View build() override {
        ++builds;
        return describe(*this);
    }
};

View label(QString text) { return view<Label>({std::move(text)}); }

TEST(Panel, manyNoticesMakeOneRebuildAndOnlyWhatIsShownIsFollowed) {
    ValueNotifier<int> first(1);
    ValueNotifier<int> second(2);
    bool showSecond = false;
    TestPanel panel;
    panel.describe = [&](TestPanel& p) { return label(QString::number(p.watch(showSecond ? second : first).value())); };
    panel.show();
    panel.turn();
    const int builds = panel.builds;

    // Fifty notices, from 100 to 149, only post one event. The single rebuild then reads the last
    // value.
    for (int i = 0; i < 50; ++i) first.set(100 + i);
    EXPECT_EQ(panel.builds, builds);
    panel.turn();
    EXPECT_EQ(panel.builds, builds + 1);
    EXPECT_EQ(panel.texts(), QStringList{"149"});

    showSecond = true;
    panel.requestRebuild();
    panel.turn();
    // The build before this watched only the second notifier, so a change of the first must not
    // cause another.
    first.set(0);
    panel.turn();
    EXPECT_EQ(panel.builds, builds + 2);
    second.set(7);
    panel.turn();
    EXPECT_EQ(panel.texts(), QStringList{"7"});

    panel.hide();
    second.set(8);
    panel.turn();
    // The third build came from the 7. The 8 arrived while the panel was hidden and is built by
    // show() itself, without a turn of the event loop.
    EXPECT_EQ(panel.builds, builds + 3);
    panel.show();
    EXPECT_EQ(panel.texts(), QStringList{"8"});
}

TEST(Panel, keepsWidgetsByKindPlaceAndKey) {
    bool notice = false;
    std::vector<int> items{1, 2, 3};
    TestPanel panel;
    panel.describe = [&](TestPanel&) {
        return column({
            when(notice, [] { return label("notice"); }),
            each(items, [](int id) { return label(QString::number(id)).key(id); }),
            each(items, [](int id) { return label(QString::number(-id)).key(id); }),
            view<Field>(),
        });
    };
    panel.show();
    panel.turn();
    auto* field = panel.findChild<QLineEdit*>();
    field->setText("half typed");
    field->setFocus();
    field->setCursorPosition(4);
    Label::made = 0;

    notice = true;
    // 3 and 1 keep their labels in a new order, 2 goes and 4 is new.
    items = {3, 4, 1};
    panel.requestRebuild();
    panel.turn();
    EXPECT_EQ(panel.texts(), (QStringList{"notice", "3", "4", "1", "-3", "-4", "-1"}));
    EXPECT_EQ(Label::made, 3);  // the notice and both labels of 4
    EXPECT_EQ(panel.findChild<QLineEdit*>(), field);
    EXPECT_EQ(field->cursorPosition(), 4);
    EXPECT_EQ(panel.focusWidget(), field);
}

TEST(Panel, sharesRoomByExpandAndShrinksWhatCan) {
    TestPanel panel;
    panel.describe = [](TestPanel&) {
        return row({.gap = 10, .padding = {5, 0}},
                   {label("a").width(50), label("b").expand(2), label("c").expand().maxWidth(40), label("d").expand()});
    };
    panel.resize(400, 30);
    panel.show();
    panel.turn();
    std::vector<int> edges;
    for (const auto* each : panel.findChildren<QLabel*>()) {
        edges.push_back(each->x());
        edges.push_back(each->width());
    }
    // 390 less 30 of gaps, 50 and 40: 270 in three shares
    EXPECT_THAT(edges, testing::ElementsAre(5, 50, 65, 180, 255, 40, 305, 90));
}

TEST(Panel, limitsOfOneChildDontStarveAnother) {
    TestPanel panel;
    panel.describe = [](TestPanel&) {
        return row({label("a").expand().minWidth(100), label("b").expand().maxWidth(45), label("c").expand()});
    };
    panel.resize(150, 30);
    panel.show();
    panel.turn();
    std::vector<int> widths;
    for (const auto* each : panel.findChildren<QLabel*>()) widths.push_back(each->width());
    // Equal shares would be 50 each, but a needs 100, which leaves 50 for two. Holding b at its
    // limit of 45 first would leave only 5 for c.
    EXPECT_THAT(widths, testing::ElementsAre(100, 25, 25));
}

TEST(Panel, whatScrollsGivesWayToWhatStandsBelow) {
    TestPanel panel;
    panel.describe = [](TestPanel&) {
        // The inner column wishes for far more than the 200 there are. The scrolled part has to
        // give up the height, not the message or the buttons.
        return column({column({scrolling(label("long").height(900)).expand(), view<Paragraph>({"a message"})}).expand(),
                       label("buttons").height(30)});
    };
    panel.resize(200, 200);
    panel.show();
    panel.turn();
    // The long label is left out because it reaches below the panel inside its scrolling box. For
    // the others the lower edge is measured in the panel's coordinates.
    for (const auto* each : panel.findChildren<QLabel*>())
        if (each->text() != "long") EXPECT_LE(each->mapTo(&panel, QPoint(0, each->height())).y(), 200) << each->text().toStdString();
}

TEST(Panel, focusFollowsTheOrderOnScreen) {
    std::vector<int> order{1, 2, 3};
    TestPanel panel;
    panel.describe = [&](TestPanel&) {
        return column({each(order, [](int id) { return view<Field>().key(id).named(QString::number(id)); })});
    };
    panel.show();
    panel.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&panel));
    // 4 is made last but stands second, and 2 goes, so neither the order of creation nor an old
    // chain of focus gives the right answer.
    order = {3, 4, 1};
    panel.requestRebuild();
    panel.turn();
    QString names;
    for (int i = 0; i < 4; ++i) {
        QTest::keyClick(panel.focusWidget() ? panel.focusWidget() : &panel, Qt::Key_Tab);
        names += panel.focusWidget()->accessibleName();
    }
    // Where the round begins is left open: four steps may give 3413, 4134 or 1341, each of them a
    // piece of the repeated order.
    EXPECT_TRUE(QString("34134134").contains(names)) << names.toStdString();
}

TEST(Panel, tabScrollsToWhereItGoes) {
    TestPanel panel;
    panel.describe = [](TestPanel&) {
        return scrolling(column({view<Field>().height(30), view<Label>({"far below"}).height(900), view<Field>().height(30)}));
    };
    panel.resize(200, 100);
    panel.show();
    panel.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&panel));
    const QList<Field*> fields = panel.findChildren<Field*>();
    fields[0]->setFocus();
    ASSERT_TRUE(moveFocusInOrder(&panel, true));  // as the orchestrator does when Tab is let go
    // The second field begins at 30 + 900 = 930 in a view 100 high, so it only lies inside the
    // panel if the focus move has scrolled.
    EXPECT_TRUE(panel.rect().contains(QRect(fields[1]->mapTo(&panel, QPoint()), fields[1]->size())));
}

TEST(Panel, whenAControlGoesNoOtherTakesKeysBeforeTab) {
    bool hasFirst = true, isEnabled = true;
    TestPanel panel;
    panel.describe = [&](TestPanel&) {
        return column({when(hasFirst, [] { return label("first"); }), view<Field>(),
                       label("disabled").enabled(isEnabled), label("last")});
    };
    panel.show();
    panel.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&panel));
    const QList<QLabel*> labels = panel.findChildren<QLabel*>();
    // Labels don't take Tab by default. The policy is set on the widgets after they are made, and
    // they keep it because the rebuilds keep them.
    for (QLabel* each : labels) each->setFocusPolicy(Qt::TabFocus);
    // Takes the focused control away by clearing the flag that the description reads. At first the
    // panel itself must hold the focus, and only the explicit move may give it to another control.
    const auto goAndTab = [&](QLabel* control, bool& isThere) {
        control->setFocus();
        isThere = false;
        panel.requestRebuild();
        panel.turn();
        EXPECT_EQ(QApplication::focusWidget(), &panel);
        moveFocusInOrder(&panel, true);
        return QApplication::focusWidget();
    };
    // Hiding the first label leads to the field after it, and disabling the next label leads to
    // the last one.
    EXPECT_EQ(goAndTab(labels[0], hasFirst), panel.findChild<Field*>());
    EXPECT_EQ(goAndTab(labels[1], isEnabled), labels[2]);
}

TEST(Panel, aFailedBuildKeepsWhatWasShown) {
    ValueNotifier<int> value(1);
    TestPanel panel;
    panel.describe = [&](TestPanel& p) {
        // The throw comes after watch(), and the subscription outlives the failed build. That is
        // how the panel hears of the 3 and recovers.
        if (p.watch(value).value() == 2) throw std::runtime_error("expected by this test");
        return label(QString::number(value.value()));
    };
    panel.show();
    panel.turn();
    for (const int next : {2, 3}) {
        value.set(next);
        panel.turn();
    }
    EXPECT_EQ(panel.texts(), QStringList{"3"});
}

TEST(LazyList, makesOnlyTheRowsInSight) {
    int count = 100000;
    int reveal = 3;  // in sight without scrolling
    TestPanel panel;
    panel.describe = [&](TestPanel&) {
        return view<LazyList>({.count = count,
                               .rowHeight = 20,
                               .row = [](int index) { return label(QString::number(index)); },
                               .reveal = reveal});
    };
    panel.resize(200, 200);
    panel.show();
    panel.turn();
    // Ten rows of 20 fill the height of 200, and one more is made at the lower edge.
    EXPECT_LE(panel.texts().size(), 11);
    EXPECT_EQ(panel.texts().first(), "0");

    reveal = 50000;
    panel.requestRebuild();
    panel.turn();
    EXPECT_LE(panel.texts().size(), 12);
    EXPECT_TRUE(panel.texts().contains("50000"));

    // Three rows need only 60 of 200, so the scroll range shrinks to 0 and the list returns from
    // row 50000 to its top.
    count = 3;
    panel.requestRebuild();
    panel.turn();
    EXPECT_EQ(panel.texts(), (QStringList{"0", "1", "2"}));
}

TEST(Panel, whatComesLaterTakesNoPointerOnItsWay) {
    bool hasMore = false;
    TestPanel panel;
    panel.describe = [&](TestPanel&) {
        return row({view<Left>({"menu"}).width(40), when(hasMore, [] { return label("File").width(40); })});
    };
    panel.resize(400, 30);
    panel.show();
    // The pointer rests on the menu label, which covers x from 0 to 40. The label that comes later
    // belongs to its right and must not lie under the pointer even for a moment, or the menu would
    // be told that it was left.
    QTest::mouseMove(&panel, {10, 10});
    panel.turn();
    hasMore = true;
    panel.requestRebuild();
    QTest::qWait(50);
    EXPECT_EQ(panel.texts(), (QStringList{"menu", "File"}));
    EXPECT_EQ(Left::times, 0);
}

TEST(PanelWatch, listensOnceHoweverOftenRowsAsk) {
    struct Source : ChangeNotifier {
        int listens = 0;
        // watch() is a template on the notifier's own type, so it calls this counting version,
        // which passes the listener on.
        Subscription listen(std::function<void()> listener) {
            ++listens;
            return ChangeNotifier::listen(std::move(listener));
        }
    } source;
    TestPanel panel;
    panel.describe = [&](TestPanel& p) {
        p.watch(source);
        return label("row");
    };
    panel.rebuildNow();
    // Outside a build these calls find the entry of the last build and keep its subscription. The
    // second build asks for it again, so it isn't dropped and made anew.
    for (int step = 0; step < 100; ++step) panel.watch(source);  // as rows do that are scrolled into sight
    panel.rebuildNow();
    EXPECT_EQ(source.listens, 1);
}

}  // namespace
}  // namespace quillo
