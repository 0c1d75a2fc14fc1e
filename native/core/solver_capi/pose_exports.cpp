// Pose models: cages and meshes between keyframes placed by head direction.
#include "native/core/pose/pose_interpolation.h"
#include "native/core/pose/pose_registry.h"
#include "native/core/solver_capi/solver_call.h"
#include "native/rigbridge.h"

using namespace Vantor::Core;

// A result of 0 means that no model was made; the handle is what findPose looks up in the calls
// below.
uint64_t Pose_Create() {
    return guardedCall(uint64_t{0}, [] { return poseRegistry().create(); });
}

void Pose_Destroy(uint64_t pose) { poseRegistry().destroy(pose); }

int32_t Pose_SetKeyframes(uint64_t pose, const float* directions, const float* cageDeltas, int32_t keyframeCount,
                          int32_t nodeCount) {
    return callOn(findPose(pose), 0, [&](PoseModel& model) {
        return model.setKeyframes(directions, cageDeltas, keyframeCount, nodeCount);
    });
}

// keyframeVertices comes without a number of keyframes, so the model must know it already: call
// Pose_SetKeyframes first. triangleCount counts triangles, while MeshSet counts indices: a square
// of two triangles is 2 here and 6 there.
int32_t Pose_SetMeshFields(uint64_t pose, const float* restVertices, int32_t vertexCount, const int32_t* indices,
                           int32_t triangleCount, const float* keyframeVertices) {
    return callOn(findPose(pose), 0, [&](PoseModel& model) {
        return model.setMeshFields(restVertices, vertexCount, indices, triangleCount, keyframeVertices);
    });
}

// The output has no capacity, so the caller must hold room for the nodeCount given to
// Pose_SetKeyframes. An unknown model gives 0.
int32_t Pose_BlendCage(uint64_t pose, float x, float y, float* cageDeltas) {
    return callOn(findPose(pose), 0, [&](PoseModel& model) { return model.blendCage(x, y, cageDeltas); });
}

// As with the cage, the room needed isn't checked: it follows from the vertexCount given to
// Pose_SetMeshFields.
int32_t Pose_BlendMesh(uint64_t pose, float x, float y, float* vertices) {
    return callOn(findPose(pose), 0, [&](PoseModel& model) { return model.blendMesh(x, y, vertices); });
}

// An unknown model answers -1, not the 0 of the other calls on a model.
int32_t Pose_ExactHit(uint64_t pose, float x, float y) {
    return callOn(findPose(pose), -1, [&](PoseModel& model) { return model.exactHit(x, y); });
}

int32_t Pose_HasBasis(uint64_t pose) {
    return callOn(findPose(pose), 0, [](PoseModel& model) { return model.hasBasis(); });
}

int32_t Pose_HasMeshChannels(uint64_t pose) {
    return callOn(findPose(pose), 0, [](PoseModel& model) { return model.hasMeshChannels(); });
}

// Works without a model: the keyframes come along with each call, in parallel arrays that share
// keyframeCount.
void Pose_InterpolateAppearance(const float* directions, int32_t keyframeCount, const float* opacities,
                                const int32_t* visibles, const int32_t* blends, float x, float y, float* opacity,
                                int32_t* visible, int32_t* blend) {
    interpolatePoseAppearance(directions, keyframeCount, opacities, visibles, blends, x, y, opacity, visible, blend);
}

void Pose_InterpolateOverride(const float* directions, const float* overrides, int32_t keyframeCount,
                              int32_t pointCount, float x, float y, float* points) {
    interpolatePoseOverride(directions, overrides, keyframeCount, pointCount, x, y, points);
}

// The deltas are read and overwritten in the same array. A second call on it starts from deltas
// that are already turned, so keep a copy if the unturned ones are needed.
void Pose_RotateCage(const float* restPoints, float* deltas, int32_t pointCount, float angle) {
    rotateCageDeltas(restPoints, deltas, pointCount, angle);
}
