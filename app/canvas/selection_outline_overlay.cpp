/*
 * Draws the outline of the first selected layer and then runs the tools' painters on top. The
 * outline is left out when marks turn it off, or when the layer is hidden or has no pixels. Each
 * painter works between save() and restore(), so its pen, brush or transform doesn't reach the
 * next one.
 */
#include "app/canvas/selection_outline_overlay.h"

#include <cmath>

#include <QPainter>
#include <QPainterPath>

#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"
#include "app/document/model/layer_tree.h"
#include "app/engine/context/canvas_marks.h"

namespace quillo {

namespace {

// Pixels of the canvas at every zoom.
constexpr double kOutlineWidth = 1.5;
constexpr double kHighlightWidth = 2;
const QColor kHighlightColor(255, 193, 7);

void paintOutline(QPainter& painter, DocumentState& document) {
    const CanvasMarks& marks = document.part<CanvasMarks>();
    const std::optional<int> selected = document.selection.firstId();
    if (!selected || !marks.outlinesSelection.value()) return;
    const auto* layer = layerAs<ImageLayer>(document.layers.layerNodeById(*selected));
    if (!layer || !layer->hasPixelData) return;
    LayerLookNotifiers& looks = document.layers.looks();
    if (!looks.flagOf(layer->id, layer->isVisible).value()) return;

    const QTransform& view = painter.worldTransform();
    // The longer of the two transformed unit vectors, which rotation leaves unchanged. Pens are
    // scaled by the view too, so their width is divided by this: at zoom 4 the highlight is 0.5
    // wide in the document and 2 pixels on the canvas.
    const double zoom = std::max(std::hypot(view.m11(), view.m12()), std::hypot(view.m21(), view.m22()));
    // Written this way round, the test stops NaN as well as zero, before the divisions below.
    if (!(zoom > 0)) return;
    const bool isHighlighted = marks.highlights.value() && marks.highlighted.value().contains(layer->id);
    painter.setPen(isHighlighted ? QPen(kHighlightColor, kHighlightWidth / zoom)
                                 : QPen(Qt::white, kOutlineWidth / zoom));
    painter.setBrush(Qt::NoBrush);
    const QPointF offset = looks.offsetOf(layer->id).value();
    if (const QPainterPath* outline = layer->outline()) {
        painter.drawPath(outline->translated(offset));
    } else {
        painter.drawRect(outlineBounds(*layer, offset));
    }
}

}  // namespace

void paintSelectionOutlineOverlay(QPainter& painter, DocumentState& document, std::span<const CanvasOverlay> tools,
                                  bool showsOutline) {
    if (!document.layers.document()) return;
    if (showsOutline) {
        painter.save();
        paintOutline(painter, document);
        painter.restore();
    }
    for (const CanvasOverlay& paintTool : tools) {
        painter.save();
        paintTool(painter);
        painter.restore();
    }
}

}  // namespace quillo
