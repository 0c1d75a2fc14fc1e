#pragma once

#include "app/rig/model/live/eye_queries.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/poses/manual_head_pose.h"
#include "app/rig/relax/layer_shapes.h"

namespace quillo {

struct EditorContext;

/// Where head and eyes are turned, and what of their shape is in no keyframe: a turn may take that back.
struct RigTurn {
    struct Eyes {
        EyeQuery query{};
        std::optional<std::vector<QPointF>> shape{};  // of a layer that doesn't follow the rig, with what its gaze is
        std::optional<EyeGaze> gaze{};
    };
    HeadAngles head{};
    QPointF gaze{};
    LayerStances poseLayers{};
    OrderedMap<int, Eyes> eyes{};
    PoseLayerRegistry::Departures departures{};
};

RigTurn rigTurnOf(EditorContext& session);
/// The rig is as it was then.
void turnRigTo(EditorContext& session, const RigTurn& turn);
/// Whether something that was shaped has gone in between.
bool hasLostShapes(const RigTurn& before, const RigTurn& after);

/// For a layer with eye keyframes. Eyes that the artist or an expression has shaped stay so until `movesGaze` has them
/// look elsewhere.
void turnEyes(EditorContext& session, int layer, const EyeQuery& turned, bool movesGaze);

}  // namespace quillo
