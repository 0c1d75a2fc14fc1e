// Where each driver of a running model stands: head and eye poses, clips, parameters, soft bodies.
#pragma once

#include <cstdint>
#include <vector>

#include "native/core/clip/clip_sampler.h"
#include "native/core/pose/pose_model.h"
#include "native/core/reader/model_data.h"
#include "native/core/softbody/even_steps.h"
#include "native/core/softbody/xpbd_body.h"

namespace Vantor::Core {

struct LayerState;

// The head poses of one layer. A direction is dx, dy and a roll in radians.
struct PoseState {
    PoseState() = default;
    // All that can be worked out beforehand. Points to the keyframes of the set.
    PoseState(const PoseSetRecord& set, const LayerState& posed);
    // Takes over where the layer is turned to.
    void continueFrom(const PoseState& before);

    LayerId layer = 0;
    PoseModel model;
    std::vector<const PoseKeyframeRecord*> keyframes;  // those that fit the layer's cage
    PointList keyframePoints;                          // dx, dy of each
    bool hasDirection = false;
    bool drivesCage = true;  // false: the direction only reaches what depends on it, the cage is authored live
    float dx = 0;
    float dy = 0;
    float roll = 0;
    bool dirty = false;  // the cage has yet to take the direction
};

// The eye poses of one layer.
struct EyePoseState {
    LayerId layer = 0;
    std::vector<const EyeKeyframeRecord*> keyframes;  // those that fit the layer's cage
    PointList headPoints;                             // hx, hy of each
    PointList gazePoints;                             // gx, gy of each
    bool dirty = false;  // the cage has yet to take the directions
    bool disabled = false;  // the layer's cage is authored live
    bool ownQuery = false;  // the four values below hold, not the model's head direction and gaze
    float headX = 0;
    float headY = 0;
    float gazeX = 0;
    float gazeY = 0;
    PointList gaze;  // what the directions make of the cage, less what it is for head and eyes straight ahead
};

// What a clip does to one layer.
struct ClipLane {
    LayerId layer = 0;
    ClipSampler sampler;
};

struct ClipState {
    ClipSampler sampler;          // the times of the clip's keys alone
    std::vector<ClipLane> lanes;  // ascending by layer
    std::vector<std::int32_t> regions;  // that the clip moves; empty when it reaches beyond regions

    bool playing = false;
    float elapsedMs = 0;   // since it was started
    float playheadMs = 0;  // in the clip's own time
    float weight = 0;
    float fadeInMs = 0;
    float fadeOutMs = 0;
    bool loop = false;
    std::vector<std::int32_t> playRegions;  // in place of `regions`, unless empty
    bool stopping = false;
    float stopStartMs = 0;  // elapsedMs when stopping began
    float driveValue = 0;   // the share that the clip had in the last frame
};

struct ParameterState {
    float target = 0;
    float current = 0;
    float directionX = 0;
    float directionY = 0;
    std::vector<LayerId> touchedLayers;  // that it contributes to, ascending
};

struct PhysicsBodyState {
    explicit PhysicsBodyState(PhysicsRecord from);
    // Takes over strength and motion of a body with the same number of nodes; else nothing happens. `ways`: how much
    // further on its nodes hang; empty when they hang where they did.
    void continueFrom(const PhysicsBodyState& before, std::span<const float> ways = {});

    PhysicsRecord record;
    XpbdBody body;
    EvenSteps steps;
    float strength = 1;
    PointList targets;  // of each node, this frame
    PointList offsets;  // of each node from its target, at full strength
};

}  // namespace Vantor::Core
