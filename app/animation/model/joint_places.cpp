/*
 * Finds where joints appear on the drawing by comparing where the rig alone would put each cage
 * point with where it is now. The constructor collects these pairs once. Each query then fits one
 * turn and shift to them, and applies it forwards in of() or backwards in inRig().
 */
#include "app/animation/model/joint_places.h"

#include <cmath>

namespace quillo {

namespace {

/// Exact where nothing has moved.
QPointF moved(QPointF place, QPointF from, QPointF to, double angle) {
    const QPointF arm = place - from;
    // With equal ends and no angle both added terms are exactly zero, so no rounding creeps in.
    return place + (to - from) + (rotateVector(arm, angle) - arm);
}

}  // namespace

JointPlaces::JointPlaces(JointRig rig, const JointRigStore::RestPositions& rest, const CagePoints& points)
    : rig_(std::move(rig)) {
    const std::map<JointCageRef, QPointF> carried = rig_.poseCageNodes(rest);
    for (const auto& [ref, point] : points) {
        const auto found = carried.find(ref);
        // A point that no joint carries is compared with its laid place instead.
        pairs_.push_back({found == carried.end() ? point.laid : found->second, point.now});
    }
    for (const auto& [joint, refs] : rig_.bindings)
        for (const JointCageRef& ref : refs)
            if (const auto point = points.find(ref); point != points.end() && carried.contains(ref))
                bound_[joint].push_back({carried.at(ref), point->second.now});
}

QPointF JointPlaces::of(int joint) const {
    const Motion motion = motionOf(joint);
    return moved(rig_.jointPosition(joint), motion.from, motion.to, motion.angle);
}

QPointF JointPlaces::inRig(int joint, QPointF place) const {
    const Motion motion = motionOf(joint);
    return moved(place, motion.to, motion.from, -motion.angle);
}

QPointF JointPlaces::inRig(QPointF place) const {
    constexpr int kSteps = 20;  // each comes nearer to the place that is moved here
    QPointF found = place;
    for (int step = 0; step < kSteps; ++step) {
        const Motion motion = motionNear(found);
        // The motion depends on the place in the rig, which is what is sought, so each guess picks
        // the motion for the next. It is undone from the original place each time, so errors don't
        // add up.
        found = moved(place, motion.to, motion.from, -motion.angle);
    }
    return found;
}

/// Its own points tell best; one alone doesn't tell how it has turned.
JointPlaces::Motion JointPlaces::motionOf(int joint) const {
    const auto bound = bound_.find(joint);
    if (bound == bound_.end() || bound->second.size() < 2) return motionNear(rig_.jointPosition(joint));
    return motionOf(bound->second, [](const Pair&) { return 1.0; });
}

JointPlaces::Motion JointPlaces::motionNear(QPointF place) const {
    return motionOf(pairs_, [place](const Pair& pair) {
        const QPointF way = pair.carried - place;
        // The 1 keeps the weight finite at distance 0. Weights fall off fast: 1 at distance 0,
        // 0.25 at 1, 0.01 at 3.
        const double square = QPointF::dotProduct(way, way) + 1;
        return 1 / (square * square);
    });
}

template <class WeightOf>
JointPlaces::Motion JointPlaces::motionOf(const std::vector<Pair>& pairs, const WeightOf& weightOf) {
    Motion motion;
    double weights = 0;
    for (const Pair& pair : pairs) {
        const double weight = weightOf(pair);
        weights += weight;
        motion.from += weight * pair.carried;
        motion.to += weight * pair.now;
    }
    // Without pairs nothing has moved.
    if (weights <= 0) return {};
    motion.from /= weights;
    motion.to /= weights;
    double along = 0, across = 0;
    for (const Pair& pair : pairs) {
        const QPointF before = pair.carried - motion.from, now = pair.now - motion.to;
        const double weight = weightOf(pair);
        along += weight * QPointF::dotProduct(before, now);
        across += weight * (before.x() * now.y() - before.y() * now.x());
    }
    // The sums act as cosine and sine of the best common turn: an arm (1, 0) that is now (0, 1)
    // gives along 0, across 1 and a quarter turn.
    motion.angle = std::atan2(across, along);
    return motion;
}

}  // namespace quillo
