/*
 * Keeps the latest vertices, cage deltas and appearance of each layer in a map, beside a list of
 * the ids that changed. Every store goes through change(), which creates the entry if needed and
 * lists its id once; the readers go through find(), which creates nothing. takeChangedLayers()
 * empties the list, so a layer is reported again only after another store.
 */
#include "native/core/mix/engine_frame.h"

#include <algorithm>

namespace Vantor::Core {

void EngineFrame::storeLayerVertices(std::int32_t layer, const float* points, std::int32_t pointCount) {
    if (!points || pointCount <= 0) return;
    // Widened before the addition to the pointer, so that doubling a large count does not overflow
    // 32 bits.
    change(layer).vertices.assign(points, points + 2 * std::size_t(pointCount));
}

void EngineFrame::storeLayerCageDeltas(std::int32_t layer, const float* points, std::int32_t pointCount) {
    if (!points || pointCount <= 0) return;
    change(layer).cageDeltas.assign(points, points + 2 * std::size_t(pointCount));
}

void EngineFrame::storeLayerAppearance(std::int32_t layer, const LayerAppearance& appearance) {
    change(layer).appearance = appearance;
}

std::span<const float> EngineFrame::layerVertices(std::int32_t layer) const {
    const FrameLayer* found = find(layer);
    return found && !found->vertices.empty() ? std::span(found->vertices) : std::span<const float>();
}

std::span<const float> EngineFrame::layerCageDeltas(std::int32_t layer) const {
    const FrameLayer* found = find(layer);
    return found && !found->cageDeltas.empty() ? std::span(found->cageDeltas) : std::span<const float>();
}

const LayerAppearance* EngineFrame::layerAppearance(std::int32_t layer) const {
    const FrameLayer* found = find(layer);
    return found && found->appearance ? &*found->appearance : nullptr;
}

std::int32_t EngineFrame::takeChangedLayers(std::int32_t* layers, std::int32_t capacity) {
    const auto count = static_cast<std::int32_t>(changed_.size());
    if (layers && capacity > 0) {
        std::sort(changed_.begin(), changed_.end());
        // With 3 changed layers and room for 2, the two lowest ids are written; the third is
        // forgotten below all the same.
        std::copy_n(changed_.begin(), std::min(count, capacity), layers);
    }
    // The lookup cannot miss, since removeLayer() takes an id out of both the map and the list.
    for (const std::int32_t layer : changed_) layers_.find(layer)->second.changed = false;
    changed_.clear();
    return count;
}

void EngineFrame::removeLayer(std::int32_t layer) {
    layers_.erase(layer);
    // An id left here would make takeChangedLayers() dereference the end of the map.
    std::erase(changed_, layer);
}

EngineFrame::FrameLayer& EngineFrame::change(std::int32_t layer) {
    FrameLayer& changed = layers_[layer];
    if (!changed.changed) {
        changed_.push_back(layer);
        changed.changed = true;
    }
    return changed;
}

const EngineFrame::FrameLayer* EngineFrame::find(std::int32_t layer) const {
    const auto found = layers_.find(layer);
    return found == layers_.end() ? nullptr : &found->second;
}

}  // namespace Vantor::Core
