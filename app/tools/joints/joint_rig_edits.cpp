/*
 * Builds edits of a joint rig without touching the document: a changed copy of the rig, or a new
 * one, goes into a command together with the state before. Applying and undoing swap these two
 * states, so they must hold all that the edit changes: the rig, the selection and the rest places
 * of cage points. The edits end in replace(), which works out those rest places when bindings
 * differ, so that a point does not jump when another joint takes it over.
 */
#include "app/tools/joints/joint_rig_edits.h"

#include <algorithm>

#include "app/animation/commands/joint_commands.h"
#include "app/base/ids.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

namespace {

/// Puts one rig in the place of another; either may be none.
class ReplaceJointRigCommand final : public DocumentCommand {
public:
    struct State {
        std::optional<JointRig> rig{};
        std::optional<int> selected{};                          // joint; none leaves the selection
        // A value of none stands for a point that has no rest place in this state.
        std::map<JointCageRef, std::optional<QPointF>> rest{};  // of the points that change their joint
    };
    ReplaceJointRigCommand(DocumentState& document, QString rigId, State before, State after)
        : document_(document), rigId_(std::move(rigId)), before_(std::move(before)), after_(std::move(after)) {}

    void apply() override { set(after_); }
    void undo() override { set(before_); }

private:
    // Rest places go first, since the early returns would skip them. selectJoint() is not told the
    // rig, so the rig has to be stored and made active before it.
    void set(const State& state) {
        auto& joints = document_.part<JointRigStore>();
        for (const auto& [ref, place] : state.rest) joints.setRestPosition(ref, place);
        if (!state.rig) return joints.remove(rigId_);
        joints.put(*state.rig);
        if (!state.selected) return;
        joints.setActiveRig(rigId_);
        joints.selectJoint(state.selected);
    }

    DocumentState& document_;
    const QString rigId_;
    const State before_;
    const State after_;
};

/// The last joint that holds a point carries it.
std::map<JointCageRef, int> carriersOf(const JointRig& rig) {
    // When joints 1 and 2 both hold a point, the entry of 2 overwrites that of 1.
    std::map<JointCageRef, int> carriers;
    for (const auto& [joint, refs] : rig.bindings)
        for (const JointCageRef& ref : refs) carriers[ref] = joint;
    return carriers;
}

// Rest places are kept by cage point and not by rig, so a new one would also move the point for
// every other rig that holds it.
bool isHeldByAnother(const JointRigStore& joints, const QString& rigId, const JointCageRef& ref) {
    return std::ranges::any_of(joints.rigs(), [&](const auto& rig) {
        return rig.first != rigId && std::ranges::any_of(rig.second.bindings, [&](const auto& binding) {
                   return binding.second.contains(ref);
               });
    });
}

/// A point that another joint carries from now on stays where it is. `places` tells where the rig has new ones.
JointEdit replace(DocumentState& document, const QString& id, ReplaceJointRigCommand::State before,
                  ReplaceJointRigCommand::State after, const std::map<JointCageRef, QPointF>& places = {}) {
    const auto& joints = document.part<JointRigStore>();
    // Adding a joint leaves the bindings as they are, so no carrier changes. A rig that is created
    // or removed as a whole changes no rest places either.
    if (before.rig && after.rig && before.rig->bindings != after.rig->bindings) {
        const std::map<JointCageRef, int> carriers = carriersOf(*before.rig);
        std::map<JointCageRef, QPointF> carried = before.rig->poseCageNodes(joints.restPositions());
        // insert() leaves existing entries alone: for points that the rig carries already its own
        // pose counts, and `places` only adds the others.
        carried.insert(places.begin(), places.end());
        for (const auto& [ref, joint] : carriersOf(*after.rig)) {
            const auto carrier = carriers.find(ref);
            const auto place = carried.find(ref);
            // A point held by joint 2 that is now bound to joint 1 as well is still carried by 2,
            // so its rest place stays.
            if (place == carried.end() || (carrier != carriers.end() && carrier->second == joint)) continue;
            const auto rest = joints.restPositions().find(ref);
            const bool hasRest = rest != joints.restPositions().end();
            if (hasRest && isHeldByAnother(joints, id, ref)) continue;
            before.rest[ref] = hasRest ? std::optional(rest->second) : std::nullopt;
            // Worked back from the new carrier's pose, so that posing the rig again gives the same
            // place.
            after.rest[ref] = after.rig->restOf(joint, place->second);
        }
    }
    return std::make_unique<ReplaceJointRigCommand>(document, id, std::move(before), std::move(after));
}

}  // namespace

