// One frame: from where the drivers stand to what is shown of each layer.
#include <algorithm>

#include "native/core/engine/live_engine.h"
#include "native/core/pool/worker_pool.h"
#include "native/core/runtime/frame_plan.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {

// Runs one frame of a model as a fixed row of stages, and hands its results over in a separate
// publish. Parameters and clips first tell the mixer what they contribute, mixLayers makes cage
// deltas and looks of that, and the later stages turn cages into vertices. The stages speak to
// each other through marks on each LayerState, so collectChanges must come last: it writes the
// outputs and clears the dirty marks. What it finds waits in pending lists and back buffers until
// publish swaps them to the front.
void RuntimeModel::step(float dt) {
    if (!engine_) return;
    dt = std::min(dt, 1e6f);  // seconds; an endless frame would leave clips nowhere
    const float dtMs = 1000 * dt;
    easeParameters(dtMs);
    advanceClips(dtMs);
    predictKernel();
    applyHeadPoses();
    applyEyePoses();
    turnTrainedEyes();
    updatePoseContexts();
    mixLayers();
    evaluateOwn();
    composeChildren();
    followMembers();
    stepPhysics(dt);
    shapeLayers();
    collectChanges();
}

void RuntimeModel::publish() {
    for (const LayerId id : pendingChangedLayers_) {
        LayerState& layer = *findLayer(id);
        // A layer can be listed for its deltas or looks alone. No new vertices were written for it
        // then, and turning the buffers would show older ones.
        if (layer.backBufferWritten) layer.frontBuffer = 1 - layer.frontBuffer;
        layer.backBufferWritten = layer.publishMark = false;
    }
    // Swapping and then clearing lets both lists keep their memory from frame to frame.
    changedLayers_.swap(pendingChangedLayers_);
    pendingChangedLayers_.clear();
    layerCosts_.swap(pendingLayerCosts_);
    pendingLayerCosts_.clear();
}

// --- Cages ----------------------------------------------------------------------------------------

void RuntimeModel::mixLayers() {
    ContributorMixer& mixer = engine_->mixer;
    touchedLayers_.resize(layerStates_.size());  // the mixer knows no others
    touchedLayers_.resize(mixer.touchedLayers(touchedLayers_.data(), static_cast<std::int32_t>(touchedLayers_.size())));

    movedLayers_.clear();
    auto touched = touchedLayers_.begin();
    // One walk along both lists is enough, as long as both rise by id. With 2 and 5 touched, layer
    // 3 steps past the 2, sees the 5 and counts as not mixed; layer 5 then finds it.
    for (auto& [id, layer] : layerStates_) {
        while (touched != touchedLayers_.end() && *touched < id) ++touched;
        const bool mixed = touched != touchedLayers_.end() && *touched == id;
        // A layer that was mixed last time passes once more when its contributors are gone, so
        // that its looks start from the authored ones again.
        if (!mixed && !layer.mixed) continue;
        layer.mixed = mixed;
        if (mixer.takeChange(id)) movedLayers_.push_back(&layer);
        else mixLayer(layer);
    }

    // The mesh is moved at once, while the cage is at hand. That of a single layer is left to the next stage, which
    // shares out a large one.
    const auto count = static_cast<std::int32_t>(movedLayers_.size());
    // The walk above lists a layer at most once, so no two tasks get the same LayerState.
    workerPool().run(count, [&](std::int32_t i) {
        LayerState& layer = *movedLayers_[i];
        mixLayer(layer);
        if (count == 1 || !layer.movesAlone() || !layer.cageMoved() || layer.evaluatedWithPhysics) return;
        const CostTimer timer(layer, kCostOwn);
        evaluateLayer(layer, true);
    });
}

void RuntimeModel::mixLayer(LayerState& layer) {
    // This comes before the ways out below, since a layer without cage nodes or contributors still
    // has looks.
    updateAppearance(layer);
    if (!layer.mixed || layer.nodeCount() == 0) return;
    layer.mixedDeltas.resize(layer.ownDeltas.size());
    if (engine_->mixer.mixDeltas(layer.record->id, layer.mixedDeltas.data(), layer.nodeCount()) == MixResult::nothing)
        return;
    // While an override holds the cage, the mix just stays in mixedDeltas, unless the layer rides
    // on parents.
    if (layer.ridesOnParents() || layer.cageOverride.empty()) layer.driveCage(layer.mixedDeltas);
}

