/*
 * Takes a snapshot of what the enclosing groups do to each layer, then applies it to the layer's
 * own values. Nested groups multiply: 0.5 within 0.5 gives 0.25, so a layer of 0.8 shows at 0.2.
 */
#include "app/document/model/group_looks.h"

#include <algorithm>

#include "app/document/model/layer_model.h"

namespace quillo {

GroupLooks::GroupLooks(LayerModel& layers) {
    if (!layers.document()) return;
    forEachLayer(layers.document()->rootLayers, [&](const LayerNode& layer) {
        const auto* const group = layerAs<GroupLayer>(&layer);
        if (!group) return;
        // A group's own entry holds the look of the groups around it. The walk must therefore
        // reach a group before its children.
        const auto around = groups_.find(group->id);
        Group look = around == groups_.end() ? Group() : around->second;
        look.opacity *= group->opacity;
        // Visibility is the live look, while the opacity above is the one stored in the group.
        look.isVisible = look.isVisible && layers.looks().flagOf(group->id, group->isVisible).value();
        for (const auto& child : group->children) groups_[child->id] = look;
    });
}

double GroupLooks::shown(int layer, double opacity) const {
    const auto found = groups_.find(layer);
    return std::clamp(found == groups_.end() ? opacity : found->second.opacity * opacity, 0.0, 1.0);
}

bool GroupLooks::shown(int layer, bool isVisible) const {
    const auto found = groups_.find(layer);
    return isVisible && (found == groups_.end() || found->second.isVisible);
}

}  // namespace quillo
