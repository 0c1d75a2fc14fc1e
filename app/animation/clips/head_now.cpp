/*
 * Chooses between the tracked head and the artist's pose by comparing both with what the last call
 * saw, so a turn is noticed at the next call of direction().
 */
#include "app/animation/clips/head_now.h"

#include <utility>

#include "app/engine/context/editor_context.h"
#include "app/rig/poses/manual_head_pose.h"
#include "app/tracker/drive/frame_drive.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/playback/mocap_controller.h"

namespace quillo {

HeadNow::HeadNow(EditorContext& session)
    : mocap_(session.part<MocapController>()),
      manual_(session.part<ManualHeadPose>()),
      takers_(session.part<LiveDriveTakers>()) {}

QPointF HeadNow::direction() {
    const QPointF tracked = headYawPitchFromTransform(mocap_.currentFrame()->headTransform);
    const bool staysByHand = takers_.isHeadByHand && mocap_.mode() != MocapSourceMode::live;
    if (std::exchange(tracked_, tracked) != tracked && !staysByHand) isByHand_ = false;

    std::optional<QPointF> turned;
    if (manual_.transform()) turned = QPointF(manual_.angles().yaw, manual_.angles().pitch) / kDirectionRadians;
    // A pose that disappears counts as a change and clears isByHand_. So the flag is set only
    // while turned_ has a value, which the dereference below relies on.
    if (std::exchange(turned_, turned) != turned) isByHand_ = turned.has_value();
    return isByHand_ ? *turned_ : tracked_;
}

}  // namespace quillo
