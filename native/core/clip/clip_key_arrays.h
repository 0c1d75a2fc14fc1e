// A clip's keys as the C interface passes them: one array for each part of a key.
#pragma once

#include <cstdint>

#include "native/core/clip/clip_sampler.h"

namespace Vantor::Core {

// Every key's `nodeCounts[i]` points of `deltas` follow those of the key before. An opacity of NaN, and a
// negative visibility or blend mode, leave that part out. The last four arrays may each be null.
//
// False, and nothing changes, when the count is negative or an array that is needed is null.
bool setClipKeys(ClipSampler& clip, std::int32_t keyCount, const float* times, const std::int32_t* easings,
                 const std::int32_t* nodeCounts, const float* deltas, const float* opacities,
                 const std::int32_t* visibles, const std::int32_t* blends);

}  // namespace Vantor::Core
