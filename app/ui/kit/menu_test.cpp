/*
 * Drives menus through mouse, key and context menu events and checks which actions ran, what is
 * visible and where the focus ends up. MenuPanel offers a bar with two menus, a button with its
 * own context menu and one for the rest of the panel; its actions write their names into a list.
 * OpenMenus shows that panel at 800 by 600 and has the helpers that send events and let the
 * interface settle.
 */
#include <QApplication>
#include <QTest>
#include <gmock/gmock.h>

#include "app/ui/kit/button.h"
#include "app/ui/kit/color_picker.h"
#include "app/ui/kit/menu_bar.h"
#include "app/ui/kit/overlay.h"
#include "app/ui/kit/pads.h"
#include "app/ui/kit/panel_testing.h"
#include "app/ui/view/boxes.h"

namespace quillo {
namespace {

// Each case gives the anchor, whether the menu opens to its left, and the place expected for a
// menu of 150 by 200. At (790, 590) it is pushed back to 800 - 150 = 650 and 600 - 200 = 400; to
// the left of x = 100 it would start at -50 and is held at 0.
TEST(Menus, stayInsideTheWindow) {
    struct {
        QPoint anchor;
        bool toLeft;
        QRect place;
    } const cases[] = {
        {{100, 50}, false, {100, 50, 150, 200}}, {{790, 590}, false, {650, 400, 150, 200}},
        {{100, 50}, true, {0, 50, 150, 200}},    {{400, 50}, true, {250, 50, 150, 200}},
        {{-5, -5}, false, {0, 0, 150, 200}},
    };
    for (const auto& each : cases)
        EXPECT_EQ(placeMenu({800, 600}, each.anchor, {150, 200}, each.toLeft), each.place) << each.anchor.x();
    // A menu of 900 in a window of 600 starts at the top, although its anchor is at 300, and gets
    // the window's height.
    EXPECT_EQ(placeMenu({800, 600}, {10, 300}, {150, 900}, false), QRect(10, 0, 150, 600)) << "it scrolls";
}

/// A panel with a menu for all of it, and one for a button in it.
class MenuPanel final : public Panel {
public:
    QStringList chosen;
    KMenuBarController bar;

protected:
    View build() override {
        const auto note = [this](QString what) { return [this, what] { chosen << what; }; };
        const auto title = [&](QString label, QString first) {
            return view<KMenuBarButton>(
                {.bar = &bar, .label = label, .items = {{.label = first, .onTap = note(first)}, {.label = "Last"}}});
        };
        return column({
                          row({title("File", "New"), title("Settings", "General")}),
                          view<KButton>({.label = "Layer", .onTap = [] {}}).onContextMenu([this, note](QPoint at) {
                              pushThemedPopupRoute(this,
                                                   {{.label = "Rename", .onTap = note("Rename")},
                                                    {.label = "Can't", .reason = "The layer is locked"},
                                                    menuSeparator(),
                                                    {.label = "Move to",
                                                     .items = {{.label = "Front", .onTap = note("Front")},
                                                               {.label = "Back", .onTap = note("Back")}}}},
                                                   at);
                          }),
                          spring(),
                      })
            .onContextMenu([this, note](QPoint at) {
                pushThemedPopupRoute(this, {{.label = "Paste", .onTap = note("Paste")}}, at);
            });
    }
};

struct OpenMenus : testing::Test {
    OpenMenus() : shown(panel, {800, 600}) {
        // The keys go to QApplication::focusWidget(), which is null unless a window is active.
        panel.activateWindow();
        QApplication::setActiveWindow(&panel);
    }
    void rightClick(QWidget* widget) {
        const QPoint middle = widget->rect().center();
        QContextMenuEvent event(QContextMenuEvent::Mouse, middle, widget->mapToGlobal(middle));
        QApplication::sendEvent(widget, &event);
        shown.settle();
    }
    void keys(std::initializer_list<Qt::Key> all) {
        // The receiver is looked up for each key, since a key may open or close something and move
        // the focus.
        for (const Qt::Key key : all) QTest::keyClick(QApplication::focusWidget(), key);
        shown.settle();
    }

