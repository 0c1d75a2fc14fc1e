#pragma once

#include <optional>

#include "app/rig/model/live/pose_direction_state.h"
#include "app/rig/model/poses/own_shape.h"

namespace quillo {

class CommandStack;

/// How the artist has a layer with a cage.
struct LayerStance {
    KeptShape shape{};
    std::optional<PoseDirection> direction{};  // of a pose layer that was turned

    bool operator==(const LayerStance&) const = default;
};
using LayerStances = OrderedMap<int, LayerStance>;

/// None for a layer without a cage.
std::optional<LayerStance> stanceOf(DocumentState& document, int layer);
void setStance(DocumentState& document, int layer, LayerStance stance);
/// That much nearer to the layer's rest, 0 to 1; pose layers also look more ahead.
LayerStance relaxed(LayerStance stance, double amount);

/// Records as one undo step how layers came from these stances to the ones that they have. Layers that have not changed
/// take no part; nothing is recorded when none has.
void recordStances(DocumentState& document, CommandStack& commands, const LayerStances& before);

}  // namespace quillo
