/*
 * Keeps, for each child layer, the set of layers that move it, and refuses pairs that the layer
 * kinds forbid. bind() asks canBind() first, while setLinkedIds() and putInOrder() take what they
 * are given unchecked. An edit first brings the map to its final state, without a child whose set
 * has run empty, and then notifies with the child's id. putInOrder() changes only the order and
 * tells nobody.
 */
#include "app/rig/model/poses/pose_bindings.h"

#include <algorithm>

#include "app/base/json.h"
#include "app/document/model/document_state.h"

namespace quillo {

namespace {

bool isOneOf(const LayerNode* layer, LayerKind a, LayerKind b) { return layer->kind() == a || layer->kind() == b; }

}  // namespace

PoseBindings::PoseBindings(DocumentState& document) : layers_(document.layers) {}

// An unbound child gets one shared empty set. Don't keep the reference across an edit, which may
// erase the child's set.
const OrderedSet<int>& PoseBindings::linkedIds(int childId) const {
    static const OrderedSet<int> none;
    const auto* poses = poses_.get(childId);
    return poses ? *poses : none;
}

std::vector<int> PoseBindings::ownersOf(int poseId) const {
    std::vector<int> children;
    for (const auto& [childId, poses] : poses_)
        if (poses.contains(poseId)) children.push_back(childId);
    // The map is ordered by child as bindings came in or as putInOrder() left them, not by id.
    std::sort(children.begin(), children.end());
    return children;
}

bool PoseBindings::canBind(int childId, int poseId) const {
    if (childId == poseId) return false;
    const LayerNode* pose = layers_.layerNodeById(poseId);
    if (pose && !isOneOf(pose, LayerKind::pose, LayerKind::unifiedImage)) return false;
    const LayerNode* child = layers_.layerNodeById(childId);
    // An id without a layer passes, on either side, so the kinds are checked only for layers that
    // are there.
    if (!child) return true;
    if (!isOneOf(child, LayerKind::image, LayerKind::unifiedImage)) return false;
    return child->kind() != LayerKind::image || !isMemberOfBoundUnifiedImage(childId);
}

// Looks only at layers that have bindings themselves, so the members of an unbound unified image
// stay free to be bound.
bool PoseBindings::isMemberOfBoundUnifiedImage(int layerId) const {
    return std::any_of(poses_.begin(), poses_.end(), [&](const auto& entry) {
        const auto* unified = layerAs<UnifiedImageLayer>(layers_.layerNodeById(entry.first));
        return unified && unified->memberLayerIds.contains(layerId);
    });
}

bool PoseBindings::bind(int childId, int poseId) {
    if (!canBind(childId, poseId)) return false;
    // Comes after the check because the index creates the child's set: a refused pair must not
    // leave an empty one behind. A pair that is bound already still notifies and returns true.
    poses_[childId].insert(poseId);
    changed_.notify(childId);
    return true;
}

bool PoseBindings::unbind(int childId, int poseId) {
    auto* poses = poses_.get(childId);
    if (!poses || !poses->erase(poseId)) return false;
    // isBound() looks only for the key, so an empty set would count as bound.
    if (poses->empty()) poses_.erase(childId);
    changed_.notify(childId);
    return true;
}

bool PoseBindings::unbindAll(int childId) {
    if (!poses_.erase(childId)) return false;
    changed_.notify(childId);
    return true;
}

void PoseBindings::setLinkedIds(int childId, OrderedSet<int> poseIds) {
    if (poseIds == linkedIds(childId)) return;
    if (poseIds.empty()) poses_.erase(childId);
    else poses_.set(childId, std::move(poseIds));
    changed_.notify(childId);
}

void PoseBindings::putInOrder(const std::vector<int>& childIds) {
    PosesByChild ordered;
    for (const int childId : childIds)
        if (const auto* poses = poses_.get(childId)) ordered.set(childId, *poses);
    // Children that are in already keep their place and the rest follow: with 1, 2, 3 bound, the
    // order {3, 1} gives 3, 1, 2.
    for (const auto& [childId, poses] : poses_) ordered.set(childId, poses);
    poses_ = std::move(ordered);
}

void PoseBindings::retainLayers(const OrderedSet<int>& layerIds) {
    // Listeners are called only after the loop and the erasing, so they see the final map. If
    // child 5 is bound to 7 and 8, keeping {5, 7} leaves it {7}, and keeping {5} drops it; it is
    // reported once in both cases.
    std::vector<int> changed;
    for (auto& [childId, poses] : poses_) {
        const bool lostPoses = poses.eraseIf([&](int id) { return !layerIds.contains(id); }) > 0;
        if (lostPoses || !layerIds.contains(childId)) changed.push_back(childId);
    }
    poses_.eraseIf([&](int childId, const auto& poses) { return poses.empty() || !layerIds.contains(childId); });
    for (const int childId : changed) changed_.notify(childId);
}

void PoseBindings::clear() { retainLayers({}); }

Json PoseBindings::toJson() const {
    Json list = Json::array();
    for (const auto& [childId, poses] : poses_) {
        for (const int poseId : poses) {
            Json& binding = list.emplace_back(Json::object());
            binding["child"] = childId;
            binding["pose"] = poseId;
        }
    }
    return list;
}

}  // namespace quillo
