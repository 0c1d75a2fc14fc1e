// Keeps a loaded model in step with a document that is being edited.
#include <algorithm>
#include <array>

#include "native/core/boundary/hand_out.h"
#include "native/core/capi/core_call.h"

using namespace Vantor::Core;

namespace {

// What a caller gives as a list of cage points; empty when there is none.
std::span<const float> pointsOf(const float* points, std::int32_t count) {
    // A point is two floats, so a count of 4 spans 8 of them. The check of the count has to come
    // before the cast, which would turn -4 into a huge size.
    if (!points || count <= 0) return {};
    return {points, 2 * static_cast<std::size_t>(count)};
}

// Copies a list whose length the caller must know.
std::int32_t copyPoints(std::span<const float> points, float* out, std::int32_t count) {
    // The count must match exactly, so that the buffer is neither overrun nor left partly filled:
    // 8 floats fit a count of 4 and nothing else. An empty list is refused too, since the count is
    // above 0 here. Nothing is written on refusal.
    if (!out || count <= 0 || points.size() != 2 * static_cast<std::size_t>(count)) return 0;
    std::ranges::copy(points, out);
    return 1;
}

// A payload that may be missing.
std::span<const std::uint8_t> payloadOf(const std::uint8_t* record, std::int32_t size) {
    // A null record or a size such as -4 becomes an empty span; Live_SetPhysics and
    // Live_SetHeadPoses pass it on as the way to take a record away.
    if (!record || size <= 0) return {};
    return {record, static_cast<std::size_t>(size)};
}

// An action that the model carries out or refuses.
template <class Work>
std::int32_t author(CoreModel* model, Work&& work) {
    // The fixed return type lets work answer with a bool, which becomes 1 or 0, or with a count,
    // which passes unchanged. The 0 given to callLiveModel is the answer when there is no model,
    // the same as for a refusal.
    return callLiveModel(model, 0, [&](RuntimeModel& runtime) -> std::int32_t { return work(runtime); });
}

}  // namespace

std::int32_t Live_CarryOver(CoreModel* model, CoreModel* source) {
    // A model cannot take over from itself, and source is dereferenced below, so both cases are
    // ruled out before the call.
    if (!source || source == model) return 0;
    return author(model, [&](RuntimeModel& runtime) {
        // The wait has to come before carryOver reads the source's runtime: frames of the source
        // still under way could otherwise change it meanwhile.
        source->frames.waitIdle();
        runtime.carryOver(source->runtime);
        return true;
    });
}

std::int32_t Live_SetAuthoredCage(CoreModel* model, std::int32_t layer, const float* deltas, std::int32_t pointCount) {
    return author(model,
                  [&](RuntimeModel& runtime) { return runtime.setAuthoredCage(layer, pointsOf(deltas, pointCount)); });
}

std::int32_t Live_SetCageOverride(CoreModel* model, std::int32_t layer, const float* deltas, std::int32_t pointCount) {
    return author(model, [&](RuntimeModel& runtime) {
        // Null lets go of the cage. A pointer with a count of 0 is something else: it goes on to
        // setCageOverride as an empty list and does not release anything.
        if (!deltas) return runtime.clearCageOverride(layer);
        return runtime.setCageOverride(layer, pointsOf(deltas, pointCount));
    });
}

std::int32_t Live_SetAuthoredAppearance(CoreModel* model, std::int32_t layer, float opacity, std::int32_t visible,
                                        std::int32_t blend, const std::int32_t* clipTargets,
                                        std::int32_t clipTargetCount) {
    return author(model, [&](RuntimeModel& runtime) {
        std::span<const LayerId> targets;
        // Null or a count of 0 leaves the list empty, which hands over no clip targets instead of
        // failing.
        if (clipTargets && clipTargetCount > 0) targets = {clipTargets, static_cast<std::size_t>(clipTargetCount)};
        return runtime.setAuthoredAppearance(layer, opacity, visible != 0, blend, targets);
    });
}

std::int32_t Live_HoldLooks(CoreModel* model, std::int32_t layer, std::int32_t opacity, std::int32_t visible,
                            std::int32_t blend) {
    return author(model, [&](RuntimeModel& runtime) {
        return runtime.holdLooks(layer, {.opacity = opacity != 0, .visible = visible != 0, .blend = blend != 0});
    });
}

std::int32_t Live_SetChildBaseBlend(CoreModel* model, std::int32_t layer, float blend) {
    return author(model, [&](RuntimeModel& runtime) { return runtime.setChildBaseBlend(layer, blend); });
}