    MenuPanel panel;
    ShownPanel shown;
};

TEST_F(OpenMenus, areUsedByMouse) {
    rightClick(shown.find("Layer"));
    ASSERT_TRUE(KOverlay::hasKeys());
    shown.press("Can't");
    EXPECT_TRUE(shown.says("Rename")) << "what can't be done closes nothing";
    shown.press("Rename");
    EXPECT_THAT(panel.chosen, testing::ElementsAre("Rename"));
    EXPECT_FALSE(KOverlay::hasKeys());

    rightClick(shown.find("Layer"));
    shown.press("Move to");
    shown.press("Back");
    EXPECT_THAT(panel.chosen, testing::ElementsAre("Rename", "Back"));

    // This point lies in the empty space below the rows, so the panel's own menu answers and not
    // the button's.
    rightClick(panel.childAt(400, 500));
    shown.press("Paste");
    EXPECT_EQ(panel.chosen.last(), "Paste") << "the menu of what lies around";
}

TEST_F(OpenMenus, givesNoFocusToAControlThatGoesWithItsCard) {
    auto* const card = new QWidget(&panel);
    auto* const control = new QWidget(card);
    control->setFocusPolicy(Qt::StrongFocus);
    card->show();
    control->setFocus();
    pushThemedPopupRoute(control, {{.label = "Normal"}}, control->mapToGlobal(QPoint()));
    ASSERT_TRUE(KOverlay::hasKeys());
    // The control had the focus when the menu opened and goes with its card while the menu is up;
    // closing must not hand the focus back to it.
    delete card;
    EXPECT_FALSE(KOverlay::hasKeys());
    EXPECT_EQ(panel.focusWidget(), nullptr);
}

TEST_F(OpenMenus, areUsedByKeyboard) {
    QWidget* layer = shown.find("Layer");
    layer->setFocus();
    rightClick(layer);
    // The two Downs end on "Move to", Right opens its box and the last Down moves inside that box.
    keys({Qt::Key_Down, Qt::Key_Down, Qt::Key_Right, Qt::Key_Down});
    EXPECT_TRUE(shown.says("Back"));
    keys({Qt::Key_Escape});
    EXPECT_FALSE(shown.says("Back"));
    EXPECT_TRUE(shown.says("Rename"));
    // M finds "Move to" by its first letter, the first Return opens its box and the second chooses
    // "Front" there.
    keys({Qt::Key_M, Qt::Key_Return, Qt::Key_Return});
    EXPECT_THAT(panel.chosen, testing::ElementsAre("Front"));
    EXPECT_EQ(QApplication::focusWidget(), layer);

    rightClick(layer);
    keys({Qt::Key_Escape});
    EXPECT_FALSE(KOverlay::hasKeys());
    EXPECT_EQ(panel.chosen.size(), 1);

    QContextMenuEvent menuKey(QContextMenuEvent::Keyboard, {}, {});
    QApplication::sendEvent(layer, &menuKey);
    keys({Qt::Key_Return});
    EXPECT_EQ(panel.chosen.last(), "Rename") << "the first line is chosen";
}

TEST_F(OpenMenus, ofABarFollowOneAnother) {
    QWidget* file = shown.find("File");
    file->setFocus();
    keys({Qt::Key_Down});
    EXPECT_TRUE(shown.says("New"));
    // Right has nothing to open on "New", so the bar goes on to the next menu, where Return then
    // takes "General".
    keys({Qt::Key_Right});
    EXPECT_FALSE(shown.says("New"));
    keys({Qt::Key_Return});
    EXPECT_THAT(panel.chosen, testing::ElementsAre("General"));
    EXPECT_FALSE(panel.bar.isExpanded());

    panel.bar.enterByKey();
    keys({Qt::Key_Return});
    EXPECT_EQ(panel.chosen.last(), "New");

    shown.press("File");
    EXPECT_TRUE(shown.says("New"));
    shown.press("Layer");
    EXPECT_FALSE(shown.says("New")) << "a press elsewhere";

    panel.bar.open("File");
    // Leaving closes the menu after a pause. Coming back after 100 ms calls that off, so it is
    // still open 250 ms later; without a return it closes.
    panel.bar.pointerLeft();
    QTest::qWait(100);
    panel.bar.pointerCame();
    QTest::qWait(250);
    EXPECT_EQ(panel.bar.openKey(), "File");
    panel.bar.pointerLeft();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !panel.bar.isExpanded(); }));
}

TEST_F(OpenMenus, aColorChosenInADragIsKeptWhenEscapeClosesThePicker) {
    QStringList heard;
    showColorPopup(&panel, {}, Qt::red, [&](QColor) { heard << "shown"; }, [&] { heard << "kept"; });
    shown.settle();
    auto* const square = panel.findChild<KTouchPad*>();
    ASSERT_TRUE(square);
    QTest::mousePress(square, Qt::LeftButton, {}, {20, 20});
    // The button is still down here, so the drag has not ended by itself; Escape has to end it and
    // report the color as kept, exactly once.
    QTest::keyClick(square, Qt::Key_Escape);
    shown.settle();
    EXPECT_EQ(heard, QStringList({"shown", "kept"}));
    EXPECT_FALSE(KOverlay::hasKeys());
}

}  // namespace
}  // namespace quillo
