/*
 * Turns the distances from a query point to the samples into weights that add up to 1. A first
 * pass sums the raw weights and looks for a hit, which ends it early; a second computes them again
 * and divides by the sum, so no buffer is needed.
 */
#include "native/core/mix/key_sample_weights.h"

#include <algorithm>

namespace Vantor::Core {

namespace {

// The square of a distance of 0.01.
constexpr double kHitDistanceSquared = 1e-4;

}  // namespace

std::int32_t computeKeySampleWeights(const float* points, std::int32_t count, float x, float y, float* weights) {
    if (!points || !weights || count < 1) return 0;
    if (count == 1) {
        weights[0] = 1;
        return 1;
    }

    // Doubles, since the fourth power of a far point's distance leaves the range of a float.
    const auto distanceSquared = [&](std::int32_t sample) {
        const double dx = double(points[2 * sample]) - x;
        const double dy = double(points[2 * sample + 1]) - y;
        return dx * dx + dy * dy;
    };
    const auto weight = [&](std::int32_t sample) {
        const double squared = distanceSquared(sample);
        // At distances 1 and 2 this gives about 1 and 1/16, which become 16/17 and 1/17.
        return 1 / (squared * squared + 1e-9);
    };

    double sum = 0;
    for (std::int32_t sample = 0; sample < count; ++sample) {
        if (distanceSquared(sample) < kHitDistanceSquared) {
            std::fill_n(weights, count, 0.0f);
            weights[sample] = 1;
            return count;
        }
        sum += weight(sample);
    }
    for (std::int32_t sample = 0; sample < count; ++sample) weights[sample] = float(weight(sample) / sum);
    return count;
}

}  // namespace Vantor::Core
