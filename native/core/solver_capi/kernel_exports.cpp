// Kernel expressions: which cage deltas belong to which tracked face.
#include "native/core/engine/live_engine.h"
#include "native/core/solver_capi/solver_call.h"

using namespace Vantor::Core;

namespace {

// Passes a null engine on as a null model. Taking the member's address from a null engine would be
// undefined, so the other calls go through here or check the engine themselves.
KernelExpressionModel* kernelOf(LiveEngine* engine) { return engine ? &engine->kernelModel : nullptr; }

}  // namespace

int32_t KernelExprAddKeyframe(LiveEngine* engine, const float* cloud, int32_t cloudFloatCount, const float* features,
                              int32_t featureCount, const float* deltas, int32_t deltaFloatCount) {
    // Answers 0 for a null engine before `callOn` is reached, whose failure answer is -1, so a
    // caller can tell the two cases apart.
    if (!engine) return 0;
    return callOn(kernelOf(engine), -1, [&](auto& kernel) {
        return kernel.addKeyframe(cloud, cloudFloatCount, features, featureCount, deltas, deltaFloatCount);
    });
}

void KernelExprClearKeyframes(LiveEngine* engine) {
    changeOn(kernelOf(engine), [](auto& kernel) { kernel.clearKeyframes(); });
}

int32_t KernelExprSetRegions(LiveEngine* engine, const int32_t* nodeRegion, int32_t nodeCount, int32_t regionCount,
                             int32_t localPointCount) {
    return callOn(kernelOf(engine), 0,
                  [&](auto& kernel) { return kernel.setRegions(nodeRegion, nodeCount, regionCount, localPointCount); });
}

int32_t KernelExprSetRegionLocalPoints(LiveEngine* engine, int32_t region, const int32_t* points, int32_t count) {
    // Failure is 0 for this setter but -1 for `KernelExprGetRegionLocalPoints`, so the two answers
    // cannot be checked in the same way.
    return callOn(kernelOf(engine), 0,
                  [&](auto& kernel) { return kernel.setRegionLocalPoints(region, points, count); });
}

int32_t KernelExprGetRegionLocalPoints(LiveEngine* engine, int32_t region, int32_t* points, int32_t capacity) {
    return callOn(kernelOf(engine), -1,
                  [&](auto& kernel) { return kernel.regionLocalPoints(region, points, capacity); });
}

int32_t KernelExprGetRegionGlobalWeights(LiveEngine* engine, int32_t region, float* weights, int32_t capacity) {
    // A failure of -1 leaves 0 free to be a real answer.
    return callOn(kernelOf(engine), -1,
                  [&](auto& kernel) { return kernel.regionGlobalWeights(region, weights, capacity); });
}

int32_t KernelExprExportFit(LiveEngine* engine, float* values, int32_t capacity) {
    // Failure is -1 here and 0 in `KernelExprImportFit`, so code that saves a fit and loads it
    // again needs a different check for each half.
    return callOn(kernelOf(engine), -1, [&](auto& kernel) { return kernel.exportFit(values, capacity); });
}

int32_t KernelExprImportFit(LiveEngine* engine, const float* values, int32_t count) {
    return callOn(kernelOf(engine), 0, [&](auto& kernel) { return kernel.importFit(values, count); });
}

// The `&&` both guards the null engine and turns the answer into exactly 0 or 1.
int32_t KernelExprIsReady(LiveEngine* engine) { return engine && engine->kernelModel.isReady(); }

// Each output may be null, and a null engine gives counts of 0. The counts are written whatever
// the answer is: it only tells whether the model is ready, so an answer of 0 does not make them
// void.
int32_t KernelExprGetInfo(LiveEngine* engine, int32_t* keyframeCount, int32_t* regionCount, int32_t* featureCount) {
    if (keyframeCount) *keyframeCount = engine ? engine->kernelModel.keyframeCount() : 0;
    if (regionCount) *regionCount = engine ? engine->kernelModel.regionCount() : 0;
    if (featureCount) *featureCount = engine ? engine->kernelModel.featureCount() : 0;
    return KernelExprIsReady(engine);
}

void KernelExprSetFitSelfWeight(LiveEngine* engine, float weight) {
    // Calls the model directly, so the engine is checked here; a null one is ignored.
    if (engine) engine->kernelModel.setFitSelfWeight(weight);
}

float KernelExprFitMetric(LiveEngine* engine, int32_t iterations) {
    // The failure answer is negative, so callers should test for it before they compare or show
    // the metric.
    return callOn(kernelOf(engine), -1.0f, [&](auto& kernel) { return kernel.fitMetric(iterations); });
}

