/*
 * Paints a moving point mesh with its trail, an input series against its output, and a still mesh
 * with a marker. Each painter fits or scales its data to pixels before drawing. Missing data ends
 * the painting early, and indices of points are checked before they are used.
 */
#include "app/ui/charts/motion_charts.h"

#include <algorithm>
#include <cmath>

#include "app/ui/kit/chart_style.h"
#include "app/ui/kit/fading_color.h"

namespace quillo {

namespace {

constexpr double kNothing = 1e-6;
constexpr double kMargin = 10;
constexpr int kTrailFrames = 10;

/// The smallest of 1, 2, 5, 10, … that is at least `least`.
double roundStep(double least) {
    // `least` must be above 0 for the logarithm. For 30 the power is 10 and 50 is the first to
    // reach it; for 0.7 the power is 0.1, even 0.5 is too small, and the result is 1.
    const double power = std::pow(10, std::floor(std::log10(least)));
    for (const double digit : {1.0, 2.0, 5.0}) {
        if (digit * power >= least) return digit * power;
    }
    return 10 * power;
}

void paintDots(QPainter& painter, const QSizeF& size, const QPointF& origin, double step, const ThemeTokens& theme) {
    // Dots closer than 4 pixels would fill the area and cost much time. Written as a negation, the
    // test also turns away NaN.
    if (!(step >= 4)) return;
    std::vector<QPointF> dots;
    // Finds the first grid place from 0 on that lines up with the origin. With a step of 10, an
    // offset of 25 starts at 5 and one of -3 at 7.
    const auto first = [&](double offset) { return offset - std::floor(offset / step) * step; };
    for (double x = first(origin.x()); x < size.width(); x += step) {
        for (double y = first(origin.y()); y < size.height(); y += step) dots.emplace_back(x, y);
    }
    painter.setPen(ChartStyle(theme).gridDots());
    painter.drawPoints(dots.data(), int(dots.size()));
}

/// Frames as they lie around their anchor.
class AnchoredFrames {
public:
    // Keeps a reference, so the frames must outlive this object.
    AnchoredFrames(const PointFrames& frames, int anchor) : frames_(frames), anchor_(std::size_t(anchor)) {}

    // Frames may differ in size, so the anchor is checked in each as well. The frame index itself
    // is not checked.
    bool has(std::size_t frame, int point) const {
        return point >= 0 && std::size_t(point) < frames_[frame].size() && anchor_ < frames_[frame].size();
    }
    // Call has() first; nothing is checked here.
    QPointF at(std::size_t frame, int point) const {
        return frames_[frame][std::size_t(point)] - frames_[frame][anchor_];
    }
    QRectF bounds() const {
        // Starting from infinities, the first point sets both corners. If no point was found they
        // stay crossed, and the result is an empty rectangle.
        QPointF least(INFINITY, INFINITY), most(-INFINITY, -INFINITY);
        for (std::size_t frame = 0; frame < frames_.size(); ++frame) {
            for (int point = 0; has(frame, point); ++point) {
                const QPointF at = this->at(frame, point);
                least = {std::min(least.x(), at.x()), std::min(least.y(), at.y())};
                most = {std::max(most.x(), at.x()), std::max(most.y(), at.y())};
            }
        }
        return least.x() <= most.x() ? QRectF(least, most) : QRectF();
    }

private:
    const PointFrames& frames_;
    std::size_t anchor_;
};

}  // namespace

void MotionTrailChartPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    if (!frames || frames->empty()) return;
    // The first marked point is the anchor and stands still while the others move around it.
    // Without marks it is point 0.
    const AnchoredFrames anchored(*frames, marked.empty() ? 0 : std::max(0, marked.front()));
    const QRectF bounds = anchored.bounds();
    // Frames without extent leave the whole area unpainted, the background included.
    if (bounds.width() + bounds.height() < kNothing) return;

    const auto fit = [](double room, double range) {
        // A flat range gives infinity, so that the other direction decides the scale. With a room
        // of 220 and a range of 2 the scale is 200 / 2 = 100.
        return range < kNothing ? INFINITY : (room - 2 * kMargin) / range;
    };
    double scale = std::min(fit(size.width(), bounds.width()), fit(size.height(), bounds.height()));
    // Reached when both ranges are tiny, or when the area is no larger than its margins.
    if (!std::isfinite(scale) || scale <= 0) scale = 1;
    const QPointF offset = QPointF(size.width() / 2, size.height() / 2) - bounds.center() * scale;

    const ChartStyle style(theme);
    painter.fillRect(QRectF({}, size), style.background());
    // Asks for a sixteenth of the shorter side, in units of the data. With 240 pixels and a scale
    // of 100 that is 0.15, rounded up to 0.2, so the dots lie 20 pixels apart and one row runs
    // through the anchor.
    const double leastStep = std::min(size.width(), size.height()) / 16 / scale;
    if (leastStep > 0) paintDots(painter, size, offset, roundStep(leastStep) * scale, theme);

