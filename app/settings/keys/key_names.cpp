/*
 * Maps key events to keys that don't depend on Shift or alphabet, and keys to their names.
 * logicalKeyOf() comes first: it trusts letters and digits, and otherwise goes by the key's place
 * or undoes Shift. The names come from two separate tables, one for binding files, read in both
 * directions, and one for display and hotkeys, which keyboardName() completes with characters and
 * function keys.
 */
#include "app/settings/keys/key_names.h"

#include <algorithm>

#include <QKeyEvent>

namespace quillo {

namespace {

struct NamedKey {
    Qt::Key key;
    const char* name;
};

// Names have to be in lower case, as keyOfBindingLabel() lowers a label before it compares.
// Letters and digits are handled without the table; any other key that is missing here, such as
// Home, can't be bound.
constexpr NamedKey kBindingLabels[] = {
    {Qt::Key_BracketRight, "bracket_right"}, {Qt::Key_Left, "arrow_left"}, {Qt::Key_Right, "arrow_right"},
    {Qt::Key_BracketLeft, "bracket_left"},   {Qt::Key_Apostrophe, "quote"}, {Qt::Key_Backslash, "backslash"},
    {Qt::Key_Equal, "equal"},                {Qt::Key_Minus, "minus"},      {Qt::Key_Space, "space"},
    {Qt::Key_Return, "enter"},               {Qt::Key_Escape, "escape"},    {Qt::Key_Delete, "delete"},
    {Qt::Key_QuoteLeft, "backtick"},         {Qt::Key_F1, "f1"},            {Qt::Key_F2, "f2"},
    {Qt::Key_F3, "f3"},                      {Qt::Key_F4, "f4"},            {Qt::Key_F5, "f5"},
    {Qt::Key_F6, "f6"},                      {Qt::Key_F7, "f7"},            {Qt::Key_F8, "f8"},
    {Qt::Key_F9, "f9"},                      {Qt::Key_F10, "f10"},          {Qt::Key_F11, "f11"},
    {Qt::Key_F12, "f12"}};

constexpr NamedKey kNames[] = {
    {Qt::Key_Escape, "Escape"},        {Qt::Key_Return, "Enter"},        {Qt::Key_Tab, "Tab"},
    {Qt::Key_Backspace, "Backspace"},  {Qt::Key_Delete, "Delete"},       {Qt::Key_Insert, "Insert"},
    {Qt::Key_Left, "Arrow Left"},      {Qt::Key_Up, "Arrow Up"},         {Qt::Key_Right, "Arrow Right"},
    {Qt::Key_Down, "Arrow Down"},      {Qt::Key_Home, "Home"},           {Qt::Key_End, "End"},
    {Qt::Key_PageUp, "Page Up"},       {Qt::Key_PageDown, "Page Down"},  {Qt::Key_Shift, "Shift"},
    {Qt::Key_Control, "Control"},      {Qt::Key_Alt, "Alt"},             {Qt::Key_Meta, "Meta"},
    {Qt::Key_CapsLock, "Caps Lock"},   {Qt::Key_NumLock, "Num Lock"},    {Qt::Key_ScrollLock, "Scroll Lock"},
    {Qt::Key_Print, "Print Screen"},   {Qt::Key_Pause, "Pause"},         {Qt::Key_Menu, "Context Menu"}};

// Qt numbers character keys by their Unicode code point and puts the special keys from Key_Escape
// upwards. Space counts as a character too.
bool isCharacter(Qt::Key key) { return key > 0 && key < Qt::Key_Escape; }
bool isLetter(Qt::Key key) { return key >= Qt::Key_A && key <= Qt::Key_Z; }
bool isDigit(Qt::Key key) { return key >= Qt::Key_0 && key <= Qt::Key_9; }

/// What stands on a key of the usual Latin keyboard, by the key's code under X11 and Wayland.
Qt::Key keyAtPlace(quint32 code) {
    struct Row {
        quint32 first;
        const char* keys;
    };
    // Each row is a run of codes without gaps, and its characters serve directly as Qt::Key
    // values, so letters must be capitals. Code 34 is in the row from 24, at index 34 - 24 = 10,
    // which is the left bracket. Codes between the rows, such as 22, and code 0 give an unknown
    // key.
    constexpr Row kRows[] = {{10, "1234567890-="}, {24, "QWERTYUIOP[]"}, {38, "ASDFGHJKL;'`"}, {51, "\\ZXCVBNM,./"}};
    for (const Row& row : kRows)
        if (code >= row.first && code < row.first + qstrlen(row.keys)) return Qt::Key(row.keys[code - row.first]);
    return Qt::Key_unknown;
}

/// What a key of that keyboard gives without Shift.
Qt::Key withoutShift(Qt::Key key) {
    // Both strings go by the same index, so a change to one needs the same change in the other.
    constexpr char kShifted[] = "_+{}|:\"~<>?";
    constexpr char kPlain[] = "-=[]\\;'`,./";
    // strchr() looks for a single char: without the limit, 0x17D would be cut to 0x7D and taken
    // for a closing brace.
    const char* found = key < 0x80 ? strchr(kShifted, int(key)) : nullptr;
    return found ? Qt::Key(kPlain[found - kShifted]) : key;
}

/// A character key's character, another key's name; empty for white space and unknown keys.
QString keyboardName(Qt::Key key) {
    if (isCharacter(key)) {
        const char32_t character = key;
        return QString::fromUcs4(&character, 1).trimmed();
    }
    if (key >= Qt::Key_F1 && key <= Qt::Key_F35) return u'F' + QString::number(key - Qt::Key_F1 + 1);
    for (const NamedKey& named : kNames)
        if (key == named.key) return QLatin1String(named.name);
    return {};
}

}  // namespace

Qt::Key logicalKeyOf(const QKeyEvent& event) {
    const auto key = Qt::Key(event.key());
    // The keypad's Enter counts as the main one, and Backtab is what Qt reports for Shift+Tab.
    if (key == Qt::Key_Enter) return Qt::Key_Return;
    if (key == Qt::Key_Backtab) return Qt::Key_Tab;
    // A letter or digit is kept wherever it stands, so the A of a French keyboard stays A in the
    // place of Q.
    if (!isCharacter(key) || isLetter(key) || isDigit(key)) return key;

    const Qt::Key place = keyAtPlace(event.nativeScanCode());
    const bool otherAlphabet = key > 0x24F;  // behind the last Latin letter
    const bool shifted = event.modifiers() & Qt::ShiftModifier;
    // Cyrillic 0x419 at code 24 becomes Q. With Shift the digit row goes by place, since its signs
    // differ between keyboards: an exclamation mark at code 10 becomes 1.
    if (place != Qt::Key_unknown && (otherAlphabet || (shifted && isDigit(place)))) return place;
    return shifted ? withoutShift(key) : key;
}

bool isShortcut(const QKeyEvent& press) {
    // For a modifier's own press the first says how it is after it: with its twin held, that it is let go of.
    const Qt::KeyboardModifiers held = press.modifiers() | press.QInputEvent::modifiers();
    // Shift is left out on purpose: a press with Shift alone is still no shortcut.
    return held & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
}

std::optional<Qt::Key> keyOfBindingLabel(const QString& label) {
    const QString name = label.toLower();
    if (name.size() == 1) {
        // Qt's letter keys have the codes of capitals. A single character that is neither letter
        // nor digit goes on to the table, which has no names of one character, and so ends with
        // none.
        const auto key = Qt::Key(name[0].toUpper().unicode());
        if (isLetter(key) || isDigit(key)) return key;
    }
    for (const NamedKey& named : kBindingLabels)
        if (name == QLatin1String(named.name)) return named.key;
    return std::nullopt;
}

std::optional<QString> logicalKeyName(Qt::Key key) {
    if (isLetter(key) || isDigit(key)) return QString(QChar(key)).toLower();
    for (const NamedKey& named : kBindingLabels)
        if (key == named.key) return QLatin1String(named.name);
    return std::nullopt;
}

QString keyLabel(Qt::Key key) { return keyboardName(key).toLower(); }

QString keyLabelOf(Qt::Key key) {
    // Has to come before keyboardName(), which trims a space to nothing and would lead to the
    // question mark.
    if (key == Qt::Key_Space) return QStringLiteral("Space");
    const QString name = keyboardName(key);
    if (name.isEmpty()) return QStringLiteral("?");
    return name.size() == 1 ? name.toUpper() : name;
}

}  // namespace quillo
