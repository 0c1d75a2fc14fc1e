/*
 * Carries what hangs on a cage's points over to a new shape of that cage: kernel regions, joint
 * bindings with their rest positions, and the physics body. First a snapshot is taken from the
 * document, then it is translated from the old cage to the new one, and then it is put back.
 * Points are matched by handle id, because their indices shift when points come or go; where no
 * handle matches, the nearest point stands in. The translation works on the snapshot and leaves
 * the document alone until it is put back.
 */
#include "app/rig/commands/bound_points.h"

#include <algorithm>
#include <ranges>

#include "app/animation/model/physics_model_store.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/cage.h"

namespace quillo {

namespace {

// Compares squared distances, which gives the same order without a root. The first of equally near
// points wins, and the cage must have at least one.
int nearestPoint(const Cage& cage, QPointF place) {
    const auto square = [&](QPointF point) { return QPointF::dotProduct(point - place, point - place); };
    const auto& points = cage.controlPoints();
    return int(std::ranges::min_element(points, {}, square) - points.begin());
}

/// Which points of a cage's new shape stand for the old ones.
class Successors {
public:
    // Finds one old origin for each new point. With old handles a, b, c and new handles a, c, the
    // new point 1 has origin 2. Both cages are held by reference and must outlive this object.
    Successors(const Cage& now, const Cage& before) : now_(now), before_(before) {
        for (int point = 0; point < now.pointCount(); ++point) {
            const int same = before.indexOfHandle(now.handleIds()[std::size_t(point)]);
            origins_.push_back(same >= 0 ? same : nearestPoint(before, now.controlPoints()[std::size_t(point)]));
        }
    }

