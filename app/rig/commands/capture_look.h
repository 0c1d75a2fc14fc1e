#pragma once

namespace quillo {

class DocumentState;
struct ExpressionKeyframe;
struct LayerAppearance;

/// Keeps how a layer looks at this moment.
void captureLook(DocumentState& document, int layer, LayerAppearance& appearance);
/// The same with what the layer is clipped to.
void captureLook(DocumentState& document, int layer, ExpressionKeyframe& expression);

}  // namespace quillo
