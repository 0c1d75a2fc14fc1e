#pragma once

#include <QStringList>

namespace quillo {

// Hotkeys of animations: the names of the keys that are held together, joined by "+": "control+g". Every function takes
// texts that people typed.

/// A key's name there, of what keyLabel() gives: "plus" for the one that joins them.
QString hotkeyName(const QString& keyLabel);

/// The names in a text, in lower case, each once, in their order.
QStringList parseKeyChord(const QString& text);

QString chordTextOf(const QStringList& names);

/// "CONTROL+G"
QString chordDisplayText(const QString& text);

}  // namespace quillo
