/*
 * Turns points of the stage into view pixels with a perspective camera, and screen drags back into
 * steps along an axis.
 */
#include "app/stage/panels/perspective/stage_projection.h"

#include <algorithm>
#include <cmath>

namespace quillo {

namespace {

constexpr double kDistance = 3.2;  // of the camera, in stage widths
constexpr double kNearest = 0.35;

}  // namespace

QPointF StageProjection::flat(const QVector3D& point) const {
    const double x = point.x() - 0.5, y = point.y() - aspect / 2, z = point.z();
    const double depth = x * std::sin(yaw) + z * std::cos(yaw);
    // The lower limit keeps points at or behind the camera from dividing by zero or flipping over.
    const double distance = std::max(kDistance - (-y * std::sin(pitch) + depth * std::cos(pitch)), kNearest);
    return {(x * std::cos(yaw) - z * std::sin(yaw)) / distance, (y * std::cos(pitch) + depth * std::sin(pitch)) / distance};
}

QPointF StageProjection::project(const QVector3D& point) const {
    return QPointF(view.width(), view.height()) / 2 + flat(point) * scale;
}

double projectDragOntoAxis(const StageProjection& camera, const QVector3D& origin, const QVector3D& direction, QPointF delta) {
    const QPointF axis = camera.project(origin + direction) - camera.project(origin);
    const double length = QPointF::dotProduct(axis, axis);
    // The drag is projected onto the axis as seen on screen. Dividing by the squared length gives
    // multiples of the direction; an axis seen end-on gives 0.
    return length >= 1e-6 ? QPointF::dotProduct(delta, axis) / length : 0;
}

}  // namespace quillo
