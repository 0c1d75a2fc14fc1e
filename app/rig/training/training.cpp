/*
 * Keeps what one training learned together with the cages, regions and faces it was learned from,
 * and decides where that still applies. Construction cuts the kernel's regions up by layer and
 * notes the document's regions with their discovery number. Later questions compare that number,
 * the schema and the faces with a document, another training or a fresh set. For use, a new kernel
 * is put together from the learned values and the present cages, while the stored training stays
 * as it is.
 */
#include "app/rig/training/training.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/rig/model/kernel/saved_kernel_fit.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/training/fit_values.h"
#include "app/rig/training/training_set.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

using Keyframe = TrainedKernel::Keyframe;

bool isSameFace(const Keyframe& a, const Keyframe& b) {
    return a.faceId == b.faceId && a.expressionId == b.expressionId;
}

std::vector<CageNodeRef> nodesOf(const Cage& cage) {
    std::vector<CageNodeRef> nodes;
    for (int point = 0; point < cage.pointCount(); ++point) nodes.push_back({cage.layerId(), point});
    return nodes;
}

}  // namespace

// The kernel holds one region per point, layer after layer, with two floats to a point. Float
// counts of 8 and 6 give the first layer entries 0 to 3 of that list and the second 4 to 6. The
// position moves on even when a layer has no cage, or later layers would get wrong regions.
Training::Training(TrainedKernel given, DocumentState& document)
    : kernel(std::move(given)),
      regions_(document.part<KernelRegionSet>().regions()),
      discovery_(document.part<KernelRegionSet>().discovery()) {
    auto region = kernel.nodeRegion.begin();
    for (const KernelChunk::LayoutEntry& entry : kernel.layout) {
        const auto end = region + entry.floatCount / 2;
        if (const Cage* cage = document.part<MeshStore>().firstCageOfLayer(entry.layer))
            layers_[entry.layer] = {cage->controlPoints(), {region, end}};
        region = end;
    }
}

bool Training::belongsTo(DocumentState& document) const {
    return document.part<KernelRegionSet>().discovery() == discovery_ && hasItsFaces(document);
}

bool Training::putRegionsBack(DocumentState& document) const {
    auto& present = document.part<KernelRegionSet>();
    // Only regions from an earlier discovery are replaced; the same or later ones stay.
    if (present.discovery() >= discovery_ || !hasItsFaces(document)) return false;
    present.replaceAll(regions_, discovery_);
    return true;
}

bool Training::hasItsFaces(DocumentState& document) const {
    if (document.part<SavedKernelFit>().schema != kernel.schema) return false;
    const auto& pairs = document.part<PairList>().pairs();
    const auto& faces = document.part<MocapLibrary>().data().keyframes;
    return std::ranges::all_of(kernel.keyframes, [&](const Keyframe& keyframe) {
        const auto isIt = [&](const MatchedPair& pair) {
            return pair.mocapId == keyframe.faceId && pair.exprId == keyframe.expressionId;
        };
        // A face without an expression was learned from the rig captured with it, which counts
        // only while the document has no pairs at all.
        const bool isPaired = keyframe.expressionId.isEmpty() ? pairs.empty() : std::ranges::any_of(pairs, isIt);
        return isPaired && std::ranges::find(faces, keyframe.faceId, &TrackedKeyframe::id) != faces.end();
    });
}

// Its faces have to be among the other's: a training on faces A and B can replace one on A, B and
// C, but not the other way round, since that one fails in a document that has lost C.
bool Training::replaces(const Training& other) const {
    const auto isInOther = [&](const Keyframe& keyframe) {
        return std::ranges::any_of(other.kernel.keyframes,
                                   [&](const Keyframe& theirs) { return isSameFace(keyframe, theirs); });
    };
    return discovery_ == other.discovery_ && kernel.schema == other.kernel.schema &&
           std::ranges::all_of(kernel.keyframes, isInOther);
}

// Order counts: layers and keyframes are compared place by place.
bool Training::isOf(const TrainedKernel& set) const {
    const auto isSame = [&](const Keyframe& a, const Keyframe& b) {
        return isSameFace(a, b) &&
               packKernelSampleDeltas(a.target, kernel.layout) == packKernelSampleDeltas(b.target, set.layout);
    };
    return std::ranges::equal(kernel.layout, set.layout, {}, &KernelChunk::LayoutEntry::layer,
                              &KernelChunk::LayoutEntry::layer) &&
           std::ranges::equal(kernel.keyframes, set.keyframes, isSame);
}

TrainedKernel Training::forPresentCages(DocumentState& document) const {
    TrainedKernel now = kernel;
    now.layout.clear();
    now.nodeRegion.clear();
    const auto learned = FitValues::read(values);
    // Without readable values the result has an empty layout, so it covers no layer.
    if (!learned) return now;
    const auto& regions = document.part<KernelRegionSet>();
    const bool knowsRegions = regions.discovery() == discovery_;

    std::map<int, const Cage*> cages;
    for (const Cage* cage : document.part<MeshStore>().cagesByLayer())
        if (cage->pointCount() > 0 && !layerAs<PoseLayerNode>(document.layers.layerNodeById(cage->layerId())))
            cages[cage->layerId()] = cage;
    for (const auto& [id, cage] : cages) {
        const auto layer = layers_.find(id);
        // A cage that still has exactly its trained points can use its stored regions. A changed
        // or new one needs the document's, and these fit the learned values only if they come from
        // the same discovery.
        const bool isAsTrained = layer != layers_.end() && layer->second.cage == cage->controlPoints();
        if (!isAsTrained && !knowsRegions) continue;
        const std::vector<int> regionOf = knowsRegions ? regions.regionsOf(nodesOf(*cage)) : layer->second.regions;
        const auto isTrained = [&](int region) {
            return region >= 0 && region < int(learned->regions.size()) &&
                   !learned->regions[std::size_t(region)].empty();
        };
        if (!std::ranges::all_of(regionOf, isTrained)) continue;
        now.layout.push_back({id, 2 * cage->pointCount()});
        now.nodeRegion.insert(now.nodeRegion.end(), regionOf.begin(), regionOf.end());
        if (isAsTrained) continue;
        // The old target was made for other points, so this layer's part is made again from the
        // expression or the captured rig.
        for (Keyframe& keyframe : now.keyframes) keyframe.target.set(id, shapeFor(keyframe, *cage, document));
    }

    std::vector<bool> hasPoints(learned->regions.size());
    // The index is in range, as isTrained lets only regions of the learned values through.
    for (const int region : now.nodeRegion) hasPoints[std::size_t(region)] = true;
    now.fit = withoutRegions(values, hasPoints);
    now.cloudPoints = cloudPoints;
    std::erase_if(now.cloudPoints, [&](const auto& entry) {
        return entry.first < 0 || entry.first >= int(hasPoints.size()) || !hasPoints[std::size_t(entry.first)];
    });
    return now;
}

}  // namespace quillo
