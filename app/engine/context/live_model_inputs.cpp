/*
 * Collects layers, cage offsets and physics from a runtime file's chunks, in two passes joined by
 * a map from layer id to place.
 */
#include "app/engine/context/live_model_inputs.h"

#include <unordered_map>

namespace quillo {

LiveModelInputs liveInputsOf(const std::vector<RuntimeChunk>& chunks) {
    LiveModelInputs inputs;
    std::unordered_map<int, std::size_t> places;
    for (const RuntimeChunk& chunk : chunks) {
        if (const auto* layer = std::get_if<LayerChunk>(&chunk)) {
            // An index rather than a pointer, since push_back may move the layers.
            places[layer->id] = inputs.layers.size();
            // The rest cage holds two floats per point, so 8 floats make 4 points, all unmoved at
            // first.
            inputs.layers.push_back({layer->id, layer->look, layer->pictureScale(),
                                     std::vector<QPointF>(layer->cageRest.size() / 2), layer->cageRest});
        } else if (const auto* physics = std::get_if<PhysicsChunk>(&chunk)) {
            inputs.physics.push_back(*physics);
        }
    }
    // A pass of its own, so that a base chunk may stand before its layer's.
    for (const RuntimeChunk& chunk : chunks) {
        const auto* base = std::get_if<BaseChunk>(&chunk);
        const auto found = base ? places.find(base->layer) : places.end();
        if (found == places.end()) continue;
        std::vector<QPointF>& cage = inputs.layers[found->second].cage;
        // Deltas for another number of points are ignored, and the cage stays as it was.
        if (base->deltas.size() == cage.size()) cage = base->deltas;
    }
    return inputs;
}

}  // namespace quillo
