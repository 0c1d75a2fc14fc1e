#pragma once

#include <optional>

#include <QPointF>
#include <QSizeF>

#include "app/base/subscription.h"
#include "app/base/tool_enums.h"
#include "app/engine/context/canvas_guides.h"
#include "app/engine/context/pointer_press.h"

class QPainter;
class QWidget;

namespace quillo {

struct EditorContext;

/// The rulers over the upper and left edge of a canvas, guides and mirror axis, and what the pointer does with them. Places
/// are those of the canvas widget, rulers included.
class CanvasRulers {
public:
    /// Borrows both; `repaint` is called when something here looks different.
    CanvasRulers(EditorContext& context, const QWidget& canvas, std::function<void()> repaint);

    void paint(QPainter& painter) const;

    /// True when the press was meant for something here; move() and release() follow.
    bool press(QPointF at);
    void move(QPointF at);
    void release(QPointF at);
    /// Leaves what is dragged where it is: no release will come.
    void letGo() { drag_.reset(); }
    bool isDragging() const { return drag_.has_value(); }
    /// The pointer over what can be dragged; none elsewhere.
    std::optional<Qt::CursorShape> cursorAt(QPointF at) const;

private:
    struct Drag {
        std::optional<std::size_t> guide{};  // none: the mirror axis
        PointerPress press;
        double grip = 0;  // from the pointer to the line, in the document
    };

    QSizeF size() const;
    double thickness() const;
    QTransform view() const;  // from the document to the canvas widget
    /// Along an axis, from the document to the canvas widget and back.
    double toCanvas(Qt::Orientation guide, double position) const;
    double toDocument(Qt::Orientation guide, double at) const;
    Qt::Orientation mirrorLine() const;  // how the axis runs
    double mirrorPosition() const;
    QRectF mirrorHandle() const;
    std::optional<std::size_t> guideAt(QPointF at) const;
    void grab(QPointF at, Qt::Orientation line, double position, std::optional<std::size_t> guide);
    void moveMirror(double position);
    void paintRuler(QPainter& painter, Qt::Orientation direction) const;

    EditorContext& context_;
    const QWidget& canvas_;
    std::optional<Drag> drag_;
    ListenerScope listeners_;
};

}  // namespace quillo
