/*
 * Turns a tracked frame into the values that drive a rig. The head's transform gives direction and
 * roll, the eyeLook shapes give the gaze, and blend shapes and points are laid out as input for a
 * kernel. liveDriveFromFrame puts these together; nothing is kept between frames.
 */
#include "app/tracker/drive/frame_drive.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace quillo {

namespace {

constexpr double kDirectionUnit = std::numbers::pi / 3;  // radians
constexpr double kFarthestDirection = 1.5;

// 30 degrees give 0.5; from 90 degrees on the value stays at 1.5.
double directionOf(double radians) {
    return std::clamp(radians / kDirectionUnit, -kFarthestDirection, kFarthestDirection);
}

}  // namespace

// The transform lies column by column: the third holds where the face looks, the second where its crown points.

QPointF headYawPitchFromTransform(const TrackerFrame::Transform& transform) {
    const double x = transform[8];
    const double y = transform[9];
    const double z = transform[10];
    // Rounding can leave y just beyond 1, where asin gives NaN, hence the clamp. Looking up makes
    // the pitch negative.
    return {directionOf(std::atan2(x, z)), directionOf(-std::asin(std::clamp(y, -1.0, 1.0)))};
}

double headRollFromTransform(const TrackerFrame::Transform& transform) {
    // Positive when the crown leans towards negative x.
    return -std::atan2(transform[4], transform[5]);
}

QPointF gazeFromEyeLook(const BlendShapes& shapes) {
    const auto look = [&](const char* direction) {
        return shapes.valueOr(QStringLiteral("eyeLook") + QLatin1StringView(direction), 0);
    };
    // Looking right turns the right eye out and the left eye in. Half the sum makes both at full
    // weight give 1, and one alone 0.5.
    const double right = (look("OutRight") - look("InRight") + look("InLeft") - look("OutLeft")) / 2;
    const double down = (look("DownLeft") + look("DownRight") - look("UpLeft") - look("UpRight")) / 2;
    return {std::clamp(right, -1.0, 1.0), std::clamp(down, -1.0, 1.0)};
}

KernelSample kernelSampleFromWeights(const BlendShapes& shapes, std::span<const TrackerFrame::Point> points,
                                     const std::vector<QString>& features) {
    KernelSample sample{
        .schema = {.source = QStringLiteral("arkit"), .features = features, .cloudPoints = int(points.size())}};
    sample.features.reserve(features.size());
    // The values follow the order of `features`, not that of the tracker.
    for (const QString& feature : features) sample.features.push_back(float(shapes.valueOr(feature, 0)));
    sample.cloudPoints.reserve(3 * points.size());
    for (const TrackerFrame::Point& point : points)
        for (const double coordinate : point) sample.cloudPoints.push_back(float(coordinate));
    return sample;
}

KernelSample kernelSampleFromFrame(const TrackerFrame& frame, const KernelSchema& schema) {
    // Only the features are taken from the schema: the sample names its own source and counts the
    // points of this frame.
    return kernelSampleFromWeights(frame.blendShapes, frame.points, schema.features);
}

LiveDriveRequest liveDriveFromFrame(const TrackerFrame& frame, const std::optional<KernelSchema>& schema) {
    LiveDriveRequest drive{.headDirection = headYawPitchFromTransform(frame.headTransform),
                           .headRoll = headRollFromTransform(frame.headTransform),
                           .gaze = gazeFromEyeLook(frame.blendShapes)};
    if (schema) drive.kernelSample = kernelSampleFromFrame(frame, *schema);
    return drive;
}

}  // namespace quillo