JointEdit newJointRig(DocumentState& document, int layer, QPointF place) {
    const QString id = makeTimestampedId("rig_");
    JointRig rig{.id = id, .layerId = layer, .nextJointId = 1};
    rig.joints.emplace(0, RigJoint{.id = 0, .rest = place});
    return replace(document, id, {}, {std::move(rig), 0});
}

JointEdit addJoint(DocumentState& document, const QString& rigId, int parent, QPointF place) {
    const JointRig* const before = document.part<JointRigStore>().rig(rigId);
    if (!before || !before->joint(parent)) return nullptr;
    JointRig rig = *before;
    // The counter is part of the rig and does not go down on a delete: after joints 0 to 2 lose
    // joint 2, the next one is 3. An undo restores it along with the rig.
    const int id = rig.nextJointId++;
    rig.joints.emplace(id, RigJoint{.id = id, .parent = parent, .rest = before->restOf(parent, place)});
    // Undo selects the parent, so the next joint hangs there again.
    return replace(document, rigId, {*before, parent}, {std::move(rig), id});
}

JointEdit bindToJoints(DocumentState& document, const QString& rigId, std::span<const int> joints,
                       const std::set<JointCageRef>& points) {
    const JointRig* const before = document.part<JointRigStore>().rig(rigId);
    if (!before || joints.empty() || points.empty()) return nullptr;
    JointRig rig = *before;
    JointPlaces::CagePoints shape = jointCagePoints(document, before->layerId);
    const JointPlaces places(*before, document.part<JointRigStore>().restPositions(), shape);
    for (const JointCageRef& ref : points)
        if (const Cage* cage = document.part<MeshStore>().cageById(ref.cage); cage && !shape.contains(ref))
            shape.merge(jointCagePoints(document, cage->layerId()));  // of another layer, which goes along
    // The largest id, in keeping with carriersOf(). The check for an empty span above has to come
    // first, since max() needs an element.
    const int carrier = std::ranges::max(joints);
    std::map<JointCageRef, QPointF> inRig;
    bool isNew = false;
    for (const JointCageRef& ref : points) {
        const auto point = shape.find(ref);
        if (point == shape.end()) continue;
        // Inserts for every joint, even after one was new. If only one of two points was bound,
        // both are afterwards; a second call finds nothing new and takes both off.
        for (const int id : joints)
            if (before->joint(id)) isNew |= rig.bindings[id].insert(ref).second;
        inRig.emplace(ref, places.inRig(carrier, point->second.now));
    }
    if (!isNew)
        for (const int id : joints)
            for (const JointCageRef& ref : points) rig.bindings[id].erase(ref);
    // Indexing and erasing leave empty sets behind, which would make the bindings differ from
    // before although no point changed.
    std::erase_if(rig.bindings, [](const auto& binding) { return binding.second.empty(); });
    return replace(document, rigId, {*before}, {std::move(rig)}, inRig);
}

std::set<int> withDependentJoints(const JointRig& rig, std::span<const int> joints) {
    std::set<int> all(joints.begin(), joints.end());
    // Repeats until a pass adds nothing, so a joint met before its parent is caught by the next
    // pass. From joint 0 of the chain 0, 1, 2 this gives all three.
    for (bool grew = true; grew;) {
        grew = false;
        for (const auto& [id, joint] : rig.joints)
            if (joint.parent && all.contains(*joint.parent)) grew |= all.insert(id).second;
    }
    return all;
}

JointEdit deleteJoints(DocumentState& document, const QString& rigId, std::span<const int> joints) {
    const JointRig* const before = document.part<JointRigStore>().rig(rigId);
    if (!before || joints.empty()) return nullptr;
    const std::set<int> gone = withDependentJoints(*before, joints);
    JointRig rig = *before;
    const auto isGone = [&](const auto& entry) { return gone.contains(entry.first); };
    std::erase_if(rig.joints, isGone);
    std::erase_if(rig.bindings, isGone);
    const int selected = joints.front();
    // No rig in the later state makes the command remove it; undo stores it again and selects the
    // first of the deleted joints.
    if (rig.joints.empty()) return replace(document, rigId, {*before, selected}, {});
    return replace(document, rigId, {*before, selected}, {std::move(rig)});
}

}  // namespace quillo
