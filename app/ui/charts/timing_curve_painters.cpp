/*
 * Draws timing curves as graphs and as lanes of ticks and keys. Curves live in a unit square with
 * y upwards; place() turns their points into pixels, and the graph painters build on it through
 * paintCurve and paintStop. The strips go through paintKeyLane instead, which needs only shares of
 * a width. Later strokes cover earlier ones, so each painter begins with its background or grid,
 * if it has one, and draws the playhead after the curves and lanes.
 */
#include "app/ui/charts/timing_curve_painters.h"

#include <algorithm>
#include <cmath>

#include <QPainterPath>

#include "app/ui/kit/chart_style.h"
#include "app/ui/kit/fading_color.h"

namespace quillo {

namespace {

constexpr int kSamples = 100;
constexpr QColor kCageCurve(0x35, 0x58, 0xB8);
constexpr QColor kCageCurveOnDark(0x7C, 0x94, 0xE7);
constexpr QColor kOpacityCurve(0x00, 0x83, 0x94);
constexpr QColor kOpacityCurveOnDark(0x4D, 0xD0, 0xE1);
constexpr QColor kBlendSwitch(0xBA, 0x68, 0xC8);

double unit(double value) { return std::clamp(value, 0.0, 1.0); }

// Cuts the area into 20 columns and 16 rows, with every fourth line a major one. The outer edges
// get no line, as both loops begin at 1 and stop before the last.
void paintGrid(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) {
    const ChartStyle style(theme);
    painter.fillRect(QRectF({}, size), style.background());
    const auto penFor = [&](int line) { return line % 4 == 0 ? style.majorGrid() : style.minorGrid(); };
    for (int i = 1; i < 20; ++i) {
        // Half a pixel past a whole number is the middle of a pixel, so a thin line fills one
        // column and doesn't blur over two.
        const double x = std::floor(i * size.width() / 20) + 0.5;
        painter.setPen(penFor(i));
        painter.drawLine(QPointF(x, 0), QPointF(x, size.height()));
    }
    for (int i = 1; i < 16; ++i) {
        const double y = std::floor(i * size.height() / 16) + 0.5;
        painter.setPen(penFor(i));
        painter.drawLine(QPointF(0, y), QPointF(size.width(), y));
    }
    // From the lower left to the upper right: the course of a curve whose value equals its time,
    // to compare others with.
    QPen diagonal = style.majorGrid();
    diagonal.setWidthF(1);
    painter.setPen(diagonal);
    painter.drawLine(QPointF(0, size.height()), QPointF(size.width(), 0));
}

// Flips y, since the painter counts downwards: (0.25, 0.75) in 300 by 120 lands at (75, 30). A y
// outside 0 to 1 is held at the edge, but x is passed on as it is, so callers clamp it where they
// need to.
QPointF place(const QPointF& point, const QSizeF& size) {
    return {point.x() * size.width(), (1 - unit(point.y())) * size.height()};
}

void paintCurve(QPainter& painter, const TimingCurve& curve, const QSizeF& size, const QColor& color, double width) {
    std::vector<double> xs;
    for (int i = 0; i <= kSamples; ++i) xs.push_back(double(i) / kSamples);
    for (const QPointF& stop : curve.stops) xs.push_back(unit(stop.x()));  // no corner is cut
    // The stops were appended behind the samples; unsorted, the line would run back to the left
    // for them. A stop that falls on a sample merely repeats a point.
    std::sort(xs.begin(), xs.end());
    QPolygonF line;
    for (const double x : xs) line << place({x, curve.valueAt(x)}, size);
    painter.setPen(QPen(color, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(Qt::NoBrush);
    painter.drawPolyline(line);
}

/// A stop with an edge that parts it from its curve.
void paintStop(QPainter& painter, const QPointF& at, const QColor& color, const ThemeTokens& theme) {
    const double side = theme.graph.pointSize;
    paintChartPoint(painter, at, side + 2, theme.colors.bgPanel);
    paintChartPoint(painter, at, side, color);
}

void paintPlayhead(QPainter& painter, double playhead, const QSizeF& size, const ThemeTokens& theme) {
    if (playhead < 0) return;
    painter.setPen(QPen(withOpacity(theme.colors.error, 0.8), theme.graph.markerWidth));
    // The upper limit keeps the line inside at the very end: with a width of 300, a playhead of 1
    // would give 300.5 and is drawn at 299.5.
    const double x = std::min(std::floor(unit(playhead) * size.width()) + 0.5, size.width() - 0.5);
    painter.drawLine(QPointF(x, 0), QPointF(x, size.height()));
}

}  // namespace

QColor colorOf(TransitionChannel channel, const ThemeTokens& theme) {
    // The surface decides which variant of the cage and opacity colours is used; the other
    // channels don't depend on it here.
    const bool dark = theme.colors.bgSurface.lightness() < 128;
    switch (channel) {
        case TransitionChannel::cage: return dark ? kCageCurveOnDark : kCageCurve;
        case TransitionChannel::opacity: return dark ? kOpacityCurveOnDark : kOpacityCurve;
        case TransitionChannel::visSwitch: return theme.colors.warning;
        case TransitionChannel::blendSwitch: return kBlendSwitch;
        case TransitionChannel::clipSwitch: return theme.colors.success;
    }
    return {};
}

std::vector<double> innerStops(const TimingCurve& curve) {
    std::vector<double> inner;
    // Written as i + 1 < size, because size() - 1 would wrap around for a curve without stops.
    // Fewer than three stops give an empty list.
    for (std::size_t i = 1; i + 1 < curve.stops.size(); ++i) inner.push_back(curve.stops[i].x());
    return inner;
}

void TimingCurveEditorPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    paintGrid(painter, size, theme);
    paintCurve(painter, curve, size, color, theme.graph.lineWidth);
    // The first and last stops get no point here, unlike in ChannelCurveGraphPainter, which marks
    // all stops of the active curve.
    for (std::size_t i = 1; i + 1 < curve.stops.size(); ++i) {
        paintStop(painter, place(curve.stops[i], size), color, theme);
    }
    paintPlayhead(painter, playhead, size, theme);
}

void ChannelCurveGraphPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    paintGrid(painter, size, theme);
    const ThemeGraph& graph = theme.graph;
    const auto drawCurve = [&](const TimingCurve& curve, TransitionChannel channel) {
        const QColor color = colorOf(channel, theme);
        if (channel != active) {
            return paintCurve(painter, curve, size, withOpacity(color, 0.3), graph.lineWidthDim);
        }
        paintCurve(painter, curve, size, color, graph.lineWidth);
        for (const QPointF& stop : curve.stops) paintStop(painter, place(stop, size), color, theme);
    };
    // Without a curve of its own, opacity follows the cage. That borrowed curve is drawn only
    // while opacity is the active channel, so that there is something to highlight.
    const bool ownOpacity = opacity || active == TransitionChannel::opacity;
    const TimingCurve& second = opacity ? *opacity : cage;
    // The two conditions exclude each other and serve the order alone: an active cage is drawn
    // after the opacity curve, otherwise the opacity curve comes last. So the bright one of the
    // two isn't crossed by the dim one.
    if (active == TransitionChannel::cage && ownOpacity) drawCurve(second, TransitionChannel::opacity);
    drawCurve(cage, TransitionChannel::cage);
    if (active != TransitionChannel::cage && ownOpacity) drawCurve(second, TransitionChannel::opacity);

