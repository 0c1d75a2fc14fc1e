/*
 * Keeps the head's yaw, pitch and roll and a gaze point, reads such angles off a tracker's
 * column-major 4x4 matrix and builds a matrix from them. Turns by hand go through setHeadPose and
 * setGaze, which also raise flags in the shared LiveDriveTakers. Values from elsewhere come in
 * through follow, which leaves those flags alone, and lookAhead reads them to decide what goes
 * back to zero.
 */
#include "app/rig/poses/manual_head_pose.h"

#include <algorithm>
#include <cmath>

#include "app/engine/context/editor_context.h"
#include "app/tracker/drive/live_drive.h"

namespace quillo {

HeadAngles headAnglesOf(const TrackerFrame::Transform& head) {
    // Columns of the rotation: 4 to 6 point up, 8 to 10 forward.
    return {.yaw = std::atan2(head[8], head[10]),
            .pitch = -std::asin(std::clamp(head[9], -1.0, 1.0)),
            .roll = -std::atan2(head[4], head[5])};
}

ManualHeadPose::ManualHeadPose(EditorContext& session) : takers_(session.part<LiveDriveTakers>()) {}

void ManualHeadPose::setHeadPose(const TrackerFrame::Transform& tracked, Turn turn) {
    // Only the first turn takes the tracked angles. After that an axis missing from the turn keeps
    // its value in angles_.
    if (!isSet_) angles_ = headAnglesOf(tracked);
    isSet_ = takers_.isHeadByHand = true;
    angles_ = {.yaw = turn.yaw.value_or(angles_.yaw),
               .pitch = turn.pitch.value_or(angles_.pitch),
               .roll = turn.roll.value_or(angles_.roll)};
    ownRoll_ = angles_.roll;
    notifyListeners();
}

void ManualHeadPose::setGaze(std::optional<double> x, std::optional<double> y) {
    gaze_ = {x.value_or(gaze_.x()), y.value_or(gaze_.y())};
    takers_.isGazeByHand = true;
    notifyListeners();
}

void ManualHeadPose::follow(HeadAngles angles, QPointF gaze) {
    isSet_ = true;
    angles_ = angles;
    gaze_ = gaze;
    notifyListeners();
}

void ManualHeadPose::lookAhead() {
    if (!takers_.isHeadByHand) {
        // From here transform() gives nothing, and the next setHeadPose starts from the tracked
        // head again.
        isSet_ = false;
        angles_ = {};
    }
    if (!takers_.isGazeByHand) gaze_ = {};
    notifyListeners();
}

std::optional<TrackerFrame::Transform> ManualHeadPose::transform() const {
    if (!isSet_) return std::nullopt;
    const double cy = std::cos(angles_.yaw), sy = std::sin(angles_.yaw);
    const double cp = std::cos(angles_.pitch), sp = std::sin(angles_.pitch);
    const double cr = std::cos(angles_.roll), sr = std::sin(angles_.roll);
    // About y, then about x, then about z, column after column.
    return TrackerFrame::Transform{cy * cr + sy * sp * sr, cp * sr, -sy * cr + cy * sp * sr, 0,
                                   -cy * sr + sy * sp * cr, cp * cr, sy * sr + cy * sp * cr, 0,
                                   sy * cp, -sp, cy * cp, 0,
                                   0, 0, 0, 1};
}

void ManualHeadPose::reset() {
    isSet_ = false;
    angles_ = {};
    ownRoll_ = 0;
    gaze_ = {};
    notifyListeners();
}

}  // namespace quillo
