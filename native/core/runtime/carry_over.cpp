// While a document is edited its model is built anew again and again. Each new one goes on where the last one stood.
#include "native/core/runtime/frame_plan.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {

// Call it on a model that is already built, as the states to fill and the plan must exist. States
// are matched by id or layer, never by position, since an edit may have moved, added or removed
// records. A model without an engine, or one given itself, is left alone.
void RuntimeModel::carryOver(const RuntimeModel& old) {
    if (!engine_ || &old == this) return;
    carryDriversOver(old);
    carryDirectionsOver(old);
    carryKernelOver(old);
    carryPhysicsOver(old);
}

void RuntimeModel::carryDriversOver(const RuntimeModel& old) {
    for (std::size_t i = 0; i < old.parameterStates_.size(); ++i) {
        const std::int32_t index = parameterIndex(old.data_.parameters[i].id);
        if (index < 0) continue;
        const ParameterState& before = old.parameterStates_[i];
        ParameterState& now = parameterStates_[index];
        // Target and current value are both taken, so a parameter on its way goes on from where it
        // was instead of jumping.
        now.target = before.target;
        now.current = before.current;
        now.directionX = before.directionX;
        now.directionY = before.directionY;
    }
    for (std::size_t i = 0; i < old.expressionValues_.size(); ++i) {
        // Written as a negation so that NaN is skipped along with zero and negative values.
        if (!(old.expressionValues_[i] > 0)) continue;
        const std::int32_t index = expressionIndex(old.data_.expressions[i].id);
        if (index < 0) continue;
        setExpression(index, old.expressionValues_[i], old.expressionRegions_[i], old.expressionWhole_[i]);
    }
    for (std::size_t i = 0; i < old.clipStates_.size(); ++i) {
        const ClipState& before = old.clipStates_[i];
        // Only clips that are playing are looked up; -1 stands for the rest and for ids that are
        // gone.
        const std::int32_t index = before.playing ? clipIndex(old.data_.clips[i].id) : -1;
        if (index < 0) continue;
        ClipState& now = clipStates_[index];
        now.playing = true;
        // Times, fades and the stopping state move together, so a clip that was fading out goes on
        // fading. Keys, lanes and regions are not copied: those stay as buildClipStates made them
        // from the new records.
        now.elapsedMs = before.elapsedMs;
        now.playheadMs = before.playheadMs;
        now.weight = before.weight;
        now.fadeInMs = before.fadeInMs;
        now.fadeOutMs = before.fadeOutMs;
        now.loop = before.loop;
        now.playRegions = before.playRegions;
        now.stopping = before.stopping;
        now.stopStartMs = before.stopStartMs;
        now.driveValue = before.driveValue;
    }
}

void RuntimeModel::carryDirectionsOver(const RuntimeModel& old) {
    for (const PoseState& before : old.poseStates_)
        for (PoseState& now : poseStates_)
            if (now.layer == before.layer) now.continueFrom(before);

    headSet_ = old.headSet_;
    headX_ = old.headX_;
    headY_ = old.headY_;
    gazeSet_ = old.gazeSet_;
    gazeX_ = old.gazeX_;
    gazeY_ = old.gazeY_;
    // Without a head or gaze direction there is nothing to evaluate again. States with a query of
    // their own are marked further down.
    for (EyePoseState& now : eyePoseStates_) now.dirty = headSet_ || gazeSet_;
    for (const EyePoseState& before : old.eyePoseStates_)
        for (EyePoseState& now : eyePoseStates_) {
            if (now.layer != before.layer) continue;
            now.disabled = before.disabled;
            now.ownQuery = before.ownQuery;
            now.headX = before.headX;
            now.headY = before.headY;
            now.gazeX = before.gazeX;
            now.gazeY = before.gazeY;
            // Its own directions have just replaced those of the new state, so it must be
            // evaluated even when no common head or gaze is set.
            if (now.ownQuery) now.dirty = true;
        }
}

void RuntimeModel::carryKernelOver(const RuntimeModel& old) {
    // Switches stay until the next expression has the say: those that no expression makes any more would stay for ever.
    for (const ExpressionPlan& expression : plan_->expressions)
        for (const auto& [layer, looks] : expression.looks) {
            const auto found = old.kernelLooks_.find(layer);
            if (found == old.kernelLooks_.end()) continue;
            const LayerAppearance& before = found->second;
            LayerAppearance& now = kernelLooks_[layer];
            // Opacity is taken as it stood wherever an expression drives it. The switches below
            // are taken only if a new expression still makes that very value: a layer hidden
            // before stays hidden only when some expression hides it.
            if (looks.opacity) now.opacity = before.opacity;
            if (looks.visible == before.visible) now.visible = before.visible;
            if (looks.blend == before.blend) now.blend = before.blend;
            if (looks.clipTargets == before.clipTargets) now.clipTargets = before.clipTargets;
        }
    // The empty id is tested by itself, as two models without a kernel would otherwise count as
    // matching. With equal ids the old features and cloud have the lengths the new kernel expects.
    if (!old.kernelSamplePending_ || kernelSchemaId_.empty() || kernelSchemaId_ != old.kernelSchemaId_) return;
    // One weight per region and sample: 2 regions and 3 samples need 6. Widening the first factor
    // keeps the product out of 32 bits.
    const std::size_t weightCount = std::size_t{data_.kernel.regionCount} * data_.kernel.samples.size();
    // Given weights that no longer fit drop the whole pending sample, not the weights alone.
    if (old.kernelWeightsGiven_ && old.kernelWeights_.size() != weightCount) return;
    kernelFeatures_ = old.kernelFeatures_;
    kernelCloud_ = old.kernelCloud_;
    kernelWeights_ = old.kernelWeights_;
    kernelWeightsGiven_ = old.kernelWeightsGiven_;
    kernelSamplePending_ = kernelSampleFresh_ = true;
}

void RuntimeModel::carryPhysicsOver(const RuntimeModel& old) {
    physicsEnabled_ = old.physicsEnabled_;
    windX_ = old.windX_;
    windY_ = old.windY_;
    for (const PhysicsBodyState& before : old.physicsBodies_)
        for (PhysicsBodyState& now : physicsBodies_) {
            // The first new body on the layer takes over the state and the search ends, unlike the
            // poses above, where each state of the layer does.
            if (now.record.layer != before.record.layer) continue;
            now.continueFrom(before);
            break;
        }
}

}  // namespace Vantor::Core
