#include "app/animation/clips/capture_key.h"

#include <algorithm>

#include "app/animation/model/clips/animation_clip.h"
#include "app/document/model/document_state.h"
#include "app/rig/commands/capture_look.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/relax/layer_shapes.h"

namespace quillo {

namespace {

/// While the head is turned, the artist's edits of a layer that rides on it are kept apart from the layer's own shape.
std::vector<QPointF> shapeGivenTo(DocumentState& document, int layer) {
    std::vector<QPointF> shape = *ownShapeOf(document, layer);
    const std::vector<QPointF>* const departure = document.part<PoseLayerRegistry>().residualOf(layer);
    if (departure && departure->size() == shape.size())
        for (std::size_t i = 0; i < shape.size(); ++i) shape[i] += (*departure)[i];
    return shape;
}

}  // namespace

void captureKeyState(DocumentState& document, ClipKey& key, const AnimationClip& clip) {
    constexpr double kAtRest = 1e-6;  // squared pixels
    key.deltas.clear();
    key.appearance = {};
    bool hasOwnCage = false;
    for (const Cage* cage : document.part<MeshStore>().cagesByLayer()) {
        const int layer = cage->layerId();
        if (layerAs<PoseLayerNode>(document.layers.layerNodeById(layer))) continue;
        std::vector<QPointF> shape = shapeGivenTo(document, layer);
        const bool isDeformed =
            std::ranges::any_of(shape, [](QPointF delta) { return QPointF::dotProduct(delta, delta) > kAtRest; });
        if (layer != clip.layerId && !isDeformed) continue;
        hasOwnCage |= layer == clip.layerId;
        key.deltas.set(layer, std::move(shape));
        captureLook(document, layer, key.appearance);
    }
    const LayerNode* const own = document.layers.layerNodeById(clip.layerId);
    if (!hasOwnCage && own && !layerAs<PoseLayerNode>(own)) captureLook(document, clip.layerId, key.appearance);
}

}  // namespace quillo
