// A soft body in the plane: nodes joined by links and bends, held to moving targets by springs, stepped
// with compliant position constraints. Coordinates are in pixels of the layer's cage, y downwards; times
// in seconds.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "native/core/softbody/place.h"

namespace Vantor::Core {

struct XpbdSettings {
    float gravityX = 0;             // px/s²
    float gravityY = 900;           // px/s²
    float drag = 16;                // per second, for nodes without one of their own
    std::int32_t substeps = 6;      // per step, at least 1 is used
    float sleepSpeed = 0.35f;       // px/s below which a step counts as rest
    std::int32_t sleepFrames = 30;  // steps of rest after which the body sleeps
    float maxJump = 400;            // px that a target may move in one step; more is a teleport
    float maxSpeed = 6000;          // px/s
};

struct XpbdNode {
    Place position;
    Place previous;         // one substep ago: what the node's velocity is read from
    float inverseMass = 1;  // 0: pinned, only its owner moves it
    float drag = -1;        // negative: the body's
    Vector2 rest;
};

// Holds two nodes at a distance.
struct XpbdLink {
    std::int32_t a = 0, b = 0;
    float restLength = 0;
    float compliance = 0;  // 0: rigid
    float damping = 0;
};

// Resists folding at `centre`: holds the outer nodes a and b at a distance and the centre on its side of
// the line between them.
struct XpbdBend {
    std::int32_t a = 0, b = 0;
    std::int32_t centre = -1;  // -1: none
    float restDistance = 0;
    float compliance = 0;
    float damping = 0;
    float side = 0;  // +1, -1, or 0 for either
};

// Compliance that switches a bend off.
inline constexpr float kBendOff = 1e9f;

// A spring from a node to a target. Of several at one node the last holds it.
struct XpbdAnchor {
    std::int32_t node = 0;
    Vector2 target;
    float frequency = 0;     // Hz
    float dampingRatio = 0;  // 1: returns without swinging
    float sag = 0;           // px that gravity pulls the node below its target
    Vector2 previousTarget;
    Vector2 targetVelocity;
    bool initialised = false;  // the last two are known
};

// The fixed content of a body. Links, bends and anchors must name existing nodes.
struct XpbdParts {
    XpbdSettings settings;
    std::vector<XpbdNode> nodes;
    std::vector<XpbdLink> links;
    std::vector<XpbdBend> bends;
    std::vector<XpbdAnchor> anchors;
    float settleTime = 0;  // seconds in which gravity fades once driven targets rest; 0: it never does
};

// One call at a time. Nothing is allocated after the first step.
//
// A body that has been at rest for a while sleeps: a step costs next to nothing until a target moves. What
// else moves it (a node set by hand) must wake it.
class XpbdBody {
public:
    XpbdBody() = default;
    explicit XpbdBody(XpbdParts parts);

    const XpbdSettings& settings() const { return parts_.settings; }
    std::span<const XpbdNode> nodes() const { return parts_.nodes; }
    std::span<const XpbdLink> links() const { return parts_.links; }
    std::span<const XpbdBend> bends() const { return parts_.bends; }
    std::span<const XpbdAnchor> anchors() const { return parts_.anchors; }
    std::int32_t nodeCount() const { return static_cast<std::int32_t>(parts_.nodes.size()); }

    // Advances by `dt`, of which at most 0.1 is used. A target or pinned node that jumped too far resets the
    // body instead. False when nothing was done.
    bool step(float dt);
    // The same, after the whole body was told where its cage is: x, y of one point for each node, of which
    // those that are no numbers are passed over. The body's rest shape follows. Null for a plain step.
    bool stepTargets(float dt, const float* targets);

    // Puts every anchored node on its target and stops all motion.
    void reset();
    // Puts the whole body back where it was built.
    void returnToRest();
    // Takes over the motion of a body with the same number of nodes; else nothing happens. `ways`, if any, tells how
    // much further on each target is than it would be for the other body.
    void continueFrom(const XpbdBody& before, std::span<const float> ways = {});

    bool asleep() const { return restingSteps_ >= parts_.settings.sleepFrames; }
    void wake() { restingSteps_ = 0; }

    // Wind: px/s² that pull at every free node. A change wakes the body.
    void setExternalAcceleration(Vector2 acceleration);
    // An index out of range is ignored in both.
    void setAnchorTarget(std::int32_t anchor, Vector2 target);
    void setNodePosition(std::int32_t node, Vector2 position, bool stopped);

    // x, y of each node. Both return the node count; `out` may be null.
    std::int32_t positions(float* out) const;
    // How far each node is from its target, or from rest where nothing anchors it. 0 for pinned nodes.
    std::int32_t displacements(float* out) const;
    // px/s of the fastest free node, if its last substep took `dt`.
    float maxSpeed(float dt) const;
    // How much gravity and sag count while driven targets move, 0 to 1.
    float settleFactor() const { return settleFactor_; }

private:
    // What all substeps of a step need to know about an anchor.
    struct Spring {
        Vector2 velocity;  // of the target
        Place restPoint;   // where the spring pulls to, when the step begins
        // Distance from the rest point and speed against the target after a substep, from those before it.
        Matrix2 motion;
    };
    struct Substep {
        int index;
        float length;          // seconds
        float previousLength;  // seconds; of the substep before
    };

    float largestMove(float dt) const;
    bool settles() const { return parts_.settleTime > 0 && drivenTargets_.size() == parts_.nodes.size(); }

    bool teleported(float limit) const;
    bool anchorsStill() const;
    void prepareSprings(float dt, float substepLength, float gravityFactor);
    void moveNodes(const Substep& substep, Vector2 gravityStep);
    void moveAnchoredNode(XpbdNode& node, const Spring& spring, const Substep& substep) const;
    void applyConstraints(float substepLength);
    void holdDistance(std::int32_t a, std::int32_t b, float distance, float compliance, float damping, float h);
    void holdSide(const XpbdBend& bend, float h);
    bool repairNodes();
    void countRest(float substepLength);

    struct TargetMove {
        float largest = 0;      // px, since the last call
        bool reshaped = false;  // some target is not where it was
        bool wakes = false;
    };
    TargetMove takeTargets(const float* targets, float limit);
    void updateSettling(float dt, float largestMove);
    void restFromTargets();

    XpbdParts parts_;
    Vector2 externalAcceleration_;
    std::int32_t restingSteps_ = 0;
    float lastSubstep_ = 0;  // seconds; 0 after a reset
    float settleFactor_ = 0;

    std::vector<std::int32_t> nodeAnchor_;  // the anchor that holds each node, -1 for none
    std::vector<Spring> springs_;           // per anchor
    std::vector<Place> substepStart_;       // per node
    std::vector<Vector2> steppedTargets_;   // of the anchors in the last step; empty before the first
    std::vector<Vector2> drivenTargets_;    // per node; empty until driven
};

// Which side of the line from a to b the point c is on: +1, -1, or 0 when the three are nearly straight.
float bendSideSign(Vector2 a, Vector2 c, Vector2 b);

}  // namespace Vantor::Core
