/*
 * Walks the layer tree, nested layers included, either to collect the ids of pose layers and
 * unified images in tree order or to take out the layers whose ids aren't kept.
 */
#include "app/rig/model/poses/special_layers.h"

#include "app/document/model/layer_model.h"

namespace quillo {

SpecialLayerIds collectSpecialLayerIds(const LayerList& layers) {
    SpecialLayerIds ids;
    forEachLayer(layers, [&](const LayerNode& layer) {
        if (layer.kind() == LayerKind::pose) ids.poseLayers.insert(layer.id);
        if (layer.kind() == LayerKind::unifiedImage) ids.unifiedImages.insert(layer.id);
    });
    return ids;
}

void pruneMissingLayers(LayerModel& layers, const OrderedSet<int>& keptIds) {
    if (!layers.document()) return;
    // Gathered first, since takeLayer() changes the tree that forEachLayer() is walking.
    std::vector<int> missing;
    forEachLayer(layers.document()->rootLayers, [&](const LayerNode& layer) {
        if (layer.kind() != LayerKind::group && !keptIds.contains(layer.id)) missing.push_back(layer.id);
    });
    for (const int id : missing) layers.takeLayer(id);
}

}  // namespace quillo
