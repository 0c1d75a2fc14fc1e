/*
 * Passes on changes of any layer's looks or mesh as one notification. follow() drops the former
 * subscriptions before it makes new ones, so calling it again doesn't notify twice for one change.
 */
#include "app/canvas/repaint_signal.h"

#include "app/document/model/layer_tree.h"
#include "app/document/model/live_mesh.h"
#include "app/engine/context/layer_view_source.h"

namespace quillo {

void RepaintSignal::follow(LayerViewSource& source) {
    layers_.clear();
    const auto changed = [this] { notifyListeners(); };
    if (const LayerDocument* document = source.layerTree()) {
        forEachLayer(document->rootLayers, [&](const LayerNode& layer) {
            layers_.listen(source.layerFlag(layer.id, layer.isVisible), changed);
            layers_.listen(source.layerOpacity(layer.id), changed);
            if (layer.kind() == LayerKind::group) return;
            layers_.listen(source.layerOffset(layer.id), changed);
            layers_.listen(source.layerBlend(layer.id), changed);
            layers_.listen(source.layerIndexList(layer.id), changed);
            layers_.listen(source.layerLightingMode(layer.id), changed);
            if (const auto mesh = source.mesh(layer.id)) layers_.listen(*mesh, changed);
        });
    }
    // Sent even without a document, since the layers themselves may have changed or gone.
    notifyListeners();
}

}  // namespace quillo
