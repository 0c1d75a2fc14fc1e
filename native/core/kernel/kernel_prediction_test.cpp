/*
 * Checks how KernelExpressionModel blends the deltas of its keyframes for an input face, with
 * faces small enough to work out by hand. Face adds a keyframe for each given place and sets the
 * regions afterwards, because a keyframe added later makes the regions stale. Most checks call
 * predict and then read back the weights or similarities of that last prediction, so what they
 * read depends on the call before. On this base follow refusals, weights handed in directly,
 * smoothing over time, warps and allocations.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <limits>

#include "native/core/kernel/kernel_expression_model.h"
#include "native/core/testing/allocation_count_testing.h"

namespace Vantor::Core {
namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;
using Floats = std::vector<float>;

constexpr float kNan = std::numeric_limits<float>::quiet_NaN();

// One point that moves along x, one feature. Node 0 is region 0, node 1 region 2; region 1 is empty.
struct Face {
    KernelExpressionModel model;

    explicit Face(const Floats& places) {
        for (std::size_t k = 0; k < places.size(); ++k) {
            const float cloud[] = {places[k], 0, 0}, feature = 0;
            // Keyframe k moves node 0 by (k, 0) and node 1 by (10k, 1). The last value is 1 in
            // each keyframe, so its blend equals the sum of the weights and shows whether they are
            // normalised.
            const float deltas[] = {float(k), 0, 10.0f * k, 1};
            model.addKeyframe(cloud, 3, &feature, 1, deltas, 4);
        }
        const std::int32_t nodeRegion[] = {0, 2};
        EXPECT_TRUE(model.setRegions(nodeRegion, 2, 3, 40));
    }
    Floats predict(float x, double seconds = 1) {
        const float cloud[] = {x, 0, 0}, feature = 0;
        // Starts at -7 so that a value which predict leaves unwritten shows up in the comparisons.
        Floats deltas(4, -7);
        EXPECT_EQ(model.predict(cloud, 3, &feature, 1, deltas.data(), 4, seconds), 4);
        return deltas;
    }
    Floats weights(int region = 0) const {
        Floats weights(10);
        weights.resize(model.lastRegionWeights(region, weights.data(), 10));
        return weights;
    }
    Floats similarities() const {
        Floats similarities(10);
        similarities.resize(model.lastSims(similarities.data(), 10));
        return similarities;
    }
};

TEST(KernelPrediction, blendsKeyframesByDistance) {
    Face face({0, 2});  // mean squared distance 4, so distances are divided by 2
    EXPECT_THAT(face.similarities(), ElementsAre());
    // The squared distance from 0 to 2 is 4, so far is e^-2 = 0.135 and the second weight is 0.135
    // / 1.135 = 0.119. The prediction is then about (0.119, 0, 1.19, 1).
    const float far = std::exp(-4 / 2.0f);
    const float second = far / (1 + far);
    EXPECT_THAT(face.predict(0), Pointwise(FloatNear(1e-5f), Floats{second, 0, 10 * second, 1}));
    EXPECT_THAT(face.weights(), Pointwise(FloatNear(1e-6f), Floats{1 - second, second}));
    // Similarities are not normalised: a keyframe at the very place of the input gets 1, whatever
    // the others get.
    EXPECT_THAT(face.similarities(), Pointwise(FloatNear(1e-6f), Floats{1, far}));
    EXPECT_THAT(face.weights(1), ElementsAre()) << "a region without nodes";

    EXPECT_THAT(Face({5}).predict(-3), ElementsAre(0, 0, 0, 1)) << "a single keyframe always counts whole";
}

TEST(KernelPrediction, equalKeyframesGetEqualWeights) {
    for (const int count : {5, 7, 18}) {
        Floats places(count, 1.7f);
        places[0] = 0;
        Face face(places);
        for (float x = 0; x < 1; x += 0.01f) {
            face.predict(x);
            const Floats weights = face.weights();
            // Compared exactly: keyframes 1 and up lie at one place, so their weights must not
            // depend on their index, not even by rounding.
            ASSERT_THAT(Floats(weights.begin() + 1, weights.end()), testing::Each(weights[1])) << count << ", " << x;
        }
    }
}

TEST(KernelPrediction, refusesOtherSizesAndWritesNothing) {
    Face face({0, 1});
    const float input[4] = {};
    float deltas[4] = {-7, -7, -7, -7};
    // The face takes 3 cloud values, 1 feature and 4 deltas, and has 3 regions and 2 keyframes.
    // These five calls each get one of those numbers wrong.
    EXPECT_EQ(face.model.predict(input, 2, input, 1, deltas, 4), -1);
    EXPECT_EQ(face.model.predict(input, 3, input, 2, deltas, 4), -1);
    EXPECT_EQ(face.model.predict(input, 3, input, 1, deltas, 3), -1);
    EXPECT_EQ(face.model.predictFromWeights(input, 2, 2, deltas, 4), -1);
    EXPECT_EQ(face.model.predictFromWeights(input, 3, 1, deltas, 4), -1);
    // All sizes fit here, but region 1 has no nodes. lastRegionWeights reports 0 weights for such
    // a region, while this call refuses with -1.
    EXPECT_EQ(face.model.regionWeightsFor(1, input, 3, input, 1, deltas, 4), -1);
    face.model.addKeyframe(input, 3, input, 1, input, 4);
    EXPECT_EQ(face.model.predict(input, 3, input, 1, deltas, 4), -1) << "regions are stale";
    EXPECT_THAT(deltas, testing::Each(-7));
}

TEST(KernelPrediction, takesWeightsAsTheyAre) {
    Face face({0, 1});
    // Two keyframe weights for each of the three regions. Node 0 follows region 0: 2 * (1, 0) =
    // (2, 0). Node 1 follows region 2: (0, 1) + (10, 1) = (10, 2). Nothing is divided by the sum
    // of 2, and the nines of the empty region have no effect.
    const float weights[] = {0, 2, 9, 9, 1, 1};
    float deltas[4];
    ASSERT_EQ(face.model.predictFromWeights(weights, 3, 2, deltas, 4), 4);
    EXPECT_THAT(deltas, ElementsAre(2, 0, 10, 2));
    EXPECT_THAT(face.weights(), ElementsAre());
}

TEST(KernelPrediction, smoothsWeightsOverTime) {
    Face face({0, 2});
    const Floats still = face.predict(0), moved = face.predict(2);
    face.model.setWeightSmoothing(true, 0, -1);  // 0.01 Hz, whatever the speed
    // The last prediction before smoothing was at 2, yet this one is not pulled towards it: the
    // first smoothed frame takes its own weights as the start.
    EXPECT_THAT(face.predict(0, 10), Pointwise(FloatNear(1e-5f), still));
    EXPECT_THAT(face.predict(0, 11), Pointwise(FloatNear(1e-5f), still));

    // A pause of 10 s counts as 0.25 s, no time at all as 1 ms.
    float expected = still[0];
    // The first delta equals the weight of the second keyframe, so it follows the same filter. The
    // time constant is about 15.9 s, so a step of 0.25 s closes 1 / (1 + 15.9 / 0.25), or 1.5 %,
    // of the gap: from 0.119 towards 0.881 it reaches about 0.131.
    for (const auto& [seconds, step] : {std::pair{21.0, 0.25f}, {21.0, 0.001f}, {21.1, 0.1f}}) {
        const float timeConstant = 1 / (2 * 3.14159265f * 0.01f);
        expected += (moved[0] - expected) / (1 + timeConstant / step);
        EXPECT_NEAR(face.predict(2, seconds)[0], expected, 1e-5f) << seconds;
    }
    face.model.setWeightSmoothing(false, 1, 0);
    // Switching off drops the smoothed state, so the next prediction does not continue from the
    // weights at 21.1 s.
    face.model.setWeightSmoothing(true, 1, 0);
    EXPECT_THAT(face.predict(2, 22), Pointwise(FloatNear(1e-5f), moved)) << "switched on anew";
}

TEST(KernelPrediction, fastChangesPassTheSmoothing) {
    float moved[2];
    for (const int beta : {0, 5}) {
        Face face({0, 2});
        face.model.setWeightSmoothing(true, 0.1f, float(beta));
        const float before = face.predict(0, 1)[0];
        // Index 0 holds the run with beta 0, index 1 the one with beta 5. Both jump from 0 to 2
        // within 0.03 s, and only beta can make the second follow faster.
        moved[beta > 0] = face.predict(2, 1.03)[0] - before;
    }
    EXPECT_GT(moved[0], 0);
    EXPECT_GT(moved[1], 5 * moved[0]);
}

TEST(KernelPrediction, aBrokenTrackerFrameIsForgotten) {
    Face face({0, 2});
    const Floats plain = face.predict(2);
    face.model.setWeightSmoothing(true, 1, 0.05f);
    face.predict(0, 1);
    face.predict(kNan, 2);
    // A NaN that entered the smoothed weights would stay in them for good. The result equals the
    // unsmoothed one, so smoothing starts again here and does not resume from the frame at 0
    // either.
    EXPECT_THAT(face.predict(2, 3), Pointwise(FloatNear(1e-5f), plain));
    EXPECT_THAT(face.similarities(), Pointwise(FloatNear(1e-5f), Floats{std::exp(-2.0f), 1}));
}

TEST(KernelPrediction, warpsBendWeights) {
    Face face({0, 1, 2, 3});
    face.predict(0.9f);
    const Floats plain = face.weights(), alike = face.similarities();

    // Curves are x, y points from plain to bent weight: half maps 0.8 to 0.4, level gives 0.3 and
    // whole gives 1 for any weight.
    const float half[] = {0, 0, 1, 0.5f}, level[] = {0, 0.3f, 1, 0.3f}, whole[] = {0, 1, 1, 1};
    EXPECT_TRUE(face.model.setKeyframeWarp(1, half, 2));
    EXPECT_TRUE(face.model.setPairWarp(1, 3, level, 2));
    EXPECT_TRUE(face.model.setPairWarp(2, 1, level, 2));
    EXPECT_TRUE(face.model.setPairWarp(2, 0, whole, 2));
    EXPECT_FALSE(face.model.setKeyframeWarp(4, half, 2));
    EXPECT_FALSE(face.model.setPairWarp(3, 3, half, 2));
    EXPECT_FALSE(face.model.setPairWarp(3, -1, half, 2));
    face.predict(0.9f);
    EXPECT_EQ(face.weights(), plain) << "not switched on";

    face.model.setTransitionEnabled(true);
    face.predict(0.9f);
    // These make sure that both cases below occur: similarities that leave a share for the
    // keyframe's own curve, and similarities that add up to more than 1.
    ASSERT_LT(alike[3], 1);
    ASSERT_GT(alike[0] + alike[1], 1);
    Floats expected = plain;
    // Keyframe 1 takes the pair curve by its similarity to keyframe 3 and its own curve for the
    // rest. Keyframe 3 keeps its plain weight, so a pair warp bends only the first of the two.
    expected[1] = alike[3] * 0.3f + (1 - alike[3]) * 0.5f * plain[1];
    // Above 1 the pair curves are averaged by similarity, and nothing is left for the keyframe's
    // own curve.
    expected[2] = (alike[0] * 1.0f + alike[1] * 0.3f) / (alike[0] + alike[1]);
    const float sum = expected[0] + expected[1] + expected[2] + expected[3];
    for (float& weight : expected) weight /= sum;
    EXPECT_THAT(face.weights(), Pointwise(FloatNear(1e-5f), expected));

    const float nothing[] = {0, 0, 1, 0};
    // The pair curves have to go first, or keyframes 1 and 2 would keep some weight and the sum
    // would not be zero.
    face.model.clearPairWarps();
    for (int k = 0; k < 4; ++k) face.model.setKeyframeWarp(k, nothing, 2);
    face.predict(0.9f);
    EXPECT_EQ(face.weights(), plain) << "nothing left, so the plain weights";

    for (int k = 0; k < 4; ++k) EXPECT_TRUE(face.model.setKeyframeWarp(k, nullptr, 0));
    EXPECT_TRUE(face.model.setKeyframeWarp(2, level, 1));  // one point is no curve yet
    face.predict(0.9f);
    EXPECT_THAT(face.weights(), Pointwise(FloatNear(1e-6f), plain));
}

TEST(KernelPrediction, allocatesNothingPerFrame) {
    if (!kCountsAllocations) GTEST_SKIP() << "the sanitizers count allocations themselves";
    Face face({0, 1, 2, 3, 5, 8, 13});
    const float half[] = {0, 0, 1, 0.5f};
    face.model.setWeightSmoothing(true, 1, 0.05f);
    face.model.setTransitionEnabled(true);
    face.model.setPairWarp(1, 2, half, 2);
    const float weights[3 * 7] = {}, cloud[] = {1, 2, 3}, feature = 4;
    float deltas[4];
    long before = 0;
    for (int frame = 0; frame < 100; ++frame) {
        // Frame 0 may allocate its buffers; counting starts once it is done.
        if (frame == 1) before = allocationCount;
        face.model.predict(cloud, 3, &feature, 1, deltas, 4);
        face.model.predictFromWeights(weights, 3, 7, deltas, 4);
    }
    // Proves that the counter works at all, without which the equality below would mean nothing.
    EXPECT_GT(before, 0);
    EXPECT_EQ(allocationCount, before);
}

}  // namespace
}  // namespace Vantor::Core
