#include "native/core/capi/live_bases.h"

#include <utility>

#include "native/core/engine/live_engine.h"

namespace Vantor::Core {
namespace {

// `take(basis)` gives the layer its weights.
template <class Bases, class Take>
void complete(ModelData& model, Bases& bases, Take&& take) {
    for (LayerRecord& layer : model.layers) {
        layer.hasPicture = layer.texW != 0 && layer.texH != 0;
        if (layer.cageNodeCount() == 0 || !layer.basis.empty()) continue;
        const auto found = bases.layers.find(layer.id);
        if (found == bases.layers.end()) continue;
        auto& basis = found->second;
        if (basis.nodeCount == layer.cageNodeCount() && basis.vertexCount == layer.vertexCount())
            layer.basis = take(basis);
    }
}

}  // namespace

LiveBases copyLiveBases(LiveEngine& engine, const std::int32_t* layers, std::int32_t count) {
    LiveBases bases;
    for (std::int32_t i = 0; i < count; ++i)
        if (const DenseBasis* basis = engine.findLayer(layers[i]))
            bases.layers[layers[i]] = {basis->vertexCount(), basis->controlCount(),
                                       {basis->weights().begin(), basis->weights().end()}};
    return bases;
}

void applyLiveBases(ModelData& model, const LiveBases& bases) {
    complete(model, bases, [](const LiveBasis& basis) { return basis.weights; });
}

void applyLiveBases(ModelData& model, LiveBases&& bases) {
    complete(model, bases, [](LiveBasis& basis) { return std::move(basis.weights); });
}

}  // namespace Vantor::Core
