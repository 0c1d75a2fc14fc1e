#pragma once

#include "app/rig/model/expressions/expression_keyframe.h"

namespace quillo {

/// How an expression makes the layers look. A layer that it says nothing of keeps its own look.
struct ExpressionLooks {
    LayerAppearance appearance{};
    OrderedMap<int, std::vector<int>> clipTargets{};
};

/// By expression. Each stores how all layers looked when it was made: what all that do so agree on is none of theirs.
std::vector<ExpressionLooks> looksOfExpressions(const std::vector<ExpressionKeyframe>& expressions);

}  // namespace quillo
