/*
 * Weighs keyframes by the inverse square of their distance to a direction. Appearance either
 * averages with these weights or keeps the value with the largest one, passing over keyframes
 * without a value. Overrides are averaged too, but against extra weight for no displacement, which
 * pulls them to zero. The cage rotation stands apart: it uses no keyframes and rewrites the deltas
 * in place.
 */
#include "native/core/pose/pose_interpolation.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <limits>

namespace Vantor::Core {

namespace {

// How much a keyframe counts at a direction; a million when it is there.
double nearness(const float* direction, double x, double y) {
    const double dx = direction[0] - x, dy = direction[1] - y;
    return 1 / (dx * dx + dy * dy + 1e-6);
}

// What the nearest keyframe says that says something; -1 for none.
std::int32_t nearestValue(const float* directions, std::int32_t count, const std::int32_t* values, float x, float y) {
    std::int32_t value = -1;
    double nearest = 0;
    for (std::int32_t i = 0; values && i < count; ++i) {
        if (values[i] < 0) continue;
        const double weight = nearness(directions + 2 * std::ptrdiff_t(i), x, y);
        // A tie keeps the earlier keyframe, and a NaN weight never wins.
        if (!(weight > nearest)) continue;
        nearest = weight;
        value = values[i];
    }
    return value;
}

float blendedOpacity(const float* directions, std::int32_t count, const float* opacities, float x, float y) {
    double sum = 0, weights = 0;
    for (std::int32_t i = 0; opacities && i < count; ++i) {
        // One NaN would spoil the result, so its keyframe stays out of both sums and the others
        // share the whole weight.
        if (std::isnan(opacities[i])) continue;
        const double weight = nearness(directions + 2 * std::ptrdiff_t(i), x, y);
        sum += weight * opacities[i];
        weights += weight;
    }
    return weights > 0 ? float(sum / weights) : std::numeric_limits<float>::quiet_NaN();
}

}  // namespace

void interpolatePoseAppearance(const float* directions, std::int32_t keyframeCount, const float* opacities,
                               const std::int32_t* visibles, const std::int32_t* blendModes, float x, float y,
                               float* opacity, std::int32_t* visible, std::int32_t* blendMode) {
    // A count of 0 leads both helpers to their answers for no keyframe, so the outputs are still
    // written.
    if (!directions) keyframeCount = 0;
    if (opacity) *opacity = blendedOpacity(directions, keyframeCount, opacities, x, y);
    if (visible) *visible = nearestValue(directions, keyframeCount, visibles, x, y);
    if (blendMode) *blendMode = nearestValue(directions, keyframeCount, blendModes, x, y);
}

void interpolatePoseOverride(const float* directions, const float* overrides, std::int32_t keyframeCount,
                             std::int32_t pointCount, float x, float y, float* out) {
    if (!out || pointCount <= 0) return;
    // The sums then stay 0 and the output is filled with zeros rather than left as it was.
    if (!directions || !overrides) keyframeCount = 0;

    // With one keyframe at (1, 0) and the direction (0.5, 0), this 4, the keyframe's 4 and another
    // 4 for looking ahead make 12, so a third of the displacement remains.
    double weights = 4;  // of no displacement anywhere
    bool looksAhead = false;
    for (std::int32_t i = 0; i < keyframeCount; ++i) {
        const float* direction = directions + 2 * std::ptrdiff_t(i);
        weights += nearness(direction, x, y);
        // A keyframe this close to (0, 0) stands for looking ahead, so none is added below.
        looksAhead |= std::hypot(double(direction[0]), double(direction[1])) < 0.05;
    }
    // Unless the artist made one, there is a keyframe without displacement for looking ahead.
    constexpr float kAhead[2] = {0, 0};
    if (!looksAhead) weights += nearness(kAhead, x, y);

    // In pieces, to sum in double precision without room for all points.
    std::array<double, 128> sums;
    const std::ptrdiff_t values = 2 * std::ptrdiff_t(pointCount);
    for (std::ptrdiff_t from = 0; from < values; from += std::ssize(sums)) {
        const std::ptrdiff_t count = std::min(std::ssize(sums), values - from);
        sums.fill(0);
        for (std::int32_t i = 0; i < keyframeCount; ++i) {
            // Worked out again for each piece, which spares a buffer of weights; it must match the
            // weight counted in the divisor above.
            const double weight = nearness(directions + 2 * std::ptrdiff_t(i), x, y);
            const float* displacement = overrides + i * values + from;
            for (std::ptrdiff_t k = 0; k < count; ++k) sums[k] += weight * displacement[k];
        }
        for (std::ptrdiff_t k = 0; k < count; ++k) out[from + k] = float(sums[k] / weights);
    }
}

void rotateCageDeltas(const float* restPoints, float* deltas, std::int32_t pointCount, float angle) {
    if (!restPoints || !deltas || pointCount < 1) return;
    const std::ptrdiff_t values = 2 * std::ptrdiff_t(pointCount);
    double centreX = 0, centreY = 0;
    for (std::ptrdiff_t i = 0; i < values; i += 2) {
        centreX += restPoints[i] / double(pointCount);
        centreY += restPoints[i + 1] / double(pointCount);
    }
    // A rotation R takes the delta d of a point that rests at r from the centre to R d + (R - 1) r.
    const double c = std::cos(double(angle)), s = std::sin(double(angle));
    for (std::ptrdiff_t i = 0; i < values; i += 2) {
        const double restX = restPoints[i] - centreX, restY = restPoints[i + 1] - centreY;
        // Both are read before either is written, since the new y needs the old x.
        const double x = deltas[i], y = deltas[i + 1];
        // At angle 0 the factors c - 1 and s are 0, so the deltas come back as they were.
        deltas[i] = float(c * x - s * y + (c - 1) * restX - s * restY);
        deltas[i + 1] = float(s * x + c * y + s * restX + (c - 1) * restY);
    }
}

}  // namespace Vantor::Core
