#pragma once

#include <optional>

#include <QString>

class QKeyEvent;

namespace quillo {

/// The key of an event, whatever Shift or another alphabet make of it: Shift+1 is the key 1, and the
/// key Q is Q on a Russian keyboard too. All functions below take such keys.
Qt::Key logicalKeyOf(const QKeyEvent& event);

/// Whether Ctrl, Alt or the system's key is held or pressed: key packages and hotkeys of clips never hear of that.
bool isShortcut(const QKeyEvent& press);

/// The key of a label in binding files ("q", "1", "bracket_left"), in any letter case.
std::optional<Qt::Key> keyOfBindingLabel(const QString& label);

/// The label of a key in binding files; none for a key that can't be bound.
std::optional<QString> logicalKeyName(Qt::Key key);

/// The name by which key packages and hotkeys know a key: "q", "escape", "arrow left". Empty for the
/// space bar and for unknown keys.
QString keyLabel(Qt::Key key);

/// A key as people read it: "Q", "Escape", "Arrow Left"; "?" for an unknown one.
QString keyLabelOf(Qt::Key key);

}  // namespace quillo
