/*
 * Drives the model through its public calls and pins what it accepts, refuses and leaves
 * unchanged. Small helpers turn vectors into the pointer and count arguments and build a model
 * whose keyframes lie on a line, so that expected numbers can be worked out by hand. The exported
 * fit is the main probe: the tests read starting values from it, plant marks in it and compare it
 * before and after a refused call. That ties them to the order of its floats, so a change of the
 * export layout means changing the indices here.
 */
#include "native/core/kernel/kernel_expression_model.h"

#include <gmock/gmock.h>

#include <cmath>
#include <limits>
#include <numeric>

namespace Vantor::Core {
namespace {

using testing::Each;
using testing::ElementsAre;
using Floats = std::vector<float>;
using Indices = std::vector<std::int32_t>;

// Gives empty lists a valid address, since data() of an empty vector may be null and the model
// refuses null even for a count of 0.
const float kNone = 0;

std::int32_t add(KernelExpressionModel& model, const Floats& cloud, const Floats& features, const Floats& deltas) {
    const auto data = [](const Floats& list) { return list.empty() ? &kNone : list.data(); };
    return model.addKeyframe(data(cloud), int(cloud.size()), data(features), int(features.size()), data(deltas),
                             int(deltas.size()));
}

bool setRegions(KernelExpressionModel& model, const Indices& nodeRegion, int regionCount, int localPoints = 40) {
    return model.setRegions(nodeRegion.data(), int(nodeRegion.size()), regionCount, localPoints);
}

// The buffer has room for more points than these small models have. A result of -1 becomes an
// empty list, because a negative size passed to resize would turn into a huge one.
Indices localPoints(const KernelExpressionModel& model, int region) {
    Indices points(100);
    const int count = model.regionLocalPoints(region, points.data(), 100);
    points.resize(std::max(count, 0));
    return points;
}

// Asks for the length with a null buffer, then fills one of exactly that length. The model must
// have a fit: the -1 returned without one would become an enormous vector size.
Floats exported(const KernelExpressionModel& model) {
    Floats fit(model.exportFit(nullptr, 0));
    EXPECT_EQ(model.exportFit(fit.data(), int(fit.size())), int(fit.size()));
    return fit;
}

// Two cloud points, one feature, two nodes: the second one never moves.
KernelExpressionModel smallModel(int keyframes = 3) {
    KernelExpressionModel model;
    for (int k = 0; k < keyframes; ++k) {
        // Keyframe 2, for example, has cloud x 2, feature 4 and its first node at (6, 8).
        const float t = float(k);
        add(model, {t, 0, 0, 0, 1, 0}, {2 * t}, {3 * t, 4 * t, 0, 0});
    }
    return model;
}

TEST(KernelKeyframes, theFirstFixesTheSizes) {
    KernelExpressionModel model;
    // Five floats make 5 / 2 = 2 nodes, and from then on a keyframe must bring exactly 4, so the
    // same call fails when repeated.
    EXPECT_EQ(add(model, {1, 2, 3}, {}, {1, 2, 3, 4, 5}), 0);
    EXPECT_EQ(model.nodeCount(), 2);
    EXPECT_EQ(add(model, {1, 2, 3}, {}, {1, 2, 3, 4, 5}), -1);
    EXPECT_EQ(add(model, {1, 2, 3}, {7}, {1, 2, 3, 4}), -1);
    EXPECT_EQ(add(model, {1, 2}, {}, {1, 2, 3, 4}), -1);
    // The null feature array alone causes the refusal. The cloud pointer has one float behind it,
    // not three, so nothing may be read before the arguments are checked.
    EXPECT_EQ(model.addKeyframe(&kNone, 3, nullptr, 0, &kNone, 4), -1);
    EXPECT_EQ(model.addKeyframe(&kNone, -3, &kNone, 0, &kNone, 4), -1);
    EXPECT_EQ(add(model, {1, 2, 3}, {}, {1, 2, 3, 4}), 1);
    model.clearKeyframes();
    // After clearing, other sizes are accepted and the index starts at 0 again, even without any
    // cloud points.
    EXPECT_EQ(add(model, {}, {7}, {1, 2}), 0);
}

TEST(KernelRegions, refuseWhatDoesNotFit) {
    KernelExpressionModel empty;
    EXPECT_FALSE(setRegions(empty, {}, 1));

    KernelExpressionModel model = smallModel();
    // In order: too few nodes, no regions, a negative region, region 1 where only 0 exists, and a
    // negative number of local points.
    const struct {
        Indices nodeRegion;
        int regionCount, localPoints;
    } refused[] = {{{0}, 1, 40}, {{0, 0}, 0, 40}, {{0, -1}, 1, 40}, {{0, 1}, 1, 40}, {{0, 0}, 1, -1}};
    for (const auto& each : refused) {
        // Valid regions come first in each round, so that the -1 below shows that a refused call
        // also drops the fit that was there before.
        ASSERT_TRUE(setRegions(model, {0, 0}, 1));
        EXPECT_FALSE(setRegions(model, each.nodeRegion, each.regionCount, each.localPoints));
        EXPECT_FALSE(model.isReady());
        EXPECT_EQ(model.exportFit(nullptr, 0), -1);
    }
}

TEST(KernelRegions, lookAtThePointsThatMoveWithThem) {
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    // Distances from the mean place: 0 and 3 go with the first node and tie, 1 is broken, 2 goes with the second.
    const float first[] = {0, 0, 6}, second[] = {6, 0, 0};
    KernelExpressionModel model;
    for (int k = 0; k < 3; ++k)
        add(model, {first[k], 0, 0, nan, 0, 0, 0, 0, second[k], first[k], 0, 0}, {}, {0, first[k], second[k], 0});

    ASSERT_TRUE(setRegions(model, {0, 1}, 2, 3));
    EXPECT_THAT(localPoints(model, 0), ElementsAre(0, 3, 2));
    EXPECT_THAT(localPoints(model, 1), ElementsAre(2, 0, 3));
    ASSERT_TRUE(setRegions(model, {0, 1}, 2, 4));
    EXPECT_THAT(localPoints(model, 1), ElementsAre(0, 1, 2, 3)) << "all points, in order";
}

TEST(KernelRegions, startFromTheMeanDistanceOfKeyframes) {
    KernelExpressionModel model = smallModel();
    ASSERT_TRUE(setRegions(model, {0, 0}, 2));
    // Squared distances of the pairs: 1, 1, 4 in the cloud, 4, 4, 16 in the feature.
    const Floats fit = exported(model);
    // Four floats describe the model. The first region has 4 of its own, 6 weights for two points,
    // 1 for the feature and 3 keyframe biases; the region without nodes has just its 4.
    ASSERT_EQ(fit.size(), 4u + (4 + 6 + 1 + 3) + 4);
    EXPECT_THAT(Floats(fit.begin(), fit.begin() + 6), ElementsAre(1, 2, 1, 3, 6, 3));
    // The scale is half the mean squared distance: (1 + 1 + 4) / 3 / 2 = 1 for the cloud, (4 + 4 +
    // 16) / 3 / 2 = 4 for the feature.
    EXPECT_FLOAT_EQ(fit[6], std::log(1.0f));
    EXPECT_FLOAT_EQ(fit[7], std::log(4.0f));
    EXPECT_THAT(Floats(fit.begin() + 8, fit.end()), Each(0));

    KernelExpressionModel single = smallModel(1);
    ASSERT_TRUE(setRegions(single, {0, 0}, 1));
    // A single keyframe has no pairs to average, and the scale starts at 0.5.
    EXPECT_FLOAT_EQ(exported(single)[6], std::log(0.5f));

    ASSERT_TRUE(setRegions(model, {0, 0}, 1, 0));
    EXPECT_FLOAT_EQ(exported(model)[6], std::log(1e-6f)) << "no local points";
}

TEST(KernelRegions, pointsChosenByHandStartTheFitAnew) {
    KernelExpressionModel model = smallModel();
    const std::int32_t point = 1, outside = 2;
    EXPECT_FALSE(model.setRegionLocalPoints(0, &point, 1)) << "no regions yet";
    ASSERT_TRUE(setRegions(model, {0, 0}, 2));
    Floats fit = exported(model);
    // Index 8 is the region's first weight, which starts at 0. The 5 marks the fit, so that a
    // restart can be told from a refusal.
    fit[8] = 5;
    ASSERT_TRUE(model.importFit(fit.data(), int(fit.size())));
    EXPECT_FALSE(model.setRegionLocalPoints(0, &outside, 1));
    EXPECT_FALSE(model.setRegionLocalPoints(2, &point, 1));
    EXPECT_FALSE(model.setRegionLocalPoints(0, &point, 0));
    EXPECT_EQ(exported(model), fit);

    EXPECT_TRUE(model.setRegionLocalPoints(0, &point, 1));
    EXPECT_THAT(localPoints(model, 0), ElementsAre(1));
    EXPECT_EQ(exported(model)[8], 0);
    float weight = 0;
    EXPECT_EQ(model.regionGlobalWeights(1, &weight, 1), -1) << "a region without nodes has no fit";
    EXPECT_TRUE(model.setRegionLocalPoints(1, &point, 1)) << "but can be given one";
    EXPECT_EQ(model.regionGlobalWeights(1, &weight, 1), 1);
    EXPECT_EQ(weight, 1);
}

TEST(KernelFit, refusesFitsOfOtherModels) {
    KernelExpressionModel model = smallModel();
    ASSERT_TRUE(setRegions(model, {0, 1}, 2));
    const Floats fit = exported(model);
    // One float too short: the full length is still returned, and the -7 values show that nothing
    // was written.
    Floats shortBuffer(fit.size() - 1, -7);
    EXPECT_EQ(model.exportFit(shortBuffer.data(), int(shortBuffer.size())), int(fit.size()));
    EXPECT_THAT(shortBuffer, Each(-7));

    EXPECT_FALSE(model.importFit(fit.data(), int(fit.size()) - 1));
    const std::size_t heads[] = {0, 1, 2, 3, 4, 5, 18, 19};  // 18: the second region's
    for (const std::size_t head : heads)
        for (const float wrong : {fit[head] + 1, 1e30f, -1e30f, std::numeric_limits<float>::quiet_NaN()}) {
            Floats other = fit;
            // Changes a value that is valid in itself, ahead of the second region's head at 18. If
            // the import stored the first region before checking the second, the final comparison
            // would find the 99.
            other[6] = 99;
            other[head] = wrong;
            EXPECT_FALSE(model.importFit(other.data(), int(other.size()))) << head << ": " << wrong;
        }
    EXPECT_EQ(exported(model), fit);
}

// Files of about 1 MB that would make regions, fits or warps of gigabytes.
TEST(KernelSizes, aSmallFileCannotAskForMuchMemory) {
    {
        KernelExpressionModel model;  // every node a region that looks at all points
        ASSERT_EQ(add(model, Floats(3 * 40'000), {}, Floats(2 * 40'000)), 0);
        Indices nodeRegion(40'000);
        std::iota(nodeRegion.begin(), nodeRegion.end(), 0);
        EXPECT_FALSE(setRegions(model, nodeRegion, 40'000));
        EXPECT_FALSE(setRegions(model, nodeRegion, std::numeric_limits<std::int32_t>::max()));
    }
    {
        KernelExpressionModel model;  // many keyframes, and points given to many empty regions
        for (int k = 0; k < 20'000; ++k) add(model, {0, 0, 0}, {}, {0, 0});
        ASSERT_TRUE(setRegions(model, {0}, 10'000));
        const std::int32_t point = 0;
        int given = 0;
        // Each success adds 1. A fit holds one bias per keyframe, 20'000 floats even for one
        // point, so 200 of them would already take 4 million floats.
        for (int region = 0; region < 10'000; ++region) given += model.setRegionLocalPoints(region, &point, 1);
        EXPECT_LT(given, 200);
        EXPECT_TRUE(model.setRegionLocalPoints(0, &point, 1)) << "a region's own share is free again";

        const Floats curve(2 * 1000, 0.5f);  // one curve for every pair
        int set = 0;
        // All 19'999 curves together would be about 40 million floats, so the model must start
        // refusing before half of them are set.
        for (int k = 1; k < 20'000; ++k) set += model.setPairWarp(k, 0, curve.data(), 1000);
        EXPECT_LT(set, 10'000);
        // Setting a pair that already has a curve must still work at the limit, and clearing must
        // make room for the last pair.
        EXPECT_TRUE(model.setPairWarp(1, 0, curve.data(), 1000));
        model.clearPairWarps();
        EXPECT_TRUE(model.setPairWarp(19'999, 0, curve.data(), 1000));
    }
    {
        KernelExpressionModel model;  // a large but honest rig
        for (int k = 0; k < 200; ++k) add(model, Floats(3 * 1220, float(k)), Floats(52), Floats(2 * 1000));
        Indices nodeRegion(1000);
        // Spreads the nodes evenly, 10 to a region. With all 1220 points each region has 3660
        // cloud weights, 366'000 in total, which the limits must still allow.
        for (int node = 0; node < 1000; ++node) nodeRegion[node] = node % 100;
        EXPECT_TRUE(setRegions(model, nodeRegion, 100, 1220));
    }
}

}  // namespace
}  // namespace Vantor::Core
