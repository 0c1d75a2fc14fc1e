// The first stages of a frame: parameters and clips move on and tell the mixer what they want of each layer.
#include <algorithm>
#include <cmath>

#include "native/core/clip/clip_envelope.h"
#include "native/core/engine/live_engine.h"
#include "native/core/mix/key_sample_weights.h"
#include "native/core/runtime/frame_plan.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

// Parameters at or below this value have no effect, and those as near to their target are there.
constexpr float kParameterStep = 0.0005f;

}  // namespace

// --- Parameters -----------------------------------------------------------------------------------

void RuntimeModel::easeParameters(float dtMs) {
    for (std::size_t i = 0; i < parameterStates_.size(); ++i) {
        ParameterState& parameter = parameterStates_[i];
        const float way = parameter.target - parameter.current;
        if (std::abs(way) < kParameterStep) {
            // One that another model handed on has a value, but did not contribute yet.
            const bool idle = parameter.current > kParameterStep && parameter.touchedLayers.empty();
            // A parameter that has arrived leaves the mixer alone, so a held value costs no new
            // mix.
            if (way == 0 && !idle) continue;
            parameter.current = parameter.target;
        } else {
            const float easeMs = data_.parameters[i].easeMs;
            // With an ease of 100 ms, a frame of 100 ms goes half of the way and the next one half
            // of the rest: 0, 0.5, 0.75 towards 1. The share stays below 1, so a long frame cannot
            // overshoot. Without an ease time, or in a frame of no length, the value jumps to its
            // target.
            if (easeMs > 0 && dtMs > 0) parameter.current += way * (1 - 1 / (dtMs / easeMs + 1));
            else parameter.current = parameter.target;
        }
        applyParameter(static_cast<std::int32_t>(i));
    }
}

void RuntimeModel::applyParameter(std::int32_t index) {
    ParameterState& parameter = parameterStates_[index];
    const ParameterRecord& record = data_.parameters[index];
    ContributorMixer& mixer = engine_->mixer;
    // Parameters and clips count from separate bases in the same mixer. The number depends on the
    // index alone, so a later frame finds the same contributor again.
    const std::int32_t contributor = kParameterContributors + index;
    const auto sampleCount = static_cast<std::int32_t>(record.samples.size());
    if (parameter.current <= kParameterStep || sampleCount == 0) {
        // An empty list means that nothing is in the mixer, so there is nothing to take back.
        if (!parameter.touchedLayers.empty()) mixer.removeContributor(contributor);
        parameter.touchedLayers.clear();
        return;
    }

    std::vector<float>& weights = scratchWeights_;
    weights.resize(sampleCount);
    computeKeySampleWeights(record.samplePositions.data(), sampleCount, parameter.directionX, parameter.directionY,
                            weights.data());
    parameter.touchedLayers.clear();
    for (const ParameterLane& lane : plan_->parameters[index]) {
        const LayerId layer = lane.layer->record->id;
        // The samples are added up below, so what the last lane left must go first.
        scratchDeltas_.assign(lane.layer->ownDeltas.size(), 0);
        bool reached = false;
        for (const auto& [sample, deltas] : lane.deltas) {
            if (!(weights[sample] > 0)) continue;
            addScaled(*deltas, weights[sample], scratchDeltas_);
            reached = true;
        }
        if (!reached) {
            // The direction may have left all samples that move this layer. Without this, the
            // share from an earlier frame would stay in the mix.
            mixer.removeContributorFromLayer(contributor, layer);
            continue;
        }
        // The deltas are not scaled by the value, which goes along as the weight. A negative
        // region means none, and the count of 0 says so.
        mixer.setContributor(contributor, layer, scratchDeltas_.data(), lane.layer->nodeCount(), parameter.current,
                             &record.region, record.region >= 0 ? 1 : 0, false);
        parameter.touchedLayers.push_back(layer);
    }
}

// --- Clips ----------------------------------------------------------------------------------------

