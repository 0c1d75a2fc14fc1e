#pragma once

#include <atomic>

#include "app/engine/bindings/engine_bindings.h"
#include "app/rig/runtime_builder/kernel_record.h"

namespace quillo {

/// Gives an engine the keyframes and regions of a kernel, untrained. False when it refuses them.
bool uploadKernel(const EngineBindings& bindings, LiveEngine* engine, const TrainedKernel& kernel);

/// How far a training has come, for those who wait for it.
struct FitProgress {
    std::atomic<float> share{0};
    std::atomic<bool> isCancelled{false};
};

struct KernelFit {
    std::vector<float> values{};  // empty when the engine has refused the kernel, or the training was cancelled
    std::map<int, std::vector<int>> cloudPoints{};  // that each region looks at
    float error = -1;  // of predicting each keyframe from the others, in pixels; negative when unknown
};

/// Trains a kernel in an engine of its own; to be called on a worker thread.
KernelFit fitKernel(const EngineBindings& bindings, const TrainedKernel& kernel, double selfWeight,
                    const std::shared_ptr<FitProgress>& progress);

}  // namespace quillo
