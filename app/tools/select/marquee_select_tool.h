#pragma once

#include <optional>

#include "app/tools/canvas_tool.h"

namespace quillo {

class LayerPickTool;
struct EditorContext;

/// Adds the layers inside a rectangle to the selection; a click adds or takes away the one under the pointer.
class MarqueeSelectTool final : public CanvasTool {
public:
    /// Borrows both.
    MarqueeSelectTool(EditorContext& session, LayerPickTool& picker) : session_(session), picker_(picker) {}

    void press(const CanvasPointer& pointer) override;
    void move(const CanvasPointer& pointer) override;
    void release(const CanvasPointer& pointer) override;
    void paint(QPainter& painter) override;

private:
    EditorContext& session_;
    LayerPickTool& picker_;
    std::optional<QPointF> start_;  // both in the document
    QPointF end_;
    bool dragging_ = false;
};

/// Adds the visible layers that lie wholly inside a rectangle of the document to the selection.
void selectLayersIn(EditorContext& session, const QRectF& rect);

}  // namespace quillo
