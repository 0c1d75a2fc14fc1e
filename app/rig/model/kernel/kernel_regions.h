#pragma once

#include <array>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <vector>

#include <QPointF>
#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/json_fwd.h"
#include "app/base/ordered_set.h"
#include "app/document/model/point_refs.h"

namespace quillo {

QString defaultRegionName(int id);

/// Cage points that follow the tracked face together, as a mouth or a brow.
struct KernelRegion {
    int id = 0;  // its place in the set
    QString name = defaultRegionName(id);
    std::set<CageNodeRef> nodes{};
    bool locked = false;             // keeps its nodes when the regions are made anew
    OrderedSet<int> cloudPoints{};   // points of the tracked face that it listens to
    bool cloudPointsManual = false;  // they were chosen by hand; otherwise the fit finds its own

    friend bool operator==(const KernelRegion&, const KernelRegion&) = default;
};

Json regionToJson(const KernelRegion& region);

/// The regions of the expression kernel. Tells its listeners once after each operation that changed
/// something.
class KernelRegionSet : public ChangeNotifier {
public:
    const std::vector<KernelRegion>& regions() const { return regions_; }
    const KernelRegion* findById(int id) const;
    std::set<int> ids() const;

    /// Which discovery they come from. It stays while they follow their cages: what was learned for them goes on.
    int discovery() const { return discovery_; }

    /// For an undo, with the discovery that they come from.
    void replaceAll(std::vector<KernelRegion> regions, std::optional<int> discovery = {});
    void clear() { replaceAll({}); }
    /// Edits the regions; they are numbered anew afterwards.
    void update(const std::function<void(std::vector<KernelRegion>&)>& edit);

    /// Which points of a layer each region has, by region id. For cage edits: they give the points new
    /// indices, and undo gives back the old ones.
    using LayerNodes = std::map<int, std::set<int>>;
    LayerNodes nodesOfLayer(int layerId) const;
    void setNodesOfLayer(int layerId, const LayerNodes& nodes);

    /// Makes the regions anew: points that are joined by an edge and move alike in all keyframes come
    /// together. `nodes` names the points, each of `displacements` has an offset for each of them, and
    /// edges join two of their indices. Locked regions keep their points.
    void rebuildFromClusters(std::span<const CageNodeRef> nodes, std::span<const std::vector<QPointF>> displacements,
                             std::span<const std::array<int, 2>> edges);

    /// The region of each of these points; -1 for one that has none.
    std::vector<int> regionsOf(std::span<const CageNodeRef> nodes) const;
    /// Gives every point that has none a region of its own.
    void completeFor(std::span<const CageNodeRef> nodes);

    Json toJson() const;  // {"regions": […]}
    /// Replaces everything. Throws JsonError, and changes nothing, when a region can't be read.
    void replaceFromJson(const Json& json);

private:
    std::vector<KernelRegion> regions_;
    int discovery_ = 0;
    int lastDiscovery_ = 0;
};

/// A label for each node: equal ones for nodes that hang together by edges and move alike.
std::vector<int> clusterNodesByMotion(std::span<const std::vector<QPointF>> displacements,
                                      std::span<const std::array<int, 2>> edges, int nodeCount);

}  // namespace quillo
