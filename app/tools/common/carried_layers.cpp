/*
 * Works out which layers a move takes along: groups are first resolved to what they hold, then the
 * set grows downwards to what is carried and, for several layers, upwards to carriers whose whole
 * load is moving.
 */
#include "app/tools/common/carried_layers.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

namespace {

OrderedSet<int> carriedBy(DocumentState& document, const LayerNode& layer) {
    OrderedSet<int> carried;
    if (layer.kind() != LayerKind::pose && layer.kind() != LayerKind::unifiedImage) return carried;
    carried.insertAll(document.part<PoseBindings>().ownersOf(layer.id));
    if (const auto* unified = layerAs<UnifiedImageLayer>(&layer)) carried.insertAll(unified->memberLayerIds);
    return carried;
}

}  // namespace

OrderedSet<int> selectedLayersOf(DocumentState& document) {
    OrderedSet<int> layers;
    for (const int id : document.selection.selectedIds()) {
        const LayerNode* const layer = document.layers.layerNodeById(id);
        if (const auto* group = layerAs<GroupLayer>(layer)) {
            forEachLayer(group->children, [&](const LayerNode& held) {
                // Inner groups are left out themselves; the layers within them are visited on
                // their own.
                if (held.kind() != LayerKind::group) layers.insert(held.id);
            });
        } else if (layer) {
            layers.insert(id);
        }
    }
    return layers;
}

OrderedSet<int> withCarriedLayers(DocumentState& document, const OrderedSet<int>& layers) {
    OrderedSet<int> all = layers;
    std::vector<int> open(layers.begin(), layers.end());
    while (!open.empty()) {
        const LayerNode* const layer = document.layers.layerNodeById(open.back());
        open.pop_back();
        if (!layer) continue;
        for (const int carried : carriedBy(document, *layer))
            if (all.insert(carried)) open.push_back(carried);
    }
    // Repeated until nothing is added, because a carrier that joins may complete the load of
    // another. The size is that of the layers passed in, so a single one with much to carry still
    // skips this. Layers that carry nothing are excluded, as `all_of` would hold for them.
    for (bool grew = layers.size() > 1; grew;) {
        grew = false;
        forEachLayer(document.layers.document()->rootLayers, [&](const LayerNode& layer) {
            const OrderedSet<int> carried = carriedBy(document, layer);
            const auto moves = [&](int id) { return all.contains(id); };
            if (!carried.empty() && std::ranges::all_of(carried, moves)) grew |= all.insert(layer.id);
        });
    }
    return all;
}

}  // namespace quillo
