// What moves the rig from outside. Most of it only tells the next frame what to do.
#include <algorithm>
#include <utility>

#include "native/core/engine/live_engine.h"
#include "native/core/runtime/frame_plan.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

template <class Value>
bool has(const std::vector<Value>& list, std::int32_t index) {
    return index >= 0 && static_cast<std::size_t>(index) < list.size();
}

// Sets drivesCage as well, so a pose whose cage was authored live is driven by its direction again
// from now on.
void aim(PoseState& pose, float yaw, float pitch, float roll) {
    pose.dx = yaw;
    pose.dy = pitch;
    pose.roll = roll;
    pose.hasDirection = pose.drivesCage = pose.dirty = true;
}

// Where nothing drives it.
void rest(LayerState& layer) {
    for (PointList* const deltas : {&layer.ownDeltas, &layer.childDeltas, &layer.physicsOffsets})
        std::fill(deltas->begin(), deltas->end(), 0.0f);
    // planCompanions gives a way to layers that share members. Its driven is a copy of ownDeltas,
    // so it is taken after the fill above, or it would keep the old shape.
    if (layer.way) {
        layer.way->driven = layer.ownDeltas;
        layer.way->renew();
    }
    if (std::exchange(layer.physicsActive, false)) ++layer.physicsVersion;
    layer.cageOverride.clear();
    layer.childResidual.clear();
    layer.carried.clear();
    layer.childBaseBlend = 0;
    layer.poseLooks = {};
    ++layer.childCompositionVersion;
    ++layer.ownDeltasVersion;
    ++layer.childDeltasVersion;
    layer.ownDeltasDirty = layer.nodeCount() > 0;
}

}  // namespace

// --- Parameters and expressions -------------------------------------------------------------------

void RuntimeModel::setParameter(std::int32_t index, float value, bool ease) {
    if (!has(parameterStates_, index)) return;
    ParameterState& parameter = parameterStates_[index];
    // With ease only the target changes and current is left where it is; without it, current jumps
    // there and the parameter is applied within this call. A value of 1.4 becomes 1.
    parameter.target = std::clamp(value, 0.0f, 1.0f);
    if (ease) return;
    parameter.current = parameter.target;
    applyParameter(index);
}

void RuntimeModel::setParameterDirection(std::int32_t index, float x, float y) {
    // x != x holds for NaN alone. std::clamp would let a NaN through, as both of its comparisons
    // fail, so the call is dropped and the former direction stays.
    if (!has(parameterStates_, index) || x != x || y != y) return;
    ParameterState& parameter = parameterStates_[index];
    parameter.directionX = std::clamp(x, -1.0f, 1.0f);
    parameter.directionY = std::clamp(y, -1.0f, 1.0f);
    applyParameter(index);
}

void RuntimeModel::setExpression(std::int32_t index, float value, std::span<const std::int32_t> regions, bool whole) {
    if (!has(expressionValues_, index)) return;
    expressionValues_[index] = std::clamp(value, 0.0f, 1.0f);
    expressionRegions_[index].assign(regions.begin(), regions.end());
    // Another value for the same layers needs no clean start.
    if (std::exchange(expressionWhole_[index], whole) != whole || !(value > 0))
        engine_->mixer.removeContributor(kExpressionContributors + index);
    // At 0 this returns at once; the removal above is what ends the expression. When whole goes
    // from true to false, the removal also drops the zero deltas that were set for layers the
    // expression doesn't move.
    applyExpression(index);
}

void RuntimeModel::applyExpression(std::int32_t index) {
    ContributorMixer& mixer = engine_->mixer;
    const std::int32_t contributor = kExpressionContributors + index;
    const float value = expressionValues_[index];
    if (value <= 0) return;

    const ExpressionPlan& plan = plan_->expressions[index];
    const std::vector<std::int32_t>& regions = expressionRegions_[index];
    for (const KeyedPointList& entry : data_.expressions[index].deltas) {
        const LayerState* const layer = findLayer(entry.key);
        if (!layer || layer->nodeCount() == 0) continue;
        const PointList* deltas = &entry.points;
        // Deltas of another length are cut or filled up with zeros to fit the layer: 10 values for
        // a layer of 18 leave the last 8 at 0, and of 20 values the last 2 are dropped.
        if (deltas->size() != layer->ownDeltas.size()) {
            scratchDeltas_.assign(layer->ownDeltas.size(), 0);
            std::copy_n(deltas->begin(), std::min(deltas->size(), scratchDeltas_.size()), scratchDeltas_.begin());
            deltas = &scratchDeltas_;
        }
        mixer.setContributor(contributor, entry.key, deltas->data(), layer->nodeCount(), value, regions.data(),
                             static_cast<std::int32_t>(regions.size()), false);
    }
    // An expression for the whole also contributes zero deltas, at the same value and without
    // regions, to the layers that it doesn't move; pose layers are left out. The binary search
    // relies on planDrivers having sorted movedLayers.
    if (expressionWhole_[index]) {
        for (const auto& [id, layer] : layerStates_) {
            if (layer.nodeCount() == 0 || layer.record->kind == LayerRecord::kPoseKind ||
                std::binary_search(plan.movedLayers.begin(), plan.movedLayers.end(), id))
                continue;
            scratchDeltas_.assign(layer.ownDeltas.size(), 0);
            mixer.setContributor(contributor, id, scratchDeltas_.data(), layer.nodeCount(), value, nullptr, 0, false);
        }
    }
    for (const auto& [layer, looks] : plan.looks)
        mixer.setContributorAppearance(contributor, layer, value, looks, false);
}

// --- Clips ----------------------------------------------------------------------------------------

