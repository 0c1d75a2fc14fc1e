/*
 * Fills a clip key anew from what the rig shows now: the offsets of a cage's points, and the looks
 * of the layers that go in.
 */
#include "app/animation/clips/capture_key.h"

#include <algorithm>

#include "app/animation/model/clips/animation_clip.h"
#include "app/document/model/document_state.h"
#include "app/rig/commands/capture_look.h"
#include "app/rig/model/poses/own_shape.h"

namespace quillo {

void captureKeyState(DocumentState& document, ClipKey& key, const AnimationClip& clip) {
    constexpr double kAtRest = 1e-6;  // squared pixels
    key.deltas.clear();
    key.appearance = {};
    bool hasOwnCage = false;
    for (const auto& [layer, kept] : keptShapes(document)) {
        if (layerAs<PoseLayerNode>(document.layers.layerNodeById(layer))) continue;
        std::vector<QPointF> shape = shapeInMoment(document, layer, kept);
        // Squared lengths are compared, so a point counts as moved beyond 0.001 pixels.
        const bool isDeformed =
            std::ranges::any_of(shape, [](QPointF delta) { return QPointF::dotProduct(delta, delta) > kAtRest; });
        if (layer != clip.layerId && !isDeformed) continue;
        hasOwnCage |= layer == clip.layerId;
        key.deltas.set(layer, std::move(shape));
        captureLook(document, layer, key.appearance);
    }
    const LayerNode* const own = document.layers.layerNodeById(clip.layerId);
    // An own layer that the loop didn't take still gives its look; the flag keeps it from being
    // captured twice.
    if (!hasOwnCage && own && !layerAs<PoseLayerNode>(own)) captureLook(document, clip.layerId, key.appearance);
}

}  // namespace quillo
