/*
 * Finds the look values that set expressions apart. For opacity, visibility, blend mode and clip
 * targets in turn, one pass collects the layers on which expressions differ, and a second copies
 * each expression's own values for those layers. Results match the input by index.
 */
#include "app/rig/model/expressions/expression_looks.h"

namespace quillo {

namespace {

/// `valuesIn` gives the values of one look.
template <class ValuesIn>
void takeDisputed(const std::vector<ExpressionKeyframe>& expressions, std::vector<ExpressionLooks>& looks,
                  const ValuesIn& valuesIn) {
    // A copy that grows to hold the first value met for each layer. An expression without a value
    // disputes nothing: 1, 1 and none agree, while 1, 0.5 and none don't.
    auto first = valuesIn(expressions.front());
    OrderedSet<int> disputed;
    for (const ExpressionKeyframe& expression : expressions)
        for (const auto& [layer, value] : valuesIn(expression)) {
            const auto* const other = first.get(layer);
            if (!other) first.set(layer, value);
            else if (*other != value) disputed.insert(layer);
        }
    for (std::size_t i = 0; i < expressions.size(); ++i)
        for (const auto& [layer, value] : valuesIn(expressions[i]))
            if (disputed.contains(layer)) valuesIn(looks[i]).set(layer, value);
}

}  // namespace

std::vector<ExpressionLooks> looksOfExpressions(const std::vector<ExpressionKeyframe>& expressions) {
    // With nothing to differ from, a lone expression would end up without any look, so it keeps
    // all its values.
    if (expressions.size() == 1) return {{expressions.front().appearance, expressions.front().clipTargets}};
    std::vector<ExpressionLooks> looks(expressions.size());
    if (expressions.empty()) return looks;
    takeDisputed(expressions, looks, [](auto& holder) -> auto& { return holder.appearance.opacity; });
    takeDisputed(expressions, looks, [](auto& holder) -> auto& { return holder.appearance.visibility; });
    takeDisputed(expressions, looks, [](auto& holder) -> auto& { return holder.appearance.blendMode; });
    takeDisputed(expressions, looks, [](auto& holder) -> auto& { return holder.clipTargets; });
    return looks;
}

}  // namespace quillo
