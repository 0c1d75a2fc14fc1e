/*
 * Draws the stage from the side and turns mouse work on it into changes of the view, of a light or
 * of an item. Each paint builds a painter from the current lighting and items and keeps the handle
 * geometry it returns in hits_, against which hovering, pressing and dragging are then tested. A
 * press fixes in target_ what was taken, moves send pixel steps to drag(), and a release without a
 * drag counts as a tap. Changes to lights and items go to the service and the scene, whose
 * listeners repaint the widget; orbiting changes only yaw_ and pitch_, so it asks for the repaint
 * itself.
 */
#include "app/stage/panels/perspective/stage_side_panel.h"

#include <algorithm>
#include <cmath>

#include <QMouseEvent>
#include <QPainter>

#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/stage_messages.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/stage/scene/stage_scene.h"
#include "app/stage/service/stage_service.h"
#include "app/ui/kit/scopes.h"

namespace quillo {

namespace {

constexpr double kOrbit = 0.012;  // radians a pixel
// Radians, about 80 degrees: the view stops short of looking straight along the vertical.
constexpr double kSteepest = 1.4;
constexpr double kTurn = 0.4;  // degrees a pixel
// In stage widths, like the depth of an item.
constexpr double kDeepest = 2;

QVector3D directionOf(WorldAxis axis) {
    return {axis == WorldAxis::x ? 1.f : 0.f, axis == WorldAxis::y ? 1.f : 0.f, axis == WorldAxis::z ? 1.f : 0.f};
}

}  // namespace

StageSidePanel::StageSidePanel(StageService& stage, StageScene& scene, QWidget* parent)
    : QWidget(parent), stage_(stage), scene_(scene) {
    setMouseTracking(true);
    setAccessibleName(stageMessages().lights());
    listeners_.listen(stage_, [this] { update(); });
    listeners_.listen(scene_, [this] { update(); });
    listeners_.add(listenToAppTheme([this] { update(); }));
}

// Height over width, so 1920 by 1080 gives 0.5625. A scene without width counts as square, which
// avoids dividing by zero.
double StageSidePanel::aspect() const {
    const QSizeF size = scene_.size();
    return size.width() > 0 ? size.height() / size.width() : 1;
}

// ---- Painting ----

StageSideItem StageSidePanel::sideOf(const StageItem& item) const {
    const double width = scene_.size().width();
    // The item's own transform applies first, then the scale. Both axes are divided by the width,
    // so shapes keep their proportions: at 1920 by 1080 the middle lands on (0.5, 0.28125).
    const QTransform toScene = item.transform().toStage() * QTransform::fromScale(1 / width, 1 / width);
    StageSideItem side{.id = item.id(),
                       .centre = item.transform().centre() / width,
                       .depth = item.z,
                       .isSelected = scene_.selected() == &item};
    for (const QPainterPath& outline : collectVisibleLayerOutlines(*item.source()))
        for (QPolygonF& polygon : outline.toSubpathPolygons(toScene)) side.outlines.push_back(std::move(polygon));
    return side;
}

void StageSidePanel::paintEvent(QPaintEvent*) {
    StageSidePainter side{.theme = appThemeTokensOf(this),
                          .lighting = stage_.lighting(),
                          .selected = stage_.selectedLight(),
                          .hovered = hovered_,
                          .hoveredLight = hoveredLight_,
                          .camera = {.yaw = yaw_, .pitch = pitch_, .aspect = aspect(), .view = size()}};
    for (const auto& item : scene_.items())
        if (item->visible && item->layerTree()) side.items.push_back(sideOf(*item));
    QPainter painter(this);
    hits_ = side.paint(painter);
}

// ---- The pointer ----

void StageSidePanel::hover(std::optional<QPointF> point) {
    const StageDragTarget target = point ? hitTestStageHandles(hits_, *point) : StageDragTarget();
    // A light is looked up by nearness only where a drag would merely orbit; a handle right under
    // the pointer goes first.
    const bool isFree = point && target.mode == StageDragMode::orbit;
    const auto light = isFree ? nearestLightHandle(hits_, *point) : std::nullopt;
    // Moves that stay on the same target end here, without a repaint.
    if (hovered_ == target && hoveredLight_ == light) return;
    hovered_ = target;
    hoveredLight_ = light;
    if (target.mode != StageDragMode::orbit || light) setCursor(Qt::OpenHandCursor);
    else unsetCursor();
    update();
}

void StageSidePanel::leaveEvent(QEvent*) { hover(std::nullopt); }

void StageSidePanel::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    press_.emplace(event->position());
    // Settled once at the press, so the drag keeps its target when the pointer crosses other
    // handles.
    target_ = hitTestStageHandles(hits_, event->position());
}

