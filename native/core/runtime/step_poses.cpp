// Stages in which the directions of head and eyes shape the cages that the drivers then move.
#include <bit>
#include <cmath>

#include "native/core/engine/live_engine.h"
#include "native/core/pose/eye_pose_weights.h"
#include "native/core/pose/pose_interpolation.h"
#include "native/core/runtime/frame_plan.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {

// The shape that the mixer starts from. A layer that it doesn't move takes it at once.
void RuntimeModel::setBaseline(LayerState& layer, std::span<const float> deltas) {
    const LayerId id = layer.record->id;
    // The mixer is told in either case. For a driven layer the cage is left to it, since driving
    // it here would show the pose without its drivers.
    engine_->mixer.setBaseline(id, deltas.data(), layer.nodeCount());
    if (!engine_->mixer.isDriven(id)) layer.driveCage(deltas);
}

void RuntimeModel::applyHeadPoses() {
    for (PoseState& pose : poseStates_) {
        if (!pose.dirty || !pose.hasDirection || !pose.drivesCage || pose.keyframes.empty()) continue;
        LayerState& layer = *findLayer(pose.layer);
        // dirty stays set while the cage is held, so the pose is caught up with once the override
        // is gone.
        if (!layer.cageOverride.empty() || layer.nodeCount() == 0) continue;
        pose.dirty = false;
        if (!blendHeadPose(pose, layer)) continue;
        wearResidual(layer, 1);
        setBaseline(layer, scratchDeltas_);
        // The head's baseline has just replaced that of the eyes, so applyEyePoses must set theirs
        // again.
        for (EyePoseState& eyes : eyePoseStates_)
            if (eyes.layer == pose.layer) eyes.dirty = true;  // they have the last word
    }
}

// Writes the cage to scratchDeltas_.
bool RuntimeModel::blendHeadPose(const PoseState& pose, const LayerState& layer) {
    const PoseModel& model = pose.model;
    const std::int32_t nodes = layer.nodeCount();
    scratchDeltas_.resize(layer.ownDeltas.size());
    float* const deltas = scratchDeltas_.data();

    bool blended = false;
    // Between keyframes the mesh is blended and the cage fitted to it. Right on a keyframe, or if
    // there is no mesh or the fit fails, the cages are blended directly.
    if (layer.basis && model.hasMeshChannels() && model.exactHit(pose.dx, pose.dy) < 0) {
        scratchVertices_.resize(layer.rigVertices.size());
        blended = model.blendMesh(pose.dx, pose.dy, scratchVertices_.data()) &&
                  layer.basis->fitTargets(scratchVertices_.data(), deltas, nodes, nullptr);
    }
    if (!blended && !model.blendCage(pose.dx, pose.dy, deltas)) return false;
    // The roll comes last, since it turns the blended shape; it needs the rest places, as a turn
    // can't be had from the deltas alone.
    if (pose.roll != 0) rotateCageDeltas(layer.record->cageRest.data(), deltas, nodes, pose.roll);
    return true;
}

bool RuntimeModel::hasGaze(const EyePoseState& eyes) const {
    return !eyes.disabled && (eyes.ownQuery || headSet_ || gazeSet_);
}

void RuntimeModel::applyEyePoses() {
    for (EyePoseState& eyes : eyePoseStates_) {
        if (!eyes.dirty || !hasGaze(eyes)) continue;
        LayerState& layer = *findLayer(eyes.layer);
        if (!layer.cageOverride.empty()) continue;
        eyes.dirty = false;

        const bool own = eyes.ownQuery;
        // The first pass looks straight ahead with all directions at 0. Its result goes by swap to
        // eyes.gaze, which lends its old buffer to the second pass.
        if (!blendEyePose(eyes, 0, 0, 0, 0)) continue;
        eyes.gaze.swap(scratchDeltas_);
        blendEyePose(eyes, own ? eyes.headX : headX_, own ? eyes.headY : headY_, own ? eyes.gazeX : gazeX_,
                     own ? eyes.gazeY : gazeY_);
        // Now only what the directions add is left in gaze: 4 at this gaze and 1 ahead leave 3.
        // scratchDeltas_ keeps the whole shape for the baseline.
        for (std::size_t i = 0; i < eyes.gaze.size(); ++i) eyes.gaze[i] = scratchDeltas_[i] - eyes.gaze[i];
        wearResidual(layer, 1);
        setBaseline(layer, scratchDeltas_);
        trainedEyesWait_ = true;
    }
}

