/*
 * Prepares the states that drive layers, for head poses and for soft bodies, and lets a new state
 * go on from an old one. A pose state picks the keyframes that fit its layer and feeds them to its
 * model, first as cages and, where the layer has a basis, as whole meshes too. A physics state
 * builds its body from the record it owns. The continueFrom methods copy what is in motion and
 * leave alone what was built from the new records.
 */
#include "native/core/runtime/driver_states.h"

#include <utility>

#include "native/core/ffd/dense_basis.h"
#include "native/core/runtime/layer_state.h"
#include "native/core/softbody/cage_body.h"

namespace Vantor::Core {
namespace {

// Works in two stages, and leaving early is no error: without a usable basis or triangles the
// model keeps the cages alone. The keyframes must all have the layer's delta length, since they
// are laid end to end with no lengths given.
void fillPoseModel(PoseState& pose, const LayerState& layer) {
    if (pose.keyframes.empty() || layer.nodeCount() == 0) return;
    const auto keyframeCount = static_cast<std::int32_t>(pose.keyframes.size());
    PointList cages;
    for (const PoseKeyframeRecord* keyframe : pose.keyframes)
        cages.insert(cages.end(), keyframe->deltas.begin(), keyframe->deltas.end());
    pose.model.setKeyframes(pose.keyframePoints.data(), cages.data(), keyframeCount, layer.nodeCount(),
                            OnOneLine::follow);

    const LayerRecord& record = *layer.record;
    if (!layer.basis || !pose.model.hasBasis() || record.indices.empty()) return;
    PointList meshes;
    meshes.reserve(pose.keyframes.size() * record.rest.size());
    for (const PoseKeyframeRecord* keyframe : pose.keyframes) {
        // Each mesh starts as a copy of the rest shape, to which the basis then adds the
        // keyframe's deltas.
        float* const mesh = &*meshes.insert(meshes.end(), record.rest.begin(), record.rest.end());
        if (!layer.basis->accumulate(keyframe->deltas.data(), layer.nodeCount(), mesh)) return;
    }
    pose.model.setMeshFields(record.rest.data(), record.vertexCount(), record.indices.data(),
                             static_cast<std::int32_t>(record.indices.size() / 3), meshes.data());
}

}  // namespace

// Keeps pointers to the keyframes of the set, so the set must outlive the state. Both lists grow
// together, which keeps point i with keyframe i.
PoseState::PoseState(const PoseSetRecord& set, const LayerState& posed) : layer(set.layer) {
    for (const PoseKeyframeRecord& keyframe : set.keyframes) {
        if (keyframe.deltas.size() != posed.ownDeltas.size()) continue;
        keyframes.push_back(&keyframe);
        keyframePoints.insert(keyframePoints.end(), {keyframe.dx, keyframe.dy});
    }
    fillPoseModel(*this, posed);
}

void PoseState::continueFrom(const PoseState& before) {
    // With no old direction the new state stays as it was built and is not marked dirty.
    if (!before.hasDirection) return;
    hasDirection = dirty = true;
    drivesCage = before.drivesCage;
    dx = before.dx;
    dy = before.dy;
    roll = before.roll;
}

// The record is moved in first, and the other members read it rather than the emptied parameter,
// so it must be declared before them. Targets and offsets start as zeros, two floats per node.
PhysicsBodyState::PhysicsBodyState(PhysicsRecord from)
    : record(std::move(from)), body(bodyFromRecord(record)), targets(2 * record.nodes.size()), offsets(targets) {}

void PhysicsBodyState::continueFrom(const PhysicsBodyState& before, std::span<const float> ways) {
    // Offsets and body state run per node, so after a change in the node count the body starts
    // afresh.
    if (before.body.nodeCount() != body.nodeCount()) return;
    strength = before.strength;
    steps = before.steps;
    // Must follow the copy of steps, which would otherwise overwrite the moved targets.
    steps.moveTargets(ways);
    offsets = before.offsets;
    body.continueFrom(before.body, ways);
}

}  // namespace Vantor::Core
