#pragma once

#include <map>
#include <optional>
#include <set>

#include <QPointF>
#include <QString>

#include "app/base/json_record.h"

namespace quillo {

/// A control point of a cage, by its index.
struct JointCageRef {
    QString cage;
    int node = 0;

    friend bool operator==(const JointCageRef&, const JointCageRef&) = default;
    /// By cage id, then by node.
    friend bool operator<(const JointCageRef& a, const JointCageRef& b) {
        return a.cage == b.cage ? a.node < b.node : a.cage < b.cage;
    }
};

struct RigJoint {
    int id = 0;
    std::optional<int> parent{};
    QPointF rest{};                  // in document coordinates
    double angle = 0;                // radians, added at this joint
    std::optional<double> radius{};  // distance from the parent in place of the one at rest

    friend bool operator==(const RigJoint&, const RigJoint&) = default;
};

/// A tree of joints over a layer. Turning a joint turns its branch, and the cage points bound to the
/// joints follow. To edit a stored rig, copy it, change the copy and give it to JointRigStore::put.
struct JointRig {
    QString id;
    int layerId = 0;
    std::map<int, RigJoint> joints{};
    std::map<int, std::set<JointCageRef>> bindings{};  // by joint id
    int nextJointId = 0;                               // above every joint's id

    const RigJoint* joint(int jointId) const;

    /// In document coordinates; (0, 0) for a joint that the rig lacks.
    QPointF jointPosition(int jointId) const;
    /// The angles of a joint and of all its ancestors.
    double accumulatedAngle(int jointId) const;
    /// Where a point that goes with a joint and stands here now would lie if no joint were turned.
    QPointF restOf(int jointId, QPointF place) const;

    /// The same rig when it has no such joint.
    JointRig withJointAngle(int jointId, double angle) const;

    /// Where the joints carry the bound cage points, in document coordinates. `restPositions` tells where
    /// the points stood when they were bound; the others are left out.
    std::map<JointCageRef, QPointF> poseCageNodes(const std::map<JointCageRef, QPointF>& restPositions) const;

    friend bool operator==(const JointRig&, const JointRig&) = default;
};

QPointF rotateVector(QPointF vector, double radians);

Json jointRefToJson(const JointCageRef& ref);
Json jointRigToJson(const JointRig& rig);

/// Throws JsonError for a missing or mistyped field. Parent links that run in a circle are cut.
JointRig jointRigFromJson(const Json& json);

template <>
struct JsonReader<JointCageRef> {
    static JointCageRef read(const Json& json);
};

}  // namespace quillo
