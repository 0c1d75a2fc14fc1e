/*
 * Paints the areas of a colour picker and the chequered grounds that go with them. The square and
 * the strip are built up in a fixed order: gradients, then the border, and last the ring at the
 * chosen place, so that nothing covers it. Positions are shares of the size passed in, so the same
 * values paint at any size.
 */
#include "app/ui/kit/color_painters.h"

#include <cmath>

namespace quillo {

namespace {

QColor pureHue(double degrees) {
    // fmod keeps the sign of its input, so a full turn is added and the remainder taken again: -30
    // becomes 330, and 360 becomes 0.
    const double turn = std::fmod(std::fmod(degrees, 360) + 360, 360) / 360;
    return QColor::fromHsvF(float(turn), 1, 1);
}

// A black ring around a white one stays visible on light and dark colours. With a line of 1 the
// radii are 5 and 4.
void paintThumb(QPainter& painter, const QPointF& at, double line) {
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(Qt::black, line));
    painter.drawEllipse(at, 5 * line, 5 * line);
    painter.setPen(QPen(Qt::white, line));
    painter.drawEllipse(at, 4 * line, 4 * line);
}

void paintBorder(QPainter& painter, const QRectF& box, const ThemeTokens& theme) {
    const double line = theme.card.borderWidth;
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(theme.colors.border, line));
    // Moved in by half a line because the pen is centred on the edge; otherwise half the border
    // would fall outside the box.
    painter.drawRect(box.adjusted(line / 2, line / 2, -line / 2, -line / 2));
}

}  // namespace

void SatValSquarePainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const QRectF box({}, size);
    // White runs to the pure hue across, and a layer from clear to black lies over it. Together
    // they give each point the colour of its saturation and value: the pure hue at the top right,
    // black along the bottom.
    QLinearGradient colors(box.topLeft(), box.topRight());
    colors.setColorAt(0, Qt::white);
    colors.setColorAt(1, pureHue(hue));
    painter.fillRect(box, colors);
    QLinearGradient shade(box.topLeft(), box.bottomLeft());
    shade.setColorAt(0, QColor(0, 0, 0, 0));
    shade.setColorAt(1, Qt::black);
    painter.fillRect(box, shade);
    paintBorder(painter, box, theme);
    paintThumb(painter, {saturation * size.width(), (1 - value) * size.height()}, theme.card.borderWidth);
}

void HueStripPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const QRectF box({}, size);
    QLinearGradient colors(box.topLeft(), box.topRight());
    // Between hues 60 degrees apart only one of red, green and blue changes, so seven stops and a
    // linear blend give the full circle. The last stop is red again.
    for (int sixth = 0; sixth <= 6; ++sixth) colors.setColorAt(sixth / 6.0, pureHue(sixth * 60));
    painter.fillRect(box, colors);
    paintBorder(painter, box, theme);
    paintThumb(painter, {hue / 360 * size.width(), size.height() / 2}, theme.card.borderWidth);
}

void CheckerTilePainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens&) const {
    const QSizeF quarter = size / 2;
    painter.fillRect(QRectF({}, size), ground);
    painter.fillRect(QRectF({}, quarter), other);
    painter.fillRect(QRectF({quarter.width(), quarter.height()}, quarter), other);
}

void CheckerboardPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const QRectF box({}, size);
    painter.fillRect(box, theme.canvas.checkerLight);
    // A cell of 0 would make the loops below endless, and a tiny one very long; the light ground
    // alone remains.
    if (cell < 1) return;
    for (int row = 0; row < std::ceil(size.height() / cell); ++row) {
        // Even rows start their dark cells at column 1 and odd rows at column 0.
        for (int column = 1 - row % 2; column < std::ceil(size.width() / cell); column += 2) {
            // Cut to the box because the last cells can stick out: at width 30 and cell 14 the
            // third column would reach 42.
            painter.fillRect(QRectF(column * cell, row * cell, cell, cell) & box, theme.canvas.checkerDark);
        }
    }
}

}  // namespace quillo
