/*
 * Holds the regions of cage points, with every region's id equal to its place in the list.
 * Operations that can add, drop or reorder regions build a new list and pass it to replaceAll,
 * which numbers the regions, settles the discovery number and notifies. setNodesOfLayer changes
 * only points, so it edits in place and keeps ids and discovery. rebuildFromClusters gets its
 * labels from clusterNodesByMotion and shares the points out between locked and new regions.
 */
#include "app/rig/model/kernel/kernel_regions.h"

#include <algorithm>

#include "app/base/json_record.h"

namespace quillo {

namespace {

CageNodeRef nodeFromJson(const Json& json) {
    // Elements after the second are ignored.
    if (!json.is_array() || json.size() < 2) throwJsonType("a node [layer id, point index]", json);
    return {readJson<int>(json[0]), readJson<int>(json[1])};
}

KernelRegion regionFromJson(const Json& json) {
    const JsonRecord record(json);
    KernelRegion region{.id = record.get<int>("id")};
    // The default was made from the id just read, so a region 2 without a name is "Region 2".
    region.name = record.get<QString>("name", region.name);
    for (const Json& node : record.get<std::vector<Json>>("nodes")) region.nodes.insert(nodeFromJson(node));
    region.locked = record.get<bool>("locked", false);
    region.cloudPoints.insertAll(record.get<std::vector<int>>("cloudPoints", {}));
    region.cloudPointsManual = record.get<bool>("cloudPointsManual", false);
    return region;
}

/// Gives every region its place as id; a name that only tells the old id follows.
void renumber(std::vector<KernelRegion>& regions) {
    for (int id = 0; id < int(regions.size()); ++id) {
        KernelRegion& region = regions[id];
        if (region.id == id) continue;
        // Compared before the id changes: "Region 3" with id 3 at place 0 becomes "Region 0",
        // while "Lips" stays.
        if (region.name == defaultRegionName(region.id)) region.name = defaultRegionName(id);
        region.id = id;
    }
}

/// A region that neither has points nor says anything about tracking.
bool isEmpty(const KernelRegion& region) {
    // A name doesn't count, so a region with nothing else goes in a rebuild.
    return region.nodes.empty() && region.cloudPoints.empty() && !region.cloudPointsManual && !region.locked;
}

// Adds the region at the end when the id is new. The reference holds only until the list grows
// again.
KernelRegion& regionWithId(std::vector<KernelRegion>& regions, int id) {
    const auto found =
        std::find_if(regions.begin(), regions.end(), [&](const auto& region) { return region.id == id; });
    return found == regions.end() ? regions.emplace_back(KernelRegion{.id = id}) : *found;
}

int nextId(const std::vector<KernelRegion>& regions) {
    int next = 0;
    for (const KernelRegion& region : regions) next = std::max(next, region.id + 1);
    return next;
}

}  // namespace

QString defaultRegionName(int id) { return QStringLiteral("Region %1").arg(id); }

Json regionToJson(const KernelRegion& region) {
    Json json = Json::object();
    json["id"] = region.id;
    json["name"] = region.name;
    // Filled before the next key is added, so the reference needn't outlive a change to the
    // object.
    Json& nodes = json["nodes"] = Json::array();
    for (const CageNodeRef& node : region.nodes) nodes.push_back(Json::array({node.layerId, node.pointIndex}));
    json["locked"] = region.locked;
    json["cloudPoints"] = std::vector<int>(region.cloudPoints.begin(), region.cloudPoints.end());
    json["cloudPointsManual"] = region.cloudPointsManual;
    return json;
}

const KernelRegion* KernelRegionSet::findById(int id) const {
    const auto found =
        std::find_if(regions_.begin(), regions_.end(), [&](const KernelRegion& region) { return region.id == id; });
    return found == regions_.end() ? nullptr : &*found;
}

std::set<int> KernelRegionSet::ids() const {
    std::set<int> ids;
    for (const KernelRegion& region : regions_) ids.insert(region.id);
    return ids;
}

void KernelRegionSet::replaceAll(std::vector<KernelRegion> regions, std::optional<int> discovery) {
    regions_ = std::move(regions);
    renumber(regions_);
    // lastDiscovery_ only counts up, so after an undo from 2 to 1 the next discovery is 3, not 2
    // again.
    discovery_ = discovery ? *discovery : ++lastDiscovery_;
    notifyListeners();
}

void KernelRegionSet::update(const std::function<void(std::vector<KernelRegion>&)>& edit) {
    // The edit gets a copy, so an exception from it leaves the set as it was.
    std::vector<KernelRegion> regions = regions_;
    edit(regions);
    // Without the current number this would count as a new discovery.
    replaceAll(std::move(regions), discovery_);
}

KernelRegionSet::LayerNodes KernelRegionSet::nodesOfLayer(int layerId) const {
    LayerNodes nodes;
    // A region without points in the layer gets no entry.
    for (const KernelRegion& region : regions_)
        for (const CageNodeRef& node : region.nodes)
            if (node.layerId == layerId) nodes[region.id].insert(node.pointIndex);
    return nodes;
}

void KernelRegionSet::setNodesOfLayer(int layerId, const LayerNodes& nodes) {
    if (nodes == nodesOfLayer(layerId)) return;
    for (KernelRegion& region : regions_) {
        std::erase_if(region.nodes, [&](const CageNodeRef& node) { return node.layerId == layerId; });
        // A region that isn't in the map loses its points of this layer; ids in the map without a
        // region are passed over.
        if (const auto found = nodes.find(region.id); found != nodes.end())
            for (const int pointIndex : found->second) region.nodes.insert({layerId, pointIndex});
    }
    notifyListeners();
}

void KernelRegionSet::rebuildFromClusters(std::span<const CageNodeRef> nodes,
                                          std::span<const std::vector<QPointF>> displacements,
                                          std::span<const std::array<int, 2>> edges) {
    std::vector<KernelRegion> regions = regions_;
    std::map<CageNodeRef, int> lockedRegionOf;
    for (KernelRegion& region : regions) {
        // Unlocked regions stay in the list for now, as their cloud points can still save them.
        if (!region.locked) region.nodes.clear();
        // By now only locked regions have nodes.
        for (const CageNodeRef& node : region.nodes) lockedRegionOf[node] = region.id;
    }

    std::map<int, std::vector<CageNodeRef>> clusters;
    const std::vector<int> labels = clusterNodesByMotion(displacements, edges, int(nodes.size()));
    for (std::size_t i = 0; i < nodes.size(); ++i) clusters[labels[i]].push_back(nodes[i]);

    for (const auto& [label, cluster] : clusters) {
        std::set<int> lockedIds;
        std::vector<CageNodeRef> free;
        for (const CageNodeRef& node : cluster) {
            if (const auto locked = lockedRegionOf.find(node); locked != lockedRegionOf.end())
                lockedIds.insert(locked->second);
            else free.push_back(node);
        }
        // A single locked region takes the free points of the cluster. With none or several, they
        // go to a new region; one that gets no points is dropped below.
        const int id = lockedIds.size() == 1 ? *lockedIds.begin() : nextId(regions);
        regionWithId(regions, id).nodes.insert(free.begin(), free.end());
    }

    // Must come before renumber, or the ids would have gaps.
    std::erase_if(regions, isEmpty);
    renumber(regions);
    // When the rebuild gives the same regions, the discovery stays and nobody is notified.
    if (regions != regions_) replaceAll(std::move(regions));
}

std::vector<int> KernelRegionSet::regionsOf(std::span<const CageNodeRef> nodes) const {
    std::map<CageNodeRef, int> regionOf;
    // For a point in two regions, the later one is the answer.
    for (const KernelRegion& region : regions_)
        for (const CageNodeRef& node : region.nodes) regionOf[node] = region.id;
    std::vector<int> regions;
    for (const CageNodeRef& node : nodes) {
        const auto found = regionOf.find(node);
        regions.push_back(found == regionOf.end() ? -1 : found->second);
    }
    return regions;
}

void KernelRegionSet::completeFor(std::span<const CageNodeRef> nodes) {
    const std::vector<int> regionOf = regionsOf(nodes);
    // Leaves before update, which would notify even with nothing to add.
    if (std::ranges::find(regionOf, -1) == regionOf.end()) return;
    update([&](std::vector<KernelRegion>& regions) {
        // Each new id is the place the region is put at, so the numbering in update leaves its
        // name as made.
        for (std::size_t i = 0; i < nodes.size(); ++i)
            if (regionOf[i] < 0) regions.push_back({.id = int(regions.size()), .nodes = {nodes[i]}});
    });
}

Json KernelRegionSet::toJson() const {
    Json json = Json::object();
    Json& regions = json["regions"] = Json::array();
    for (const KernelRegion& region : regions_) regions.push_back(regionToJson(region));
    return json;
}

void KernelRegionSet::replaceFromJson(const Json& json) {
    std::vector<KernelRegion> regions;
    for (const Json& region : JsonRecord(json).list("regions")) regions.push_back(regionFromJson(region));
    replaceAll(std::move(regions));
}

}  // namespace quillo
