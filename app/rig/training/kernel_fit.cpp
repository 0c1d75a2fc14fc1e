/*
 * Trains a kernel in an engine made for that one call. uploadKernel() gives it keyframes and
 * regions, the fit runs with a callback that passes on progress and hears of cancelling, and the
 * results are copied out before the engine is destroyed. KernelAnswers::load() uses the same
 * upload to bring a finished fit back.
 */
#include "app/rig/training/kernel_fit.h"

namespace quillo {

namespace {

constexpr int kIterations = 400;
constexpr int kLocalPoints = 40;  // cloud points that a region looks at

struct DestroyEngine {
    const EngineBindings& bindings;
    void operator()(LiveEngine* engine) const { bindings.Engine_Destroy(engine); }
};

// Runs during the fit, while another thread may read the share or cancel, hence the atomics.
// Answers 0 once cancelled and 1 until then.
std::int32_t noteProgress(void* context, float share) {
    auto& progress = *static_cast<FitProgress*>(context);
    progress.share = share;
    return !progress.isCancelled;
}

}  // namespace

bool uploadKernel(const EngineBindings& bindings, LiveEngine* engine, const TrainedKernel& kernel) {
    bindings.KernelExprClearKeyframes(engine);
    for (const TrainedKernel::Keyframe& keyframe : kernel.keyframes) {
        const auto deltas = packKernelSampleDeltas(keyframe.target, kernel.layout);
        // A negative answer is a refusal; the keyframes added before it stay in the engine.
        if (!deltas || bindings.KernelExprAddKeyframe(engine, keyframe.cloud.data(), int(keyframe.cloud.size()),
                                                      keyframe.features.data(), int(keyframe.features.size()),
                                                      deltas->data(), int(deltas->size())) < 0)
            return false;
    }
    if (!bindings.KernelExprSetRegions(engine, kernel.nodeRegion.data(), int(kernel.nodeRegion.size()),
                                       kernel.regionCount, kLocalPoints))
        return false;
    for (const auto& [region, chosen] : kernel.cloudPoints)  // a region keeps its own choice where these are refused
        bindings.KernelExprSetRegionLocalPoints(engine, region, chosen.data(), int(chosen.size()));
    return true;
}

KernelFit fitKernel(const EngineBindings& bindings, const TrainedKernel& kernel, double selfWeight,
                    const std::shared_ptr<FitProgress>& progress) {
    const std::unique_ptr<LiveEngine, DestroyEngine> engine(bindings.Engine_Create(), DestroyEngine{bindings});
    if (!engine || !uploadKernel(bindings, engine.get(), kernel)) return {};
    bindings.KernelExprSetFitSelfWeight(engine.get(), float(selfWeight));
    KernelFit fit;
    fit.error = bindings.KernelExprFitWatched(engine.get(), kIterations, noteProgress, progress.get());
    if (progress->isCancelled) return {};
    // Asked with null first, for the size alone; a negative answer counts as nothing.
    fit.values.resize(std::size_t(std::max(bindings.KernelExprExportFit(engine.get(), nullptr, 0), 0)));
    bindings.KernelExprExportFit(engine.get(), fit.values.data(), int(fit.values.size()));
    fit.cloudPoints = kernel.cloudPoints;
    for (int region = 0; region < kernel.regionCount; ++region) {
        std::vector<int> points(std::size_t(kernel.schema.cloudPoints));
        const int count =
            bindings.KernelExprGetRegionLocalPoints(engine.get(), region, points.data(), int(points.size()));
        // A region that looks at all points, or reports none, keeps the kernel's own entry if it
        // had one. With 100 cloud points, a count of 40 is written down, while 100 and 0 are not.
        if (count < 1 || count == int(points.size())) continue;
        points.resize(std::size_t(count));
        fit.cloudPoints[region] = std::move(points);
    }
    return fit;
}

}  // namespace quillo
