/*
 * Checks appearance, overrides, cage rotation and eye weights on inputs small enough to work out
 * by hand. Distances are chosen so that keyframes tie, coincide with the direction or fall just
 * inside or outside a threshold, which makes the expected numbers simple fractions.
 */
#include "native/core/pose/pose_interpolation.h"

#include <gmock/gmock.h>

#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

#include "native/core/pose/eye_pose_weights.h"

namespace Vantor::Core {
namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

TEST(PoseInterpolation, opacityBlendsAndTheRestComesFromTheNearest) {
    // The third keyframe is nearest to (0, 0) but has no value, so it must not count.
    const float directions[] = {-1, 0, 1, 0, 0.2f, 0}, opacities[] = {0, 1, kNaN};
    const std::int32_t visibles[] = {0, 1, -1}, blends[] = {-1, -1, -1};
    float opacity = 9;
    std::int32_t visible = 9, blend = 9;
    interpolatePoseAppearance(directions, 3, opacities, visibles, blends, 0, 0, &opacity, &visible, &blend);
    EXPECT_FLOAT_EQ(opacity, 0.5f);
    // The first two are equally far away, and the earlier one wins.
    EXPECT_EQ(visible, 0);
    EXPECT_EQ(blend, -1);
    interpolatePoseAppearance(directions, 3, nullptr, visibles, nullptr, 0.1f, 0, &opacity, &visible, nullptr);
    EXPECT_TRUE(std::isnan(opacity));
    EXPECT_EQ(visible, 1);
}

TEST(PoseInterpolation, overridesFadeTowardsLookingAhead) {
    const float side[] = {1, 0};
    // 600 values take five pieces of at most 128.
    std::vector<float> override(600, 10), out(600);
    interpolatePoseOverride(side, override.data(), 1, 300, 1, 0, out.data());
    EXPECT_THAT(out, testing::Each(FloatNear(10, 1e-3)));
    interpolatePoseOverride(side, override.data(), 1, 300, 0, 0, out.data());
    EXPECT_THAT(out, testing::Each(FloatNear(0, 1e-3)));

    // Within 0.05 of (0, 0), so it replaces the implied keyframe and only the 4 joins its million.
    const float ahead[] = {0, 0.04f};
    interpolatePoseOverride(ahead, override.data(), 1, 1, 0, 0.04f, out.data());
    EXPECT_FLOAT_EQ(out[0], 10 * 1e6f / (1e6f + 4));
}

TEST(PoseInterpolation, aRollTurnsTheCageAboutItsRestingCentre) {
    const float rest[] = {90, 50, 110, 50};
    float deltas[] = {1e-7f, 0, 0, 4};
    rotateCageDeltas(rest, deltas, 2, 0);
    EXPECT_THAT(deltas, ElementsAre(1e-7f, 0, 0, 4));
    rotateCageDeltas(rest, deltas, 2, std::numbers::pi_v<float> / 2);
    // The centre is (100, 50). The first point goes from (90, 50) to (100, 40), the second from
    // (110, 54) to (96, 60).
    EXPECT_THAT(deltas, Pointwise(FloatNear(1e-5), {10, -10, -14, 10}));
}

TEST(EyePoseWeights, headDirectionsShareEvenlyHoweverManyGazesTheyHave) {
    const float heads[] = {0, 0, 0.04f, 0, 0, 0, 1, 0}, gazes[] = {-1, 0, 1, 0, 0, 1, 0, 0};
    float weights[4];
    ASSERT_EQ(computeEyePoseWeights(heads, gazes, 4, 0.5f, 0, 0, 0, weights), 4);
    // Both head groups are 0.5 away and get half each; the first splits its half among three gazes
    // at distance 1.
    EXPECT_THAT(weights, Pointwise(FloatNear(1e-6), {1 / 6.0f, 1 / 6.0f, 1 / 6.0f, 0.5f}));
    computeEyePoseWeights(heads, gazes, 4, 0, 0, 1, 0, weights);
    EXPECT_NEAR(weights[1], 1, 1e-6);

    // Groups go by their first member: 0.08 is too far from 0.
    const float row[] = {0, 0, 0.04f, 0, 0.08f, 0}, still[6] = {};
    computeEyePoseWeights(row, still, 3, 0.04f, 0, 0, 0, weights);
    // The groups are 0.04 away on either side and get half each; the first has two members.
    EXPECT_THAT(std::vector(weights, weights + 3), Pointwise(FloatNear(1e-5), {0.25f, 0.25f, 0.5f}));

    // A mark to show that refused calls write nothing.
    weights[0] = 7;
    EXPECT_EQ(computeEyePoseWeights(heads, nullptr, 4, 0, 0, 0, 0, weights), 0);
    EXPECT_EQ(computeEyePoseWeights(heads, gazes, 0, 0, 0, 0, 0, weights), 0);
    EXPECT_EQ(weights[0], 7);
}

}  // namespace
}  // namespace Vantor::Core
