/*
 * Describes what a paint of the stage leaves behind for the pointer: the camera it used and, in
 * view pixels, the places of its handles, outlines and light markers. A pointer position is tested
 * against these, and the result names what a drag would move.
 */
#pragma once

#include <optional>
#include <vector>

#include <QPainterPath>

#include "app/base/enum_names.h"
#include "app/base/stage_enums.h"
#include "app/base/tool_enums.h"
#include "app/stage/panels/perspective/stage_projection.h"

namespace quillo {

QUILLO_ENUM(StageDragMode, orbit, lightAxis, yaw, pitch, instanceAxis)

/// What a drag takes hold of.
struct StageDragTarget {
    // The default target doubles as the answer for a point that hits no handle, so a drag there
    // orbits.
    StageDragMode mode = StageDragMode::orbit;
    std::optional<WorldAxis> axis{};
    qint64 item = 0;  // 0: none
    std::optional<LightRole> light{};

    // Compares every field, so hovering one axis does not light up the same axis of another light
    // or item.
    bool operator==(const StageDragTarget&) const = default;
};

/// Where the last picture has its handles.
struct StageHitGeometry {
    struct Point {
        QPointF at;
        StageDragTarget target;
    };
    struct Line {
        std::vector<QPointF> points;
        StageDragTarget target;
    };
    struct Outline {
        QPainterPath path;
        qint64 item;
    };
    struct Light {
        QPointF at;
        LightRole role;
    };

    std::optional<StageProjection> camera{};
    std::vector<Point> points{};
    std::vector<Line> lines{};
    std::vector<Outline> items{};  // the topmost last
    std::vector<Light> lights{};
};

StageDragTarget hitTestStageHandles(const StageHitGeometry& geometry, QPointF point);
std::optional<LightRole> nearestLightHandle(const StageHitGeometry& geometry, QPointF point);
/// 0 when there is none.
qint64 itemUnderPoint(const StageHitGeometry& geometry, QPointF point);

}  // namespace quillo
