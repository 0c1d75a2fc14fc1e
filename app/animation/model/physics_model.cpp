/*
 * Edits the soft body of one layer and turns it into JSON and back. Links are positions in the
 * node list, not ids, so linking writes both ends and removing a node renumbers the links of all
 * the others. Reading first collects the nodes, then settles their ids, then drops links that
 * can't hold, since only the full list shows which positions exist. A node's tuning values are
 * optional, and an empty one means that the model's value applies; reading, writing and filling
 * them all go through kPhysicsValues.
 */
#include "app/animation/model/physics_model.h"

#include <algorithm>

#include "app/base/json_record.h"

namespace quillo {

namespace {

// Reads a double first, so a whole number stored with a fraction is accepted: 2.9 gives 2.
int truncated(const JsonRecord& record, const char* key, int fallback) {
    const auto number = record.find<double>(key);
    return number ? truncatedInt(*number) : fallback;
}

PhysicsNode nodeFromJson(const Json& json, bool withOverrides) {
    const JsonRecord record(json);
    PhysicsNode node;
    // Without an id the node gets -1 for now, which settleNodeIds replaces.
    node.id = truncated(record, "id", -1);
    node.point = {record.get<double>("x"), record.get<double>("y")};
    node.fixed = record.get<bool>("fixed", false);
    // Left out for older kinds of model, so their nodes take every value from the body.
    if (withOverrides)
        for (const PhysicsValue& value : kPhysicsValues) node.*value.own = record.find<double>(value.key);
    for (const int link : record.get<std::vector<int>>("links", {})) node.links.insert(link);
    for (const Json& anchor : record.list("anchors"))
        node.anchors.push_back({readJson<CageHandleRef>(anchor), JsonRecord(anchor).get<double>("w", 1.0)});
    node.bindOffset = {record.get<double>("bx", 0.0), record.get<double>("by", 0.0)};
    node.ownedBy = record.find<CageHandleRef>("ownedBy");
    // The owner has to be read before this, as it must not appear among the handles too.
    // References are compared as written: one by index differs from one by handle, even for the
    // same point.
    for (const auto& handle : record.get<std::vector<CageHandleRef>>("handles", {}))
        if (node.ownedBy != handle) node.handles.push_back(handle);
    return node;
}

/// Numbers the nodes without a sensible id, and sets the id that the next one gets.
void settleNodeIds(PhysicsModel& model, int storedNextId) {
    constexpr int kHighestStoredId = 1'000'000'000;  // leaves room to count on
    int next = 0;
    // Ids -1, 6, -1 with a stored next id of 2 become 0, 6, 7, and the next id is 8.
    for (PhysicsNode& node : model.nodes) {
        if (node.id < 0 || node.id > kHighestStoredId) node.id = next;
        next = std::max(next, node.id + 1);
    }
    // A stored value above the nodes' ids is kept, so that the id of a node removed earlier isn't
    // given out again.
    model.nextNodeId = storedNextId > kHighestStoredId ? next : std::max(next, storedNextId);
}

/// Those that lead outside the model, or from a node to itself.
void dropWrongLinks(PhysicsModel& model) {
    // Valid positions run from 0 to count - 1: with three nodes, a link to 2 is kept on node 0 and
    // dropped on node 2 itself.
    const int count = int(model.nodes.size());
    for (int i = 0; i < count; ++i)
        std::erase_if(model.nodes[i].links, [&](int link) { return link < 0 || link >= count || link == i; });
}

}  // namespace

bool PhysicsNode::isBoundTo(const CageHandleRef& handle) const {
    // Anchors don't count here: a point may carry a node without being bound to it.
    return ownedBy == handle || std::find(handles.begin(), handles.end(), handle) != handles.end();
}

void PhysicsNode::anchorToOwner() {
    if (!ownedBy) return;
    // The offset is reset together with the anchors, so the node sits right on its owner.
    anchors = {{*ownedBy, 1.0}};
    bindOffset = {};
}

// Compares just the tuning part, as the right side is the base type. A value equal to the model's
// still counts as an override.
bool PhysicsNode::hasOverrides() const { return *this != NodeTuning(); }

void PhysicsNode::fillOverrides(const PhysicsParams& params) {
    // Values the node has already are kept. Once filled, the node no longer follows later changes
    // to the model's values.
    for (const PhysicsValue& value : kPhysicsValues)
        if (auto& own = this->*value.own; !own) own = params.*value.shared;
}

// The cast limits the assignment to the tuning part; without it the id, links and anchors would be
// reset as well.
void PhysicsNode::clearOverrides() { static_cast<NodeTuning&>(*this) = {}; }

std::optional<int> PhysicsModel::indexOfNode(int nodeId) const {
    // The position found holds only until a node before it is removed, whereas the id stays.
    const auto found = std::find_if(nodes.begin(), nodes.end(), [&](const auto& node) { return node.id == nodeId; });
    return found == nodes.end() ? std::nullopt : std::optional(int(found - nodes.begin()));
}

std::optional<int> PhysicsModel::indexOfNodeBoundTo(const CageHandleRef& handle) const {
    const auto found =
        std::find_if(nodes.begin(), nodes.end(), [&](const auto& node) { return node.isBoundTo(handle); });
    return found == nodes.end() ? std::nullopt : std::optional(int(found - nodes.begin()));
}

PhysicsNode& PhysicsModel::addNode(PhysicsNode node) {
    if (node.id < 0) node.id = nextNodeId;
    // Also counts past an id that the caller brought: adding id 7 when the next is 3 makes the
    // next 8.
    nextNodeId = std::max(nextNodeId, node.id + 1);
    // The reference points into the vector, so adding another node may invalidate it.
    return nodes.emplace_back(std::move(node));
}

void PhysicsModel::linkNodes(int a, int b) {
    const int count = int(nodes.size());
    if (a == b || a < 0 || b < 0 || a >= count || b >= count) return;
    nodes[a].links.insert(b);
    nodes[b].links.insert(a);
}

void PhysicsModel::removeNodeAt(int index) {
    if (index < 0 || index >= int(nodes.size())) return;
    nodes.erase(nodes.begin() + index);
    for (PhysicsNode& node : nodes) {
        std::set<int> links;
        // Positions above the removed one move down by one: with node 2 gone, links to 1 and 3
        // become links to 1 and 2.
        for (const int link : node.links)
            if (link != index) links.insert(link > index ? link - 1 : link);
        node.links = std::move(links);
    }
}

void PhysicsModel::removeNodesById(std::span<const int> nodeIds) {
    // Each id is looked up afresh because every removal shifts positions. With ids 0 to 3,
    // removing 0 first leaves id 2 at position 1. Unknown ids are skipped.
    for (const int id : nodeIds)
        if (const auto index = indexOfNode(id)) removeNodeAt(*index);
}

void PhysicsModel::createNodesForHandles(std::span<const PhysicsNodeOnHandle> entries) {
    for (const PhysicsNodeOnHandle& entry : entries) {
        PhysicsNode node;
        node.point = entry.point;
        // Asked before the node is added, so it holds only for the first node of an empty model,
        // not for the first of each call.
        node.fixed = nodes.empty();
        node.ownedBy = entry.handle;
        // Needs ownedBy to be set already, or the node would stay without anchors.
        node.anchorToOwner();
        addNode(std::move(node));

        // Only earlier nodes are searched. For handles 4 and 5 that name each other, nothing is
        // found at 4, and the link is made when 5 is added. Nodes that were in the model before
        // the call are linked as well.
        const int added = int(nodes.size()) - 1;
        for (const int neighbour : entry.neighbourHandles)
            for (int other = 0; other < added; ++other)
                if (nodes[other].isBoundTo({entry.handle.cage, neighbour})) linkNodes(other, added);
    }
}

Json physicsModelToJson(const PhysicsModel& model) {
    Json json = Json::object();
    json["layerId"] = model.layerId;
    // The reader looks for this mark; without it, it ignores the tuning values.
    json["model"] = "springs";
    if (model.params) json["params"] = physicsParamsToJson(*model.params);
    json["nextNodeId"] = model.nextNodeId;
    Json& nodes = json["nodes"] = Json::array();
    for (const PhysicsNode& node : model.nodes) nodes.push_back(physicsNodeToJson(node));
    return json;
}

Json physicsNodeToJson(const PhysicsNode& node) {
    Json json = Json::object();
    json["id"] = node.id;
    json["x"] = double(node.point.x());
    json["y"] = double(node.point.y());
    json["fixed"] = node.fixed;
    // Only overrides are written, so a missing key reads back as the body's value.
    for (const PhysicsValue& value : kPhysicsValues)
        if (const auto& own = node.*value.own) json[value.key] = *own;
    json["links"] = node.links;
    // The weight goes into the same object as the handle's own keys, where nodeFromJson looks for
    // both.
    Json& anchors = json["anchors"] = Json::array();
    for (const PhysicsAnchor& anchor : node.anchors)
        anchors.emplace_back(cageHandleRefToJson(anchor.handle))["w"] = anchor.weight;
    json["bx"] = double(node.bindOffset.x());
    json["by"] = double(node.bindOffset.y());
    Json& handles = json["handles"] = Json::array();
    for (const CageHandleRef& handle : node.handles) handles.push_back(cageHandleRefToJson(handle));
    if (node.ownedBy) json["ownedBy"] = cageHandleRefToJson(*node.ownedBy);
    return json;
}

Json physicsParamsToJson(const PhysicsParams& params) {
    Json json = Json::object();
    json["enabled"] = params.enabled;
    json["substeps"] = params.substeps;
    for (const PhysicsValue& value : kPhysicsValues) json[value.key] = params.*value.shared;
    json["settle"] = params.settle;
    return json;
}

PhysicsModel physicsModelFromJson(const Json& json) {
    const JsonRecord record(json);
    const Json* kind = record.value("model");
    const bool isSprings = kind && *kind == "springs";  // models of older kinds keep their nodes only

    PhysicsModel model;
    // Must be a true integer: unlike the ids, it isn't truncated, and 1.0 is refused.
    model.layerId = record.get<int>("layerId");
    // Of an older kind only the enabled flag is taken; its other numbers give way to the defaults.
    if (const Json* params = record.value("params")) {
        model.params = isSprings ? physicsParamsFromJson(*params)
                                 : PhysicsParams{.enabled = JsonRecord(*params).get<bool>("enabled", true)};
    }
    for (const Json& node : record.list("nodes")) model.nodes.push_back(nodeFromJson(node, isSprings));
    // Neither step removes a node, so the positions that the links refer to still hold afterwards.
    settleNodeIds(model, truncated(record, "nextNodeId", 0));
    dropWrongLinks(model);
    return model;
}

PhysicsParams physicsParamsFromJson(const Json& json) {
    const JsonRecord record(json);
    PhysicsParams params;
    params.enabled = record.get<bool>("enabled", params.enabled);
    params.substeps = truncated(record, "substeps", params.substeps);
    // The fallback is the default already in params, so a record with nothing but a mass changes
    // only the mass.
    for (const PhysicsValue& value : kPhysicsValues)
        params.*value.shared = record.get<double>(value.key, params.*value.shared);
    params.settle = record.get<double>("settle", params.settle);
    return params;
}

}  // namespace quillo
