#include "app/rig/commands/capture_look.h"

#include "app/document/commands/layer_look_command.h"
#include "app/rig/model/expressions/expression_keyframe.h"

namespace quillo {

void captureLook(DocumentState& document, int layer, LayerAppearance& appearance) {
    const LayerLookValues look = lookOfLayer(document, layer);
    appearance.opacity.set(layer, look.opacity.value_or(1));
    appearance.visibility.set(layer, look.visible.value_or(true));
    appearance.blendMode.set(layer, look.blendMode.value_or(LayerBlendMode::normal));
}

void captureLook(DocumentState& document, int layer, ExpressionKeyframe& expression) {
    captureLook(document, layer, expression.appearance);
    expression.clipTargets.set(layer, lookOfLayer(document, layer).clipTargets.value_or(std::vector<int>()));
}

}  // namespace quillo
