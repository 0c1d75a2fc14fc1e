#include "app/tools/common/carried_layers.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

OrderedSet<int> withCarriedLayers(DocumentState& document, const OrderedSet<int>& layers) {
    OrderedSet<int> all = layers;
    std::vector<int> open(layers.begin(), layers.end());
    const auto add = [&](int layer) {
        if (all.insert(layer)) open.push_back(layer);
    };
    while (!open.empty()) {
        const LayerNode* const layer = document.layers.layerNodeById(open.back());
        open.pop_back();
        if (!layer || (layer->kind() != LayerKind::pose && layer->kind() != LayerKind::unifiedImage)) continue;
        for (const int child : document.part<PoseBindings>().ownersOf(layer->id)) add(child);
        if (const auto* unified = layerAs<UnifiedImageLayer>(layer))
            for (const int member : unified->memberLayerIds) add(member);
    }
    return all;
}

OrderedSet<int> layersMovedByOthers(DocumentState& document, const OrderedSet<int>& layers) {
    const auto& bindings = document.part<PoseBindings>();
    OrderedSet<int> moved;
    for (const int layer : layers) {
        const OrderedSet<int>& parents = bindings.linkedIds(layer);
        if (std::any_of(parents.begin(), parents.end(), [&](int parent) { return layers.contains(parent); }))
            moved.insert(layer);
        if (const auto* unified = layerAs<UnifiedImageLayer>(document.layers.layerNodeById(layer)))
            for (const int member : unified->memberLayerIds)
                if (layers.contains(member)) moved.insert(member);
    }
    return moved;
}

}  // namespace quillo
