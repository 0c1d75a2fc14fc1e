/*
 * Tests the lasso with a notched outline: (1, 5) has three edges to its right, (5, 5) in the notch
 * two.
 */
#include "app/tools/common/cage_gesture.h"

#include <gmock/gmock.h>

namespace quillo {

TEST(Lasso, HoldsWhatItRunsAround) {
    const std::vector<QPointF> bent{{0, 0}, {10, 0}, {10, 10}, {5, 2}, {0, 10}};
    EXPECT_TRUE(isInLasso(bent, {1, 5}));
    EXPECT_FALSE(isInLasso(bent, {5, 5})) << "in the notch";
    EXPECT_FALSE(isInLasso(std::span(bent).first(2), {5, 0}));
}

}  // namespace quillo
