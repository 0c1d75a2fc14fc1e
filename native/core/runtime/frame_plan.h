// What the stages of a frame go through, worked out once when a model is built.
#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <utility>
#include <vector>

#include "native/core/runtime/driver_states.h"
#include "native/core/runtime/layer_state.h"
#include "native/core/transport/transport_composer.h"

namespace Vantor::Core {

struct ChildPlan;

// A layer with head poses, and those that ride on it.
struct PosedLayer {
    const LayerState* layer = nullptr;
    std::vector<const PoseState*> poses;
    std::vector<ChildPlan*> children;
    std::uint32_t directions = 0;  // a number that changes with the directions of the poses
};

// How some keyframes of a pose move the cage of a layer that rides on the pose's layer.
struct PoseOverride {
    const PoseState* pose = nullptr;
    PointList directions;
    PointList deltas;  // one keyframe after another
};

// How some keyframes of a pose change the looks of such a layer; NaN and -1 stand for no change.
struct PoseLooks {
    const PoseState* pose = nullptr;
    const PoseKeyframeRecord* lastKeyframe = nullptr;  // that was added
    PointList directions;
    std::vector<float> opacities;
    std::vector<std::int32_t> visibles;
    std::vector<std::int32_t> blends;
};

// A layer that rides on others.
struct ChildPlan {
    LayerState* layer = nullptr;
    std::vector<LayerState*> parents;  // as in `transportParents`
    std::vector<const PosedLayer*> posedParents;
    std::vector<PoseOverride> overrides;
    std::vector<PoseLooks> looks;
    std::vector<LayerState*> seenInPose;  // that are told the parents' head pose: the layer, or its members
};

// Layers that ride on others, but not on each other, with the arrays that carry them all at once.
struct ChildBatch {
    explicit ChildBatch(std::span<ChildPlan> all);

    TransportStage stage();

    std::span<ChildPlan> children;
    std::vector<LayerState*> parents;  // of all children, each once

    std::vector<std::int32_t> childIds, parentOffsets, parentIds, cageOffsets, vertexOffsets, tokens, force, status;
    // As the file binds children to parents. A layer that is moved since takes along how it is carried.
    std::vector<float> childPlacements, parentPlacements;
    std::vector<float> cages, vertices;
    std::vector<FfdFitStats> stats;
};

// A member that rides on no layer, and the unified layers that have it.
struct MemberPlan {
    LayerState* layer = nullptr;
    std::vector<LayerState*> unifiedLayers;  // the first has the say where it lies
};

// A unified layer that shares members with others.
struct CompanionPlan {
    struct Shared {
        const LayerState* member = nullptr;
        // With whose ways the layer comes along: of those that it doesn't ride on, nor they on it.
        std::vector<const LayerState*> others;
        // For a layer that rides on nothing: the one by which the head takes the member with it; null for none.
        const LayerState* carrier = nullptr;
    };

    LayerState* layer = nullptr;
    std::vector<Shared> shared;
};

// A layer whose cage is moved by soft bodies.
struct SwingPlan {
    // A node of a body takes a node of the cage along.
    struct Pull {
        std::int32_t body = 0;
        std::int32_t node = 0;
        std::int32_t cageNode = 0;
    };

    LayerState* layer = nullptr;
    std::vector<Pull> pulls;  // one body after another
    PointList sum;            // what they add to the cage
    bool alone = true;        // it neither follows nor rides on another layer
};

// What physics may move, directly or through others.
struct ShapePlan {
    LayerState* layer = nullptr;
    const LayerState* owner = nullptr;  // the unified layer that it follows
    const ChildPlan* child = nullptr;   // null for a layer that rides on none
};

// What the samples of a parameter do to one layer.
struct ParameterLane {
    LayerState* layer = nullptr;
    std::vector<std::pair<std::uint32_t, const PointList*>> deltas;  // by sample
};

struct ExpressionPlan {
    std::vector<LayerId> movedLayers;                        // ascending
    std::vector<std::pair<LayerId, LayerAppearance>> looks;  // ascending by layer
};

struct FramePlan {
    std::vector<std::vector<ParameterLane>> parameters;  // one list for each parameter, ascending by layer
    std::vector<ExpressionPlan> expressions;             // one for each expression

    std::vector<LayerState*> ownLayers;  // that are moved by nothing but their own cage
    std::map<LayerId, PosedLayer> posedLayers;
    std::vector<ChildPlan> children;
    std::vector<ChildBatch> batches;  // parents before those that ride on them
    std::vector<MemberPlan> members;
    std::vector<CompanionPlan> companions;
    std::vector<SwingPlan> swings;
    std::vector<ShapePlan> shapes;  // in evaluation order
};

}  // namespace Vantor::Core
