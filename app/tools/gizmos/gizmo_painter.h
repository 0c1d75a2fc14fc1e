#pragma once

#include <optional>
#include <span>

#include <QPainter>
#include <QPainterPath>
#include <QPointF>
#include <QRectF>

#include "app/settings/theme/theme_tokens.h"

namespace quillo {

/// Paints the gizmos of a tool over a document. Places are in the document's coordinates, lengths are pixels of the
/// screen, whatever the zoom of the painter's transform. Made for one painting; colours come from the theme's `gizmo`.
///
///   GizmoPainter gizmos(painter);
///   gizmos.stroke(outline);
///   gizmos.roundHandles(points, {.selected = grabbed});
class GizmoPainter {
public:
    explicit GizmoPainter(QPainter& painter);
    ~GizmoPainter();
    GizmoPainter(const GizmoPainter&) = delete;
    GizmoPainter& operator=(const GizmoPainter&) = delete;

    const ThemeGizmo& tokens() const { return tokens_; }
    QPainter& painter() { return painter_; }
    double zoom() const { return zoom_; }
    /// A length on the screen as one of the document.
    double onScreen(double pixels) const { return pixels / zoom_; }

    /// Everything that is painted while the result lives is this faint: for tools that rest, and for what is only
    /// context.
    class [[nodiscard]] Faint {
    public:
        Faint(QPainter& painter, double opacity) : painter_(painter), before_(painter.opacity()) {
            painter_.setOpacity(before_ * opacity);
        }
        ~Faint() { painter_.setOpacity(before_); }
        Faint(const Faint&) = delete;
        Faint& operator=(const Faint&) = delete;

    private:
        QPainter& painter_;
        const double before_;
    };
    /// By default as faint as the theme has a passive tool.
    Faint faint() { return {painter_, tokens_.dimColor.alphaF()}; }
    Faint faint(double opacity) { return {painter_, opacity}; }

    // ---- Lines: with a dark edge, to be seen on any drawing ----

    struct Line {
        QColor color = {};  // the theme's line colour
        double width = 0;   // the theme's regular width
        bool hasEdge = true;
    };
    void stroke(const QPainterPath& path, Line line);
    void stroke(const QPainterPath& path) { stroke(path, {}); }
    void lines(std::span<const QLineF> lines, Line line);
    void lines(std::span<const QLineF> all) { lines(all, {}); }

    // ---- Handles ----

    /// Those that are painted from now on shrink where these places are so close that they would touch each other: the
    /// drawing stays in sight below them.
    void makeRoom(std::span<const QPointF> centres);

    struct Handle {
        bool selected = false;
        QColor color = {};   // at rest; the theme's handle colour
        QColor active = {};  // when selected; the theme's active colour
        double radius = 0;  // the theme's
    };
    void roundHandle(QPointF centre, Handle handle) { roundHandles({&centre, 1}, handle); }
    void roundHandle(QPointF centre) { roundHandle(centre, {}); }
    /// As many as a mesh has vertices.
    void roundHandles(std::span<const QPointF> centres, Handle handle);
    void squareHandle(QPointF centre, Handle handle) { squareHandles({&centre, 1}, handle); }
    void squareHandles(std::span<const QPointF> centres, Handle handle);
    void ringHandle(QPointF centre, Handle handle) { ringHandles({&centre, 1}, handle); }
    void ringHandles(std::span<const QPointF> centres, Handle handle);
    void tangentHandle(QPointF anchor, QPointF tip, bool active);

    // ---- What the pointer draws ----

    void marqueeRect(const QRectF& rect);
    /// Nothing below two points; the closing side is filled, not drawn.
    void lassoPolygon(std::span<const QPointF> points);

private:
    enum class Shape { Round, Square, Ring };
    QColor colorOf(const Handle& handle) const;
    QPixmap pictureOf(Shape shape, double size, int side, const QColor& color) const;
    void stamp(Shape shape, std::span<const QPointF> centres, double size, const QColor& color);

    QPainter& painter_;
    const ThemeGizmo& tokens_;
    double zoom_;
    double largestHandle_ = 1e9;  // pixels of the screen
};

}  // namespace quillo
