#include "app/rig/expressions/capture_expression.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/engine/session/eye_shape.h"
#include "app/rig/commands/capture_look.h"
#include "app/rig/model/expressions/expression_keyframe.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/relax/layer_shapes.h"

namespace quillo {

void captureRig(const EngineBindings& engine, DocumentState& document, ExpressionKeyframe& expression) {
    constexpr double kAtRest = 1e-6;  // squared pixels
    expression.deltas.clear();
    expression.appearance = {};
    expression.clipTargets.clear();
    for (const Cage* cage : document.part<MeshStore>().cagesByLayer()) {
        const int layer = cage->layerId();
        if (layerAs<PoseLayerNode>(document.layers.layerNodeById(layer))) continue;
        captureLook(document, layer, expression);
        if (followsEyeKeyframes(engine, document, layer)) continue;
        std::vector<QPointF> shape = *ownShapeOf(document, layer);
        if (std::ranges::any_of(shape, [](QPointF delta) { return QPointF::dotProduct(delta, delta) > kAtRest; }))
            expression.deltas.set(layer, std::move(shape));
    }
}

}  // namespace quillo
