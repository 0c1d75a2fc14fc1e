/*
 * Computes where the frame and handles around an item go in the view, finds the handle under a
 * point, draws them, and turns a handle drag into a new scale or rotation. The constructor snaps
 * the lengths once, and hit test and painting both go through rectOf, so what is drawn and what
 * can be grabbed agree. The frame is kept unturned: handleAt turns the point back, paint turns the
 * painter. draggedHandle needs no box and works on the stage.
 */
#include "app/stage/view/transform_box.h"

#include <cmath>

#include <QPainter>
#include <QtMath>

#include "app/settings/theme/theme_tokens.h"

namespace quillo {

namespace {

double angleOf(QPointF direction) { return std::atan2(direction.y(), direction.x()); }

}  // namespace

StageTransformBox::StageTransformBox(const StageItemTransform& item, const QTransform& toView, double pixelRatio,
                           const ThemeTokens& theme)
    : rot_(item.rot) {
    // Rounds in screen pixels, then goes back to logical ones: at a ratio of 1.5, 7.931 becomes
    // 11.8965, then 12, then 8.
    const auto snap = [pixelRatio](double length) { return std::round(length * pixelRatio) / pixelRatio; };
    const QRectF box = toView.mapRect(item.box());
    frame_.setCoords(snap(box.left()), snap(box.top()), snap(box.right()), snap(box.bottom()));
    handle_ = snap(theme.gizmo.squareSize);
    // At least one pixel of the screen, so a thin stroke doesn't round to zero.
    stroke_ = std::max(std::round(theme.gizmo.regular * pixelRatio), 1.0) / pixelRatio;
}

/// The corners lie on the frame, the one that turns it above.
QRectF StageTransformBox::rectOf(StageHandle handle) const {
    QPointF centre;
    switch (handle) {
        case StageHandle::topLeft: centre = frame_.topLeft(); break;
        case StageHandle::topRight: centre = frame_.topRight(); break;
        case StageHandle::bottomRight: centre = frame_.bottomRight(); break;
        case StageHandle::bottomLeft: centre = frame_.bottomLeft(); break;
        // With half a handle as its radius, the circle ends 1.5 handles above the frame, just
        // where the line in paint begins.
        case StageHandle::rotate: centre = {frame_.center().x(), frame_.top() - 2 * handle_}; break;
    }
    return {centre - QPointF(handle_, handle_) / 2, QSizeF(handle_, handle_)};
}

std::optional<StageHandle> StageTransformBox::handleAt(QPointF point) const {
    const double reach = handle_ / 2;  // a little room around each, for unsteady hands
    const QPointF straight =
        QTransform().rotateRadians(-rot_).map(point - frame_.center()) + frame_.center();
    // On a frame narrower than two handles the corner areas overlap, and the earlier one in this
    // list wins.
    for (const StageHandle handle : {StageHandle::rotate, StageHandle::topLeft, StageHandle::topRight,
                                     StageHandle::bottomRight, StageHandle::bottomLeft})
        if (rectOf(handle).adjusted(-reach, -reach, reach, reach).contains(straight)) return handle;
    return std::nullopt;
}

void StageTransformBox::paint(QPainter& painter, const ThemeTokens& theme) const {
    painter.save();
    // Lines of an unturned frame already lie on whole pixels; smoothing is for slanted ones.
    painter.setRenderHint(QPainter::Antialiasing, rot_ != 0);
    painter.translate(frame_.center());
    painter.rotate(qRadiansToDegrees(rot_));
    painter.translate(-frame_.center());

    painter.setPen(QPen(theme.colors.canvasSelection, stroke_, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(frame_);
    painter.drawLine(QPointF(frame_.center().x(), frame_.top() - 1.5 * handle_), {frame_.center().x(), frame_.top()});

    painter.setPen(QPen(theme.gizmo.outlineColor, stroke_ / 2));
    painter.setBrush(theme.gizmo.handleColor);
    for (const StageHandle corner :
         {StageHandle::topLeft, StageHandle::topRight, StageHandle::bottomRight, StageHandle::bottomLeft})
        painter.drawRect(rectOf(corner));
    painter.setRenderHint(QPainter::Antialiasing);
    painter.drawEllipse(rectOf(StageHandle::rotate));
    painter.restore();
}

StageItemTransform draggedHandle(StageItemTransform start, StageHandle handle, QPointF from, QPointF to) {
    const QPointF centre = start.centre();
    if (handle == StageHandle::rotate) {
        // Only the difference of the angles counts, not where on the handle the press landed.
        start.rot = snapRotation(start.rot + angleOf(to - centre) - angleOf(from - centre));
        return start;
    }
    const double before = std::hypot(from.x() - centre.x(), from.y() - centre.y());
    // The distance from the centre sets the scale: from 10 to 25 makes it 2.5 times as large. A
    // drag that starts at the centre has no ratio and changes nothing.
    if (before > 0) start.scaleTo(start.scale * std::hypot(to.x() - centre.x(), to.y() - centre.y()) / before);
    return start;
}

}  // namespace quillo
