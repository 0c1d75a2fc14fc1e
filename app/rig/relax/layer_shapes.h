#pragma once

#include <optional>

#include "app/document/commands/document_command.h"
#include "app/rig/model/live/pose_direction_state.h"
#include "app/rig/model/poses/own_shape.h"

namespace quillo {

class CommandStack;
class DocumentState;

/// How the artist has a layer with a cage.
struct LayerStance {
    std::vector<QPointF> shape{};              // its own
    std::optional<PoseDirection> direction{};  // of a pose layer that was turned
    std::vector<QPointF> unkeyed{};            // how much of a pose layer's shape is in none of its keyframes
};
using LayerStances = OrderedMap<int, LayerStance>;

/// None for a layer without a cage.
std::optional<LayerStance> stanceOf(DocumentState& document, int layer);
void setStance(DocumentState& document, int layer, LayerStance stance);

/// Records as one undo step how layers came from these stances to the ones that they have. Layers that have not changed
/// take no part; nothing is recorded when none has.
void recordStances(DocumentState& document, CommandStack& commands, const LayerStances& before);
/// The same for layers of which nothing but the own shape was touched.
void recordCageDeltasEdit(DocumentState& document, CommandStack& commands, const CageShifts& before);

}  // namespace quillo
