/*
 * Copies a layer's physics model into the record that the runtime reads. Settings fall back to the
 * defaults, nodes keep their order so that links stay valid as indices, and references to cage
 * points are resolved from handles to a layer and an index.
 */
#include "app/animation/runtime/physics_payload.h"

#include "app/animation/model/physics_model.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

namespace {

std::optional<PhysicsChunk::CagePoint> cagePoint(const CageHandleRef& ref, const MeshStore& cages) {
    const auto found = cages.resolve(ref);
    if (!found) return std::nullopt;
    return PhysicsChunk::CagePoint{found->cage->layerId(), found->index};
}

PhysicsChunk::Node nodeRecord(const PhysicsNode& node, const MeshStore& cages) {
    PhysicsChunk::Node record;
    record.rest = node.point;
    record.fixed = node.fixed;
    record.tuning = node;
    record.links.assign(node.links.begin(), node.links.end());
    // An anchor whose cage point is gone is dropped, and the weights of the others stay as they
    // are.
    for (const PhysicsAnchor& anchor : node.anchors)
        if (const auto at = cagePoint(anchor.handle, cages)) record.anchors.push_back({*at, anchor.weight});
    record.bindOffset = node.bindOffset;
    for (const CageHandleRef& handle : node.handles)
        if (const auto at = cagePoint(handle, cages)) record.bound.push_back(*at);
    // Unlike anchors and bindings, an owner that can't be resolved is still written, as a default
    // CagePoint.
    if (node.ownedBy) record.owner = cagePoint(*node.ownedBy, cages).value_or(PhysicsChunk::CagePoint{});
    return record;
}

}  // namespace

std::optional<PhysicsChunk> buildLivePhysicsPayload(const PhysicsModel& model, const MeshStore& cages) {
    if (model.nodes.empty()) return std::nullopt;
    const PhysicsParams params = model.params.value_or(defaultPhysicsParams);
    PhysicsChunk record;
    record.layer = model.layerId;
    record.enabled = params.enabled;
    record.substeps = params.substeps;
    record.tuning = params;
    record.settle = params.settle;
    for (const PhysicsNode& node : model.nodes) record.nodes.push_back(nodeRecord(node, cages));
    return record;
}

}  // namespace quillo
