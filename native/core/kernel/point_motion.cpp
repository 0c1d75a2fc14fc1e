/*
 * Finds the points whose distance from their own mean place changes along with a given motion over
 * the keyframes. The constructor does the shared work once: it turns the coordinates into a
 * centred curve of distances per point and keeps the length of that curve. mostAlike centres the
 * motion in the same way, so that the product of two curves divided by both lengths is their
 * correlation.
 */
#include "native/core/kernel/point_motion.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Vantor::Core {
namespace {

double meanOf(std::span<const float> values) {
    return std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size());
}

// Takes the mean off and returns the length of what is left.
double centre(std::span<float> values) {
    const double mean = meanOf(values);
    double squares = 0;
    for (float& value : values) {
        value = static_cast<float>(value - mean);
        squares += double(value) * value;
    }
    return std::sqrt(squares);
}

}  // namespace

PointMotion::PointMotion(std::span<const float> cloudColumns, std::size_t keyframeCount)
    : keyframeCount_(keyframeCount) {
    const std::size_t pointCount = cloudColumns.size() / keyframeCount / 3;
    travel_.resize(pointCount * keyframeCount);
    lengths_.resize(pointCount);
    for (std::size_t point = 0; point < pointCount; ++point) {
        const std::span<float> travel(&travel_[point * keyframeCount], keyframeCount);
        for (std::size_t axis = 0; axis < 3; ++axis) {
            const auto column = cloudColumns.subspan((3 * point + axis) * keyframeCount, keyframeCount);
            // A point at x = 0, 2, 4 that keeps y and z has the mean 2 and the distances 2, 0, 2,
            // which centre turns into 0.67, -1.33, 0.67.
            const double mean = meanOf(column);
            for (std::size_t k = 0; k < keyframeCount; ++k)
                travel[k] += static_cast<float>((column[k] - mean) * (column[k] - mean));
        }
        for (float& distance : travel) distance = std::sqrt(distance);
        lengths_[point] = centre(travel);
    }
}

std::vector<std::int32_t> PointMotion::mostAlike(std::span<const float> motion, std::size_t count) const {
    std::vector<float> centred(motion.begin(), motion.end());
    const double length = centre(centred);

    // Plain sums in a fixed order and rounded results, so that points that move alike tie everywhere.
    std::vector<float> scores(lengths_.size());
    for (std::size_t point = 0; point < scores.size(); ++point) {
        const float* travel = travel_.data() + point * keyframeCount_;
        double product = 0;
        for (std::size_t k = 0; k < keyframeCount_; ++k) product += double(centred[k]) * travel[k];
        // The sign is dropped, so a curve that runs exactly opposite counts as fully alike. The
        // 1e-9 gives a point that stays still a score of 0 instead of 0 / 0.
        const double score = std::abs(product) / (length * lengths_[point] + 1e-9);
        // A NaN would break the strict order that partial_sort needs; -1 lies below all real
        // scores and puts such points last.
        scores[point] = std::isfinite(score) ? static_cast<float>(score) : -1.0f;
    }

    std::vector<std::int32_t> points(scores.size());
    std::iota(points.begin(), points.end(), 0);
    count = std::min(count, points.size());
    std::partial_sort(points.begin(), points.begin() + count, points.end(), [&](std::int32_t a, std::int32_t b) {
        return scores[a] != scores[b] ? scores[a] > scores[b] : a < b;
    });
    points.resize(count);
    return points;
}

}  // namespace Vantor::Core
