/*
 * Replaces an expression's captured state with the rig's present one, layer by layer, and leaves
 * its other fields alone.
 */
#include "app/rig/expressions/capture_expression.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/rig/commands/capture_look.h"
#include "app/rig/model/expressions/expression_keyframe.h"
#include "app/rig/model/poses/own_shape.h"

namespace quillo {

void captureRig(DocumentState& document, ExpressionKeyframe& expression) {
    constexpr double kAtRest = 1e-6;  // squared pixels
    expression.deltas.clear();
    expression.appearance = {};
    expression.clipTargets.clear();
    for (const auto& [layer, shape] : keptShapes(document)) {
        if (layerAs<PoseLayerNode>(document.layers.layerNodeById(layer))) continue;
        captureLook(document, layer, expression);
        if (shape.eyes == EyeStance::posed) continue;
        // One point off rest is enough to store the whole list. A point moved by 0.002 px gives
        // 4e-6 and counts; 0.0005 px gives 2.5e-7 and doesn't.
        if (std::ranges::any_of(shape.own, [](QPointF delta) { return QPointF::dotProduct(delta, delta) > kAtRest; }))
            expression.deltas.set(layer, shape.own);
    }
}

}  // namespace quillo
