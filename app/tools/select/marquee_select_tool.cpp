/*
 * Selects layers with a rectangle pulled across the document. press() sets one corner, move() the
 * opposite one, and release() hands the normalized rectangle to selectLayersIn(), which walks the
 * layer tree and adds what it finds; without a move it picks at the pointer instead.
 */
#include "app/tools/select/marquee_select_tool.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/viewport.h"
#include "app/rig/geometry/pick_points.h"
#include "app/tools/gizmos/gizmo_painter.h"
#include "app/tools/layer_pick_tool.h"

namespace quillo {

namespace {

// Groups are not picked themselves, since collectIn() goes into their children, and an image
// without pixel data is passed over.
bool canBeSelected(const LayerNode& layer) {
    const auto* const image = layerAs<ImageLayer>(&layer);
    return layer.kind() != LayerKind::group && (!image || image->hasPixelData);
}

QRectF boundsOf(LayerModel& layers, const LayerNode& layer) {
    const QPointF offset = layers.looks().offsetOf(layer.id).value();
    if (const QPainterPath* const outline = layer.outline()) return outline->boundingRect().translated(offset);
    QPolygonF corners;
    for (const QPointF corner : {QPointF(0, 0), QPointF(layer.width, 0), QPointF(layer.width, layer.height), QPointF(0, layer.height)})
        corners << layer.toDocument(corner) + offset;
    return corners.boundingRect();
}

void collectIn(LayerModel& model, const LayerList& layers, const QRectF& rect, OrderedSet<int>& inside) {
    for (const auto& layer : layers) {
        // A hidden group keeps its children out of the search too.
        if (!model.looks().flagOf(layer->id, layer->isVisible).value()) continue;
        if (const auto* const group = layerAs<GroupLayer>(layer.get())) {
            collectIn(model, group->children, rect, inside);
        } else if (canBeSelected(*layer)) {
            const QRectF bounds = boundsOf(model, *layer);
            // Touching edges count as inside. Plain comparisons also accept bounds of no width or
            // height, which QRectF::contains() refuses.
            const bool isInside = rect.left() <= bounds.left() && rect.top() <= bounds.top() &&
                                  rect.right() >= bounds.right() && rect.bottom() >= bounds.bottom();
            if (isInside) inside.insert(layer->id);
        }
    }
}

}  // namespace

void selectLayersIn(EditorContext& session, const QRectF& rect) {
    LayerModel& layers = session.document.layers;
    if (!layers.document()) return;
    OrderedSet<int> inside;
    collectIn(layers, layers.document()->rootLayers, rect, inside);
    if (inside.empty()) return;
    // Starting from the present selection keeps its layers ahead of the new ones.
    OrderedSet<int> all = session.document.selection.selectedIds();
    all.insertAll(inside);
    session.document.selection.setAll(all);
}

void MarqueeSelectTool::press(const CanvasPointer& pointer) {
    beginOutline(start_, documentPointUnder(session_.viewport, pointer.position));
    end_ = start_.value_or(QPointF());
    dragging_ = false;
}

void MarqueeSelectTool::move(const CanvasPointer& pointer) {
    const std::optional<QPointF> at = documentPointUnder(session_.viewport, pointer.position);
    if (!start_ || !at) return;
    end_ = *at;
    dragging_ = true;
    notifyListeners();
}

void MarqueeSelectTool::release(const CanvasPointer& pointer) {
    edit().commit();
    // After a cancelled edit there is no start, and the release chooses nothing.
    if (!start_) return;
    // Pulling up or to the left gives negative sizes, which normalized() turns round.
    const QRectF rect = QRectF(*start_, end_).normalized();
    const bool wasDragged = std::exchange(dragging_, false);
    start_.reset();
    if (wasDragged) {
        selectLayersIn(session_, rect);
    } else {
        picker_.selectAt(pointer.position, 1, true);
    }
    notifyListeners();
}

void MarqueeSelectTool::paint(QPainter& painter) {
    if (start_ && dragging_) GizmoPainter(painter).marqueeRect(QRectF(*start_, end_).normalized());
}

}  // namespace quillo