void StageSidePanel::mouseMoveEvent(QMouseEvent* event) {
    if (event->buttons() == Qt::NoButton) press_.reset();  // its release got lost
    if (!press_) return hover(event->position());
    const QPointF before = press_->position();
    if (press_->moveTo(event->position())) drag(press_->position() - before);
}

void StageSidePanel::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || !press_) return;
    if (!press_->isDrag()) tap(press_->position());
    press_.reset();
}

// A light near the point wins over an item beneath it. An item id of 0 means that nothing was hit,
// and the selection stays as it is.
void StageSidePanel::tap(QPointF point) {
    const auto light = nearestLightHandle(hits_, point);
    if (!light) {
        if (const qint64 item = itemUnderPoint(hits_, point)) scene_.selectItem(item);
        return;
    }
    stage_.selectLight(*light);
    // The Delete key takes no lights, and no longer the item that was chosen before.
    if (EditorSession* const front = scene_.currentDocument())
        front->context().part<DeleteTargetService>().choose({.list = this, .isHighlighted = [] { return false; }});
}

void StageSidePanel::drag(QPointF delta) {
    switch (target_.mode) {
        case StageDragMode::orbit:
            yaw_ -= delta.x() * kOrbit;
            // From 0.35, dragging 100 pixels down would give 1.55, so it stops at 1.4.
            pitch_ = std::clamp(pitch_ + delta.y() * kOrbit, -kSteepest, kSteepest);
            return update();
        case StageDragMode::instanceAxis: return dragItem(delta);
        default: return dragLight(delta);
    }
}

void StageSidePanel::dragLight(QPointF delta) {
    const LightRole role = target_.light.value_or(stage_.selectedLight());
    StageLight light = lightOf(stage_.lighting(), role);
    if (target_.mode == StageDragMode::yaw) {
        light.yaw += delta.x() * kTurn;
        // Wraps at the half turn: 179 degrees and 5 pixels make 181, which becomes -179.
        if (light.yaw > 180) light.yaw -= 360;
        if (light.yaw < -180) light.yaw += 360;
    } else if (target_.mode == StageDragMode::pitch) {
        light.pitch = std::clamp(light.pitch - delta.y() * kTurn, -89.0, 89.0);
    } else if (hits_.camera && target_.axis) {
        // A light's x and y have the stage's edges at -1 and 1, while the projection works in
        // stage widths: with an aspect of 0.5625, a light at 0, 0 starts from (0.5, 0.28125).
        const QVector3D origin(float((light.x + 1) / 2), float((light.y + 1) / 2 * aspect()), float(light.lightZ));
        const double way = projectDragOntoAxis(*hits_.camera, origin, directionOf(*target_.axis), delta);
        // Undoes that mapping: a way of 0.1 widths adds 0.2 to x, or about 0.36 to y at an aspect
        // of 0.5625. Depth is already in widths.
        if (*target_.axis == WorldAxis::x) light.x += 2 * way;
        if (*target_.axis == WorldAxis::y) light.y += 2 * way / aspect();
        if (*target_.axis == WorldAxis::z) light.lightZ += way;
    }
    stage_.setLight(role, light);
}

void StageSidePanel::dragItem(QPointF delta) {
    StageItem* const item = scene_.item(target_.item);
    // The target holds only an id, so the item is looked up at each step and may be gone by now.
    if (!item || !item->layerTree() || !hits_.camera || !target_.axis) return;
    const double width = scene_.size().width();
    const QPointF centre = item->transform().centre() / width;
    // Depth grows against the z axis, hence the minus here and below: at depth 0.5, a way of 0.2
    // along the axis leaves 0.3.
    const QVector3D origin(float(centre.x()), float(centre.y()), float(-item->z));
    const double way = projectDragOntoAxis(*hits_.camera, origin, directionOf(*target_.axis), delta);
    StageItemTransform moved = item->transform();
    if (*target_.axis == WorldAxis::x) moved.position.rx() += way * width;
    if (*target_.axis == WorldAxis::y) moved.position.ry() += way * width;
    if (*target_.axis == WorldAxis::z) item->z = std::clamp(item->z - way, 0.0, kDeepest);
    // After a drag along z the depth is already set on the item, and the transform passed here is
    // unchanged.
    scene_.placeItem(item->id(), moved);
}

}  // namespace quillo
