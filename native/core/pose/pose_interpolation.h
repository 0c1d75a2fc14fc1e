// What pose keyframes do besides shaping their own layer. Points are x, y pairs.
#pragma once

#include <cstdint>

namespace Vantor::Core {

// A layer's looks between keyframes: opacity is blended, the rest taken from the nearest keyframe that says
// something. A keyframe that says nothing has NaN (opacity) or a negative value, and so has an output that no
// keyframe speaks for. Every array of values and every output may be null.
void interpolatePoseAppearance(const float* directions, std::int32_t keyframeCount, const float* opacities,
                               const std::int32_t* visibles, const std::int32_t* blendModes, float x, float y,
                               float* opacity, std::int32_t* visible, std::int32_t* blendMode);

// Displacements that keyframes give another layer: `pointCount` for each keyframe. They fade towards none away
// from the keyframes and when looking ahead.
void interpolatePoseOverride(const float* directions, const float* overrides, std::int32_t keyframeCount,
                             std::int32_t pointCount, float x, float y, float* out);

// Turns a deformed cage by `angle` radians about the centre of the cage at rest.
void rotateCageDeltas(const float* restPoints, float* deltas, std::int32_t pointCount, float angle);

}  // namespace Vantor::Core
