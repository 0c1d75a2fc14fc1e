/*
 * Keeps the physics models by layer and rewrites their references when cage points change. Edits
 * pass through the store so that listeners hear of them once the change is complete. The two
 * passes over references share one helper and compare each node with a copy of its former self, so
 * they notify once, and only if something changed. References of a loaded document can be resolved
 * only when its cages are in the mesh store.
 */
#include "app/animation/model/physics_model_store.h"

#include <algorithm>

#include "app/base/json_record.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

namespace {

using RefMap = std::function<std::optional<CageHandleRef>(const CageHandleRef&)>;

void remapNode(PhysicsNode& node, const RefMap& map) {
    std::vector<CageHandleRef> handles;
    for (const CageHandleRef& handle : node.handles)
        if (const auto mapped = map(handle)) handles.push_back(*mapped);
    node.handles = std::move(handles);

    // The weights of the remaining anchors aren't rescaled: of 0.5, 0.25 and 0.125, losing the
    // middle one leaves 0.5 and 0.125.
    std::vector<PhysicsAnchor> anchors;
    for (const PhysicsAnchor& anchor : node.anchors)
        if (const auto mapped = map(anchor.handle)) anchors.push_back({*mapped, anchor.weight});
    node.anchors = std::move(anchors);

    // A node that loses its owner stays in the model, without one.
    if (node.ownedBy) node.ownedBy = map(*node.ownedBy);
}

}  // namespace

void PhysicsModelStore::update(int layerId, const std::function<void(PhysicsModel&)>& edit) {
    PhysicsModel* model = models_.get(layerId);
    if (!model) {
        model = &models_.set(layerId, {});
        // A new model would say layer 0, and toJsonList sorts by and writes the model's own
        // number, not the key.
        model->layerId = layerId;
    }
    edit(*model);
    notifyListeners();
}

void PhysicsModelStore::set(int layerId, std::optional<PhysicsModel> model) {
    if (model)
        models_.set(layerId, std::move(*model));
    else
        models_.erase(layerId);
    notifyListeners();
}

void PhysicsModelStore::clear() {
    models_.clear();
    notifyListeners();
}

Json PhysicsModelStore::toJsonList() const {
    std::vector<const PhysicsModel*> sorted;
    // A model can be empty after an update that added nothing; one with parameters but no nodes is
    // still written.
    for (const auto& [layerId, model] : models_)
        if (!model.nodes.empty() || model.params) sorted.push_back(&model);
    std::sort(sorted.begin(), sorted.end(), [](const auto* a, const auto* b) { return a->layerId < b->layerId; });
    Json list = Json::array();
    for (const PhysicsModel* model : sorted) list.push_back(physicsModelToJson(*model));
    return list;
}

void PhysicsModelStore::replaceFromJson(const Json& list) {
    if (!list.is_array()) throwJsonType("a list of physics models", list);
    // Filled aside and moved in at the end, so a record that throws halfway leaves the present
    // models alone and sends no notice.
    OrderedMap<int, PhysicsModel> models;
    for (const Json& json : list) {
        PhysicsModel model = physicsModelFromJson(json);
        const int layerId = model.layerId;
        models.set(layerId, std::move(model));
    }
    models_ = std::move(models);
    notifyListeners();
}

void PhysicsModelStore::resolveLegacyReferences(const MeshStore& meshes) {
    // A handle id that no point has any more may be given to a new point later, so it can't stay.
    const auto resolved = [&](const CageHandleRef& ref) -> std::optional<CageHandleRef> {
        // Finds the point by index or by handle and returns its handle id: index 1 in a cage with
        // handles 10 and 11 becomes 11.
        const auto point = meshes.resolve(ref);
        if (!point) return std::nullopt;
        return CageHandleRef{ref.cage, point->cage->handleIds()[point->index]};
    };
    bool isChanged = false;
    for (auto& [layerId, model] : models_) {
        for (PhysicsNode& node : model.nodes) {
            const PhysicsNode before = node;
            remapNode(node, resolved);
            // Has to follow the remapping: only then does a handle stored by index turn out to be
            // the owner. A node whose anchors are all gone falls back on its owner.
            if (node.ownedBy) {
                std::erase(node.handles, *node.ownedBy);
                if (node.anchors.empty()) node.anchorToOwner();
            }
            isChanged = isChanged || node != before;
        }
    }
    if (isChanged) notifyListeners();
}

void PhysicsModelStore::remapCageRefs(const RefMap& map) {
    bool isChanged = false;
    for (auto& [layerId, model] : models_) {
        for (PhysicsNode& node : model.nodes) {
            const PhysicsNode before = node;
            // Covers the nodes of every layer, so the map must return references it has no change
            // for as they are.
            remapNode(node, map);
            isChanged = isChanged || node != before;
        }
    }
    if (isChanged) notifyListeners();
}

}  // namespace quillo