void RuntimeModel::playClip(std::int32_t index, float weight, float fadeInMs, float fadeOutMs, bool loops,
                            std::span<const std::int32_t> regions) {
    if (!has(clipStates_, index)) return;
    ClipState& clip = clipStates_[index];
    // Playing a loop that runs already stops it, and the new weight, fades and regions are
    // ignored. A clip that is fading out, or that doesn't loop, starts again from 0 instead.
    if (clip.playing && clip.loop && !clip.stopping) return stopClip(index);
    clip.playing = true;
    clip.stopping = false;
    clip.elapsedMs = clip.playheadMs = 0;
    clip.weight = std::clamp(weight, 0.0f, 1.0f);
    // Written as a comparison so that NaN becomes 0 as well as a negative time.
    clip.fadeInMs = fadeInMs > 0 ? fadeInMs : 0;
    clip.fadeOutMs = fadeOutMs > 0 ? fadeOutMs : 0;
    clip.loop = loops;
    clip.playRegions.assign(regions.begin(), regions.end());
}

void RuntimeModel::stopClip(std::int32_t index) {
    if (!has(clipStates_, index) || !clipStates_[index].playing) return;
    ClipState& clip = clipStates_[index];
    if (!(clip.fadeOutMs > 0)) return endClip(index);
    // A second stop must not move stopStartMs, or the fade-out would begin anew.
    if (clip.stopping) return;
    clip.stopping = true;
    clip.stopStartMs = clip.elapsedMs;
}

void RuntimeModel::seekClip(std::int32_t index, float timeMs) {
    if (!has(clipStates_, index) || !clipStates_[index].playing) return;
    ClipState& clip = clipStates_[index];
    clip.elapsedMs = clip.playheadMs = std::clamp(timeMs, 0.0f, clip.sampler.durationMs());
    // A seek calls off a fade-out, whose start was measured on the elapsedMs just overwritten.
    clip.stopping = false;
}

// --- Directions -----------------------------------------------------------------------------------

void RuntimeModel::setHeadDirection(float yaw, float pitch, float roll) {
    for (PoseState& pose : poseStates_) aim(pose, yaw, pitch, roll);
    // Kept for the eye poses, which also depend on the head. Roll isn't kept, as their head points
    // have just hx and hy.
    headX_ = yaw;
    headY_ = pitch;
    headSet_ = true;
    askEyePoses();
}

void RuntimeModel::setGaze(float x, float y) {
    gazeX_ = x;
    gazeY_ = y;
    gazeSet_ = true;
    askEyePoses();
}

void RuntimeModel::askEyePoses() {
    for (EyePoseState& eyes : eyePoseStates_) {
        // Eyes that had a query of their own go back to the model's head direction and gaze.
        // disabled is left alone, so a cage that is authored live stays that way.
        eyes.dirty = true;
        eyes.ownQuery = false;
    }
}

bool RuntimeModel::setPoseDirection(LayerId layer, float yaw, float pitch, float roll) {
    bool found = false;
    for (PoseState& pose : poseStates_) {
        // Goes on after a match, since a layer can have several pose states. headX_ and headY_
        // stay as they are, so the eyes don't follow a single layer.
        if (pose.layer != layer) continue;
        aim(pose, yaw, pitch, roll);
        found = true;
    }
    return found;
}

// --- Physics --------------------------------------------------------------------------------------

void RuntimeModel::setPhysicsEnabled(bool enabled) { physicsEnabled_ = enabled; }

bool RuntimeModel::setPhysicsStrength(LayerId layer, float strength) {
    constexpr LayerId kEveryLayer = -1;
    // -1 stands for every layer and counts as found even when there are no bodies.
    bool found = layer == kEveryLayer;
    for (PhysicsBodyState& body : physicsBodies_) {
        if (layer != kEveryLayer && body.record.layer != layer) continue;
        body.strength = std::clamp(strength, 0.0f, 1.0f);
        found = true;
    }
    return found;
}

void RuntimeModel::setPhysicsWind(float x, float y) {
    if (x != x || y != y) return;
    windX_ = x;
    windY_ = y;
}

// --- Rest -----------------------------------------------------------------------------------------

void RuntimeModel::resetToRest() {
    if (!engine_) return;
    for (std::size_t i = 0; i < expressionValues_.size(); ++i)
        setExpression(static_cast<std::int32_t>(i), 0, {}, false);
    for (std::size_t i = 0; i < parameterStates_.size(); ++i) {
        parameterStates_[i].target = parameterStates_[i].current = 0;
        parameterStates_[i].directionX = parameterStates_[i].directionY = 0;
        applyParameter(static_cast<std::int32_t>(i));
    }
    for (std::size_t i = 0; i < clipStates_.size(); ++i) endClip(static_cast<std::int32_t>(i));
    clearKernelSample();

    for (PoseState& pose : poseStates_) {
        pose.hasDirection = pose.dirty = false;
        pose.drivesCage = true;
    }
    headSet_ = gazeSet_ = false;
    headX_ = headY_ = gazeX_ = gazeY_ = 0;
    for (EyePoseState& eyes : eyePoseStates_) eyes.dirty = eyes.disabled = eyes.ownQuery = false;

    for (auto& [id, layer] : layerStates_) {
        engine_->mixer.adopt(id);
        engine_->mixer.setBaseline(id, nullptr, 0);
        rest(layer);
        updateAppearance(layer);
    }
    // Has to follow the loop, which takes away each layer's baseline and zeroes its deltas.
    applyStoredBases();

    // The bodies lose their motion and offsets, but keep the strength that was set; the wind stays
    // too.
    for (PhysicsBodyState& body : physicsBodies_) {
        body.body.returnToRest();
        body.steps = {};
        std::fill(body.offsets.begin(), body.offsets.end(), 0.0f);
    }
}

}  // namespace Vantor::Core
