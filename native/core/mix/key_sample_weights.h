#pragma once

#include <cstdint>

namespace Vantor::Core {

// How much each of `count` samples, placed at x, y pairs, counts at (x, y): nearer ones more, together 1,
// and a sample that is hit alone. Returns `count`, or 0 with nothing written when there are no samples or an
// array is null.
std::int32_t computeKeySampleWeights(const float* points, std::int32_t count, float x, float y, float* weights);

}  // namespace Vantor::Core
