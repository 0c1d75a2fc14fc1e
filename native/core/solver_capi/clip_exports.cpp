// Clips of one layer while they are authored, and the curves that they are made of.
#include <limits>

#include "native/core/clip/clip_envelope.h"
#include "native/core/clip/clip_key_arrays.h"
#include "native/core/clip/clip_registry.h"
#include "native/core/clip/easing.h"
#include "native/core/solver_capi/solver_call.h"
#include "native/rigbridge.h"

using namespace Vantor::Core;

uint64_t Clip_Create() {
    // A handle of 0 is the failure answer, so callers should check for it before they use the
    // clip.
    return guardedCall(uint64_t{0}, [] { return clipRegistry().create(); });
}

void Clip_Destroy(uint64_t clip) { clipRegistry().destroy(clip); }

int32_t Clip_SetKeys(uint64_t clip, int32_t keyCount, const float* times, const int32_t* easings,
                     const int32_t* nodeCounts, const float* deltas, const float* opacities, const int32_t* visibles,
                     const int32_t* blends) {
    // The lambda captures the caller's arrays by reference. That holds because `callOn` needs the
    // lambda's answer before it can return its own.
    return callOn(findClip(clip), 0, [&](ClipSampler& sampler) {
        return setClipKeys(sampler, keyCount, times, easings, nodeCounts, deltas, opacities, visibles, blends);
    });
}

void Clip_SetTiming(uint64_t clip, const float* points, int32_t pointCount) {
    changeOn(findClip(clip), [&](ClipSampler& sampler) { sampler.setTiming({points, pointCount}); });
}

float Clip_DurationMs(uint64_t clip) {
    // 0 is also the failure answer, so a duration of 0 alone does not tell the caller that the
    // clip was found.
    return callOn(findClip(clip), 0.0f, [](ClipSampler& sampler) { return sampler.durationMs(); });
}

int32_t Clip_Sample(uint64_t clip, float time, float* deltas, int32_t pointCapacity) {
    return callOn(findClip(clip), 0, [&](ClipSampler& sampler) { return sampler.sample(time, deltas, pointCapacity); });
}

// The answer says whether anything was written: 1 after a sample, 0 for a failed call or a clip
// without keys. On 0 the outputs keep what they held, so the caller must look at the answer first.
int32_t Clip_SampleAppearance(uint64_t clip, float time, float* opacity, int32_t* visible, int32_t* blend) {
    return callOn(findClip(clip), 0, [&](ClipSampler& sampler) {
        // Leaving here keeps an empty clip apart from a sample whose fields are all unset, which
        // would answer 1 with NaN and -1 in the outputs.
        if (sampler.empty()) return 0;
        const ClipAppearanceSample sample = sampler.sampleAppearance(time);
        if (opacity) *opacity = sample.opacity.value_or(std::numeric_limits<float>::quiet_NaN());
        // Gives 1, 0 or -1. The -1 has to be chosen as an integer, since a bool could not hold it.
        if (visible) *visible = sample.visible ? *sample.visible : -1;
        if (blend) *blend = sample.blendMode.value_or(-1);
        return 1;
    });
}

float Clip_ProgressAt(uint64_t clip, float time) {
    return callOn(findClip(clip), 0.0f, [&](ClipSampler& sampler) { return sampler.progressAt(time); });
}

int32_t Clip_MovedNodes(uint64_t clip, int32_t* nodes, int32_t capacity) {
    return callOn(findClip(clip), 0, [&](ClipSampler& sampler) { return sampler.movedNodes(nodes, capacity); });
}

// Works from its arguments alone and needs no clip handle. Any `hold` other than 0 counts as true.
float Clip_Envelope(float position, float elapsed, float duration, float fade, int32_t hold) {
    return clipEnvelope(position, elapsed, duration, fade, hold != 0);
}

float Anim_Easing(int32_t easing, float fraction) { return easingValue(easing, fraction); }
