#pragma once

#include "app/animation/model/joint_rig_store.h"

namespace quillo {

/// Where the joints of a rig stand on the drawing. More than they moves their layer: a turned head, a clip, a brush. They
/// go along with the cage points around them, and stand where the rig has them while nothing else moves those.
class JointPlaces {
public:
    struct CagePoint {
        QPointF laid;  // in the document, like all places here
        QPointF now;
    };
    using CagePoints = std::map<JointCageRef, CagePoint>;

    /// `points` are those of all cages of the rig's layer.
    JointPlaces(JointRig rig, const JointRigStore::RestPositions& rest, const CagePoints& points);

    QPointF of(int joint) const;
    /// Where the rig has what is seen at this place: for new joints.
    QPointF inRig(QPointF place) const;
    /// The same for what is going to be carried by this joint.
    QPointF inRig(int joint, QPointF place) const;

private:
    struct Pair {
        QPointF carried;  // where the joints alone would have the point
        QPointF now;
    };
    /// How things near a place have moved as a whole: turned about `from`, which has come to `to`.
    struct Motion {
        QPointF from, to;
        double angle = 0;
    };
    template <class WeightOf>
    static Motion motionOf(const std::vector<Pair>& pairs, const WeightOf& weightOf);
    Motion motionNear(QPointF place) const;
    Motion motionOf(int joint) const;

    const JointRig rig_;
    std::vector<Pair> pairs_;
    std::map<int, std::vector<Pair>> bound_;  // by joint
};

}  // namespace quillo
