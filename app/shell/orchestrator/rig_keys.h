#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QString>

#include "app/base/rig_enums.h"
#include "app/base/shell_enums.h"

namespace quillo {

/// A key as rigs know it.
struct RigKeyPress {
    QString label;                      // keyLabel(); empty for a key without one
    std::optional<DirectionKey> arrow;  // when it is an arrow key
    bool reverse = false;               // Shift is held
    std::vector<QString> held;          // the labels of all keys that are down, this one too
    AppMode workspace{};
};

/// Who moves rigs by keys: the domains add themselves, each for the rigs that it knows.
struct RigKeys {
    using Take = std::function<bool(const RigKeyPress&)>;

    std::vector<Take> packages;  // key packages; every one is asked, and the key is taken when one takes it
    std::vector<Take> clips;     // clips with a hotkey, for keys that no package took
    std::vector<std::function<void(const RigKeyPress&)>> released;  // in every workspace
    std::vector<std::function<void()>> letGo;                       // of all keys at once
};

}  // namespace quillo
