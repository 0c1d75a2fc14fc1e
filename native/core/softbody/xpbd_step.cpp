// One step of a soft body.
#include <algorithm>
#include <numbers>

#include "native/core/softbody/damped_spring.h"
#include "native/core/softbody/place.h"
#include "native/core/softbody/xpbd_body.h"

namespace Vantor::Core {

namespace {

// A longer frame is simulated as this much, so time beyond it is dropped rather than making the
// substeps too long.
constexpr float kLongestStep = 0.1f;      // seconds
constexpr float kSettled = 0.001f;        // gravity that counts less than this is gone
constexpr float kSettledDistance = 0.5f;  // px from its target at which a node may fall asleep

// The part of a target's velocity that lasts: on each axis the smaller of this step's and the last one's, and
// none when they disagree. Dampers only follow that part, so a jerk of the target does not fling the node.
float lastingVelocity(float now, float before) {
    // Written so that zero, opposite signs and NaN all end here. Speeds of 30 and then 50 give 30;
    // 30 and then -50 give 0.
    if (!(now * before > 0)) return 0;
    return std::abs(now) < std::abs(before) ? now : before;
}

}  // namespace

// Returns false when nothing was done: no time, no nodes, or asleep with unmoved targets. True
// means that callers should read the positions again, also after a teleport.
bool XpbdBody::step(float dt) {
    if (!(dt > 0) || parts_.nodes.empty()) return false;
    // The limit uses the uncut frame time, since a target may rightly move further during a long
    // frame. It comes before the sleep check, so a jump also reaches a sleeping body.
    if (teleported(largestMove(dt))) {
        reset();
        return true;
    }
    // anchorsStill() reads both lists by the same index, so a different number of anchors has to
    // count as a change.
    if (asleep() && steppedTargets_.size() == parts_.anchors.size()) {
        if (anchorsStill()) return false;
        wake();
    }
    steppedTargets_.clear();
    for (const XpbdAnchor& anchor : parts_.anchors) steppedTargets_.push_back(anchor.target);

    const XpbdSettings& settings = parts_.settings;
    dt = std::min(dt, kLongestStep);
    const int substeps = std::max(1, settings.substeps);
    const float h = dt / float(substeps);
    const float gravityFactor = settles() ? settleFactor_ : 1;
    const Vector2 gravity{gravityFactor * settings.gravityX, gravityFactor * settings.gravityY};
    // This needs the previous targets, which are therefore replaced only after the last substep.
    prepareSprings(dt, h, gravityFactor);

    // A node's speed is stored as the way of its last substep, so the length of that substep is
    // needed to read it. The first step has none and takes its own.
    float previousLength = lastSubstep_ > 0 ? lastSubstep_ : h;
    for (int i = 0; i < substeps; ++i) {
        moveNodes({i, h, previousLength}, h * h * (gravity + externalAcceleration_));
        applyConstraints(h);
        previousLength = h;
    }
    lastSubstep_ = h;
    for (XpbdAnchor& anchor : parts_.anchors) anchor.previousTarget = anchor.target;

    // A repair overwrites substepStart_, from which countRest() would measure speeds, so only one
    // of the two may run.
    if (repairNodes())
        wake();
    else
        countRest(h);
    return true;
}

// With a top speed of 6000 px/s and a largest jump of 400 px, a frame of 0.05 s allows 300 px and
// one of 0.1 s allows 400.
float XpbdBody::largestMove(float dt) const {
    const XpbdSettings& settings = parts_.settings;
    return dt > 0 ? std::min(dt * settings.maxSpeed, settings.maxJump) : settings.maxJump;
}

// Only pinned nodes and anchor targets are moved from outside, so a free node that is merely fast
// does not count. Anchors without a previous target are passed over.
bool XpbdBody::teleported(float limit) const {
    const auto jumped = [limit](const Place& from, const Place& to) { return lengthOf(to - from) > limit; };
    return std::any_of(parts_.nodes.begin(), parts_.nodes.end(),
                       [&](const XpbdNode& node) {
                           return node.inverseMass == 0 && jumped(node.previous, node.position);
                       }) ||
           std::any_of(parts_.anchors.begin(), parts_.anchors.end(), [&](const XpbdAnchor& anchor) {
               return anchor.initialised && jumped(anchor.previousTarget, anchor.target);
           });
}

bool XpbdBody::anchorsStill() const {
    for (std::size_t i = 0; i < parts_.anchors.size(); ++i)
        if (lengthOf(parts_.anchors[i].target - steppedTargets_[i]) > 1e-6f) return false;
    return true;
}

void XpbdBody::prepareSprings(float dt, float substepLength, float gravityFactor) {
    // Most anchors of a body have the same spring.
    float frequency = 0, dampingRatio = 0;
    Matrix2 motion;
    for (std::size_t i = 0; i < parts_.anchors.size(); ++i) {
        XpbdAnchor& anchor = parts_.anchors[i];
        // Such an anchor leaves its entry in springs_ untouched, so nodeAnchor_ must not lead a
        // node to it.
        if (!(anchor.frequency > 0)) continue;
        if (!anchor.initialised) {
            anchor.previousTarget = anchor.target;
            anchor.targetVelocity = {};
            anchor.initialised = true;
        }
        // The frame time is already cut here, so the target covers its whole move within the
        // simulated time.
        const Vector2 velocity = 1 / dt * (anchor.target - anchor.previousTarget);
        const Vector2 lasting{lastingVelocity(velocity.x, anchor.targetVelocity.x),
                              lastingVelocity(velocity.y, anchor.targetVelocity.y)};
        anchor.targetVelocity = velocity;

        const float omega = 2 * std::numbers::pi_v<float> * anchor.frequency;
        const float ratio = std::max(0.0f, anchor.dampingRatio);
        // The matrix depends only on the spring and the substep length, so it is computed again
        // only when the spring differs from the last one.
        if (anchor.frequency != frequency || ratio != dampingRatio) {
            frequency = anchor.frequency;
            dampingRatio = ratio;
            motion = dampedSpringMotion(omega, ratio, substepLength);
        }
        // A steady acceleration moves the balance point of a spring by a / omega². At 1 Hz omega²
        // is about 39.5, so 395 px/s² shifts it by 10 px.
        const Vector2 pulled = Vector2{0, gravityFactor * anchor.sag} + 1 / (omega * omega) * externalAcceleration_;
        // The spring is solved relative to a target moving at full velocity, so its damper would
        // follow all of it. Moving the rest point back by this amount cancels the damper's pull
        // for the part that does not last.
        const Vector2 lag = 2 * ratio / omega * (velocity - lasting);
        springs_[i] = {velocity, Place(anchor.previousTarget) + (pulled - lag), motion};
    }
}

void XpbdBody::moveNodes(const Substep& substep, Vector2 gravityStep) {
    const float h = substep.length;
    const float longest = h * parts_.settings.maxSpeed;
    for (std::size_t i = 0; i < parts_.nodes.size(); ++i) {
        XpbdNode& node = parts_.nodes[i];
        // Kept for holdDistance(), which damps by the way made since here, and for countRest().
        substepStart_[i] = node.position;
        if (node.inverseMass == 0) {
            // The next teleport check then sees only what was moved from outside after this step.
            node.previous = node.position;
        } else if (nodeAnchor_[i] >= 0) {
            moveAnchoredNode(node, springs_[nodeAnchor_[i]], substep);
        } else {
            const float drag = node.drag >= 0 ? node.drag : parts_.settings.drag;
            // Rescales the last way to this substep's length, then applies drag. With equal
            // substeps of 1/360 s and a drag of 16, about 0.957 of it remains. Dividing keeps the
            // factor positive however strong the drag is.
            const float kept = h / substep.previousLength / (1 + drag * h);
            const Vector2 way = cutToLength(kept * (node.position - node.previous), longest);
            node.previous = node.position;
            node.position = node.position + (way + gravityStep);
        }
    }
}

// Applies the spring's motion over a whole substep through its matrix, in coordinates that move
// with the target, so x and y can be solved apart.
void XpbdBody::moveAnchoredNode(XpbdNode& node, const Spring& spring, const Substep& substep) const {
    const float h = substep.length;
    const Place restPoint = spring.restPoint + float(substep.index) * h * spring.velocity;
    const Vector2 distance = node.position - restPoint;
    const Vector2 speed = 1 / substep.previousLength * (node.position - node.previous) - spring.velocity;

    const Vector2 x = spring.motion * Vector2{distance.x, speed.x};
    const Vector2 y = spring.motion * Vector2{distance.y, speed.y};
    node.position = restPoint + (h * spring.velocity + Vector2{x.x, y.x});
    const Vector2 velocity = cutToLength(spring.velocity + Vector2{x.y, y.y}, parts_.settings.maxSpeed);
    // The previous position is set back from the new one to store the end velocity, and is not
    // where the node was. The next substep reads its speed from this pair.
    node.previous = node.position + -h * velocity;
}

void XpbdBody::applyConstraints(float h) {
    // Constraints are solved one after another and later ones disturb earlier ones. Links come
    // last, so their lengths are kept best.
    for (const XpbdBend& bend : parts_.bends) {
        holdDistance(bend.a, bend.b, bend.restDistance, bend.compliance, bend.damping, h);
        holdSide(bend, h);
    }
    for (const XpbdLink& link : parts_.links)
        holdDistance(link.a, link.b, link.restLength, link.compliance, link.damping, h);
}

// Every constraint is met once in a substep, so its multiplier always starts from 0 and need not be kept.
void XpbdBody::holdDistance(std::int32_t a, std::int32_t b, float distance, float compliance, float damping,
                            float h) {
    XpbdNode& first = parts_.nodes[a];
    XpbdNode& second = parts_.nodes[b];
    const float inverseMass = first.inverseMass + second.inverseMass;
    if (inverseMass == 0) return;
    const Vector2 between = first.position - second.position;
    const float length = lengthOf(between);
    // Two nodes in the same place give no direction to push in.
    if (length < 1e-9f) return;
    const Vector2 direction = 1 / length * between;
    const float softness = compliance / (h * h);
    const float friction = compliance * damping / h;
    const float drift =
        dotProduct(direction, (first.position - substepStart_[a]) - (second.position - substepStart_[b]));
    // A negative push draws the nodes together. Rigid, at rest length 10 and actual length 12 with
    // inverse masses of 1, it is -2 / 2 = -1, so each node moves 1 px inwards. Compliance enlarges
    // the divisor and weakens the push; friction opposes the change of length within this substep.
    const float push =
        (distance - length - friction * drift) / ((1 + friction) * inverseMass + softness);
    first.position = first.position + first.inverseMass * push * direction;
    second.position = second.position + -second.inverseMass * push * direction;
}

void XpbdBody::holdSide(const XpbdBend& bend, float h) {
    if (bend.centre < 0 || bend.side == 0 || bend.compliance >= kBendOff / 10) return;
    XpbdNode& a = parts_.nodes[bend.a];
    XpbdNode& b = parts_.nodes[bend.b];
    XpbdNode& centre = parts_.nodes[bend.centre];
    const Vector2 line = b.position - a.position, toCentre = centre.position - a.position;
    const float length = lengthOf(line);
    if (length < 1e-6f) return;
    // The unit normal pointing to the side where the centre belongs. For a line along +x and a
    // side of 1 it points to +y.
    const Vector2 inward = bend.side / length * Vector2{-line.y, line.x};
    const float distance = dotProduct(inward, toCentre);
    // The constraint works one way: a centre on its own side, or on the line, is left alone.
    if (distance >= 0) return;
    // Where the centre lies along the line, from 0 at a to 1 at b. The ends share the counter-push
    // by it: at 0.25, a takes three quarters and b one.
    const float t = std::clamp(dotProduct(toCentre, line) / (length * length), 0.0f, 1.0f);
    const float inverseMass =
        (1 - t) * (1 - t) * a.inverseMass + centre.inverseMass + t * t * b.inverseMass;
    if (inverseMass == 0) return;
    const float push = -distance / (bend.compliance / (h * h) + inverseMass);
    centre.position = centre.position + centre.inverseMass * push * inward;
    a.position = a.position + -a.inverseMass * push * (1 - t) * inward;
    b.position = b.position + -b.inverseMass * push * t * inward;
}

// Puts nodes that are nowhere back on their targets.
bool XpbdBody::repairNodes() {
    const auto lost = [](const XpbdNode& node) { return !isFinite(node.position) || !isFinite(node.previous); };
    if (std::none_of(parts_.nodes.begin(), parts_.nodes.end(), lost)) return false;

    // Borrowed as scratch space to avoid an allocation; its substep positions are gone afterwards.
    std::vector<Place>& place = substepStart_;
    for (std::size_t i = 0; i < parts_.nodes.size(); ++i) place[i] = parts_.nodes[i].rest;
    // Backwards, so that the first anchor of a node has the last word.
    for (auto anchor = parts_.anchors.rbegin(); anchor != parts_.anchors.rend(); ++anchor)
        if (isFinite(anchor->target)) place[anchor->node] = anchor->target;
    for (std::size_t i = 0; i < parts_.nodes.size(); ++i) {
        XpbdNode& node = parts_.nodes[i];
        // Equal positions leave the node without speed. Nodes that are still finite keep their
        // motion.
        if (lost(node)) node.position = node.previous = place[i];
    }
    return true;
}

void XpbdBody::countRest(float substepLength) {
    const bool settling = settles();
    float fastest = 0, farthest = 0;  // squared
    for (std::size_t i = 0; i < parts_.nodes.size(); ++i) {
        const XpbdNode& node = parts_.nodes[i];
        if (node.inverseMass == 0) continue;
        // The way of the last substep only, after constraints, so a node held in place by its
        // links counts as still.
        const Vector2 way = node.position - substepStart_[i];
        fastest = std::max(fastest, dotProduct(way, way));
        if (!settling) continue;
        const Vector2 off = node.position - drivenTargets_[i];
        farthest = std::max(farthest, dotProduct(off, off));
    }
    const bool still = std::sqrt(fastest) / substepLength < parts_.settings.sleepSpeed;
    const bool settled =
        !settling || (settleFactor_ < kSettled && farthest < kSettledDistance * kSettledDistance);
    if (!still || !settled) {
        restingSteps_ = 0;
        return;
    }
    // The comparison is for equality, so the snap below happens once, when the count is reached,
    // and not in later steps. Nodes are within half a pixel of their targets by then, so it is
    // hardly visible.
    if (++restingSteps_ != parts_.settings.sleepFrames || !settling) return;
    for (std::size_t i = 0; i < parts_.nodes.size(); ++i) {
        XpbdNode& node = parts_.nodes[i];
        if (node.inverseMass != 0) node.position = node.previous = drivenTargets_[i];
    }
}

}  // namespace Vantor::Core
