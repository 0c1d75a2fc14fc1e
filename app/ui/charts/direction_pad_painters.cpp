/*
 * Paints square pads on which a point stands for two angles, and converts between pixels and the
 * range -1 to 1. The painters share one background and one kind of dot. Each draws the pad first
 * and then its marks, so that later marks lie on top.
 */
#include "app/ui/charts/direction_pad_painters.h"

#include <algorithm>
#include <cmath>

#include "app/ui/kit/fading_color.h"

namespace quillo {

namespace {

constexpr double kLineAlpha = 0.5;

void paintPad(QPainter& painter, double side, const ThemeTokens& theme) {
    const QRectF box(0, 0, side, side);
    const double line = theme.card.borderWidth;
    const double radius = side / 2;
    painter.fillRect(box, theme.colors.bgSurface);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(withOpacity(theme.colors.border, kLineAlpha), line));
    // The half puts a line of width 1 on whole pixels: a side of 100 gives 50.5.
    const double middle = std::floor(radius) + 0.5;
    painter.drawLine(QPointF(0, middle), QPointF(side, middle));
    painter.drawLine(QPointF(middle, 0), QPointF(middle, side));
    painter.drawLine(box.topLeft(), box.bottomRight());
    painter.drawLine(box.topRight(), box.bottomLeft());
    for (const double part : {1.0 / 3, 2.0 / 3, 1.0}) {
        // Half the line width is taken off so that the outermost ring stays inside the box. A side
        // of 200 and a line of 1 give radii of about 32.8, 66.2 and 99.5.
        painter.drawEllipse(box.center(), part * radius - line / 2, part * radius - line / 2);
    }
    painter.setPen(QPen(theme.colors.border, line));
    painter.drawRect(box.adjusted(line / 2, line / 2, -line / 2, -line / 2));
}

void paintDot(QPainter& painter, const QPointF& at, double radius, const QColor& fill, const QColor& ring,
              double width) {
    // A width of 0 has to become NoPen, since Qt draws a pen of width 0 as a line one pixel wide.
    painter.setPen(width > 0 ? QPen(ring, width) : QPen(Qt::NoPen));
    painter.setBrush(fill);
    painter.drawEllipse(at, radius, radius);
}

void paintCurrent(QPainter& painter, const QPointF& at, double radius, const QColor& accent, const ThemeTokens& theme) {
    // A default QColor is invalid and means that no accent was set.
    paintDot(painter, at, radius, accent.isValid() ? accent : theme.colors.tick, theme.colors.bgPanel, 2);
}

}  // namespace

QPointF padPointToUnit(const QPointF& at, double side) {
    // A pad without a size gives the centre instead of a division by zero.
    if (side <= 0) return {};
    // On a side of 200, 150 becomes 0.5, and 250 would be 1.5 but is held at 1, so a drag may
    // leave the pad.
    const auto unit = [&](double length) { return std::clamp(2 * length / side - 1, -1.0, 1.0); };
    return {unit(at.x()), unit(at.y())};
}

// The reverse of padPointToUnit for points on the pad, without its clamping: places beyond 1 land
// outside.
QPointF padPointFromUnit(const QPointF& unit, double side) { return (unit + QPointF(1, 1)) * side / 2; }

void PoseDirectionPadPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const double side = std::min(size.width(), size.height());
    paintPad(painter, side, theme);
    for (const Keyframe& keyframe : keyframes) {
        const QPointF at = padPointFromUnit(keyframe.at, side);
        const QColor color = keyframe.highlighted ? theme.colors.warning : theme.colors.textMuted;
        // Roll 0 gives (0, -1), which is up because y grows downwards; a quarter turn gives (1,
        // 0), to the right.
        const QPointF up(std::sin(keyframe.roll), -std::cos(keyframe.roll));
        painter.setPen(QPen(color, 2));
        // Starts at the edge of the dot, whose radius is 6, and shows 10 pixels beyond it.
        painter.drawLine(at + 6 * up, at + 16 * up);
        paintDot(painter, at, 6, withOpacity(color, 0.7), keyframe.selected ? theme.colors.textPrimary : color, 1.5);
    }
    if (current) paintCurrent(painter, padPointFromUnit(*current, side), 8, accent, theme);
}

void EyeKeyPadPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const double side = std::min(size.width(), size.height());
    paintPad(painter, side, theme);
    for (const Keyframe& keyframe : keyframes) {
        const QColor color = withOpacity(theme.colors.textMuted, keyframe.isOfThisHead ? 0.9 : 0.25);
        paintDot(painter, padPointFromUnit(keyframe.at, side), 5, color,
                 keyframe.selected ? theme.colors.textPrimary : color, 1.5);
    }
    if (current) paintCurrent(painter, padPointFromUnit(*current, side), 7, accent, theme);
}

void TargetPadPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const double side = std::min(size.width(), size.height());
    paintPad(painter, side, theme);
    const QPointF at = padPointFromUnit(target, side);
    const QColor color = accent.isValid() ? accent : theme.colors.tick;
    // A radius of 0.25 on a side of 200 covers 25 pixels, the same scale as the places.
    if (radius) paintDot(painter, at, *radius * side / 2, withOpacity(color, 0.18), withOpacity(color, 0.7), 1);
    paintCurrent(painter, at, 8, accent, theme);
    if (!live) return;
    // Only the live value is clamped, so it waits at the edge when it is out of range. A dot of
    // width 0 has no ring, so its colour can stay empty.
    const QPointF within(std::clamp(live->x(), -1.0, 1.0), std::clamp(live->y(), -1.0, 1.0));
    paintDot(painter, padPointFromUnit(within, side), 5, theme.colors.textMuted, {}, 0);
}

}  // namespace quillo