    const auto paintEdges = [&](std::size_t frame, const QPen& pen) {
        painter.setPen(pen);
        for (const auto& [from, to] : edges) {
            if (!anchored.has(frame, from) || !anchored.has(frame, to)) continue;
            painter.drawLine(anchored.at(frame, from) * scale + offset, anchored.at(frame, to) * scale + offset);
        }
    };
    const int last = int(frames->size()) - 1;
    // The clamp keeps a playhead outside 0 to 1 on a real frame. With 61 frames, 0.5 gives frame
    // 30.
    const int now = std::clamp(int(std::floor(playhead * last)), 0, last);
    // Goes from old to new in steps of two frames, so newer ones lie on top. At frame 30 these are
    // 10, 12 and so on to 28, with opacity rising from 0.1 to 0.28; near the start the missing
    // ones are skipped.
    for (int back = kTrailFrames; back >= 1; --back) {
        if (now - 2 * back < 0) continue;
        QPen pen = style.reference();
        pen.setColor(withOpacity(pen.color(), 0.1 + 0.02 * (kTrailFrames - back)));
        paintEdges(std::size_t(now - 2 * back), pen);
    }
    paintEdges(std::size_t(now), style.series(edgeColor));
    const double side = theme.graph.pointSize;
    painter.setPen(Qt::NoPen);
    for (int point = 0; anchored.has(std::size_t(now), point); ++point) {
        const QPointF at = anchored.at(std::size_t(now), point) * scale + offset;
        if (std::find(marked.begin(), marked.end(), point) != marked.end()) {
            paintChartPoint(painter, at, side, theme.colors.warning);
        } else {
            painter.setBrush(pointColor);
            painter.drawEllipse(at, side / 2, side / 2);
        }
    }
}

void ResponseChartPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const ChartStyle style(theme);
    painter.fillRect(QRectF({}, size), style.background());
    const auto penFor = [&](int line) { return line % 2 == 0 ? style.majorGrid() : style.minorGrid(); };
    for (int i = 1; i < 10; ++i) {
        const double x = std::round(size.width() * i / 10) + 0.5;
        painter.setPen(penFor(i));
        painter.drawLine(QPointF(x, 0), QPointF(x, size.height()));
    }
    for (int i = 1; i < 8; ++i) {
        const double y = std::round(size.height() * i / 8) + 0.5;
        painter.setPen(penFor(i));
        painter.drawLine(QPointF(0, y), QPointF(size.width(), y));
    }
    // Without output only the grid is shown, even if there is input.
    if (output.empty()) return;

    // Both limits start at 0, so the zero line is in view whatever the values are.
    double low = 0;
    double high = 0;
    for (const auto* series : {&input, &output}) {
        for (const double value : *series) {
            low = std::min(low, value);
            high = std::max(high, value);
        }
    }
    // Series of nothing but zeros would otherwise lead to a division by zero in yOf.
    if (high - low < kNothing) high = low + 1;
    // Values from -1 to 1 get 0.24 of room on either side, so the curves do not touch the edge.
    const double room = 0.12 * (high - low);
    low -= room;
    high += room;
    const auto yOf = [&](double value) { return size.height() * (1 - (value - low) / (high - low)); };
    const auto drawSeries = [&](const std::vector<double>& series, const QPen& pen) {
        // Both series are spread by the length of the output, so equal indices share one x. The
        // minimum of 1 covers an output of a single value.
        const double last = std::max<double>(double(output.size()) - 1, 1);
        QPolygonF line;
        for (std::size_t i = 0; i < series.size(); ++i)
            line << QPointF(size.width() * double(i) / last, yOf(series[i]));
        painter.setPen(pen);
        painter.drawPolyline(line);
    };
    painter.setPen(style.zeroLine());
    painter.drawLine(QPointF(0, yOf(0)), QPointF(size.width(), yOf(0)));
    drawSeries(input, style.reference());
    drawSeries(output, style.series(color));
}

std::vector<std::pair<int, int>> meshEdges(std::span<const std::uint16_t> triangles) {
    std::vector<std::pair<int, int>> edges;
    edges.reserve(triangles.size());
    // One or two indices left over at the end are ignored.
    for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
        for (std::size_t corner = 0; corner < 3; ++corner) {
            const int a = triangles[i + corner];
            const int b = triangles[i + (corner + 1) % 3];
            // With the larger index first, an edge gives the same pair from either side. Triangles
            // 0 1 2 and 2 1 3 both yield (2, 1), so five edges remain of six.
            edges.emplace_back(std::max(a, b), std::min(a, b));
        }
    }
    // unique() drops only equal neighbours, so the edges have to be sorted first.
    std::sort(edges.begin(), edges.end());
    edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
    return edges;
}

void MeshPreviewPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    if (!vertices || !triangles) return;
    const QColor ink = color.isValid() ? color : theme.wireframe.lineColor;
    const auto vertex = [&](int index) {
        return scale * QPointF((*vertices)[std::size_t(index) * 2], (*vertices)[std::size_t(index) * 2 + 1]);
    };
    std::vector<QLineF> lines;
    for (const auto& [larger, smaller] : meshEdges(*triangles)) {
        // The first index of an edge is never the smaller one, so this check covers both ends.
        // Vertex 3 needs places 6 and 7, hence at least 8 numbers.
        if (std::size_t(larger) * 2 + 1 < vertices->size()) lines.emplace_back(vertex(larger), vertex(smaller));
    }
    painter.setPen(QPen(ink, width));
    painter.drawLines(lines.data(), int(lines.size()));
    const double x = marker * scale;
    // A marker at 0 or beyond the right edge is left out, so the default of no marker can be 0.
    if (x <= 0 || x >= size.width()) return;
    painter.setPen(QPen(withOpacity(ink, 1), 2 * width));
    painter.drawLine(QPointF(x, 0), QPointF(x, size.height()));
}

}  // namespace quillo
