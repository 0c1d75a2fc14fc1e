#pragma once

#include <vector>

namespace quillo {

class EngineSessionHolder;
struct KernelSample;
struct KernelSchema;

/// How much each trained keyframe counts in one region for a sample, by the kernel that the session's
/// engine holds. Empty when it can't tell, or when the sample doesn't fit the kernel's `schema`.
std::vector<float> regionWeightsFor(const EngineSessionHolder& session, const KernelSchema& schema,
                                    const KernelSample& sample, int region, int keyframeCount);

}  // namespace quillo
