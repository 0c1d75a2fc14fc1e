#pragma once

#include <vector>

#include "app/base/task.h"

namespace quillo {

class DocumentState;
struct EditorContext;

/// Lets image layers follow a pose layer, each as one undo step, in which it also gets its first real mesh. Those that
/// do so already or can't are left out.
Task<> bindChildLayers(EditorContext& session, std::vector<int> childIds, int poseLayerId);
/// False, and no step, when the layer doesn't follow it.
bool unbindChildLayer(EditorContext& session, int childId, int poseLayerId);

/// Those of these layers that can be bound to the pose layer, in their order.
std::vector<int> layersToBind(DocumentState& document, const std::vector<int>& layers, int poseLayerId);

}  // namespace quillo
