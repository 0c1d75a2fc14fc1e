/*
 * Takes the dense bases of requested layers, by id, from a running engine, and later gives them to
 * loaded records that have a cage but no basis of their own.
 */
#include "native/core/capi/live_bases.h"

#include "native/core/engine/live_engine.h"

namespace Vantor::Core {

LiveBases copyLiveBases(LiveEngine& engine, const std::int32_t* layers, std::int32_t count) {
    LiveBases bases{.layers = {}, .appearanceMemory = engine.appearanceMemory};
    for (std::int32_t i = 0; i < count; ++i)
        if (const DenseBasis* basis = engine.findLayer(layers[i]))
            bases.layers[layers[i]] = {basis->vertexCount(), basis->controlCount(), basis->sharedWeights()};
    return bases;
}

void applyLiveBases(ModelData& model, const LiveBases& bases) {
    for (LayerRecord& layer : model.layers) {
        layer.hasPicture = layer.texW != 0 && layer.texH != 0;
        if (layer.cageNodeCount() == 0 || !layer.basis.empty()) continue;
        const auto found = bases.layers.find(layer.id);
        if (found == bases.layers.end()) continue;
        const LiveBasis& basis = found->second;
        // An id alone is no proof that cage and mesh are still the same, so both counts must
        // agree, or the record gets no live basis.
        if (basis.nodeCount == layer.cageNodeCount() && basis.vertexCount == layer.vertexCount())
            layer.liveBasis = basis.weights;
    }
}

}  // namespace Vantor::Core
