/*
 * Answers each question about layers from the document or the image cache and keeps no state of
 * its own. Looks such as offset and opacity come back as references to notifiers, not as plain
 * values. A layer's own picture comes from the cache, its baked one from the depth store.
 */
#include "app/shell/editor/editor_layer_view.h"

#include "app/document/model/document_state.h"
#include "app/document/model/layer_image_cache.h"
#include "app/document/model/selection_collector.h"
#include "app/stage/model/depth/depth_store.h"

namespace quillo {

const LayerDocument* EditorLayerView::layerTree() const { return document_.layers.document(); }

const LayerNode* EditorLayerView::layerById(int layer) const { return document_.layers.layerNodeById(layer); }

ValueNotifier<bool>& EditorLayerView::layerFlag(int layer, bool initial) {
    return document_.layers.looks().flagOf(layer, initial);
}

ValueNotifier<QPointF>& EditorLayerView::layerOffset(int layer) { return document_.layers.looks().offsetOf(layer); }

// The node's opacity goes along as the second argument. An id without a node passes 1 instead, so
// a null node is not read.
ValueNotifier<double>& EditorLayerView::layerOpacity(int layer) {
    const LayerNode* node = layerById(layer);
    return document_.layers.looks().opacityOf(layer, node ? node->opacity : 1);
}

ValueNotifier<LayerBlendMode>& EditorLayerView::layerBlend(int layer) {
    const LayerNode* node = layerById(layer);
    return document_.layers.looks().blendModeOf(layer, node ? node->blendMode() : LayerBlendMode::normal);
}

ValueNotifier<LayerLight>& EditorLayerView::layerLightingMode(int layer) {
    return document_.layers.looks().lightModeOf(layer);
}

ValueNotifier<std::vector<int>>& EditorLayerView::layerIndexList(int layer) {
    return document_.layers.looks().clipTargetsOf(layer);
}

const QImage* EditorLayerView::layerImage(int layer) const { return images_.image(layer); }

// Asks first, so a layer that the cache already has starts no new load. The picture itself is read
// through layerImage().
void EditorLayerView::ensureLayerImage(int layer) {
    if (!images_.has(layer)) spawn(images_.loadOnce(layer), "EditorLayerView: layer image");
}

// Null covers two cases: no entry for the layer, and an entry whose image is null. Otherwise the
// pointer leads into the entry, so it must not be used after that is gone.
const QImage* EditorLayerView::bakedImage(int layer) const {
    const auto& baked = document_.part<DepthStore>().layers();
    const auto found = baked.find(layer);
    return found == baked.end() || found->second.image.isNull() ? nullptr : &found->second.image;
}

std::shared_ptr<const LiveMeshRecord> EditorLayerView::mesh(int layer) const { return document_.meshes.of(layer); }

std::optional<int> EditorLayerView::primarySelectedLayer() const { return document_.selection.firstId(); }

const OrderedSet<int>& EditorLayerView::selectedLayerIds() const { return document_.selection.selectedIds(); }

bool EditorLayerView::collectModeActive() const { return document_.part<SelectionCollector>().isActive(); }

const OrderedSet<int>& EditorLayerView::collectedLayerIds() const {
    return document_.part<SelectionCollector>().collected();
}

}  // namespace quillo
