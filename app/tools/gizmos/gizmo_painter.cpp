/*
 * Draws lines and handles at places of the document while their sizes stay in screen pixels. Lines
 * divide their pen width by the zoom, which is read once in the constructor. Handles are drawn
 * once into a cached picture, which is then stamped at each place in sight with the painter's
 * transform taken off. `makeRoom` limits only the handles painted after it, so it has to come
 * first.
 */
#include "app/tools/gizmos/gizmo_painter.h"

#include <cmath>

#include <QPaintDevice>
#include <QPaintEngine>
#include <QPixmap>
#include <QPixmapCache>

namespace quillo {

namespace {

QColor withAlpha(QColor color, double alpha) {
    color.setAlphaF(float(alpha));
    return color;
}

/// Calls `add` with each place on the screen where a handle is to be seen. Where thousands crowd, some stand for all:
/// they couldn't be told apart, and the frame is there in time.
template <class Add>
void forPlacesInSight(std::span<const QPointF> centres, const QTransform& view, QSize screen, int side, Add add) {
    constexpr std::size_t kFew = 2000;
    constexpr double kLeastApart = 15;  // pixels: each of them costs time, however small it is
    // A handle whose centre lies just outside the screen still reaches into it, so the area grows
    // by `side` at each edge.
    const double width = screen.width() + 2 * side, height = screen.height() + 2 * side;  // with those cut by the edge
    const bool isThinned = centres.size() > kFew;
    // A cell is 1.4 handles wide but at least 15 pixels: a `side` of 20 gives cells of 28, a
    // `side` of 8 would give 11.2 and gets 15.
    const double cellsPerPixel = 1 / std::max(1.4 * side, kLeastApart);
    const int columns = int(width * cellsPerPixel) + 1;
    // One flag for each cell of the screen; nothing is allocated when every place is painted. The
    // extra column and row take the part of a cell left over at the far edges.
    std::vector<char> taken(isThinned ? std::size_t(columns) * (std::size_t(height * cellsPerPixel) + 1) : 0);
    // Written out, as tens of thousands pass here with every frame.
    const double m11 = view.m11(), m12 = view.m12(), m21 = view.m21(), m22 = view.m22();
    // Moved by `side`, so that places cut by the left or upper edge aren't negative and can be
    // turned into cell numbers. The move is taken back when the place is handed on.
    const double dx = view.dx() + side, dy = view.dy() + side;
    for (const QPointF& centre : centres) {
        const double x = m11 * centre.x() + m21 * centre.y() + dx, y = m12 * centre.x() + m22 * centre.y() + dy;
        // Written as a negation so that NaN is dropped too, as every comparison with it is false.
        // This must stay before the cell lookup, which relies on the range.
        if (!(x >= 0 && x < width && y >= 0 && y < height)) continue;
        if (isThinned) {
            char& cell = taken[std::size_t(int(y * cellsPerPixel) * columns + int(x * cellsPerPixel))];
            // The first centre in a cell stands for those that follow, so the order of `centres`
            // decides which are seen.
            if (std::exchange(cell, true)) continue;
        }
        add(QPointF(x - side, y - side));
    }
}

/// How far apart neighbours usually are. Points follow their neighbours closely, so that some and those around them tell.
double usualDistance(std::span<const QPointF> points) {
    // At most 64 points are compared with up to 512 around each, so the cost stays bounded however
    // large the mesh is.
    constexpr std::ptrdiff_t kSamples = 64, kAround = 256;
    const std::ptrdiff_t count = std::ssize(points), samples = std::min(count, kSamples);
    std::vector<double> nearest;
    for (std::ptrdiff_t sample = 0; sample < samples; ++sample) {
        // Spreads the samples evenly over the list: of 1600 points, every 25th is taken.
        const std::ptrdiff_t i = sample * count / samples;
        double least = 1e18;
        for (std::ptrdiff_t j = std::max(i - kAround, std::ptrdiff_t(0)); j < std::min(i + kAround, count); ++j) {
            const QPointF way = points[std::size_t(j)] - points[std::size_t(i)];
            if (j != i) least = std::min(least, QPointF::dotProduct(way, way));
        }
        nearest.push_back(least);
    }
    // A third of the way up rather than the middle, so that the closer spacing counts where points
    // are uneven. Of 64 samples it is the one at index 21. There must be at least one point, and
    // two for a real distance.
    const auto usual = nearest.begin() + samples / 3;
    std::nth_element(nearest.begin(), usual, nearest.end());
    // Squares were compared until here; only the result needs the root.
    return std::sqrt(*usual);
}

/// The largest axis scale of a view; 1 for one that shows nothing.
double zoomOf(const QTransform& view) {
    const double zoom = std::max(std::hypot(view.m11(), view.m12()), std::hypot(view.m21(), view.m22()));
    // Never zero, as `onScreen` divides by it.
    return zoom > 0 ? zoom : 1;
}

}  // namespace

GizmoPainter::GizmoPainter(QPainter& painter)
    : painter_(painter), tokens_(appThemeTokens().gizmo), zoom_(zoomOf(painter.worldTransform())) {
    // Pens, brushes and hints set from here on are undone by the restore in the destructor.
    painter_.save();
    painter_.setRenderHint(QPainter::Antialiasing);
}

GizmoPainter::~GizmoPainter() { painter_.restore(); }

// ---- Lines ----

void GizmoPainter::stroke(const QPainterPath& path, Line line) {
    const double width = line.width > 0 ? line.width : tokens_.regular;
    // `drawPath` would also fill the path with whatever brush was set before.
    painter_.setBrush(Qt::NoBrush);
    if (line.hasEdge) {
        // The edge goes below the line and is one hairline wider on either side, so that only its
        // rim is seen.
        painter_.setPen(QPen(withAlpha(tokens_.outlineColor, 0.45 * tokens_.outlineColor.alphaF()),
                             onScreen(width + 2 * tokens_.hairline), Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter_.drawPath(path);
    }
    painter_.setPen(QPen(line.color.isValid() ? line.color : tokens_.lineColor, onScreen(width), Qt::SolidLine, Qt::RoundCap,
                         Qt::RoundJoin));
    painter_.drawPath(path);
}

void GizmoPainter::lines(std::span<const QLineF> lines, Line line) {
    if (lines.empty()) return;
    const double width = line.width > 0 ? line.width : tokens_.regular;
    if (line.hasEdge) {
        painter_.setPen(QPen(withAlpha(tokens_.outlineColor, 0.45 * tokens_.outlineColor.alphaF()),
                             onScreen(width + 2 * tokens_.hairline)));
        painter_.drawLines(lines.data(), int(lines.size()));
    }
    painter_.setPen(QPen(line.color.isValid() ? line.color : tokens_.lineColor, onScreen(width)));
    painter_.drawLines(lines.data(), int(lines.size()));
}

// ---- Handles ----

void GizmoPainter::makeRoom(std::span<const QPointF> centres) {
    // Places 6 apart at zoom 1 give 0.75 * 6 = 4.5, rounded to 5 pixels. Coinciding places give 0,
    // which is raised to 3. With fewer than two places the limit stays as it was.
    constexpr double kSmallest = 3;
    // In whole pixels, as each size has a picture of its own.
    if (centres.size() > 1) largestHandle_ = std::max(kSmallest, std::round(0.75 * zoom_ * usualDistance(centres)));
}

QColor GizmoPainter::colorOf(const Handle& handle) const {
    // The colour given for the handle's state comes first; an invalid one means the theme's colour
    // for that state.
    const QColor& own = handle.selected ? handle.active : handle.color;
    return own.isValid() ? own : handle.selected ? tokens_.activeColor : tokens_.handleColor;
}

/// One handle, in the middle of a square of `side` pixels. Kept from frame to frame, on the graphics card too.
QPixmap GizmoPainter::pictureOf(Shape shape, double size, int side, const QColor& color) const {
    const double ratio = painter_.device()->devicePixelRatio();
    // `side` needn't be in the key, as `stamp` derives it from the size and the hairline, which
    // are.
    const QString key = QStringLiteral("gizmo %1 %2 %3 %4 %5 %6")
                            .arg(int(shape)).arg(size).arg(ratio).arg(tokens_.hairline).arg(color.rgba()).arg(tokens_.outlineColor.rgba());
    QPixmap picture;
    if (QPixmapCache::find(key, &picture)) return picture;
    // Sized in device pixels: at a ratio of 2, a `side` of 20 makes a picture of 40 by 40, while
    // the painter on it still counts to 20.
    picture = QPixmap(QSize(side, side) * ratio);
    picture.setDevicePixelRatio(ratio);
    // A new pixmap has undefined contents, and whatever isn't painted must let the drawing
    // through.
    picture.fill(Qt::transparent);
    QPainter on(&picture);
    on.setRenderHint(QPainter::Antialiasing);
    const QRectF area(side / 2.0 - size / 2, side / 2.0 - size / 2, size, size);
    on.setPen(QPen(tokens_.outlineColor, tokens_.hairline));
    if (shape != Shape::Ring) on.setBrush(color);
    shape == Shape::Square ? on.drawRect(area) : on.drawEllipse(area);
    if (shape == Shape::Ring) {
        // The coloured ring lies inside the outline by its own width; without a brush its middle
        // stays clear.
        const double rim = tokens_.regular;
        on.setPen(QPen(color, rim));
        on.drawEllipse(area.adjusted(rim, rim, -rim, -rim));
    }
    // Painting has to end before the cache and the caller share the pixmap.
    on.end();
    QPixmapCache::insert(key, picture);
    return picture;
}

/// Paints the picture of one handle wherever one stands.
void GizmoPainter::stamp(Shape shape, std::span<const QPointF> centres, double size, const QColor& color) {
    if (centres.empty()) return;
    const QTransform view = painter_.worldTransform();
    const double ratio = painter_.device()->devicePixelRatio();
    // Leaves room for the outline and a margin around it: a size of 10 with a hairline of 1 gives
    // 14.
    const int side = int(std::ceil(size + 2 * tokens_.hairline)) + 2;
    const QPixmap picture = pictureOf(shape, size, side, color);
    static thread_local std::vector<QPainter::PixmapFragment> places;  // fresh memory for thousands costs a frame
    places.clear();
    // The source is measured in device pixels, hence the scale of 1 / `ratio` that brings each
    // stamp back to `side`.
    const QRectF source(QPointF(), QSizeF(picture.size()));
    forPlacesInSight(centres, view, painter_.window().size(), side, [&](QPointF place) {
        places.push_back(QPainter::PixmapFragment::create(place, source, 1 / ratio, 1 / ratio));
    });
    // The places are already mapped to the screen; with the view still set they would be mapped
    // twice and the pictures scaled.
    painter_.setWorldTransform(QTransform());
    painter_.drawPixmapFragments(places.data(), int(places.size()), picture);
    // On OpenGL the toolkit would paint the next handles where these stand.
    if (painter_.paintEngine()->type() == QPaintEngine::OpenGL2) {
        painter_.beginNativePainting();
        painter_.endNativePainting();
    }
    painter_.setWorldTransform(view);
}

void GizmoPainter::roundHandles(std::span<const QPointF> centres, Handle handle) {
    // The growth is added after the limit, so that a selected handle still stands out in a crowd.
    // The limit starts at 1e9 and has no effect before `makeRoom`.
    const double radius = std::min(handle.radius > 0 ? handle.radius : tokens_.handleRadius, largestHandle_ / 2) +
                          (handle.selected ? tokens_.activeGrow : 0);
    stamp(Shape::Round, centres, 2 * radius, colorOf(handle));
}

void GizmoPainter::squareHandles(std::span<const QPointF> centres, Handle handle) {
    const double side = std::min(tokens_.squareSize, largestHandle_) + (handle.selected ? 2 * tokens_.activeGrow : 0);
    stamp(Shape::Square, centres, side, colorOf(handle));
}

void GizmoPainter::ringHandles(std::span<const QPointF> centres, Handle handle) {
    const double radius =
        std::min(tokens_.ringRadius, largestHandle_ / 2) + (handle.selected ? tokens_.activeGrow : 0);
    // `pictureOf` draws the coloured ring inset by the regular width, so adding that width here
    // puts it right at `radius`.
    stamp(Shape::Ring, centres, 2 * (radius + tokens_.regular), colorOf(handle));
}

void GizmoPainter::tangentHandle(QPointF anchor, QPointF tip, bool active) {
    const QColor color = active ? tokens_.activeColor : tokens_.handleColor;
    // The line is drawn under the view's transform and needs its width converted; the handle after
    // it covers its end.
    painter_.setPen(QPen(color, onScreen(tokens_.hairline)));
    painter_.drawLine(anchor, tip);
    roundHandle(tip, {.selected = active, .radius = tokens_.tangentRadius});
}

// ---- What the pointer draws ----

void GizmoPainter::marqueeRect(const QRectF& rect) {
    painter_.setBrush(withAlpha(tokens_.hitColor, tokens_.fillAlpha));
    painter_.setPen(QPen(tokens_.hitColor, onScreen(tokens_.hairline)));
    painter_.drawRect(rect);
}

void GizmoPainter::lassoPolygon(std::span<const QPointF> points) {
    if (points.size() < 2) return;
    QPainterPath path(points.front());
    for (const QPointF& point : points.subspan(1)) path.lineTo(point);
    // Filling closes the path by itself, stroking leaves it open.
    painter_.fillPath(path, withAlpha(tokens_.hitColor, tokens_.fillAlpha));
    painter_.strokePath(path, QPen(tokens_.hitColor, onScreen(tokens_.regular)));
}

}  // namespace quillo
