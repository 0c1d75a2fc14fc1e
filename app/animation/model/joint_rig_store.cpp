/*
 * Holds the rigs, the rest positions of their cage points and the tool's selection, and notifies
 * listeners once a change is complete. Rest positions are kept by cage point, not by rig, so
 * several rigs can share one. Taking a rig out therefore doesn't drop them by itself: forgetLayer
 * and pruneLayers sweep out those that no remaining binding names, while remove leaves them. What
 * forgetLayer hands back is what restore puts in again.
 */
#include "app/animation/model/joint_rig_store.h"

#include "app/base/json_points.h"

namespace quillo {

const JointRig* JointRigStore::rig(const QString& rigId) const {
    const auto found = rigs_.find(rigId);
    return found == rigs_.end() ? nullptr : &found->second;
}

void JointRigStore::put(JointRig rig) {
    // Copied first, because the rig is moved away on the next line and the id is needed after it.
    const QString id = rig.id;
    rigs_.insert_or_assign(id, std::move(rig));
    // The new version may lack joints that are selected.
    if (activeRigId_ == id) keepSelectionWithinActiveRig();
    notifyListeners();
}

void JointRigStore::remove(const QString& rigId) {
    // Compared before erasing, since rigId may refer to a string inside the entry that goes.
    const bool isActive = activeRigId_ == rigId;
    if (rigs_.erase(rigId) == 0) return;
    if (isActive) clearSelection();
    notifyListeners();
}

void JointRigStore::rememberRestPosition(const JointCageRef& ref, QPointF position) {
    // emplace leaves an existing entry alone, and listeners hear only of a new one.
    if (restPositions_.emplace(ref, position).second) notifyListeners();
}

void JointRigStore::setRestPosition(const JointCageRef& ref, std::optional<QPointF> position) {
    if (position) restPositions_.insert_or_assign(ref, *position);
    else restPositions_.erase(ref);
    notifyListeners();
}

void JointRigStore::mapRigsOfLayer(int layerId, const std::function<QPointF(QPointF)>& map) {
    // A set, so that a point bound to several joints or rigs is mapped once. Mapped twice, a shift
    // by 10 would carry it by 20.
    std::set<JointCageRef> bound;
    bool isChanged = false;
    for (auto& [id, rig] : rigs_) {
        if (rig.layerId != layerId) continue;
        for (auto& [jointId, joint] : rig.joints) joint.rest = map(joint.rest);
        for (const auto& [jointId, refs] : rig.bindings) bound.insert(refs.begin(), refs.end());
        isChanged = true;
    }
    for (const JointCageRef& ref : bound)
        if (const auto rest = restPositions_.find(ref); rest != restPositions_.end()) rest->second = map(rest->second);
    if (isChanged) notifyListeners();
}

void JointRigStore::setActiveRig(std::optional<QString> rigId) {
    if (activeRigId_ == rigId) return;
    // This resets the active rig as well, so the new id must be set after it.
    clearSelection();
    activeRigId_ = std::move(rigId);
    notifyListeners();
}

void JointRigStore::selectJoint(std::optional<int> jointId) {
    selectedJoints_.clear();
    if (jointId) selectedJoints_.insert(*jointId);
    activeJointId_ = jointId;
    notifyListeners();
}

void JointRigStore::toggleJoint(int jointId) {
    if (selectedJoints_.erase(jointId)) {
        // Taking out another joint leaves the active one as it is. Taking out the active one
        // passes its role to the last that remains.
        if (activeJointId_ == jointId)
            activeJointId_ = selectedJoints_.empty() ? std::nullopt : std::optional(selectedJoints_.back());
    } else {
        selectedJoints_.insert(jointId);
        activeJointId_ = jointId;
    }
    notifyListeners();
}

void JointRigStore::addJoints(std::span<const int> jointIds) {
    if (jointIds.empty()) return;
    selectedJoints_.insertAll(jointIds);
    // A joint that is already active stays so; the last of the new ones steps in only when there
    // is none.
    if (!activeJointId_) activeJointId_ = jointIds.back();
    notifyListeners();
}

void JointRigStore::setPhase(RotationToolPhase phase) {
    if (phase_ == phase) return;
    phase_ = phase;
    notifyListeners();
}

JointRigStore::ForgottenRigs JointRigStore::forgetLayer(int layerId) {
    ForgottenRigs forgotten;
    for (auto it = rigs_.begin(); it != rigs_.end();) {
        if (it->second.layerId == layerId)
            forgotten.rigs.insert(rigs_.extract(it++));
        else
            ++it;
    }
    if (forgotten.rigs.empty()) return forgotten;
    // Must follow the extraction, or the bindings of the leaving rigs would still hold their
    // points. Points that a rig of another layer uses stay here.
    forgotten.restPositions = takeUnboundRestPositions();
    if (activeRigId_ && !rigs_.contains(*activeRigId_)) clearSelection();
    notifyListeners();
    return forgotten;
}

void JointRigStore::restore(const ForgottenRigs& forgotten) {
    for (const auto& [id, rig] : forgotten.rigs) rigs_.insert_or_assign(id, rig);
    // Unlike the rigs, rest positions don't overwrite: one that was set again in the meantime
    // stays. The selection isn't brought back.
    restPositions_.insert(forgotten.restPositions.begin(), forgotten.restPositions.end());
    notifyListeners();
}

void JointRigStore::pruneLayers(const OrderedSet<int>& layerIds) {
    const auto isGone = [&](const auto& entry) { return !layerIds.contains(entry.second.layerId); };
    const auto removed = std::erase_if(rigs_, isGone);
    const RestPositions unbound = takeUnboundRestPositions();
    if (activeRigId_ && !rigs_.contains(*activeRigId_)) clearSelection();
    // The sweep runs even when no rig goes, so it can be the only change.
    if (removed > 0 || !unbound.empty()) notifyListeners();
}

void JointRigStore::remapRefs(const std::function<std::optional<JointCageRef>(const JointCageRef&)>& map) {
    bool isChanged = false;
    for (auto& [id, rig] : rigs_) {
        for (auto& [jointId, refs] : rig.bindings) {
            // Built anew, as set elements can't be changed in place and a swap of nodes 1 and 2
            // would collide halfway. References that map to the same point become one. `map` is
            // asked again for the rest positions, so it has to give the same answer each time.
            std::set<JointCageRef> mapped;
            for (const JointCageRef& ref : refs)
                if (auto now = map(ref)) mapped.insert(std::move(*now));
            isChanged = isChanged || mapped != refs;
            refs = std::move(mapped);
        }
    }
    RestPositions restPositions;
    for (const auto& [ref, position] : restPositions_)
        if (auto now = map(ref)) restPositions.emplace(std::move(*now), position);
    isChanged = isChanged || restPositions != restPositions_;
    restPositions_ = std::move(restPositions);
    if (isChanged) notifyListeners();
}

void JointRigStore::reset() {
    rigs_.clear();
    restPositions_.clear();
    clearSelection();
    phase_ = RotationToolPhase::idle;
    notifyListeners();
}

Json JointRigStore::toJson() const {
    Json json = Json::object();
    Json& rigs = json["rigs"] = Json::array();
    for (const auto& [id, rig] : rigs_) rigs.push_back(jointRigToJson(rig));
    Json& cache = json["restCache"] = Json::array();
    for (const auto& [ref, position] : restPositions_) {
        Json& entry = cache.emplace_back(Json::object());
        entry["ref"] = jointRefToJson(ref);
        entry["x"] = double(position.x());
        entry["y"] = double(position.y());
    }
    return json;
}

void JointRigStore::replaceFromJson(const Json& json) {
    const JsonRecord record(json);
    std::map<QString, JointRig> rigs;
    for (const Json& element : record.list("rigs")) {
        JointRig rig = jointRigFromJson(element);
        const QString id = rig.id;
        rigs.insert_or_assign(id, std::move(rig));
    }
    RestPositions restPositions;
    for (const Json& element : record.list("restCache")) {
        const JsonRecord entry(element);
        restPositions[entry.get<JointCageRef>("ref")] = {entry.get<double>("x"), entry.get<double>("y")};
    }
    // All reading, which may throw, is done by now. Until here the store was untouched.
    rigs_ = std::move(rigs);
    restPositions_ = std::move(restPositions);
    clearSelection();
    phase_ = RotationToolPhase::idle;
    notifyListeners();
}

void JointRigStore::clearSelection() {
    activeRigId_.reset();
    activeJointId_.reset();
    selectedJoints_.clear();
}

// Needs an active rig that is in the store; put calls it right after storing that rig.
void JointRigStore::keepSelectionWithinActiveRig() {
    const JointRig* active = rig(*activeRigId_);
    // Missing joints go first, so that the fallback below picks one that the rig has.
    selectedJoints_.eraseIf([&](int jointId) { return !active->joint(jointId); });
    if (activeJointId_ && !active->joint(*activeJointId_))
        activeJointId_ = selectedJoints_.empty() ? std::nullopt : std::optional(selectedJoints_.back());
}

// Removes the rest positions that no binding of any rig names, and returns them so that
// forgetLayer can keep them for undo. Call it after the rigs have been taken out.
JointRigStore::RestPositions JointRigStore::takeUnboundRestPositions() {
    std::set<JointCageRef> bound;
    for (const auto& [id, rig] : rigs_)
        for (const auto& [jointId, refs] : rig.bindings) bound.insert(refs.begin(), refs.end());
    RestPositions unbound;
    for (auto it = restPositions_.begin(); it != restPositions_.end();) {
        if (bound.contains(it->first))
            ++it;
        else
            unbound.insert(restPositions_.extract(it++));
    }
    return unbound;
}

}  // namespace quillo
