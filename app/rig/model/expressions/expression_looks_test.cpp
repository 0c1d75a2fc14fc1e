/*
 * Compares three expressions that partly agree, then one on its own, to pin down which look values
 * are kept.
 */
#include "app/rig/model/expressions/expression_looks.h"

#include <gmock/gmock.h>

namespace quillo {

TEST(ExpressionLooks, WhatAllExpressionsAgreeOnIsNoneOfTheirs) {
    ExpressionKeyframe base{.appearance = {.opacity = {{1, 1}, {2, 1}},
                                           .visibility = {{1, true}, {2, true}},
                                           .blendMode = {{1, LayerBlendMode::add}}},
                            .clipTargets = {{1, {}}, {2, {1}}}};
    // "smile" differs from "base" in layer 1's visibility and layer 2's clip targets; "partial"
    // knows only a value that the others share.
    ExpressionKeyframe smile = base, partial{.appearance = {.visibility = {{2, true}}}};
    smile.appearance.visibility.set(1, false);
    smile.clipTargets.set(2, {});

    const std::vector<ExpressionLooks> looks = looksOfExpressions({base, smile, partial});
    EXPECT_EQ(looks[0].appearance, (LayerAppearance{.visibility = {{1, true}}}));
    EXPECT_EQ(looks[0].clipTargets, (OrderedMap<int, std::vector<int>>{{2, {1}}}));
    EXPECT_EQ(looks[1].appearance, (LayerAppearance{.visibility = {{1, false}}}));
    // An empty target list is a value that differs from {1}, so it is kept as an entry.
    EXPECT_EQ(looks[1].clipTargets, (OrderedMap<int, std::vector<int>>{{2, {}}}));
    // Having no value for layer 1 neither adds one here nor settles the dispute between the
    // others.
    EXPECT_EQ(looks[2].appearance, LayerAppearance());

    EXPECT_EQ(looksOfExpressions({base})[0].appearance, base.appearance) << "alone, it has them all";
}

}  // namespace quillo
