#pragma once

#include <memory>

#include "app/base/subscription.h"
#include "app/rig/mesh/pose_layer_form.h"
#include "app/tools/canvas_tool.h"

namespace quillo {

/// Gathers the layers that a new pose layer will move: a click adds one to the selection, or takes it out.
class PoseLayerTool final : public CanvasTool {
public:
    explicit PoseLayerTool(EditorContext& context);

    /// For what is selected now.
    PoseLayerForm& form();

    void press(const CanvasPointer& pointer) override;
    bool alsoSelects(const CanvasPointer& pointer) override { return pointer.keys.testFlag(Qt::ShiftModifier); }
    void paint(QPainter& painter) override;

private:
    void followSelection();

    EditorContext& context_;
    std::unique_ptr<PoseLayerForm> form_;
    Subscription formChange_;
    Subscription selection_;
};

/// Paints the outlines of layers as gathered; `band` is how far their surroundings count too, in document pixels.
void paintGatheredLayers(QPainter& painter, EditorContext& context, const std::vector<int>& layers, double band = 0);

}  // namespace quillo
