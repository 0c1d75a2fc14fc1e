/*
 * Asks the session's kernel how strongly a tracked face resembles each trained keyframe in one
 * region, after checking that the engine exists and that the sample was taken with the expected
 * schema.
 */
#include "app/engine/session/kernel_region_weights.h"

#include <algorithm>

#include "app/engine/session/engine_session_holder.h"
#include "app/engine/session/live_drive_request.h"

namespace quillo {

std::vector<float> regionWeightsFor(const EngineSessionHolder& session, const KernelSchema& schema,
                                    const KernelSample& sample, int region, int keyframeCount) {
    if (!session.engine() || keyframeCount < 1 || sample.schema != schema) return {};
    std::vector<float> weights(keyframeCount);
    const int written = session.bindings().KernelExprGetRegionWeights(
        session.engine(), region, sample.cloudPoints.data(), int(sample.cloudPoints.size()), sample.features.data(),
        int(sample.features.size()), weights.data(), keyframeCount);
    // The return value decides how many weights count: a negative one gives an empty list, and one
    // above keyframeCount can't stretch the list with made-up zeros.
    weights.resize(std::clamp(written, 0, keyframeCount));
    return weights;
}

}  // namespace quillo
