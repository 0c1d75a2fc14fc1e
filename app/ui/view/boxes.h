#pragma once

#include <QColor>

#include "app/ui/view/flex_layout.h"

namespace quillo {

/// How a row, column or stack arranges its children and what it paints behind them.
struct BoxStyle {
    double gap = 0;             // between two children
    Padding padding = {};       // around all of them
    Align pack = Align::Start;  // where they lie together when room is left along the direction
    Align align = Align::Auto;  // across it; see Align::Auto
    QColor fill = {};
    QColor border = {};
    double borderWidth = 1;
    double radius = 0;

    bool operator==(const BoxStyle&) const = default;
};

View row(BoxStyle style, Views children);
View row(Views children);
View column(BoxStyle style, Views children);
View column(Views children);

/// Children one above the other, the last on top. Each fills the stack unless it says `align`.
View stack(BoxStyle style, Views children);
View stack(Views children);

/// Fixed room between two children, beside the gap.
View space(double pixels);

/// Takes all room that is left: pushes what follows to the far end.
View spring();

/// Paints a rounded rectangle with its outline inside `rect`.
void paintBox(QPainter& painter, const QRectF& rect, const QColor& fill, const QColor& border, double borderWidth,
              double radius);

}  // namespace quillo
