#pragma once

#include <QElapsedTimer>

#include "app/document/model/layer_picker.h"
#include "app/tools/canvas_tool.h"

namespace quillo {

struct EditorContext;

/// Selects the layer that is clicked. As a tool it does so at the press.
class LayerPickTool final : public CanvasTool {
public:
    explicit LayerPickTool(EditorContext& context);

    void press(const CanvasPointer& pointer) override;

    /// Selects what lies under a point of the canvas, with the layers that are kept together with it. Picking again
    /// at the same place goes on to the next layer there, with a step of -1 the other way. `toggle` adds to the
    /// selection; without it a miss clears the selection.
    void selectAt(QPointF position, int step = 1, bool toggle = false);
    void selectLayer(std::optional<int> layer, bool toggle = false);

private:
    void bringIn(int layer);

    EditorContext& context_;
    LayerPicker picker_;
    QElapsedTimer clock_;
};

}  // namespace quillo
