#pragma once

#include <vector>

#include <QPolygonF>

#include "app/stage/model/stage_settings.h"
#include "app/stage/panels/perspective/stage_handles.h"

class QPainter;

namespace quillo {

class LayerViewSource;
struct ThemeTokens;

/// One item as the view from the side shows it, in stage widths.
struct StageSideItem {
    qint64 id = 0;
    std::vector<QPolygonF> outlines{};
    QPointF centre{};
    double depth = 0;
    bool isSelected = false;
};

/// The outlines of the layers that can be seen, in the document.
std::vector<QPainterPath> collectVisibleLayerOutlines(LayerViewSource& source);

/// Paints the stage from the side: its frame, the items at their depth, the lights with their rays, and the handles of
/// what is selected.
struct StageSidePainter {
    const ThemeTokens& theme;
    const StageLighting& lighting;
    LightRole selected = LightRole::key;
    StageDragTarget hovered{};
    std::optional<LightRole> hoveredLight{};
    StageProjection camera{};  // its scale is found while painting
    std::vector<StageSideItem> items{};

    StageHitGeometry paint(QPainter& painter);
};

}  // namespace quillo
