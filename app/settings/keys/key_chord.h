#pragma once

#include <QString>

class QKeyEvent;

namespace quillo {

/// A key with exactly the modifiers that have to be held with it.
struct KeyChord {
    Qt::Key key = Qt::Key_unknown;
    bool ctrl = false;
    bool shift = false;
    bool alt = false;

    /// Whether a key press is this chord. An unknown key matches nothing.
    bool matches(const QKeyEvent& press) const;
    /// "Ctrl+Shift+M"
    QString label() const;

    bool operator==(const KeyChord&) const = default;
};

/// The chord that a key press makes.
KeyChord chordOf(const QKeyEvent& press);

}  // namespace quillo
