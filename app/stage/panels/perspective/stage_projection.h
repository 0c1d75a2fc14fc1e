#pragma once

#include <QPointF>
#include <QSizeF>
#include <QVector3D>

namespace quillo {

/// The camera that goes around the stage. In its space the stage is 1 wide, x grows to the right, y down and z to the
/// viewer.
struct StageProjection {
    double yaw = 0;  // radians
    double pitch = 0;
    double aspect = 1;  // the stage's height over its width
    QSizeF view{};
    double scale = 1;

    /// Around the middle of the view, before it is scaled.
    QPointF flat(const QVector3D& point) const;
    QPointF project(const QVector3D& point) const;
};

/// How far a drag on the screen moves along an axis.
double projectDragOntoAxis(const StageProjection& camera, const QVector3D& origin, const QVector3D& direction, QPointF delta);

}  // namespace quillo
