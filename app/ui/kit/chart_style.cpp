/*
 * Derives the pens of charts from a theme and paints two layers of a chart: the ground with its
 * grid, and marks with names. The pens are made anew on each call, so they follow the theme that
 * the style refers to. Both painters hold positions as shares from 0 to 1 and scale them to the
 * size they are given.
 */
#include "app/ui/kit/chart_style.h"

#include <cmath>

#include "app/ui/kit/fading_color.h"
#include "app/ui/kit/text_block.h"

namespace quillo {

namespace {

// The theme's alpha is held to 0 to 1 before strength scales it: 0.4 gives 0.2 for the minor grid
// and 0.4 for the major one.
QPen gridPen(const ThemeTokens& theme, double strength) {
    return {withOpacity(theme.colors.textMuted, std::clamp(theme.graph.gridAlpha, 0.0, 1.0) * strength),
            theme.graph.gridWidth};
}

QPen roundPen(const QColor& color, double width) { return {color, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin}; }

}  // namespace

QPen ChartStyle::minorGrid() const { return gridPen(theme, 0.5); }
QPen ChartStyle::majorGrid() const { return gridPen(theme, 1); }
QPen ChartStyle::zeroLine() const { return {theme.colors.border, theme.graph.gridWidth}; }
QPen ChartStyle::reference() const {
    return roundPen(withOpacity(theme.colors.textMuted, 0.7), theme.graph.lineWidthDim);
}
// With round caps a drawn point becomes a disc, 3 pixels across for a grid width of 1.
QPen ChartStyle::gridDots() const { return roundPen(majorGrid().color(), 3 * theme.graph.gridWidth); }
QPen ChartStyle::series(const QColor& color) const { return roundPen(color, theme.graph.lineWidth); }

void paintChartPoint(QPainter& painter, const QPointF& at, double side, const QColor& color) {
    painter.fillRect(QRectF(at.x() - side / 2, at.y() - side / 2, side, side), color);
}

void PlotBackgroundPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const ChartStyle style(theme);
    // Clamped so that neither the band nor the room beside it can get a negative width.
    const double left = std::clamp(band, 0.0, 1.0) * size.width();
    const double room = size.width() - left;
    painter.fillRect(QRectF({}, size), style.background());
    painter.fillRect(QRectF(0, 0, left, size.height()), theme.colors.bgPanel);
    painter.setPen(style.minorGrid());
    // The quarters divide the room beside the band: with left 40 and room 160 the upright lines
    // stand at 80.5, 120.5 and 160.5. The half pixel centres a line of width 1 on one column of
    // pixels instead of the edge between two.
    for (int quarter = 1; quarter < 4; ++quarter) {
        const double x = std::floor(left + room * quarter / 4) + 0.5;
        const double y = std::floor(size.height() * quarter / 4) + 0.5;
        painter.drawLine(QPointF(x, 0), QPointF(x, size.height()));
        painter.drawLine(QPointF(left, y), QPointF(size.width(), y));
    }
    const TextStyle text = TextStyleSet(theme).smallMuted();
    const double padding = theme.spacing.xs;
    const QRectF labels = QRectF(left, 0, room, size.height()).adjusted(padding, padding, -padding, -padding);
    paintText(painter, labels, right, text, Qt::AlignRight | Qt::AlignBottom);
    paintText(painter, labels, top, text, Qt::AlignLeft | Qt::AlignTop);
    if (bandText.isEmpty()) return;
    painter.save();
    // The origin moves to the bottom left and the axes turn a quarter anticlockwise, so x runs up
    // the band and y across it. Hence the rectangle below has the height as its width and the band
    // as its height.
    painter.translate(0, size.height());
    painter.rotate(-90);
    paintText(painter, QRectF(0, 0, size.height(), left), bandText, text, Qt::AlignCenter);
    painter.restore();
}

void ChartPointMarkersPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const TextStyle text = TextStyleSet(theme).smallSecondary();
    const double side = theme.graph.pointSize;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const Point& point = points[i];
        // Points count y upwards and the painter downwards: 0.25 at a height of 200 lies at 150.
        const QPointF centre(point.at.x() * size.width(), (1 - point.at.y()) * size.height());
        paintChartPoint(painter, centre, int(i) == selected ? 1.5 * side : side, color);
        const double width = textWidth(point.label, text);
        const double height = textHeight(text);
        // Centres the name on its point and pushes it back inside the chart. The inner max keeps
        // the upper bound at zero or more when the name is wider than the chart, since std::clamp
        // needs ordered bounds.
        const double left = std::clamp(centre.x() - width / 2, 0.0, std::max(0.0, size.width() - width));
        // With side 6 and a text height of 14, a point at 185 of 200 would need 205 below, so its
        // name goes above and starts at 165.
        const bool below = centre.y() + side + height <= size.height();
        const double top = below ? centre.y() + side : centre.y() - side - height;
        paintText(painter, QRectF(left, top, std::min(width, size.width()) + 1, height), point.label, text);
    }
}

}  // namespace quillo
