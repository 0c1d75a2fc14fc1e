/*
 * Finds what lies under the pointer in the geometry that the last paint noted. Handles and light
 * markers are found by distance to their points, items by their filled outlines.
 */
#include "app/stage/panels/perspective/stage_handles.h"

#include <cmath>

namespace quillo {

namespace {

/// Keeps the nearest of all that lies within reach; of equally near ones the first.
template <class Found>
class Nearest {
public:
    Nearest(QPointF point, Found none) : point_(point), found_(std::move(none)) {}

    void look(QPointF at, const Found& candidate) {
        const double distance = std::hypot(at.x() - point_.x(), at.y() - point_.y());
        // Strictly nearer is required, so a candidate exactly 14 pixels away is missed and the
        // first of two equals stays.
        if (distance >= best_) return;
        best_ = distance;
        found_ = candidate;
    }
    const Found& found() const { return found_; }

private:
    const QPointF point_;
    Found found_;
    double best_ = 14;  // pixels
};

}  // namespace

StageDragTarget hitTestStageHandles(const StageHitGeometry& geometry, QPointF point) {
    Nearest<StageDragTarget> nearest(point, {});
    for (const auto& handle : geometry.points) nearest.look(handle.at, handle.target);
    // Only the points of a line are measured, not the stretches between them, so they must lie
    // close together. Handle points were looked at before and win a tie.
    for (const auto& line : geometry.lines)
        for (const QPointF& at : line.points) nearest.look(at, line.target);
    return nearest.found();
}

std::optional<LightRole> nearestLightHandle(const StageHitGeometry& geometry, QPointF point) {
    Nearest<std::optional<LightRole>> nearest(point, std::nullopt);
    for (const auto& light : geometry.lights) nearest.look(light.at, light.role);
    return nearest.found();
}

qint64 itemUnderPoint(const StageHitGeometry& geometry, QPointF point) {
    // Goes backwards because the topmost item is last.
    for (auto outline = geometry.items.rbegin(); outline != geometry.items.rend(); ++outline)
        if (outline->path.contains(point)) return outline->item;
    return 0;
}

}  // namespace quillo
