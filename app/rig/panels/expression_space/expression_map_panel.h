#pragma once

#include "app/rig/transitions/expression_map.h"
#include "app/ui/kit/plot.h"
#include "app/ui/view/panel.h"

namespace quillo {

class TransitionGraphService;

/// The trained expressions as a map: a drag over it blends between them on the rig.
class ExpressionMapPanel final : public Panel {
public:
    explicit ExpressionMapPanel(EditorContext& session);

protected:
    View build() override;
    void hideEvent(QHideEvent* event) override;

private:
    View header();
    View map();
    View legend();
    double scaleFor(const QSizeF& size) const;
    QString nameOf(const QString& expressionId) const;
    void moveCursor(const PlotPoint& point);

    EditorContext& session_;
    ExpressionMap& map_;
    TransitionGraphService& graph_;
};

}  // namespace quillo
