/*
 * Drives the dialog with simulated key presses in a shown window and compares what it says and
 * what it answers. Every case opens its own dialog in a coroutine, presses the keys one by one and
 * reads the outcome from an Asked that the test and the coroutine share.
 */
#include "app/settings/panels/hotkey/hotkey_dialog.h"

#include <gmock/gmock.h>

#include "app/ui/kit/panel_testing.h"

using namespace quillo;

namespace {

struct Asked {
    // Empty both before the dialog ends and after Escape; `ended` tells the two apart.
    std::optional<QString> hotkey;
    bool ended = false;
};

Task<> ask(QWidget* owner, QString hotkey, std::shared_ptr<Asked> asked) {
    asked->hotkey = co_await showDialog<HotkeyDialog>(owner, hotkey);
    asked->ended = true;
}

TEST(HotkeyDialog, collectsTheKeysThatArePressed) {
    useBuiltAssets();
    PanelWindowRoot window(std::make_unique<QWidget>());
    ShownPanel shown(window, {600, 400});

    struct Case {
        const char* hotkey;
        std::vector<QKeyCombination> pressed;
        const char* shown;  // before the last press
        std::optional<QString> answer;
    };
    // Return is collected as a key while there are none, so the third case needs it twice: once
    // for "ENTER", once to confirm. A second Shift adds nothing.
    const Case cases[] = {
        {" Control + G", {Qt::Key_Return}, "CONTROL+G", "control+g"},
        {"", {Qt::Key_Shift, Qt::Key_A, Qt::Key_Shift, Qt::Key_Return}, "SHIFT+A", "shift+a"},
        {"", {Qt::Key_Return, Qt::Key_Return}, "ENTER", "enter"},
        {"a", {Qt::Key_B, Qt::Key_Escape}, "A+B", std::nullopt},
        {"a", {Qt::Key_Plus, Qt::Key_Return}, "A+PLUS", "a+plus"},
        {"a", {Qt::Key_Control, Qt::CTRL | Qt::Key_G, Qt::Key_Alt, Qt::ALT | Qt::Key_H, Qt::Key_Return}, "A", "a"},
        {"a", {Qt::CTRL | Qt::Key_Control, Qt::Key_Return}, "A", "a"},  // the other one is held
    };
    for (const Case& c : cases) {
        const auto asked = std::make_shared<Asked>();
        spawn(ask(&window, c.hotkey, asked), "test");
        shown.settle();
        for (std::size_t i = 0; i < c.pressed.size(); ++i) {
            const bool last = i + 1 == c.pressed.size();
            // Looked at before the last press, since that one closes the dialog.
            EXPECT_TRUE(!last || shown.says(c.shown)) << shown.texts().join(", ").toStdString();
            QTest::keyClick(&window, c.pressed[i].key(), c.pressed[i].keyboardModifiers());
            shown.settle();
        }
        EXPECT_TRUE(asked->ended) << c.shown;
        EXPECT_EQ(asked->hotkey, c.answer) << c.shown;
    }
}

}  // namespace
