#pragma once

#include <span>

#include "app/engine/session/live_drive_request.h"
#include "app/tracker/model/tracker_frame.h"

namespace quillo {

/// Yaw and pitch, where 1 stands for 60 degrees, within ±1.5.
QPointF headYawPitchFromTransform(const TrackerFrame::Transform& transform);
double headRollFromTransform(const TrackerFrame::Transform& transform);  // radians

using BlendShapes = OrderedMap<QString, double>;

/// Where the eyes look, each axis within ±1.
QPointF gazeFromEyeLook(const BlendShapes& shapes);

/// The face as a kernel with these features takes it; a shape that the tracker lacks counts as 0.
KernelSample kernelSampleFromWeights(const BlendShapes& shapes, std::span<const TrackerFrame::Point> points,
                                     const std::vector<QString>& features);
KernelSample kernelSampleFromFrame(const TrackerFrame& frame, const KernelSchema& schema);

/// Head, gaze and, for a rig with a kernel, the face. `schema` is that of the rig that takes the request.
LiveDriveRequest liveDriveFromFrame(const TrackerFrame& frame, const std::optional<KernelSchema>& schema = {});

}  // namespace quillo
