#pragma once

#include <optional>
#include <vector>

#include "app/animation/physics/physics_editor.h"
#include "app/tools/canvas_tool.h"
#include "app/tools/marquee.h"

namespace quillo {

class GizmoPainter;

/// The physics nodes of the selected layer on the canvas: a click chooses a node or a point of the cage, a drag moves
/// nodes, Shift adds and draws a rectangle, a click with the pan key held places a node behind the chosen one.
class PhysicsNodeTool final : public CanvasTool {
public:
    explicit PhysicsNodeTool(EditorContext& session);

    void press(const CanvasPointer& pointer) override;
    void move(const CanvasPointer& pointer) override;
    void release(const CanvasPointer& pointer) override;
    void deactivated() override;

    bool claims(const CanvasPointer& pointer) override;
    bool alsoSelects(const CanvasPointer& pointer) override;
    bool takesClick(const CanvasPointer& pointer) override;
    bool deleteSelection() override;

    void paint(QPainter& painter) override;

private:
    struct Drag {
        QPointF from;                                 // in the layer's pixels
        std::vector<std::pair<int, QPointF>> starts;  // by node id
    };

    std::optional<int> pickNode(QPointF document) const;  // its id
    std::optional<CageHandleRef> pickHandle(QPointF document) const;
    std::optional<PhysicsFocus> pick(QPointF document) const;
    double hitRadius() const;
    void startDrag(QPointF document);

    void paintLinks(GizmoPainter& gizmos, const PhysicsModel& body, const std::vector<QPointF>& places) const;
    void paintCagePoints(GizmoPainter& gizmos, int layer) const;
    void paintBindings(GizmoPainter& gizmos, const PhysicsModel& body, const std::vector<QPointF>& places) const;
    enum class Which { all, selected };
    void paintNodes(GizmoPainter& gizmos, const PhysicsModel& body, const std::vector<QPointF>& places, Which which) const;

    EditorContext& session_;
    PhysicsEditor& editor_;
    std::optional<Drag> drag_;
    std::optional<Marquee> marquee_;
    Subscription repaint_;
};

}  // namespace quillo
