/*
 * Keeps cages by id, beside an index from each layer to its cage ids, and the two have to change
 * together. store() and erase() see to that for a single cage; the operations on whole layers edit
 * both themselves. The first id in a layer's set makes that cage its first one, which stands for
 * the layer in many queries. Shape changes all go through setDeltas(), which checks and logs, and
 * the callers decide whether listeners hear of it. Saving works on sorted copies, and loading
 * parses everything before it touches the store.
 */
#include "app/rig/model/mesh_store.h"

#include <algorithm>

#include "app/base/json_record.h"
#include "app/base/log.h"
#include "app/rig/model/point_deltas.h"

namespace quillo {

std::vector<const Cage*> MeshStore::cagesOfLayer(int layerId) const {
    std::vector<const Cage*> cages;
    if (const auto* ids = cageIdsByLayer_.get(layerId))
        for (const QString& id : *ids) cages.push_back(cages_.get(id));
    return cages;
}

const Cage* MeshStore::firstCageOfLayer(int layerId) const {
    const auto* ids = cageIdsByLayer_.get(layerId);
    // front() needs at least one id, which holds because a layer leaves the index together with
    // its last cage.
    return ids ? cages_.get(ids->front()) : nullptr;
}

const std::vector<QPointF>* MeshStore::firstCageDeltasOfLayer(int layerId) const {
    const Cage* cage = firstCageOfLayer(layerId);
    return cage ? &cage->controlDeltas() : nullptr;
}

std::vector<const Cage*> MeshStore::cagesByLayer() const {
    std::vector<const Cage*> cages;
    cages.reserve(cageIdsByLayer_.size());
    for (const auto& [layerId, ids] : cageIdsByLayer_) cages.push_back(cages_.get(ids.front()));
    return cages;
}

bool MeshStore::isLayerAtRest(int layerId) const {
    const Cage* cage = firstCageOfLayer(layerId);
    return !cage || cage->isAtRest();
}

std::optional<MeshStore::CagePoint> MeshStore::resolve(const CageHandleRef& ref) const {
    const Cage* cage = cageById(ref.cage);
    if (!cage) return std::nullopt;
    // A handle of 0 or more is looked up in the cage; a negative one means that the reference goes
    // by point index. Either result is checked against the present point count, since the cage may
    // have been rebuilt.
    const int index = ref.handle >= 0 ? cage->indexOfHandle(ref.handle) : ref.point;
    if (index < 0 || index >= cage->pointCount()) return std::nullopt;
    return CagePoint{cage, index};
}

void MeshStore::putCage(Cage cage) {
    store(std::move(cage));
    notifyListeners();
}

// `set` chooses which of the cage's two shapes is written. The count is taken before the list is
// moved away, because the log needs it afterwards.
bool MeshStore::setDeltas(const QString& cageId, std::vector<QPointF> deltas, bool (Cage::*set)(std::vector<QPointF>)) {
    Cage* cage = cages_.get(cageId);
    if (!cage) return false;
    const std::size_t count = deltas.size();
    if ((cage->*set)(std::move(deltas))) return true;
    logDeltaMismatch(*cage, count);
    return false;
}

bool MeshStore::followRig(const QString& cageId, std::vector<QPointF> deltas) {
    return setDeltas(cageId, std::move(deltas), &Cage::setControlDeltas);
}

bool MeshStore::setOwnDeltas(const QString& cageId, std::vector<QPointF> deltas) {
    if (!setDeltas(cageId, std::move(deltas), &Cage::setOwnDeltas)) return false;
    notifyListeners();
    return true;
}

bool MeshStore::setCageDeltas(const QString& cageId, std::vector<QPointF> deltas) {
    // The first call gets a copy, as the second still needs the list. When the first fails, the
    // own shape isn't tried, and one notice is sent at most.
    return followRig(cageId, deltas) && setOwnDeltas(cageId, std::move(deltas));
}

void MeshStore::removeCage(const QString& cageId) {
    const Cage* cage = cageById(cageId);
    if (!cage) return;
    // Must come before the erasing, which ends the cage that `cage` points to. Editing stops even
    // when the layer has further cages.
    if (editingLayerId_ == cage->layerId()) editingLayerId_.reset();
    selectedNodeIndex_.reset();
    erase(cageId);
    notifyListeners();
}

void MeshStore::removeCagesOfLayer(int layerId) {
    cages_.eraseIf([&](const QString&, const Cage& cage) { return cage.layerId() == layerId; });
    cageIdsByLayer_.erase(layerId);
    if (editingLayerId_ == layerId) editingLayerId_.reset();
    selectedNodeIndex_.reset();
    notifyListeners();
}

void MeshStore::clear() {
    cages_.clear();
    cageIdsByLayer_.clear();
    // Also tells the listeners, which is why clear() doesn't do so itself.
    clearEditing();
}

void MeshStore::pruneLayers(const OrderedSet<int>& layerIds) {
    const auto isGone = [&](int layerId) { return !layerIds.contains(layerId); };
    cages_.eraseIf([&](const QString&, const Cage& cage) { return isGone(cage.layerId()); });
    // Every stored cage is indexed under its layer, so the number of layers dropped from the index
    // tells whether any cage went.
    const std::size_t removed = cageIdsByLayer_.eraseIf([&](int layerId, const auto&) { return isGone(layerId); });
    if (removed > 0) notifyListeners();
}

void MeshStore::replaceLayerCages(std::vector<Cage> cages) {
    if (cages.empty()) return;
    for (Cage& cage : cages) {
        const int layerId = cage.layerId();
        cages_.eraseIf([&](const QString&, const Cage& other) { return other.layerId() == layerId; });
        // The set is empty only until store() fills it again below. Erasing the entry would move
        // the layer to the end of the order that cagesByLayer() gives. Of two cages for the same
        // layer, the later one stays.
        if (auto* ids = cageIdsByLayer_.get(layerId)) ids->clear();  // the layer keeps its place
        store(std::move(cage));
    }
    notifyListeners();
}

void MeshStore::beginEditing(int layerId) {
    editingLayerId_ = layerId;
    selectedNodeIndex_.reset();
    notifyListeners();
}

void MeshStore::setSelectedNode(std::optional<int> index) {
    selectedNodeIndex_ = index;
    notifyListeners();
}

void MeshStore::clearEditing() {
    editingLayerId_.reset();
    selectedNodeIndex_.reset();
    notifyListeners();
}

// Makes the late list and has it turned into JSON at once, so both ways of saving share one order.
Json MeshStore::toJsonList() const { return madeJson(toLateJson()); }

LateJsonList MeshStore::toLateJson(const OrderedMap<int, std::vector<QPointF>>& departures) const {
    std::vector<const Cage*> sorted;
    sorted.reserve(cages_.size());
    for (const auto& [id, cage] : cages_) sorted.push_back(&cage);
    // The order depends on ids alone, not on the order of storing, so the same cages are always
    // listed alike.
    std::sort(sorted.begin(), sorted.end(), [](const Cage* a, const Cage* b) {
        return a->layerId() == b->layerId() ? a->id() < b->id() : a->layerId() < b->layerId();
    });
    LateJsonList list;
    for (const Cage* cage : sorted) {
        // Each entry owns a copy of its cage, so the JSON can be made later, whatever happens to
        // the store meanwhile. The departure is added to that copy, and the stored shape stays as
        // it is.
        Cage kept = *cage;
        const std::vector<QPointF>* const departure = departures.get(cage->layerId());
        // Compares addresses: of a layer's cages, only the first takes the departure.
        if (departure && firstCageOfLayer(cage->layerId()) == cage)
            kept.setOwnDeltas(sumOf(cage->ownDeltas(), *departure));
        list.push_back([kept = std::move(kept)] { return kept.toJson(); });
    }
    return list;
}

void MeshStore::replaceFromJson(const Json& list) {
    if (!list.is_array()) throwJsonType("a list of cages", list);
    std::vector<Cage> cages;
    cages.reserve(list.size());
    for (const Json& json : list) {
        // Read into a separate list, so that a cage that throws leaves the present ones alone. A
        // delta list of the wrong length is logged and doesn't stop the loading.
        cages.push_back(Cage::fromJson(json));
        const std::size_t deltaCount = json.at("controlDeltas").size();
        if (deltaCount != cages.back().controlPoints().size()) logDeltaMismatch(cages.back(), deltaCount);
    }
    cages_.clear();
    cageIdsByLayer_.clear();
    for (Cage& cage : cages) store(std::move(cage));
    clearEditing();
}

void MeshStore::logDeltaMismatch(const Cage& cage, std::size_t deltaCount) {
    // Cage c7 with 12 points and 10 deltas gives "c7:12:10". A rebuilt cage with 14 points makes a
    // new key and is logged again.
    const QString key =
        cage.id() + ':' + QString::number(cage.pointCount()) + ':' + QString::number(qulonglong(deltaCount));
    if (!loggedMismatches_.insert(key).second) return;
    logLine("CageState", QStringLiteral("%1 deltas for cage %2 on layer %3, which has %4 nodes; ignored (re-record the "
                                        "key after rebuilding the cage).")
                             .arg(QString::number(deltaCount), cage.id(), QString::number(cage.layerId()),
                                  QString::number(cage.pointCount())));
}

void MeshStore::store(Cage cage) {
    // Id and layer are read before the cage is moved into the map.
    const QString id = cage.id();
    const int layerId = cage.layerId();
    // A cage stored again under another layer must leave the old layer's set, or it would be
    // listed in both.
    if (const Cage* present = cageById(id); present && present->layerId() != layerId)
        unindexCage(present->layerId(), id);
    cages_.set(id, std::move(cage));
    cageIdsByLayer_[layerId].insert(id);
}

void MeshStore::erase(const QString& cageId) {
    // The cage must exist, which removeCage() checks. Its layer is read here because the index
    // still needs it after the cage is gone.
    const int layerId = cageById(cageId)->layerId();
    const QString id = cageId;  // may live in the entry that goes
    cages_.erase(id);
    unindexCage(layerId, id);
}

void MeshStore::unindexCage(int layerId, const QString& cageId) {
    auto* ids = cageIdsByLayer_.get(layerId);
    if (!ids) return;
    ids->erase(cageId);
    // Keeps empty sets out of the index, on which each front() relies.
    if (ids->empty()) cageIdsByLayer_.erase(layerId);
}

}  // namespace quillo
