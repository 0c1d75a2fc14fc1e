#pragma once

#include <optional>
#include <vector>

#include "app/base/tool_enums.h"
#include "app/tools/canvas_tool.h"
#include "app/tools/common/cage_gesture.h"

namespace quillo {

struct EditorContext;

/// Drags one vertex of the selected layer's mesh: for good (`rest`), or for the present state only, by the smallest
/// change of the layer's cage that brings it there (`delta`). In `remesh` mode presses go to the layers below.
class MeshTool final : public CanvasTool {
public:
    explicit MeshTool(EditorContext& context) : context_(context) {}

    MeshToolMode mode() const { return mode_; }
    void setMode(MeshToolMode mode);

    void press(const CanvasPointer& pointer) override;
    void move(const CanvasPointer& pointer) override;
    void release(const CanvasPointer&) override { edit().commit(); }
    bool alsoSelects(const CanvasPointer& pointer) override;
    void paint(QPainter& painter) override;

protected:
    void activated() override;

private:
    struct Drag {
        int layer = 0;
        int vertex = 0;
        QPointF pressedAt{};  // in the document
        QPointF rest{};       // where the vertex was, and how far the artist has dragged it: in the layer's pixels
        QPointF offset{};
        std::optional<CageGesture> cage{};  // in `delta` mode
        std::vector<double> shares{};       // of each cage point in moving the vertex
    };

    bool holdCage(Drag& drag);
    void moveRest(QPointF offset);
    void commit();
    void cancel();

    EditorContext& context_;
    MeshToolMode mode_ = MeshToolMode::remesh;
    std::optional<Drag> drag_;
    std::vector<QPointF> handles_;  // kept between paints
};

}  // namespace quillo
