#pragma once

#include <QStringList>

namespace quillo {

// Hotkeys of animations: the names of the keys that are held together, as keyLabel() gives them, joined by "+":
// "control+g". Every function takes texts that people typed.

/// The names in a text, in lower case, each once, in their order.
QStringList parseKeyChord(const QString& text);

QString chordTextOf(const QStringList& names);

/// "CONTROL+G"
QString chordDisplayText(const QString& text);

}  // namespace quillo
