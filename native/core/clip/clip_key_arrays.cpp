/*
 * Gathers parallel arrays into whole keys and hands them to the sampler in one step. The arguments
 * are checked first, so a refused call leaves the clip's old keys in place.
 */
#include "native/core/clip/clip_key_arrays.h"

#include <algorithm>
#include <cmath>

namespace Vantor::Core {

bool setClipKeys(ClipSampler& clip, std::int32_t keyCount, const float* times, const std::int32_t* easings,
                 const std::int32_t* nodeCounts, const float* deltas, const float* opacities,
                 const std::int32_t* visibles, const std::int32_t* blends) {
    if (keyCount < 0 || (keyCount > 0 && (!times || !easings || !nodeCounts))) return false;
    std::vector<ClipSamplerKey> keys(static_cast<std::size_t>(keyCount));
    for (std::int32_t i = 0; i < keyCount; ++i) {
        ClipSamplerKey& key = keys[i];
        key.time = times[i];
        key.easing = easings[i];
        if (deltas) {
            // `deltas` moves on by two floats per point, so the next key starts where this one
            // ends. A negative count is taken as 0: counts of -1 and 3 give the second key the
            // first six floats.
            const float* end = deltas + 2 * std::ptrdiff_t(std::max(nodeCounts[i], 0));
            key.deltas.assign(deltas, end);
            deltas = end;
        }
        if (opacities && !std::isnan(opacities[i])) key.appearance.opacity = opacities[i];
        if (visibles && visibles[i] >= 0) key.appearance.visible = visibles[i] != 0;
        if (blends && blends[i] >= 0) key.appearance.blendMode = blends[i];
    }
    clip.setKeys(std::move(keys));
    return true;
}

}  // namespace Vantor::Core
