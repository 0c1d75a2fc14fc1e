#pragma once

#include <optional>
#include <set>

#include <QHashFunctions>

#include "app/base/change_notifier.h"
#include "app/base/json_later.h"
#include "app/base/ordered_map.h"
#include "app/base/ordered_set.h"
#include "app/rig/model/cage.h"
#include "app/rig/model/cage_handle_ref.h"

namespace quillo {

/// The cages of a document, by id and by layer, and what the cage builder is editing. Tells its
/// listeners once after each operation that changed something.
///
/// Hold cage ids across edits, not the pointers given here: the cage under an id may be replaced.
class MeshStore : public ChangeNotifier {
public:
    const Cage* cageById(const QString& cageId) const { return cages_.get(cageId); }
    std::vector<const Cage*> cagesOfLayer(int layerId) const;
    const Cage* firstCageOfLayer(int layerId) const;
    const std::vector<QPointF>* firstCageDeltasOfLayer(int layerId) const;

    /// The first cage of every layer that has one.
    std::vector<const Cage*> cagesByLayer() const;

    /// True for a layer without a cage, and for one whose first cage is not deformed to speak of.
    bool isLayerAtRest(int layerId) const;

    struct CagePoint {
        const Cage* cage;
        int index;
    };
    /// The point that a reference names; none when its cage or the point is gone.
    std::optional<CagePoint> resolve(const CageHandleRef& ref) const;

    /// A copy of all cages, in the order in which they were stored.
    OrderedMap<QString, Cage> snapshot() const { return cages_; }

    void putCage(Cage cage);

    // These are false when the cage is gone, or has another number of points, which is logged once.

    /// What is shown, and no more: where frames and moments move the cage. Listeners are not told.
    bool followRig(const QString& cageId, std::vector<QPointF> deltas);
    /// What the artist made of it. Of a layer's first cage, that goes through setKeptShape().
    bool setOwnDeltas(const QString& cageId, std::vector<QPointF> deltas);
    /// Both, for further cages and for what was just loaded: with a shown shape, this would keep what is only shown.
    bool setCageDeltas(const QString& cageId, std::vector<QPointF> deltas);

    void removeCage(const QString& cageId);
    void removeCagesOfLayer(int layerId);
    void clear();

    /// Keeps the cages of these layers only.
    void pruneLayers(const OrderedSet<int>& layerIds);

    /// Puts each of these cages in the place of all cages of its layer.
    void replaceLayerCages(std::vector<Cage> cages);

    /// The layer whose cage the cage builder edits, and the point chosen there.
    std::optional<int> editingLayerId() const { return editingLayerId_; }
    std::optional<int> selectedNodeIndex() const { return selectedNodeIndex_; }
    void beginEditing(int layerId);
    void setSelectedNode(std::optional<int> index);
    void clearEditing();

    /// Sorted by layer id, then by cage id.
    Json toJsonList() const;
    /// With these on top of the own shapes of first cages.
    LateJsonList toLateJson(const OrderedMap<int, std::vector<QPointF>>& departures = {}) const;
    /// Replaces every cage. Throws JsonError, and changes nothing, when one can't be read.
    void replaceFromJson(const Json& list);

    /// Logs a delta list that doesn't fit a cage; the same cage, point count and delta count once a run.
    void logDeltaMismatch(const Cage& cage, std::size_t deltaCount);

private:
    bool setDeltas(const QString& cageId, std::vector<QPointF> deltas, bool (Cage::*set)(std::vector<QPointF>));
    void store(Cage cage);
    void erase(const QString& cageId);
    void unindexCage(int layerId, const QString& cageId);

    OrderedMap<QString, Cage> cages_;
    OrderedMap<int, OrderedSet<QString>> cageIdsByLayer_;  // no layer with an empty set
    std::optional<int> editingLayerId_;
    std::optional<int> selectedNodeIndex_;
    std::set<QString> loggedMismatches_;
};

}  // namespace quillo
