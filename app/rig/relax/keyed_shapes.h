#pragma once

#include "app/rig/commands/kept_shapes_command.h"

namespace quillo {

struct EditorContext;

// Keys take layers as they look. What was sculpted on a turned head is only a departure from the pose until then.
// Within takeShape(), so that nobody else is in what a layer looks like.

/// Makes it part of the layer's own shape. Only within withShapes() can it be undone.
void takeDeparture(EditorContext& session, int layer);
/// withShapes() for a key that takes the whole rig.
std::unique_ptr<DocumentCommand> keyRig(EditorContext& session, const ShapingEdit& key);

}  // namespace quillo
