#pragma once

#include <QWidget>

#include "app/base/subscription.h"
#include "app/engine/context/pointer_press.h"
#include "app/stage/panels/perspective/stage_side_painter.h"

namespace quillo {

class StageItem;
class StageScene;
class StageService;

/// The stage from the side: the artist goes around it, and drags lights and items in all three directions.
class StageSidePanel final : public QWidget {
    Q_OBJECT

public:
    StageSidePanel(StageService& stage, StageScene& scene, QWidget* parent = nullptr);

    QSize sizeHint() const override { return {240, 240}; }

    /// What dragging by so many pixels does to what was taken.
    void drag(QPointF delta);

private:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;

    void hover(std::optional<QPointF> point);
    void tap(QPointF point);
    void dragLight(QPointF delta);
    void dragItem(QPointF delta);
    double aspect() const;
    StageSideItem sideOf(const StageItem& item) const;

    StageService& stage_;
    StageScene& scene_;
    double yaw_ = -0.6;
    double pitch_ = 0.35;
    StageHitGeometry hits_;
    StageDragTarget hovered_;
    std::optional<LightRole> hoveredLight_;

    std::optional<PointerPress> press_;
    StageDragTarget target_;
    ListenerScope listeners_;
};

}  // namespace quillo
