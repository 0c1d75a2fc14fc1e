/*
 * Keeps what a soft body carries from step to step and lets it follow the cage that drives it. In
 * stepTargets, takeTargets first puts the cage's points into pinned nodes and anchors,
 * updateSettling turns the largest move into a gravity factor, restFromTargets measures links and
 * bends anew, and step then moves the body. A node's velocity is the gap between position and
 * previous, so code that sets one must decide what happens to the other. drivenTargets_ stays
 * empty until a cage first drives the body.
 */
#include "native/core/softbody/xpbd_body.h"

#include <algorithm>

#include "native/core/softbody/place.h"

namespace Vantor::Core {

namespace {

constexpr float kMoved = 1e-6f;  // px; a smaller move wakes nobody

}  // namespace

// parts_ is declared before the other members, so it is already filled when they take their sizes
// from it.
XpbdBody::XpbdBody(XpbdParts parts)
    : parts_(std::move(parts)), nodeAnchor_(parts_.nodes.size(), -1), springs_(parts_.anchors.size()),
      substepStart_(parts_.nodes.size()) {
    for (std::size_t i = 0; i < parts_.anchors.size(); ++i) {
        const XpbdAnchor& anchor = parts_.anchors[i];
        // Later anchors overwrite earlier ones, but one without a frequency does not count: with 2
        // Hz and then 0 Hz at a node, the first holds it.
        if (anchor.frequency > 0) nodeAnchor_[anchor.node] = static_cast<std::int32_t>(i);
    }
    // Room for the largest size now, so that filling these during steps allocates nothing.
    steppedTargets_.reserve(parts_.anchors.size());
    drivenTargets_.reserve(parts_.nodes.size());
}

void XpbdBody::reset() {
    restingSteps_ = 0;
    settleFactor_ = 0;
    lastSubstep_ = 0;
    for (XpbdAnchor& anchor : parts_.anchors) {
        XpbdNode& node = parts_.nodes[anchor.node];
        if (node.inverseMass != 0) node.position = anchor.target;
        anchor.previousTarget = anchor.target;
        anchor.targetVelocity = {};
        anchor.initialised = true;
    }
    // Must come after the nodes were put on their targets, or the way there would count as
    // velocity.
    for (XpbdNode& node : parts_.nodes) node.previous = node.position;
}

void XpbdBody::returnToRest() {
    for (XpbdNode& node : parts_.nodes) node.position = node.rest;
    // reset() moves nodes to their targets, so the targets have to be at rest first.
    for (XpbdAnchor& anchor : parts_.anchors) anchor.target = parts_.nodes[anchor.node].rest;
    // Makes the next driven step count as the first, whose way from rest is not taken for motion
    // of the cage.
    drivenTargets_.clear();
    reset();
}

void XpbdBody::continueFrom(const XpbdBody& before, std::span<const float> ways) {
    if (before.nodeCount() != nodeCount()) return;
    const auto wayOf = [&](std::size_t node) { return ways.empty() ? Vector2{} : pointAt(ways.data(), node); };
    for (std::size_t i = 0; i < parts_.nodes.size(); ++i) {
        parts_.nodes[i].position = before.parts_.nodes[i].position + wayOf(i);
        // Position and previous shift by the same way, which keeps the velocity: 12 and 10 moved
        // by 5 become 17 and 15, still 2 apart.
        parts_.nodes[i].previous = before.parts_.nodes[i].previous + wayOf(i);
    }
    // The gap between the two places only gives a velocity together with the length of the substep
    // it came from.
    lastSubstep_ = before.lastSubstep_;
    wake();
    if (before.drivenTargets_.empty()) return;

    // Otherwise the way from the cage at rest to where it is now would count as a move in the next step.
    drivenTargets_ = before.drivenTargets_;
    for (std::size_t i = 0; i < drivenTargets_.size(); ++i) drivenTargets_[i] = drivenTargets_[i] + wayOf(i);
    for (XpbdAnchor& anchor : parts_.anchors) {
        anchor.target = anchor.previousTarget = drivenTargets_[anchor.node];
        // Looked up in the other body, since its anchors may be numbered differently.
        const std::int32_t held = before.nodeAnchor_[anchor.node];
        if (held >= 0) anchor.targetVelocity = before.parts_.anchors[held].targetVelocity;
        anchor.initialised = true;
    }
    settleFactor_ = parts_.settleTime > 0 ? before.settleFactor_ : 0;
    restFromTargets();
}

void XpbdBody::setExternalAcceleration(Vector2 acceleration) {
    // Setting the same wind every frame must not keep the body from falling asleep.
    if (acceleration.x == externalAcceleration_.x && acceleration.y == externalAcceleration_.y) return;
    externalAcceleration_ = acceleration;
    wake();
}

void XpbdBody::setAnchorTarget(std::int32_t anchor, Vector2 target) {
    if (anchor >= 0 && std::size_t(anchor) < parts_.anchors.size()) parts_.anchors[anchor].target = target;
}

void XpbdBody::setNodePosition(std::int32_t node, Vector2 position, bool stopped) {
    if (node < 0 || node >= nodeCount()) return;
    parts_.nodes[node].position = position;
    // Otherwise previous stays behind and the distance moved turns into velocity.
    if (stopped) parts_.nodes[node].previous = position;
}

std::int32_t XpbdBody::positions(float* out) const {
    for (std::int32_t i = 0; out && i < nodeCount(); ++i) storePoint(out, i, Vector2(parts_.nodes[i].position));
    return nodeCount();
}

std::int32_t XpbdBody::displacements(float* out) const {
    if (!out) return nodeCount();
    const auto store = [&](std::int32_t i, Vector2 from) {
        const XpbdNode& node = parts_.nodes[i];
        storePoint(out, i, node.inverseMass == 0 ? Vector2{} : node.position - from);
    };
    // Every node is first measured from rest, then anchored ones again from their target: at x =
    // 13 with rest 10 and target 12, 3 is replaced by 1.
    for (std::int32_t i = 0; i < nodeCount(); ++i) store(i, parts_.nodes[i].rest);
    // Backwards, so that the first anchor of a node has the last word.
    for (auto anchor = parts_.anchors.rbegin(); anchor != parts_.anchors.rend(); ++anchor)
        store(anchor->node, anchor->target);
    return nodeCount();
}

float XpbdBody::maxSpeed(float dt) const {
    // Written this way round so that NaN gives 0 too.
    if (!(dt > 0)) return 0;
    float largest = 0;
    for (const XpbdNode& node : parts_.nodes)
        if (node.inverseMass != 0) largest = std::max(largest, lengthOf(node.position - node.previous));
    return largest / dt;
}

// --- Driven by a cage ----------------------------------------------------------------------

bool XpbdBody::stepTargets(float dt, const float* targets) {
    if (targets) {
        const TargetMove move = takeTargets(targets, largestMove(dt));
        updateSettling(dt, move.largest);
        if (move.reshaped) restFromTargets();
        // Tested after updateSettling, as gravity still fading must keep the body awake after its
        // targets stop. From 1 down to 0.001 takes about 6.9 settle times.
        if (move.wakes || settleFactor_ > 0.001f) wake();
    }
    return step(dt);
}

XpbdBody::TargetMove XpbdBody::takeTargets(const float* targets, float limit) {
    TargetMove move;
    // The first time there is nothing to compare with, so the nodes' own positions stand in. They
    // also remain as targets where the cage gives no number. The way from them is left out of
    // `largest`, so that it does not bring gravity in.
    const bool first = drivenTargets_.size() != parts_.nodes.size();
    if (first) {
        drivenTargets_.clear();
        for (const XpbdNode& node : parts_.nodes) drivenTargets_.push_back(Vector2(node.position));
        move.reshaped = true;
    }
    for (std::int32_t i = 0; i < nodeCount(); ++i) {
        const Vector2 target = pointAt(targets, i);
        if (!isFinite(target)) continue;
        const Vector2 way = target - drivenTargets_[i];
        if (way.x != 0 || way.y != 0) {
            if (!first) move.largest = std::max(move.largest, lengthOf(way));
            move.reshaped = true;
            drivenTargets_[i] = target;
        }
        XpbdNode& node = parts_.nodes[i];
        if (node.inverseMass != 0) continue;
        // Measured from where the node is, not from its last target, because setNodePosition may
        // have moved it since.
        move.wakes |= lengthOf(target - node.position) > kMoved;
        node.position = target;
        // Beyond the limit the way stays on record, so that the step sees a teleport.
        if (!(lengthOf(target - node.previous) > limit)) node.previous = target;
    }
    move.wakes |= move.largest > kMoved;
    for (XpbdAnchor& anchor : parts_.anchors) {
        if (parts_.nodes[anchor.node].inverseMass == 0 || !isFinite(pointAt(targets, anchor.node))) continue;
        const Vector2 target = drivenTargets_[anchor.node];
        move.wakes |= lengthOf(target - anchor.target) > kMoved;
        anchor.target = target;
    }
    return move;
}

// Gravity and sag come in while the targets move and fade when they rest, so that the body comes to rest in the
// shape of its cage.
void XpbdBody::updateSettling(float dt, float largestMove) {
    // Also keeps the division by time below from meeting 0.
    if (!(parts_.settleTime > 0) || !(dt > 0) || !std::isfinite(dt)) return;
    constexpr float kFullSpeed = 30;   // px/s of the quickest target at which gravity counts in full
    constexpr float kRiseTime = 0.08f;  // seconds
    const float time = std::min(dt, 0.1f);
    const float level = std::min(largestMove / time / kFullSpeed, 1.0f);
    // Rises towards the level and fades no lower than it. A move of 0.25 px in 1/60 s is 15 px/s,
    // so the level is 0.5 and the factor goes from 0 to about 0.09 in that frame.
    if (settleFactor_ < level)
        settleFactor_ += (1 - std::exp(-time / kRiseTime)) * (level - settleFactor_);
    else
        settleFactor_ = std::max(settleFactor_ * std::exp(-time / parts_.settleTime), level);
}

// Only lengths and sides follow the cage; compliance and damping stay. Without the new side, a
// cage that is mirrored would have its bends push their centres back to the old one.
void XpbdBody::restFromTargets() {
    const std::vector<Vector2>& target = drivenTargets_;
    for (XpbdLink& link : parts_.links) link.restLength = lengthOf(target[link.a] - target[link.b]);
    for (XpbdBend& bend : parts_.bends) {
        bend.restDistance = lengthOf(target[bend.a] - target[bend.b]);
        if (bend.centre >= 0) bend.side = bendSideSign(target[bend.a], target[bend.centre], target[bend.b]);
    }
}

float bendSideSign(Vector2 a, Vector2 c, Vector2 b) {
    const Vector2 line = b - a, toCentre = c - a;
    const float length = lengthOf(line);
    if (length < 1e-6f) return 0;
    // The cross product over the length is the centre's distance from the line, positive below a
    // line that runs to the right, as y points down.
    const float distance = (toCentre.y * line.x - toCentre.x * line.y) / length;
    // A nearly straight bend gets no side, since a tiny move could flip it. The band is 4 px for a
    // line of 200 px, and 0.5 px for lines up to 25 px.
    if (std::abs(distance) <= std::max(0.02f * length, 0.5f)) return 0;
    return distance > 0 ? 1.0f : -1.0f;
}

}  // namespace Vantor::Core