    /// The point itself, or the nearest one that is left.
    int of(int point) const {
        const int same = now_.indexOfHandle(before_.handleIds()[std::size_t(point)]);
        return same >= 0 ? same : nearestPoint(now_, before_.controlPoints()[std::size_t(point)]);
    }
    /// The new points that come from these.
    std::set<int> heirsOf(const std::set<int>& points) const {
        std::set<int> heirs;
        for (int point = 0; point < now_.pointCount(); ++point)
            if (points.contains(origins_[std::size_t(point)])) heirs.insert(point);
        return heirs;
    }
    /// Without heirs the nearest points.
    std::set<int> of(const std::set<int>& points) const {
        std::set<int> successors = heirsOf(points);
        if (successors.empty())
            for (const int point : points)
                if (point >= 0 && point < before_.pointCount()) successors.insert(of(point));
        return successors;
    }
    int originOf(int point) const { return origins_[std::size_t(point)]; }
    /// How far the point, or what stands for it, has moved at rest.
    QPointF way(int point) const {
        return now_.controlPoints()[std::size_t(of(point))] - before_.controlPoints()[std::size_t(point)];
    }

private:
    const Cage& now_;
    const Cage& before_;
    std::vector<int> origins_;  // of each new point
};

/// A point is in one region only. One that would be left without any takes the nearest that others can spare.
KernelRegionSet::LayerNodes carried(const KernelRegionSet::LayerNodes& regions, const Successors& successors) {
    KernelRegionSet::LayerNodes next;
    // A new point has one origin, so regions that shared no point before share none now.
    for (const auto& [id, points] : regions) next[id] = successors.heirsOf(points);
    for (const auto& [id, points] : regions) {
        if (!next[id].empty()) continue;
        for (const int point : successors.of(points)) {
            const auto has = [&](const auto& region) { return region.second.contains(point); };
            const auto owner = std::ranges::find_if(next, has);
            // A region's last point is not taken, or filling one gap would open another. Say
            // regions A {0} and B {1, 2} lose point 0: the rest become 0 and 1, both with B. A
            // takes 0, the nearest, and B keeps 1. Had B held just that point, A would stay empty.
            if (owner != next.end() && owner->second.size() == 1) continue;
            if (owner != next.end()) owner->second.erase(point);
            next[id].insert(point);
        }
    }
    return next;
}

/// Two nodes can't share a cage point: the one that came goes on in the one that was there.
void uniteNodes(PhysicsModel& body, const std::vector<int>& moved) {
    // The indices ascend, so going backwards means that a removal doesn't shift those still to
    // come.
    for (const int index : std::views::reverse(moved)) {
        // A copy, since linking and removing change the nodes while its links and handles are
        // still being read.
        const PhysicsNode node = body.nodes[std::size_t(index)];
        for (int other = 0; other < int(body.nodes.size()); ++other) {
            PhysicsNode& present = body.nodes[std::size_t(other)];
            if (other == index || !present.isBoundTo(*node.ownedBy)) continue;
            for (const int link : node.links) body.linkNodes(other, link);
            for (const CageHandleRef& handle : node.handles)
                if (!present.isBoundTo(handle)) present.handles.push_back(handle);
            present.fixed |= node.fixed;
            body.removeNodeAt(index);
            break;
        }
    }
}

PhysicsModel carried(PhysicsModel body, const Successors& successors, const Cage& now, const Cage& before) {
    // Gives -1 for another cage or an unknown handle; such references are left as they are.
    const auto pointOf = [&](const CageHandleRef& ref) {
        return ref.cage == before.id() ? before.indexOfHandle(ref.handle) : -1;
    };
    const auto refTo = [&](int point) { return CageHandleRef{now.id(), now.handleIds()[std::size_t(point)]}; };
    std::vector<int> moved;
    for (int i = 0; i < int(body.nodes.size()); ++i) {
        PhysicsNode& node = body.nodes[std::size_t(i)];
        // A node hangs where it hung.
        double weights = 0;
        QPointF way;
        for (PhysicsAnchor& anchor : node.anchors) {
            weights += anchor.weight;
            const int point = pointOf(anchor.handle);
            if (point < 0) continue;
            way += anchor.weight * successors.way(point);
            anchor.handle = refTo(successors.of(point));
        }
        // Takes off the weighted mean of the anchors' movement. With weights 1 and 3, if the first
        // anchor moves by (8, 0), the offset drops by (2, 0). Anchors on other cages count in the
        // sum but add no movement.
        if (weights > 0) node.bindOffset -= way / weights;

        std::set<int> points;
        // This cage's handles are collected and removed first and added again below, once the new
        // owner is known, so that the owner isn't listed among them.
        std::erase_if(node.handles, [&](const CageHandleRef& ref) {
            const int point = pointOf(ref);
            if (point >= 0) points.insert(point);
            return point >= 0;
        });
        const int owner = node.ownedBy ? pointOf(*node.ownedBy) : -1;
        if (owner >= 0) {
            // The owner counts as well, so new points that come from it are tied to the node too.
            points.insert(owner);
            const CageHandleRef next = refTo(successors.of(owner));
            // Just a node whose owner changed can have landed on a point that another node holds.
            if (next != *node.ownedBy) moved.push_back(i);
            node.ownedBy = next;
            node.point += successors.way(owner);
            node.anchorToOwner();
        }
        for (const int point : successors.of(points))
            if (refTo(point) != node.ownedBy) node.handles.push_back(refTo(point));
    }
    uniteNodes(body, moved);
    return body;
}

}  // namespace

// Copies what refers to this cage or its layer, so later changes in the document don't reach the
// snapshot.
BoundPoints BoundPoints::of(DocumentState& document, const Cage& cage) {
    BoundPoints bound;
    bound.regions_ = document.part<KernelRegionSet>().nodesOfLayer(cage.layerId());
    const auto& joints = document.part<JointRigStore>();
    for (const auto& [rigId, rig] : joints.rigs())
        for (const auto& [jointId, refs] : rig.bindings)
            for (const JointCageRef& ref : refs)
                if (ref.cage == cage.id()) bound.joints_[rigId][jointId].insert(ref.node);
    for (const auto& [ref, position] : joints.restPositions())
        if (ref.cage == cage.id()) bound.jointRests_.emplace(ref.node, position);
    if (const PhysicsModel* body = document.part<PhysicsModelStore>().modelOfLayer(cage.layerId())) bound.body_ = *body;
    return bound;
}

BoundPoints BoundPoints::carriedTo(const Cage& now, const Cage& before) const {
    const Successors successors(now, before);
    BoundPoints bound;
    bound.regions_ = carried(regions_, successors);
    for (const auto& [rig, joints] : joints_)
        for (const auto& [joint, points] : joints) {
            bound.joints_[rig][joint] = successors.of(points);
            for (const int point : bound.joints_[rig][joint]) {
                const auto rest = jointRests_.find(successors.originOf(point));
                if (rest == jointRests_.end()) continue;
                const QPointF origin = before.controlPoints()[std::size_t(rest->first)];
                // The rest position keeps its distance from the point. If the old point was at
                // (10, 0) with its rest at (12, 0), and the new one is at (15, 0), the rest
                // becomes (17, 0).
                bound.jointRests_.insert({point, rest->second + now.controlPoints()[std::size_t(point)] - origin});
            }
        }
    if (body_) bound.body_ = carried(*body_, successors, now, before);
    return bound;
}

void BoundPoints::put(DocumentState& document, const Cage& cage) const {
    document.part<KernelRegionSet>().setNodesOfLayer(cage.layerId(), regions_);
    auto& joints = document.part<JointRigStore>();
    // Drops all present references to this cage before the carried ones go in, or old indices
    // would remain beside the new ones.
    joints.remapRefs(
        [&](const JointCageRef& ref) { return ref.cage == cage.id() ? std::nullopt : std::optional(ref); });
    for (const auto& [rigId, bindings] : joints_) {
        const JointRig* present = joints.rig(rigId);
        // A rig that has gone since the snapshot is not brought back.
        if (!present) continue;
        JointRig rig = *present;
        for (const auto& [jointId, points] : bindings)
            for (const int point : points) rig.bindings[jointId].insert({cage.id(), point});
        joints.put(std::move(rig));
    }
    for (const auto& [point, position] : jointRests_) joints.rememberRestPosition({cage.id(), point}, position);
    // Without a body in the snapshot the store is left as it is.
    if (body_) document.part<PhysicsModelStore>().set(cage.layerId(), body_);
}

}  // namespace quillo