    const auto drawSwitch = [&](std::optional<double> threshold, TransitionChannel channel) {
        // A threshold is a share of the cage's progress, not of time, so the inverse of the cage
        // curve finds the time at which it is reached. The dot on the opacity curve uses the same
        // x, since the cage alone decides when a switch flips.
        const double x = cage.inverse(threshold.value_or(0.5));
        const double radius = graph.pointSize / (channel == active ? 1.5 : 4);
        painter.setPen(Qt::NoPen);
        painter.setBrush(withOpacity(colorOf(channel, theme), channel == active ? 1 : 0.5));
        painter.drawEllipse(place({x, cage.valueAt(x)}, size), radius, radius);
        if (opacity) painter.drawEllipse(place({x, opacity->valueAt(x)}, size), radius, radius);
    };
    drawSwitch(visSwitch, TransitionChannel::visSwitch);
    drawSwitch(blendSwitch, TransitionChannel::blendSwitch);
    drawSwitch(clipSwitch, TransitionChannel::clipSwitch);

    paintPlayhead(painter, playhead, size, theme);
    // The points below sit where the playhead crosses the curves; a negative playhead has no such
    // place.
    if (playhead < 0) return;
    const double x = unit(playhead);
    paintChartPoint(painter, place({x, cage.valueAt(x)}, size), 5, withOpacity(theme.colors.error, 0.9));
    if (opacity)
        paintChartPoint(painter, place({x, opacity->valueAt(x)}, size), 4,
                        withOpacity(colorOf(TransitionChannel::opacity, theme), 0.9));
}

void paintKeyLane(QPainter& painter, const QRectF& rect, const KeyLane& lane, const ThemeTokens& theme) {
    if (rect.width() <= 0) return;
    const ThemeGraph& graph = theme.graph;
    const double middle = std::floor(rect.center().y());
    painter.fillRect(QRectF(rect.left(), middle, rect.width(), 1), withOpacity(lane.color, 0.18 * lane.alpha));
    if (lane.ticks) {
        // One tick for each spacing that fits, and at least 2: a width of 300 with a spacing of 10
        // asks for 30. The inner limit of 1 keeps a tiny or zero spacing from blowing up the
        // division.
        const int count = std::max(2, int(std::lround(rect.width() / std::max(1.0, graph.tickSpacing))));
        // A pen's default square cap reaches half its width past each end of a line, so this
        // leaves 3 pixels clear above and below a tick.
        const double inset = 3 + graph.tickWidth / 2;
        painter.setPen(QPen(withOpacity(lane.color, 0.6 * lane.alpha), graph.tickWidth));
        for (const double at : lane.ticks->arcLengthTable(count)) {
            if (at <= 0 || at >= 1) continue;  // both ends are always there
            const double x = std::floor(rect.left() + at * rect.width()) + 0.5;
            painter.drawLine(QPointF(x, rect.top() + inset), QPointF(x, rect.bottom() - inset));
        }
    }
    // Keys come after the ticks, to lie on top of them. They are rounded to whole pixels across,
    // and half a pixel down puts them on the centre of the base line.
    for (const double key : lane.keys) {
        paintChartPoint(painter, {std::round(rect.left() + key * rect.width()), middle + 0.5}, graph.pointSize,
                        withOpacity(lane.color, lane.alpha));
    }
}

void KeyStripPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    painter.fillRect(QRectF({}, size), theme.colors.bgSurface);
    paintKeyLane(painter, QRectF({}, size), lane, theme);
    paintPlayhead(painter, playhead, size, theme);
}

void TransitionStripPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    painter.fillRect(QRectF({}, size), theme.colors.bgSurface);
    const auto drawLane = [&](double top, const TimingCurve& curve, TransitionChannel channel, bool present) {
        // A missing curve outweighs the active channel: its lane stays at 0.3 even when it is
        // selected.
        const double alpha = !present ? 0.3 : channel == active ? 1 : 0.55;
        paintKeyLane(painter, QRectF(0, top, size.width(), kLaneHeight),
                     {.color = colorOf(channel, theme), .alpha = alpha, .ticks = curve, .keys = innerStops(curve)},
                     theme);
    };
    drawLane(0, cage, TransitionChannel::cage, true);
    // Without an opacity curve the lane shows the ticks and keys of the cage, faintly, as that is
    // the course opacity takes.
    drawLane(kLaneHeight, opacity.value_or(cage), TransitionChannel::opacity, opacity.has_value());
    // The lanes end at 36, so in a strip 44 high the triangles of the markers have 8 pixels, with
    // their tips touching the lanes.
    constexpr double foot = 2 * kLaneHeight;
    for (const Marker& marker : markers) {
        const bool selected = marker.channel == active;
        const QColor color = colorOf(marker.channel, theme);
        const double x = marker.at * size.width();
        painter.setPen(QPen(withOpacity(color, selected ? 0.9 : 0.4),
                            selected ? theme.graph.lineWidth : theme.graph.lineWidthDim));
        painter.drawLine(QPointF(x, 0), QPointF(x, foot));
        painter.setPen(Qt::NoPen);
        painter.setBrush(withOpacity(color, selected ? 1 : 0.55));
        painter.drawPolygon(QPolygonF{{x, foot}, {x + 4.8, size.height()}, {x - 4.8, size.height()}});
    }
    paintPlayhead(painter, playhead, size, theme);
}

void PolylineGraphPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    QPolygonF line;
    // A margin of one line width on each side keeps the round caps from being cut off. With a
    // width of 1.5 in 30 by 20, the room is 27 by 17 and the point (0, 0) lands at (1.5, 18.5).
    const QSizeF room(size.width() - 2 * width, size.height() - 2 * width);
    for (const QPointF& point : points) line << place({unit(point.x()), point.y()}, room) + QPointF(width, width);
    painter.setPen(
        QPen(color.isValid() ? color : theme.colors.textSecondary, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(Qt::NoBrush);
    painter.drawPolyline(line);
}

}  // namespace quillo
