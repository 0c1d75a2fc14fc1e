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
        std::optional<int> selected{};  // joint; none leaves the selection
    };
    ReplaceJointRigCommand(DocumentState& document, QString rigId, State before, State after,
                           JointRigStore::RestPositions rest = {})
        : document_(document), rigId_(std::move(rigId)), before_(std::move(before)), after_(std::move(after)), rest_(std::move(rest)) {}

    void apply() override {
        auto& joints = document_.part<JointRigStore>();
        for (const auto& [ref, place] : rest_) joints.rememberRestPosition(ref, place);
        set(after_);
    }
    void undo() override { set(before_); }

private:
    void set(const State& state) {
        auto& joints = document_.part<JointRigStore>();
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
    const JointRigStore::RestPositions rest_;  // of points that are bound for the first time
};

JointEdit replace(DocumentState& document, const QString& id, ReplaceJointRigCommand::State before,
                  ReplaceJointRigCommand::State after, JointRigStore::RestPositions rest = {}) {
    return std::make_unique<ReplaceJointRigCommand>(document, id, std::move(before), std::move(after), std::move(rest));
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
    const int id = rig.nextJointId++;
    rig.joints.emplace(id, RigJoint{.id = id, .parent = parent, .rest = before->restOf(parent, place)});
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
    JointRigStore::RestPositions rest;
    bool isNew = false;
    for (const int id : joints) {
        if (!before->joint(id)) continue;
        for (const JointCageRef& ref : points) {
            const auto point = shape.find(ref);
            if (point == shape.end()) continue;
            isNew |= rig.bindings[id].insert(ref).second;
            rest.emplace(ref, before->restOf(id, places.inRig(id, point->second.now)));
        }
    }
    if (!isNew) {
        rest.clear();
        for (const int id : joints)
            for (const JointCageRef& ref : points) rig.bindings[id].erase(ref);
    }
    std::erase_if(rig.bindings, [](const auto& binding) { return binding.second.empty(); });
    return replace(document, rigId, {*before}, {std::move(rig)}, std::move(rest));
}

std::set<int> withDependentJoints(const JointRig& rig, std::span<const int> joints) {
    std::set<int> all(joints.begin(), joints.end());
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
    if (rig.joints.empty()) return replace(document, rigId, {*before, selected}, {});
    return replace(document, rigId, {*before, selected}, {std::move(rig)});
}

}  // namespace quillo
