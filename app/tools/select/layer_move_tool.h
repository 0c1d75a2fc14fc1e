#pragma once

#include <optional>

#include "app/base/ordered_map.h"
#include "app/tools/canvas_tool.h"

namespace quillo {

class LayerPickTool;
struct EditorContext;

/// Selects the layer under the press, and drags all that are selected. One drag is one undo step.
class LayerMoveTool final : public CanvasTool {
public:
    /// Borrows both.
    LayerMoveTool(EditorContext& session, LayerPickTool& picker) : session_(session), picker_(picker) {}

    void press(const CanvasPointer& pointer) override;
    void move(const CanvasPointer& pointer) override;
    void release(const CanvasPointer& pointer) override;

private:
    bool pressesSelected(QPointF document) const;
    void commit();
    void restore();
    void forget();

    EditorContext& session_;
    LayerPickTool& picker_;
    std::optional<QPointF> start_;         // in the document
    OrderedMap<int, QPointF> offsets_;     // of the layers that move, at the press
    bool keepsSelection_ = false;          // until it is known whether this is a drag of all or a click on one
    QPointF releasedAt_;                   // on the canvas
};

}  // namespace quillo
