/*
 * Checks the weights against values worked out by hand, then the calls that must write nothing.
 */
#include "native/core/mix/key_sample_weights.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <vector>

namespace Vantor::Core {
namespace {

using testing::ElementsAre;
using testing::FloatNear;

std::vector<float> weightsAt(float x, float y, const std::vector<float>& points) {
    // Starts at -1, which no weight can be, so an element left unwritten shows up.
    std::vector<float> weights(points.size() / 2, -1);
    const auto count = static_cast<std::int32_t>(weights.size());
    EXPECT_EQ(computeKeySampleWeights(points.data(), count, x, y, weights.data()), count);
    return weights;
}

TEST(KeySampleWeights, FallWithTheFourthPowerOfTheDistance) {
    // The distances are 1 and 2, so the raw weights stand 16 to 1.
    EXPECT_THAT(weightsAt(1, 0, {0, 0, 3, 0}), ElementsAre(FloatNear(16 / 17.f, 1e-6), FloatNear(1 / 17.f, 1e-6)));
    EXPECT_THAT(weightsAt(5, 5, {0, 0}), ElementsAre(1));
    // Both lie within a hundredth of the query.
    EXPECT_THAT(weightsAt(0, 0, {1, 1, 0.009f, 0, 0, 0}), ElementsAre(0, 1, 0));
    // The fourth power, 1e80, is beyond a float; seen from that far, both samples are equally
    // distant and share the weight.
    EXPECT_THAT(weightsAt(1e20f, 0, {0, 0, 1, 0}), ElementsAre(FloatNear(0.5f, 1e-3), FloatNear(0.5f, 1e-3)));
}

TEST(KeySampleWeights, NeedSamplesAndArrays) {
    const float points[] = {0, 0, 1, 1};
    float weights[] = {7, 7};
    EXPECT_EQ(computeKeySampleWeights(points, 0, 0, 0, weights), 0);
    EXPECT_EQ(computeKeySampleWeights(nullptr, 2, 0, 0, weights), 0);
    EXPECT_EQ(computeKeySampleWeights(points, 2, 0, 0, nullptr), 0);
    EXPECT_THAT(weights, ElementsAre(7, 7));
}

}  // namespace
}  // namespace Vantor::Core
