/*
 * Paints two small shapes, a triangle and a left-hand bracket, into a given size from the
 * painter's origin. Each keeps its outline inside that size by drawing it inset, as a pen covers
 * half its width on either side of the path. An invalid colour falls back to one of the theme's.
 */
#include "app/ui/kit/shape_painters.h"

#include <QPainterPath>

namespace quillo {

void ArrowTrianglePainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const QRectF box = QRectF({}, size).adjusted(width, width, -width, -width);
    // Nothing is left for the triangle: a line of 1.5 uses up a size of 3.
    if (box.isEmpty()) return;
    const QPointF middle = box.center();
    QPolygonF triangle;
    switch (direction) {
        case KArrowDirection::up: triangle = {{middle.x(), box.top()}, box.bottomRight(), box.bottomLeft()}; break;
        case KArrowDirection::left: triangle = {{box.left(), middle.y()}, box.topRight(), box.bottomRight()}; break;
        case KArrowDirection::right: triangle = {{box.right(), middle.y()}, box.bottomLeft(), box.topLeft()}; break;
        case KArrowDirection::down: triangle = {{middle.x(), box.bottom()}, box.topLeft(), box.topRight()}; break;
    }
    const QColor ink = color.isValid() ? color : theme.colors.textSecondary;
    painter.setPen(QPen(ink, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(filled ? QBrush(ink) : Qt::NoBrush);
    painter.drawPolygon(triangle);
}

void BracketBorderPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const double half = width / 2;
    // At most half the height, so that the two corners don't overlap, and at least half the line,
    // so that the arc's size can't turn negative. A radius of 12 in a height of 20 becomes 10.
    const double round = std::max(half, std::min({radius, size.width(), size.height() / 2}));
    const double arc = 2 * (round - half);
    // Without full the path begins and ends at the corners. An open end runs to the very edge; a
    // closed one stops half a line short, so that the right edge is drawn whole.
    const double right = !full ? round : closed ? size.width() - half : size.width();
    const double foot = size.height() - half;
    QPainterPath path(QPointF(right, half));
    path.lineTo(round, half);
    // Angles run counterclockwise from three o'clock: this goes from the top to the left, the next
    // arc from the left to the bottom.
    path.arcTo(QRectF(half, half, arc, arc), 90, 90);
    path.lineTo(half, size.height() - round);
    path.arcTo(QRectF(half, foot - arc, arc, arc), 180, 90);
    if (full) path.lineTo(right, foot);
    if (full && closed) path.closeSubpath();
    painter.setPen(QPen(color.isValid() ? color : theme.colors.border, width));
    painter.setBrush(Qt::NoBrush);
    painter.drawPath(path);
}

}  // namespace quillo
