#pragma once

#include <optional>

#include "app/tools/canvas_tool.h"
#include "app/tools/transform/transform_box.h"
#include "app/tools/transform/transform_layers_command.h"

namespace quillo {

struct EditorContext;

/// Moves, scales and turns the selected layers. One layer is scaled along its own edges, several along the document's.
class TransformTool final : public CanvasTool {
public:
    explicit TransformTool(EditorContext& context) : context_(context), box_(context) {}

    void press(const CanvasPointer& pointer) override;
    void move(const CanvasPointer& pointer) override;
    void release(const CanvasPointer& pointer) override;
    void paint(QPainter& painter) override;

private:
    /// What was grabbed, and how everything stood then. Places are in the document.
    struct Grab {
        TransformHandle handle = TransformHandle::none;
        LayerTransforms start{};    // of all layers that go along
        std::optional<int> single{};  // the only selected layer
        QPointF pressedAt{};
        QPointF grip{};     // from there to the handle that scales
        QRectF box{};       // around several layers
        QPointF anchor{};   // stays in its place
        double angle = 0;   // from the anchor to the pointer, while turning
        QPointF localHandle{};  // of a single layer, in its own pixels
        QPointF localAnchor{};
    };

    std::vector<int> selectedLayers() const;
    TransformBox::Handles handlesOf(const std::vector<int>& layers);
    void grab(TransformHandle handle, const std::vector<int>& layers, QPointF point);
    void transformSeveral(QPointF point);
    void transformSingle(QPointF point);
    QPointF placeOf(int layer, const LayerTransform& transform) const;
    void show(bool isMove);
    void commit();
    void cancel();

    EditorContext& context_;
    TransformBox box_;
    std::optional<Grab> grab_;
};

}  // namespace quillo