float KernelExprFitWatched(LiveEngine* engine, int32_t iterations, KernelExprProceed proceed, void* context) {
    return callOn(kernelOf(engine), -1.0f, [&](auto& kernel) {
        // The fit goes on while the callback gives anything but 0; an answer of 0 becomes false.
        // Without a callback the answer is true each time, so nothing asks the fit to stop.
        // `context` is passed back as it came and must stay valid until this call returns.
        return kernel.fitMetric(iterations, [&](float share) { return !proceed || proceed(context, share) != 0; });
    });
}

// The cloud and features are given in the same form as to `KernelExprAddKeyframe`, but here
// `deltas` is the output, with its room in `floatCapacity`.
int32_t KernelExprPredict(LiveEngine* engine, const float* cloud, int32_t cloudFloatCount, const float* features,
                          int32_t featureCount, float* deltas, int32_t floatCapacity) {
    return callOn(kernelOf(engine), -1, [&](auto& kernel) {
        return kernel.predict(cloud, cloudFloatCount, features, featureCount, deltas, floatCapacity);
    });
}

int32_t KernelExprPredictFromWeights(LiveEngine* engine, const float* weights, int32_t regionCount,
                                     int32_t keyframeCount, float* deltas, int32_t floatCapacity) {
    return callOn(kernelOf(engine), -1, [&](auto& kernel) {
        // No cloud or features take part: the caller brings the weights, so they can be read with
        // `KernelExprGetRegionWeights`, changed, and turned into deltas here. Both counts go along
        // so that the model knows the extent of the weights.
        return kernel.predictFromWeights(weights, regionCount, keyframeCount, deltas, floatCapacity);
    });
}

int32_t KernelExprGetRegionWeights(LiveEngine* engine, int32_t region, const float* cloud, int32_t cloudFloatCount,
                                   const float* features, int32_t featureCount, float* weights, int32_t capacity) {
    return callOn(kernelOf(engine), -1, [&](auto& kernel) {
        // Asks for the weights of the cloud and features given here, whereas
        // `KernelExprGetLastRegionWeights` takes neither and reads what the model kept.
        return kernel.regionWeightsFor(region, cloud, cloudFloatCount, features, featureCount, weights, capacity);
    });
}

int32_t KernelExprGetLastRegionWeights(LiveEngine* engine, int32_t region, float* weights, int32_t capacity) {
    // Failure is 0 here, not -1 as in `KernelExprGetRegionWeights`, so a check for a negative
    // answer would miss it.
    return callOn(kernelOf(engine), 0,
                  [&](auto& kernel) { return kernel.lastRegionWeights(region, weights, capacity); });
}

int32_t KernelExprGetLastSims(LiveEngine* engine, float* similarities, int32_t capacity) {
    return callOn(kernelOf(engine), 0, [&](auto& kernel) { return kernel.lastSims(similarities, capacity); });
}

void KernelExprSetWeightSmoothing(LiveEngine* engine, int32_t enabled, float minCutoff, float beta) {
    // Any `enabled` other than 0 turns smoothing on. The two numbers are passed along even when it
    // is turned off.
    changeOn(kernelOf(engine), [&](auto& kernel) { kernel.setWeightSmoothing(enabled != 0, minCutoff, beta); });
}

void KernelExprSetTransitionEnabled(LiveEngine* engine, int32_t enabled) {
    if (engine) engine->kernelModel.setTransitionEnabled(enabled != 0);
}

int32_t KernelExprSetKeyframeWarp(LiveEngine* engine, int32_t keyframe, const float* points, int32_t pointCount) {
    return callOn(kernelOf(engine), 0,
                  [&](auto& kernel) { return kernel.setKeyframeWarp(keyframe, points, pointCount); });
}

int32_t KernelExprSetPairWarp(LiveEngine* engine, int32_t keyframe, int32_t source, const float* points,
                              int32_t pointCount) {
    // The warp is set for a keyframe together with a source, while `KernelExprSetKeyframeWarp`
    // names a keyframe alone. `KernelExprClearPairWarps` clears those set here.
    return callOn(kernelOf(engine), 0,
                  [&](auto& kernel) { return kernel.setPairWarp(keyframe, source, points, pointCount); });
}

void KernelExprClearPairWarps(LiveEngine* engine) {
    changeOn(kernelOf(engine), [](auto& kernel) { kernel.clearPairWarps(); });
}
