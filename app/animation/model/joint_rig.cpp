/*
 * Works out where a tree of joints and the cage points bound to it stand, and converts rigs to and
 * from JSON. A pose is computed afresh for each query by walking from the root to the joint,
 * adding up angles and laying bone after bone, so a changed angle shows at once. That walk ends
 * only while the parent links form no circle. jointRigFromJson sees to this for loaded rigs; code
 * that sets parents elsewhere has to keep to it.
 */
#include "app/animation/model/joint_rig.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "app/base/json_record.h"

namespace quillo {

namespace {

/// A joint and its ancestors, root first; empty for a joint that the rig lacks.
std::vector<const RigJoint*> branchTo(const JointRig& rig, int jointId) {
    std::vector<const RigJoint*> branch;
    const RigJoint* joint = rig.joint(jointId);
    while (joint) {
        branch.push_back(joint);
        // A parent id that the rig lacks ends the walk, and the joint is then treated as a root.
        joint = joint->parent ? rig.joint(*joint->parent) : nullptr;
    }
    std::reverse(branch.begin(), branch.end());
    return branch;
}

struct JointPose {
    QPointF position;
    double angle = 0;
};

// The root stays at its rest place; its angle only turns what hangs on it.
JointPose poseOf(const JointRig& rig, int jointId) {
    const auto branch = branchTo(rig, jointId);
    if (branch.empty()) return {};
    JointPose pose{branch.front()->rest, branch.front()->angle};
    for (std::size_t i = 1; i < branch.size(); ++i) {
        const RigJoint& joint = *branch[i];
        // Added before the bone is laid, so a joint's own angle swings it around its parent. With
        // the root at (0, 0) and a child resting at (10, 0), a child angle of a quarter turn puts
        // the child at (0, 10); with radius 15 it would be (0, 15).
        pose.angle += joint.angle;
        const QPointF bone = joint.rest - branch[i - 1]->rest;
        const double restLength = std::hypot(bone.x(), bone.y());
        // A joint that rests on its parent has no direction to divide out. The x axis stands in,
        // so that a radius still moves it.
        const QPointF direction = restLength > 1e-9 ? bone / restLength : QPointF(1, 0);
        pose.position += rotateVector(direction * joint.radius.value_or(restLength), pose.angle);
    }
    return pose;
}

RigJoint jointFromJson(const Json& json) {
    const JsonRecord record(json);
    RigJoint joint;
    joint.id = record.get<int>("id");
    joint.parent = record.find<int>("parent");
    joint.rest = {record.get<double>("rx"), record.get<double>("ry")};
    joint.angle = record.get<double>("angle", 0.0);
    joint.radius = record.find<double>("radius");
    return joint;
}

Json jointToJson(const RigJoint& joint) {
    Json json = Json::object();
    json["id"] = joint.id;
    json["parent"] = joint.parent ? Json(*joint.parent) : Json();
    json["rx"] = double(joint.rest.x());
    json["ry"] = double(joint.rest.y());
    json["angle"] = joint.angle;
    if (joint.radius) json["radius"] = *joint.radius;
    return json;
}

/// Makes the parent links a forest: links to joints that aren't there go, and so does the one that
/// closes a circle.
void cutLooseParents(JointRig& rig) {
    std::set<int> rooted;  // known to end at a root
    for (const auto& [id, joint] : rig.joints) {
        std::set<int> path;
        int current = id;
        // Follows parents until a joint known to be rooted. With links 1 to 2, 2 to 3 and 3 to 1,
        // the walk from 1 finds 1 in its path again at joint 3, cuts that link and makes 3 the
        // root.
        while (!rooted.contains(current)) {
            path.insert(current);
            auto& parent = rig.joints.at(current).parent;
            if (!parent) break;
            if (!rig.joints.contains(*parent) || path.contains(*parent)) {
                parent.reset();
                break;
            }
            current = *parent;
        }
        // Every way out of the loop leaves the whole path ending at a root, so later walks can
        // stop at any of its joints.
        rooted.merge(path);
    }
}

/// The id that the next joint gets: a rig that tells none, or too low a one, must not lose a joint to it.
int nextJointId(const JointRig& rig, int stored) {
    constexpr int kHighestStoredId = 1'000'000'000;  // leaves room to count on
    const int highest = rig.joints.empty() ? -1 : rig.joints.rbegin()->first;
    if (highest > kHighestStoredId) throw JsonError("a joint's id is out of range");
    // Joints 0 and 4 with a stored 2 give 5, with a stored 9 give 9. An empty rig starts at 0
    // unless a higher number is stored. A stored number beyond the limit is ignored, while a
    // joint's id beyond it throws.
    return std::max(highest + 1, stored > kHighestStoredId ? 0 : stored);
}

}  // namespace

const RigJoint* JointRig::joint(int jointId) const {
    const auto found = joints.find(jointId);
    return found == joints.end() ? nullptr : &found->second;
}

QPointF JointRig::jointPosition(int jointId) const {
    return poseOf(*this, jointId).position;
}

double JointRig::accumulatedAngle(int jointId) const {
    return poseOf(*this, jointId).angle;
}

// Undoes the step that poseCageNodes takes for a point: removes the shift, turns back, and sets
// the arm on the resting joint. The joint must exist, as at() throws std::out_of_range otherwise.
QPointF JointRig::restOf(int jointId, QPointF place) const {
    const JointPose pose = poseOf(*this, jointId);
    return joints.at(jointId).rest + rotateVector(place - pose.position, -pose.angle);
}

JointRig JointRig::withJointAngle(int jointId, double angle) const {
    JointRig turned = *this;
    if (const auto found = turned.joints.find(jointId); found != turned.joints.end()) found->second.angle = angle;
    return turned;
}

std::map<JointCageRef, QPointF> JointRig::poseCageNodes(const std::map<JointCageRef, QPointF>& restPositions) const {
    std::map<JointCageRef, QPointF> posed;
    for (const auto& [jointId, refs] : bindings) {
        const RigJoint* bound = joint(jointId);
        if (!bound || refs.empty()) continue;
        const JointPose pose = poseOf(*this, jointId);
        for (const JointCageRef& ref : refs)
            if (const auto rest = restPositions.find(ref); rest != restPositions.end())
                posed[ref] = rotateVector(rest->second - bound->rest, pose.angle) + pose.position;
    }
    return posed;
}

// Positive angles turn the x axis towards the y axis.
QPointF rotateVector(QPointF vector, double radians) {
    const double cosine = std::cos(radians);
    const double sine = std::sin(radians);
    return {cosine * vector.x() - sine * vector.y(), sine * vector.x() + cosine * vector.y()};
}

Json jointRefToJson(const JointCageRef& ref) {
    Json json = Json::object();
    json["cage"] = ref.cage;
    json["node"] = ref.node;
    return json;
}

JointCageRef JsonReader<JointCageRef>::read(const Json& json) {
    const JsonRecord record(json);
    return {record.get<QString>("cage"), record.get<int>("node")};
}

Json jointRigToJson(const JointRig& rig) {
    Json json = Json::object();
    json["id"] = rig.id;
    json["layerId"] = rig.layerId;
    json["nextJointId"] = rig.nextJointId;
    Json& joints = json["joints"] = Json::array();
    for (const auto& [id, joint] : rig.joints) joints.push_back(jointToJson(joint));
    Json& bindings = json["bindings"] = Json::array();
    for (const auto& [jointId, refs] : rig.bindings) {
        Json& binding = bindings.emplace_back(Json::object());
        binding["joint"] = jointId;
        Json& list = binding["refs"] = Json::array();
        for (const JointCageRef& ref : refs) list.push_back(jointRefToJson(ref));
    }
    return json;
}

JointRig jointRigFromJson(const Json& json) {
    const JsonRecord record(json);
    JointRig rig;
    rig.id = record.get<QString>("id");
    rig.layerId = record.get<int>("layerId");
    for (const Json& element : record.list("joints")) {
        const RigJoint joint = jointFromJson(element);
        rig.joints[joint.id] = joint;
    }
    // Has to wait until all joints are read, since a parent may be listed after its child.
    cutLooseParents(rig);
    rig.nextJointId = nextJointId(rig, record.get<int>("nextJointId", 0));
    for (const Json& element : record.list("bindings")) {
        const JsonRecord binding(element);
        const int jointId = binding.get<int>("joint");
        const auto refs = binding.get<std::vector<JointCageRef>>("refs", {});
        // Bindings of unknown joints are dropped. A second entry for the same joint replaces the
        // first.
        if (rig.joint(jointId)) rig.bindings[jointId] = {refs.begin(), refs.end()};
    }
    return rig;
}

}  // namespace quillo