// Writes the cage to scratchDeltas_.
bool RuntimeModel::blendEyePose(const EyePoseState& eyes, float headX, float headY, float gazeX, float gazeY) {
    // Weights for all keyframes or nothing. Their deltas must be equally long, as the first gives
    // the size. Weights of 0.5 on 0 and on 4 give 2.
    const auto count = static_cast<std::int32_t>(eyes.keyframes.size());
    scratchWeights_.resize(count);
    if (computeEyePoseWeights(eyes.headPoints.data(), eyes.gazePoints.data(), count, headX, headY, gazeX, gazeY,
                              scratchWeights_.data()) != count)
        return false;
    scratchDeltas_.assign(eyes.keyframes.front()->deltas.size(), 0);
    for (std::int32_t i = 0; i < count; ++i)
        if (scratchWeights_[i] != 0) addScaled(eyes.keyframes[i]->deltas, scratchWeights_[i], scratchDeltas_);
    return true;
}

// Tells each layer that rides on one with head poses how far that one is turned. Of several the one that is
// turned farthest counts.
void RuntimeModel::updatePoseContexts() {
    constexpr float kContextScale = 60;
    constexpr float kDegrees = 180 / 3.1415927f;
    // All are cleared first, so a layer loses its context when the head has no direction any more.
    for (const ChildPlan& child : plan_->children)
        for (LayerState* const layer : child.seenInPose) layer->poseContext = {};

    const auto extent = [](const PoseContext& context) { return std::abs(context.dx) + std::abs(context.dy); };
    const auto width = static_cast<float>(data_.width), height = static_cast<float>(data_.height);
    for (auto& [id, posed] : plan_->posedLayers) {
        std::uint32_t& directions = posed.directions = 0;
        const LayerRecord& record = *posed.layer->record;
        for (const PoseState* const pose : posed.poses) {
            if (!pose->hasDirection) continue;
            for (const float value : {pose->dx, pose->dy, pose->roll}) {
                // The 1 that is added tells a pose looking straight ahead from none at all: a 0 on
                // top of 0 gives 1.
                directions = (directions ^ std::bit_cast<std::uint32_t>(value)) * 0x9e3779b1u + 1;
                // Multiplying carries differences only upwards, so one in the top bit needs the
                // shift to reach the lower bits.
                directions ^= directions >> 15;  // left and right differ in the first bit alone
            }
            if (data_.width <= 0 || data_.height <= 0) continue;
            // The centre is a share of the picture: x 0 and width 16 in a picture of 64 give 8 /
            // 64 = 0.125.
            const PoseContext context{true,
                                      kContextScale * pose->dx,
                                      kContextScale * pose->dy,
                                      kDegrees * pose->roll,
                                      (static_cast<float>(record.x) + 0.5f * static_cast<float>(record.w)) / width,
                                      (static_cast<float>(record.y) + 0.5f * static_cast<float>(record.h)) / height};
            // Roll has no part in the comparison, and of equals the first stays.
            for (const ChildPlan* const child : posed.children)
                for (LayerState* const layer : child->seenInPose)
                    if (!layer->poseContext.set || extent(context) > extent(layer->poseContext))
                        layer->poseContext = context;
        }
    }

    for (const ChildPlan& child : plan_->children)
        for (LayerState* const layer : child.seenInPose) {
            // The loop at the top clears every context, so only the comparison with the last one
            // sent tells a real change.
            if (layer->poseContext == layer->poseContextSent) continue;
            layer->poseContextSent = layer->poseContext;
            layer->transformDirty = true;
        }
}

}  // namespace Vantor::Core