std::int32_t Live_SetChildResidual(CoreModel* model, std::int32_t layer, const float* deltas, std::int32_t pointCount) {
    return author(model, [&](RuntimeModel& runtime) {
        if (!deltas) return runtime.clearChildResidual(layer);
        return runtime.setChildResidual(layer, pointsOf(deltas, pointCount));
    });
}

std::int32_t Live_SetEyeQuery(CoreModel* model, std::int32_t layer, float headX, float headY, float gazeX,
                              float gazeY) {
    return author(model, [&](RuntimeModel& runtime) { return runtime.setEyeQuery(layer, headX, headY, gazeX, gazeY); });
}

std::int32_t Live_SetLayerTransform(CoreModel* model, std::int32_t layer, std::int32_t x, std::int32_t y, float scaleX,
                                    float scaleY, float rotation, float pivotX, float pivotY) {
    return author(model, [&](RuntimeModel& runtime) {
        return runtime.setLayerTransform(layer, x, y, scaleX, scaleY, rotation, pivotX, pivotY);
    });
}

std::int32_t Live_SetPhysics(CoreModel* model, std::int32_t layer, const std::uint8_t* record, std::int32_t size) {
    return author(model, [&](RuntimeModel& runtime) { return runtime.setPhysics(layer, payloadOf(record, size)); });
}

std::int32_t Live_SetHeadPoses(CoreModel* model, std::int32_t layer, const std::uint8_t* record, std::int32_t size) {
    return author(model, [&](RuntimeModel& runtime) { return runtime.setHeadPoses(layer, payloadOf(record, size)); });
}

std::int32_t Live_SetPoseContext(CoreModel* model, std::int32_t layer, float yaw, float pitch, float roll) {
    return author(model, [&](RuntimeModel& runtime) { return runtime.setPoseContext(layer, yaw, pitch, roll); });
}

std::int32_t Live_RigCage(CoreModel* model, std::int32_t layer, float* deltas, std::int32_t pointCount) {
    return author(model, [&](RuntimeModel& runtime) { return copyPoints(runtime.rigCage(layer), deltas, pointCount); });
}

const float* Live_RigVertices(CoreModel* model, std::int32_t layer, std::int32_t* pointCount) {
    // Cleared before the call, so that the caller reads 0 even if there is no model to ask.
    if (pointCount) *pointCount = 0;
    // The 2 is the number of floats per point: 18 floats are reported as 9 points.
    return callLiveModel<const float*>(
        model, nullptr, [&](RuntimeModel& runtime) { return handOut(runtime.rigVertices(layer), pointCount, 2); });
}

std::int32_t Live_PhysicsNodes(CoreModel* model, std::int32_t layer, float* points, std::int32_t capacity) {
    return author(model, [&](RuntimeModel& runtime) {
        const PhysicsBodyState* const state = runtime.physicsBody(layer);
        if (!state) return 0;
        const std::span<const XpbdNode> nodes = state->body.nodes();
        // A null buffer or no capacity turns off the copy but not the answer, so a caller can ask
        // for the number first, then make room and call again.
        const std::size_t wanted = points && capacity > 0 ? static_cast<std::size_t>(capacity) : 0;
        for (std::size_t i = 0; i < std::min(wanted, nodes.size()); ++i)
            storePoint(points, i, static_cast<Vector2>(nodes[i].position));
        // The full number of nodes, whatever was copied: with 4 nodes and a capacity of 2, two
        // points are written and 4 is returned.
        return state->body.nodeCount();
    });
}

std::int32_t Live_PoseDirection(CoreModel* model, std::int32_t layer, float* direction) {
    return author(model, [&](RuntimeModel& runtime) {
        const PoseState* const pose = runtime.poseDirection(layer);
        // The caller's buffer must have room for three floats, as no length is passed in to check.
        if (!pose || !direction) return false;
        std::ranges::copy(std::array{pose->dx, pose->dy, pose->roll}, direction);
        return true;
    });
}

std::int32_t Live_ChildComposition(CoreModel* model, std::int32_t layer, std::int32_t withPoses, float* deltas,
                                   std::int32_t pointCount) {
    return author(model, [&](RuntimeModel& runtime) {
        return copyPoints(runtime.childComposition(layer, withPoses != 0), deltas, pointCount);
    });
}

const LayerCost* Live_LayerCosts(CoreModel* model, std::int32_t* count) {
    if (count) *count = 0;
    return callLiveModel<const LayerCost*>(
        model, nullptr, [&](RuntimeModel& runtime) { return handOut(runtime.layerCosts(), count); });
}
