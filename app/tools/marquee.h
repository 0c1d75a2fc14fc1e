#pragma once

#include <QRectF>

namespace quillo {

/// The rectangle that the artist draws to select the points in it. In the document.
struct Marquee {
    QPointF from{};
    QPointF to{};

    QRectF area() const { return QRectF(from, to).normalized(); }
    /// The right and the lower edge lie outside.
    bool contains(QPointF point) const {
        const QRectF rect = area();
        return point.x() >= rect.left() && point.x() < rect.right() && point.y() >= rect.top() && point.y() < rect.bottom();
    }
};

}  // namespace quillo
