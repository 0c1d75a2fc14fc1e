/*
 * Finds the pose layer that carries a layer and tells how it is turned. The search goes from a
 * layer to those it is bound to, and from a member to the unified image that contains it. The head
 * found counts only if one of its keyframes fits its first cage, and its direction then replaces
 * the one in the eyes' query.
 */
#include "app/rig/model/poses/carrying_head.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"

namespace quillo {

std::optional<int> poseLayerCarrying(DocumentState& document, int layer) {
    const auto& bindings = document.part<PoseBindings>();
    std::vector<int> reached{layer};
    const auto reach = [&](int id) {
        if (std::ranges::find(reached, id) == reached.end()) reached.push_back(id);
    };
    // The list grows while it is walked, so the loop goes by index; `reach` skips known ids, which
    // ends cycles. The layer itself is looked at first, so a pose layer carries itself.
    for (std::size_t i = 0; i < reached.size(); ++i) {
        const int id = reached[i];
        if (layerAs<PoseLayerNode>(document.layers.layerNodeById(id))) return id;
        for (const int parent : bindings.linkedIds(id)) reach(parent);
        // Only bound layers are keys here, so a unified image without bindings is not reached from
        // its members.
        for (const auto& [child, parents] : bindings.posesByChild()) {
            const auto* const unified = layerAs<UnifiedImageLayer>(document.layers.layerNodeById(child));
            if (unified && unified->memberLayerIds.contains(id)) reach(child);
        }
    }
    return std::nullopt;
}

bool canBeTurned(DocumentState& document, int poseLayer) {
    const Cage* const cage = document.part<MeshStore>().firstCageOfLayer(poseLayer);
    return cage && anyFits(document.part<PoseKeyframeStore>().keyframesOf(poseLayer), cage->pointCount());
}

const PoseDirection* headCarrying(DocumentState& document, int layer) {
    const std::optional<int> head = poseLayerCarrying(document, layer);
    return head && canBeTurned(document, *head) ? document.part<PoseDirectionState>().find(*head) : nullptr;
}

EyeQuery shownEyesOf(DocumentState& document, int layer) {
    EyeQuery query = document.part<EyeQueries>().shownQueryOf(layer);
    if (const PoseDirection* const head = headCarrying(document, layer)) query.head = head->direction;
    return query;
}

}  // namespace quillo
