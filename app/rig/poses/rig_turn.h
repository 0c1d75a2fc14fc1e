#pragma once

#include "app/rig/model/live/pose_direction_state.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/poses/manual_head_pose.h"

namespace quillo {

class DocumentState;
struct EditorContext;

/// Where head and eyes are turned, and the shapes that a turn may take back: what was sculpted and is in no keyframe.
struct RigTurn {
    HeadAngles head{};
    QPointF gaze{};
    OrderedMap<int, PoseDirection> directions{};  // of pose layers
    OrderedMap<int, EyeQuery> eyes{};
    KeptShapes shapes{};
};

RigTurn rigTurnOf(EditorContext& session);
/// The rig is as it was then.
void turnRigTo(EditorContext& session, const RigTurn& turn);
/// Whether something that was shaped has gone in between.
bool hasTakenShapes(const RigTurn& before, const RigTurn& after);
/// The same for what is in no expression either.
bool hasLostShapes(DocumentState& document, const RigTurn& before, const RigTurn& after);

/// For a layer with eye keyframes. Eyes that the artist has shaped stay so until `movesGaze` has them look elsewhere, those
/// of an expression until another one is chosen or an eye keyframe is shown.
void turnEyes(EditorContext& session, int layer, const EyeQuery& turned, bool movesGaze);

}  // namespace quillo
