/*
 * Lets the user pick layers to bind without changing the selection, which names the pose layer. A
 * press maps the pointer into the document, asks the picker for a layer that can be bound, and
 * stores the new picks in the session's shared part. Painting reads them from there.
 */
#include "app/rig/binding/pose_bind_pick_tool.h"

#include <cmath>

#include <QPainter>

#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/viewport.h"
#include "app/rig/binding/layer_binding.h"
#include "app/settings/theme/theme_tokens.h"

namespace quillo {

PoseBindPickTool::PoseBindPickTool(EditorContext& session)
    : session_(session),
      picks_(session.part<PoseBindPicks>()),
      picker_(session.document, [&document = session.document](int layer) {  // the pose layer itself lies over them all
          // Read at the time of picking, so the filter follows the selection. Without a selected
          // layer nothing can be picked.
          const std::optional<int> pose = document.selection.firstId();
          return pose && !layersToBind(document, {layer}, *pose).empty();
      }) {
    clock_.start();
}

void PoseBindPickTool::press(const CanvasPointer& pointer) {
    QPointF point;
    if (!session_.viewport.toDocument(pointer.position, point)) return;
    const std::optional<int> layer = picker_.cycle(point, session_.viewport.scale(), clock_.elapsed());
    const bool adds = pointer.keys.testFlag(Qt::ShiftModifier);
    if (!layer && adds) return;
    OrderedSet<int> picks = adds ? picks_.value() : OrderedSet<int>();
    // With Shift, a layer already picked is taken out again: 3, 2 and a click on 3 leave 2.
    // Without Shift the set starts empty, so the layer is picked.
    if (layer && !picks.erase(*layer)) picks.insert(*layer);
    picks_.set(std::move(picks));
    session_.viewport.notifyListeners();  // paints them
}

void PoseBindPickTool::paint(QPainter& painter) {
    const ThemeGizmo& look = appThemeTokens().gizmo;
    const QTransform& view = painter.worldTransform();
    // The length of the transformed axes gives the scale even when the view is turned. At scale 2
    // the pen is half as wide in document units and looks the same on screen.
    const double zoom = std::max(std::hypot(view.m11(), view.m12()), std::hypot(view.m21(), view.m22()));
    QColor fill = look.hitColor;
    fill.setAlphaF(float(look.fillAlpha));
    painter.setPen(QPen(look.hitColor, look.regular / (zoom > 0 ? zoom : 1)));
    painter.setBrush(fill);
    for (const int id : picks_.value()) {
        const LayerNode* const layer = session_.document.layers.layerNodeById(id);
        if (!layer) continue;
        const QPointF offset = session_.document.layers.looks().offsetOf(id).value();
        if (const QPainterPath* outline = layer->outline()) painter.drawPath(outline->translated(offset));
        else painter.drawRect(outlineBounds(*layer, offset));
    }
}

}  // namespace quillo