void RuntimeModel::advanceClips(float dtMs) {
    for (std::size_t i = 0; i < clipStates_.size(); ++i) {
        ClipState& clip = clipStates_[i];
        if (!clip.playing) continue;
        clip.elapsedMs += dtMs;
        const float duration = clip.sampler.durationMs();
        bool finished = false;
        // Written this way round, the test also catches a duration that is not a number. Such a
        // clip ends at once.
        if (!(duration > 0)) {
            clip.playheadMs = 0;
            finished = true;
        } else if (clip.elapsedMs < duration) {
            clip.playheadMs = clip.elapsedMs;
        } else if (clip.loop) {
            // Taking off whole rounds below does not move the playhead: with a fade-in of 200 and
            // a duration of 600, 900 becomes 300, and both play at 300. The time stays past the
            // fade-in, so that does not start over. A stopping clip is left out, since stopStartMs
            // is measured on the same time.
            clip.playheadMs = std::fmod(clip.elapsedMs, duration);
            // Whole rounds are forgotten: after hours, a float could not add the time of a frame any more.
            if (!clip.stopping && clip.elapsedMs >= clip.fadeInMs + duration)
                clip.elapsedMs -= duration * std::floor((clip.elapsedMs - clip.fadeInMs) / duration);
        } else {
            // A clip that does not loop is taken out of the mix here; its last pose is not held.
            clip.playheadMs = duration;
            finished = true;
        }

        float share = clip.weight * clipEnvelopeInOut(clip.playheadMs, clip.elapsedMs, duration, clip.fadeInMs,
                                                      clip.fadeOutMs, clip.loop);
        if (clip.stopping) {
            // Stopped at 1000 with a fade-out of 200, the clip has 0.75 left at 1050. Without a
            // fade-out nothing is left, and it ends in this frame.
            const float left = clip.fadeOutMs > 0 ? 1 - (clip.elapsedMs - clip.stopStartMs) / clip.fadeOutMs : 0;
            finished |= !(left > 0);
            share *= std::max(left, 0.0f);
        }
        if (finished) endClip(static_cast<std::int32_t>(i));
        else applyClip(static_cast<std::int32_t>(i), share);
    }
}

void RuntimeModel::applyClip(std::int32_t index, float weight) {
    ClipState& clip = clipStates_[index];
    clip.driveValue = weight;
    // Regions given for this play take the place of the clip's own.
    const std::vector<std::int32_t>& regions = clip.playRegions.empty() ? clip.regions : clip.playRegions;
    const std::int32_t contributor = kClipContributors + index;
    for (const ClipLane& lane : clip.lanes) {
        const LayerState* const layer = findLayer(lane.layer);
        if (!layer) continue;
        scratchDeltas_.assign(layer->ownDeltas.size(), 0);
        // A lane may hold looks without deltas, or deltas without looks, so each is handed over
        // only if the sampler has some.
        if (lane.sampler.sample(clip.playheadMs, scratchDeltas_.data(), layer->nodeCount()) > 0)
            engine_->mixer.setContributor(contributor, lane.layer, scratchDeltas_.data(), layer->nodeCount(), weight,
                                          regions.data(), static_cast<std::int32_t>(regions.size()), false);
        const ClipAppearanceSample looks = lane.sampler.sampleAppearance(clip.playheadMs);
        if (looks.opacity || looks.visible || looks.blendMode)
            engine_->mixer.setContributorAppearance(contributor, lane.layer, weight,
                                                    {looks.opacity, looks.visible, looks.blendMode}, false);
    }
}

// The state keeps its place in the list, because contributor numbers are made from the index.
void RuntimeModel::endClip(std::int32_t index) {
    clipStates_[index].playing = clipStates_[index].stopping = false;
    clipStates_[index].driveValue = 0;
    engine_->mixer.removeContributor(kClipContributors + index);
}

}  // namespace Vantor::Core
