/*
 * Joins the cages of a layer by laying their points end to end and shifting every index by the
 * number of points before it. mergeLayerCages feeds one Merger per layer with several cages, then
 * takes from it the merged cage for the store and a CageMergeResult for the caller. That result
 * maps old indices, handles and delta lists to the merged cage, so it has to be applied to
 * whatever still refers to the old ones.
 */
#include "app/rig/model/cage_merge.h"

#include "app/rig/model/mesh_store.h"

namespace quillo {

namespace {

/// Gathers the cages of one layer; the first keeps its id, its point indices and its handle ids.
class Merger {
public:
    explicit Merger(const Cage& first) {
        result_.layerId = first.layerId();
        result_.cageId = first.id();
        result_.firstPointCount = first.pointCount();
        nextHandleId_ = first.maxHandleId() + 1;
    }

    void add(const Cage& cage) {
        const int offset = int(points_.size());
        result_.offsets[cage.id()] = offset;
        auto& handleMap = result_.handleMaps[cage.id()];
        for (const int id : cage.handleIds()) {
            // Other cages may use the same ids as the first, so theirs are renumbered above its
            // highest: if the first has {0, 1, 5}, a second with two points gets 6 and 7, and its
            // edge {0, 1} becomes {3, 4}.
            const int merged = cage.id() == result_.cageId ? id : nextHandleId_++;
            handleMap[id] = merged;
            handleIds_.push_back(merged);
        }
        append(points_, cage.controlPoints());
        // The own deltas, so that a pose merely on show isn't merged in as the artist's work.
        append(deltas_, cage.ownDeltas());
        // An edge that points outside its own cage would reach into another one here.
        for (const auto& [a, b] : cage.validEdges()) edges_.push_back({a + offset, b + offset});
        for (const auto& [a, b, c] : cage.cdtTriangles()) triangles_.push_back({a + offset, b + offset, c + offset});
        for (const int index : cage.breakpoints()) breakpoints_.insert(index + offset);
    }

    Cage cage() const {
        Cage cage(result_.cageId, result_.layerId, points_, edges_, breakpoints_, triangles_, deltas_);
        // The constructor numbers the points itself, so the gathered ids are set after it.
        cage.setHandleIds(handleIds_);
        return cage;
    }
    CageMergeResult result() const {
        CageMergeResult result = result_;
        // Counts on the first cage having been added before the others, so that its points fill
        // the front of deltas_.
        result.tail.assign(deltas_.begin() + result.firstPointCount, deltas_.end());
        return result;
    }

private:
    static void append(std::vector<QPointF>& points, const std::vector<QPointF>& more) {
        points.insert(points.end(), more.begin(), more.end());
    }

    CageMergeResult result_;
    int nextHandleId_ = 0;
    std::vector<QPointF> points_;
    std::vector<QPointF> deltas_;
    std::vector<CageEdge> edges_;
    std::vector<CageTriangle> triangles_;
    std::set<int> breakpoints_;
    std::vector<int> handleIds_;
};

}  // namespace

std::optional<int> CageMergeResult::mergedIndex(const QString& oldCageId, int index) const {
    const auto handles = handleMaps.find(oldCageId);
    // Handle ids are distinct within a cage, so the size of its handle map is its old point count.
    if (handles == handleMaps.end() || index < 0 || index >= int(handles->second.size())) return std::nullopt;
    return offsets.at(oldCageId) + index;
}

std::optional<CageHandleRef> CageMergeResult::merged(const CageHandleRef& ref) const {
    const auto handles = handleMaps.find(ref.cage);
    if (handles == handleMaps.end() || (ref.handle < 0 && ref.point >= 0)) return ref;
    const auto handle = handles->second.find(ref.handle);
    if (handle == handles->second.end()) return std::nullopt;
    return CageHandleRef{cageId, handle->second};
}

bool CageMergeResult::extend(std::vector<QPointF>& deltas) const {
    // With a tail, a second call is refused: 3 deltas and a tail of 2 make 5, which no longer
    // matches.
    if (int(deltas.size()) != firstPointCount) return false;
    deltas.insert(deltas.end(), tail.begin(), tail.end());
    return true;
}

std::vector<CageMergeResult> mergeLayerCages(MeshStore& meshes) {
    std::vector<CageMergeResult> results;
    std::vector<Cage> merged;
    for (const Cage* first : meshes.cagesByLayer()) {
        const auto cages = meshes.cagesOfLayer(first->layerId());
        if (cages.size() < 2) continue;
        Merger merger(*first);
        for (const Cage* cage : cages) merger.add(*cage);
        results.push_back(merger.result());
        merged.push_back(merger.cage());
    }
    // The store is changed only after the loop, which reads its cages through pointers.
    meshes.replaceLayerCages(std::move(merged));
    return results;
}

}  // namespace quillo
