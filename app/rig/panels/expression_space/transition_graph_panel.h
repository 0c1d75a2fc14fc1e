#pragma once

#include <optional>

#include "app/rig/transitions/transition_graph.h"
#include "app/ui/kit/plot.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// The transitions that performers make in their takes. A click on an expression, or on the way between two, opens it in
/// the transition card.
class TransitionGraphPanel final : public Panel {
public:
    explicit TransitionGraphPanel(EditorContext& session);

protected:
    View build() override;

private:
    std::vector<QPointF> places(const QSizeF& size) const;
    QString labelOf(const TransitionGraph::Node& node) const;
    std::optional<int> nodeAt(const PlotPoint& point) const;
    std::optional<TransitionGraph::Edge> edgeAt(const PlotPoint& point) const;
    void hover(const std::optional<PlotPoint>& point);
    void open(const PlotPoint& point);

    EditorContext& session_;
    TransitionGraphService& graph_;
    std::optional<int> hovered_;
};

}  // namespace quillo
