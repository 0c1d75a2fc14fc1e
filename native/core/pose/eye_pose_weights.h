#pragma once

#include <cstdint>

namespace Vantor::Core {

// How much each eye keyframe counts for a head direction and a gaze: positive, together 1. Keyframes of one
// head direction share what that direction gets, however many they are.
//
// `heads` and `gazes` hold x, y for each keyframe. Returns the count, or 0 with nothing written when there is no
// keyframe or an array is null.
std::int32_t computeEyePoseWeights(const float* heads, const float* gazes, std::int32_t count, float headX,
                                   float headY, float gazeX, float gazeY, float* weights);

}  // namespace Vantor::Core
