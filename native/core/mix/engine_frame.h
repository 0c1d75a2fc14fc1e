// What the solvers made of each layer in the last frame, for the host to read back. No solver reads it.
#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include "native/core/mix/layer_appearance.h"

namespace Vantor::Core {

// Points are x, y pairs, and counts count points. One call at a time.
//
// What the readers return stays valid until the next store of the same kind for that layer, or its
// removal.
class EngineFrame {
public:
    // Store a copy and mark the layer changed. Without points nothing happens: the layer keeps its old ones.
    void storeLayerVertices(std::int32_t layer, const float* points, std::int32_t pointCount);
    void storeLayerCageDeltas(std::int32_t layer, const float* points, std::int32_t pointCount);
    // Replaces the whole record, also by fields without a value.
    void storeLayerAppearance(std::int32_t layer, const LayerAppearance& appearance);

    // Two floats a point; empty, with a null pointer, for a layer that has none.
    std::span<const float> layerVertices(std::int32_t layer) const;
    std::span<const float> layerCageDeltas(std::int32_t layer) const;
    // Null for a layer that has none.
    const LayerAppearance* layerAppearance(std::int32_t layer) const;

    // Writes the ids of the layers that changed since the last call, ascending, up to `capacity` of them;
    // `layers` may be null. Returns how many changed in all, and forgets them all.
    std::int32_t takeChangedLayers(std::int32_t* layers, std::int32_t capacity);

    void removeLayer(std::int32_t layer);

private:
    struct FrameLayer {
        std::vector<float> vertices;
        std::vector<float> cageDeltas;
        std::optional<LayerAppearance> appearance;
        bool changed = false;  // its id stands in changed_
    };

    FrameLayer& change(std::int32_t layer);
    const FrameLayer* find(std::int32_t layer) const;

    std::map<std::int32_t, FrameLayer> layers_;
    std::vector<std::int32_t> changed_;  // in order of their first change
};

}  // namespace Vantor::Core
