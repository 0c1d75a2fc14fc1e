#pragma once

#include <vector>

#include <QStringList>

#include "app/base/app_action.h"
#include "app/base/ordered_map.h"
#include "app/base/ordered_set.h"
#include "app/settings/keys/key_chord.h"

namespace quillo {

using ChordTable = OrderedMap<AppAction, KeyChord>;

/// A mouse gesture over the canvas.
struct PointerBinding {
    AppAction action;
    OrderedSet<QString> modifiers;  // "ctrl", "shift", "alt"
    Qt::MouseButton button = Qt::LeftButton;

    bool operator==(const PointerBinding&) const = default;
};

/// What a key-binding file says. Workspaces go by their mode names, as in modeName().
struct KeyBindings {
    ChordTable global;
    OrderedMap<QString, ChordTable> modes;
    std::vector<PointerBinding> pointer;

    /// Where an action's chord stands in the file, as a path of YamlText; none for an unbound action.
    /// An empty mode stands for the global table.
    std::optional<QStringList> sourceOf(const QString& mode, AppAction action) const;

    OrderedMap<QString, OrderedMap<AppAction, QStringList>> sources;
};

/// Reads a file's text. Throws YamlError when it is no YAML or has no map of "actions"; entries that
/// make no sense are left out.
KeyBindings parseKeyBindings(QByteArrayView text);

}  // namespace quillo