void RuntimeModel::updateAppearance(LayerState& layer) {
    LayerAppearance& looks = layer.mixedAppearance;
    if (!layer.mixed || !engine_->mixer.mixAppearance(layer.record->id, looks)) looks = layer.authoredAppearance;
    const LooksInPose& posed = layer.poseLooks;
    // A mixed opacity of 0.8 with a share of 0.5 and a posed 0.1 gives 0.5. Looks that are held
    // pass the pose by.
    if (looks.opacity && !layer.heldLooks.opacity)
        looks.opacity = std::clamp(posed.opacityShare * *looks.opacity + posed.opacity, 0.0f, 1.0f);
    if (posed.visible && !layer.heldLooks.visible) looks.visible = posed.visible;
    if (posed.blend && !layer.heldLooks.blend) looks.blend = posed.blend;
    // The mix is already stored through the reference. Stopping here keeps a layer whose looks are
    // the same from being marked as changed.
    if (looks == layer.currentAppearance) return;
    layer.currentAppearance = looks;
    layer.transformDirty = true;
}

// --- Vertices -------------------------------------------------------------------------------------

void RuntimeModel::evaluateOwn() {
    movedLayers_.clear();
    for (LayerState* const layer : plan_->ownLayers)
        if (layer->cageMoved() && !layer->evaluatedWithPhysics) movedLayers_.push_back(layer);
    evaluateLayers(movedLayers_, kCostOwn);
}

void RuntimeModel::evaluateLayers(std::span<LayerState* const> layers, std::int32_t stage) {
    workerPool().run(static_cast<std::int32_t>(layers.size()), [&](std::int32_t i) {
        const CostTimer timer(*layers[i], stage);
        evaluateLayer(*layers[i], layers.size() > 1);
    });
}

// With two or more layers each task evaluates one serially. A single layer would keep just one
// thread busy, so its basis gets the pool instead.
void RuntimeModel::evaluateLayer(LayerState& layer, bool serial) {
    DenseBasis* const basis = layer.basis;
    if (!basis) {
        layer.rigVertices = layer.record->rest;
    } else if (serial) {
        basis->evaluateTo(layer.ownDeltas.data(), layer.nodeCount(), layer.rigVertices.data());
    } else {
        // A null result leaves the vertices of the last evaluation in place.
        const float* const moved = basis->evaluateWithPool(layer.ownDeltas.data(), layer.nodeCount(), workerPool());
        if (moved) layer.rigVertices.assign(moved, moved + layer.rigVertices.size());
    }
    layer.placeLooseVertices();
    layer.takeEvaluation();
    if (engine_->transportPairs.hasParentFrame(layer.record->id)) placeParent(layer);
    if (!layer.shapedValid) layer.writeOutput();  // now, while this processor has them at hand
}

// --- Results --------------------------------------------------------------------------------------

void RuntimeModel::collectChanges() {
    for (auto& [id, layer] : layerStates_) {
        if (layer.costPhases != 0) {
            const float costs[] = {layer.costOwnMs, layer.costComposeMs, layer.costShapeMs};
            // The stage constants serve both as bit numbers in costPhases and as places in the
            // array above, so they must stay within 0 to 2 and in its order.
            for (const std::int32_t stage : {kCostOwn, kCostChildComposition, kCostMemberBindings})
                if (layer.costPhases >> stage & 1) pendingLayerCosts_.push_back({id, stage, costs[stage]});
            layer.costOwnMs = layer.costComposeMs = layer.costShapeMs = 0;
            layer.costPhases = 0;
        }
        if (!layer.rigDirty && !layer.ownDeltasDirty && !layer.transformDirty) continue;
        if (layer.rigDirty) {
            layer.writeOutput();
            layer.backBufferWritten = true;
        }
        layer.rigDirty = layer.ownDeltasDirty = layer.transformDirty = false;
        // Several steps may run before one publish. The vertices are written anew each time, but
        // the mark keeps the id from being listed twice.
        if (layer.publishMark) continue;
        layer.publishMark = true;
        pendingChangedLayers_.push_back(id);
    }
}

}  // namespace Vantor::Core
