/*
 * Checks the names of keys in binding files, for people and for key packages, then how presses are
 * reduced to logical keys and compared with chords. The presses are built by hand with a native
 * scan code, so no keyboard or layout is needed.
 */
#include "app/settings/keys/key_names.h"

#include <QKeyEvent>
#include <gmock/gmock.h>

#include "app/settings/keys/key_chord.h"

using namespace quillo;

namespace {

/// A key press as X11 reports it: the key, what is held, the place on the keyboard.
QKeyEvent press(int key, Qt::KeyboardModifiers held = {}, quint32 place = 0) {
    // The place goes in as the native scan code. The default 0 belongs to no known place, so the
    // key alone decides.
    return QKeyEvent(QEvent::KeyPress, key, held, place, 0, 0);
}

TEST(KeyNames, everyBindingLabelNamesItsKey) {
    for (const char* label : {"q", "m", "0", "9", "bracket_right", "arrow_left", "quote", "enter", "backtick", "f12"})
        EXPECT_EQ(logicalKeyName(keyOfBindingLabel(label).value()), label);
    EXPECT_EQ(keyOfBindingLabel("Z"), Qt::Key_Z);
    // The slash is one character but neither letter nor digit, and no table entry names it.
    for (const char* label : {"", "numpad_1", "é", "/", "f13"}) EXPECT_FALSE(keyOfBindingLabel(label)) << label;
    EXPECT_FALSE(logicalKeyName(Qt::Key_Home));
}

TEST(KeyNames, labelsForPeopleAndForKeyPackages) {
    struct Case {
        Qt::Key key;
        const char* display;
        const char* label;
    };
    // The question mark key and an unknown key look alike to people; only the second has an empty
    // label.
    const Case cases[] = {{Qt::Key_Q, "Q", "q"},
                          {Qt::Key_Escape, "Escape", "escape"},
                          {Qt::Key_Left, "Arrow Left", "arrow left"},
                          {Qt::Key_F5, "F5", "f5"},
                          {Qt::Key_Space, "Space", ""},
                          {Qt::Key_unknown, "?", ""},
                          {Qt::Key_Question, "?", "?"},
                          {Qt::Key(0x419), "Й", "й"}};
    for (const Case& c : cases) {
        EXPECT_EQ(keyLabelOf(c.key), QString(c.display));
        EXPECT_EQ(keyLabel(c.key), QString(c.label)) << c.display;
    }
    EXPECT_EQ((KeyChord{Qt::Key_M, true, true, true}).label(), "Ctrl+Alt+Shift+M");
}

TEST(KeyNames, aKeyIsTheSameWhateverTheKeyboardMakesOfIt) {
    EXPECT_EQ(logicalKeyOf(press(0x419, {}, 24)), Qt::Key_Q) << "Russian";
    EXPECT_EQ(logicalKeyOf(press(Qt::Key_Exclam, Qt::ShiftModifier, 10)), Qt::Key_1);
    // Place 34 isn't a digit, so this result comes from undoing Shift, not from the place.
    EXPECT_EQ(logicalKeyOf(press(Qt::Key_BraceLeft, Qt::ShiftModifier, 34)), Qt::Key_BracketLeft);
    EXPECT_EQ(logicalKeyOf(press(Qt::Key_A, {}, 24)), Qt::Key_A) << "French";
    // The letter is 0xDC, still within the Latin range, so its place is not used.
    EXPECT_EQ(logicalKeyOf(press(Qt::Key_Udiaeresis, {}, 34)), Qt::Key_Udiaeresis) << "German";
    EXPECT_EQ(logicalKeyOf(press(Qt::Key_Backtab, Qt::ShiftModifier)), Qt::Key_Tab);
}

TEST(KeyChord, needsExactlyItsModifiers) {
    const KeyChord chord{Qt::Key_A, true};
    EXPECT_TRUE(chord.matches(press(Qt::Key_A, Qt::ControlModifier)));
    EXPECT_FALSE(chord.matches(press(Qt::Key_A)));
    EXPECT_FALSE(chord.matches(press(Qt::Key_A, Qt::ControlModifier | Qt::AltModifier)));
    EXPECT_FALSE(chord.matches(press(Qt::Key_A, Qt::ControlModifier | Qt::MetaModifier)));
    // Both sides have the same unknown key and no modifiers, yet they must not match.
    EXPECT_FALSE(KeyChord().matches(press(Qt::Key_unknown)));
}

}  // namespace
