#pragma once

#include <vector>

namespace quillo {

class DocumentState;
struct EditorContext;

/// Lets an image layer follow a pose layer, as one undo step. False, and no step, when it does so already or can't.
bool bindChildLayer(EditorContext& session, int childId, int poseLayerId);
bool unbindChildLayer(EditorContext& session, int childId, int poseLayerId);

/// Those of these layers that can be bound to the pose layer, in their order.
std::vector<int> layersToBind(DocumentState& document, const std::vector<int>& layers, int poseLayerId);

}  // namespace quillo
