#pragma once

namespace quillo {

class DocumentState;
struct ExpressionKeyframe;

/// Gives the expression the rig's present state: how the artist has shaped the layers, and their looks. Head poses take
/// no part, and a layer at rest has no deltas; nor have eyes that are as their keyframes make them.
void captureRig(DocumentState& document, ExpressionKeyframe& expression);

}  // namespace quillo
