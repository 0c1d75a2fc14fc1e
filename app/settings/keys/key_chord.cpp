/*
 * Turns a key press into its logical key with the held modifiers, to compare it with a chord or to
 * print one.
 */
#include "app/settings/keys/key_chord.h"

#include <QKeyEvent>

#include "app/settings/keys/key_names.h"

namespace quillo {

bool KeyChord::matches(const QKeyEvent& press) const {
    // A chord has no field for Meta, so without this check Ctrl+Meta+A would pass for Ctrl+A.
    return key != Qt::Key_unknown && !(press.modifiers() & Qt::MetaModifier) && chordOf(press) == *this;
}

QString KeyChord::label() const {
    QString text;
    if (ctrl) text += QLatin1String("Ctrl+");
    if (alt) text += QLatin1String("Alt+");
    if (shift) text += QLatin1String("Shift+");
    return text + keyLabelOf(key);
}

KeyChord chordOf(const QKeyEvent& press) {
    const Qt::KeyboardModifiers held = press.modifiers();
    return {logicalKeyOf(press), held.testFlag(Qt::ControlModifier), held.testFlag(Qt::ShiftModifier),
            held.testFlag(Qt::AltModifier)};
}

}  // namespace quillo
