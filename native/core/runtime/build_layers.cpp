// The layers of a new model as their records describe them, before anything drives them.
#include <algorithm>
#include <utility>

#include "native/core/engine/live_engine.h"
#include "native/core/pool/worker_pool.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

// A whole basis has one float for each pair of vertex and cage node: 8 vertices and 4 nodes need
// 32. A shared liveBasis takes precedence over the record's own list.
bool hasWholeBasis(const LayerRecord& record) {
    const std::size_t size = record.liveBasis ? record.liveBasis->size() : record.basis.size();
    return size > 0 && size == record.rest.size() / 2 * (record.cageRest.size() / 2);
}

LayerAppearance appearanceOf(const LayerRecord& record) {
    return {record.opacity, record.visible, record.blend, record.clipTargets};
}

// May run for several layers at once.
void fillFromRecord(LayerState& layer) {
    LayerRecord& record = *layer.record;
    layer.placement = layerPlacement(record);
    layer.placementInverse = invertPlacement(layer.placement);
    // Halving and doubling drops an odd float at the end, so 9 cage floats give 8 deltas, two per
    // node.
    layer.ownDeltas.assign(record.cageRest.size() / 2 * 2, 0);
    layer.childDeltas = layer.physicsOffsets = layer.ownDeltas;
    // Both output buffers start at the rest shape, so either one can be read before a first
    // evaluation.
    layer.rigVertices = layer.outputVertices[0] = layer.outputVertices[1] = record.rest;
    if (layer.basis) {
        // The floats are moved, not copied, and the next line hands the shared list on as well.
        // Afterwards the record holds no usable basis, so hasWholeBasis has to be asked before
        // this runs.
        if (!record.liveBasis) record.liveBasis = std::make_shared<const std::vector<float>>(std::move(record.basis));
        layer.basis->assign(record.rest.data(), record.vertexCount(), std::move(record.liveBasis));
    }
    layer.transformDirty = layer.rigDirty = true;
    // A layer without a cage has no deltas that could need work.
    layer.ownDeltasDirty = !layer.ownDeltas.empty();
}

}  // namespace

// Runs in two stages. Everything that touches shared containers or the engine happens on this
// thread; the heavy copying per layer then goes to the worker pool.
void RuntimeModel::buildLayerStates() {
    layerStates_.clear();
    poseLayerIds_.clear();
    regionIds_.clear();
    regionNames_.clear();
    for (LayerRecord& record : data_.layers) {
        // States point into data_.layers, which therefore must not be resized while they live. If
        // an id occurs twice, the later record is the one kept.
        layerStates_[record.id].record = &record;
        if (record.kind == LayerRecord::kPoseKind) poseLayerIds_.push_back(record.id);
        std::copy_if(record.nodeRegion.begin(), record.nodeRegion.end(), std::back_inserter(regionIds_),
                     [](std::int32_t region) { return region >= 0; });
    }
    // A region that has a name but no node still counts as a region.
    for (const KernelRegionName& region : data_.kernel.regionNames) {
        regionIds_.push_back(region.id);
        regionNames_[region.id] = region.name;
    }
    std::sort(regionIds_.begin(), regionIds_.end());
    regionIds_.erase(std::unique(regionIds_.begin(), regionIds_.end()), regionIds_.end());

    std::vector<LayerState*> layers;
    layers.reserve(layerStates_.size());
    for (auto& [id, layer] : layerStates_) {
        const LayerRecord& record = *layer.record;
        // Indexing by id may add an entry to the shared map, so it is done here and not in the
        // parallel stage.
        if (hasWholeBasis(record)) layer.basis = &engine_->bases[id];
        if (!record.cageRest.empty())
            engine_->mixer.setLayerRegions(id, record.nodeRegion.data(),
                                           static_cast<std::int32_t>(record.nodeRegion.size()));
        layer.currentAppearance = layer.authoredAppearance = appearanceOf(record);
        engine_->mixer.setBaselineAppearance(id, layer.authoredAppearance);
        layers.push_back(&layer);
    }
    workerPool().run(static_cast<std::int32_t>(layers.size()), [&](std::int32_t i) { fillFromRecord(*layers[i]); });
}

// Needs the states from buildLayerStates, because a stored base is used only when its length
// equals that of the layer's own deltas.
void RuntimeModel::applyStoredBases() {
    std::map<LayerId, const PointList*> deltasOf;  // the first record of a layer counts
    for (const BaseRecord& base : data_.bases) deltasOf.emplace(base.layer, &base.deltas);

    for (const auto& [id, deltas] : deltasOf) {
        LayerState* const layer = findLayer(id);
        if (!layer || deltas->empty() || deltas->size() != layer->ownDeltas.size()) continue;
        // For a layer that rides on parents the base goes to the child deltas, and the raised
        // version marks the change; any other layer takes it as its own deltas.
        if (layer->ridesOnParents()) {
            layer->childDeltas = *deltas;
            ++layer->childDeltasVersion;
        } else {
            layer->setOwnDeltas(*deltas);
        }
        engine_->mixer.setBaseline(id, deltas->data(), layer->nodeCount());
    }
}

void RuntimeModel::buildDrawOrder() {
    drawOrder_.clear();
    for (const LayerRecord& record : data_.layers) {
        // A texture, an atlas place or the flag is enough by itself. Layers keep the order of the
        // file.
        const bool hasPicture = !record.texture.empty() || record.atlasIndex >= 0 || record.hasPicture;
        if (record.kind != kUndrawnKind && hasPicture) drawOrder_.push_back(record.id);
    }
}

}  // namespace Vantor::Core
