/*
 * Checks the soft body solver against closed-form springs, positions worked out by hand, or a
 * second body that is stepped differently. The first group of tests assembles bodies from nodes,
 * anchors, links and bends, disturbs them through setters and advances them with step(). The
 * second group builds bodies from a cage graph and hands stepTargets() or EvenSteps an array with
 * the x and y of every node. What comes back is read through node positions, displacements and the
 * returned flag, which tells whether the body still moves.
 */
#include "native/core/softbody/xpbd_body.h"

#include <gmock/gmock.h>

#include <cmath>
#include <limits>
#include <numbers>

#include "native/core/softbody/cage_body.h"
#include "native/core/softbody/even_steps.h"
#include "native/core/testing/allocation_count_testing.h"

namespace Vantor::Core {
namespace {

constexpr float kFrame = 1 / 60.0f;
constexpr float kNotANumber = std::numeric_limits<float>::quiet_NaN();

// Position and previous position are equal, so the node starts without speed. An inverse mass of 0
// pins it, and the negative drag makes it use the drag of the body.
XpbdNode nodeAt(float x, float y, float inverseMass = 1) {
    return {{x, y}, {x, y}, inverseMass, -1, {x, y}};
}

XpbdAnchor anchorAt(std::int32_t node, float x, float y, float frequency = 1, float dampingRatio = 1) {
    XpbdAnchor anchor;
    anchor.node = node;
    anchor.target = {x, y};
    anchor.frequency = frequency;
    anchor.dampingRatio = dampingRatio;
    return anchor;
}

XpbdBody bodyOf(std::vector<XpbdNode> nodes, std::vector<XpbdAnchor> anchors = {}, std::vector<XpbdLink> links = {}) {
    XpbdParts parts;
    parts.nodes = std::move(nodes);
    parts.anchors = std::move(anchors);
    parts.links = std::move(links);
    return XpbdBody(std::move(parts));
}

// All its settings are the body's.
CageNodeSpec plainNode(float x, float y, bool fixed = false) {
    return {x, y, float(fixed), kTuningOfTheBody};
}

Vector2 positionOf(const XpbdBody& body, std::int32_t node) { return Vector2(body.nodes()[node].position); }

TEST(XpbdBody, anchoredNodesSwingAsADampedSpringDoes) {
    constexpr double omega = 2 * std::numbers::pi;  // 1 Hz
    // These forms describe a spring released from distance 1 without speed. They are scaled by the
    // 10 px start below.
    const auto critical = [](double t) { return (1 + omega * t) * std::exp(-omega * t); };
    const auto swinging = [](double t) {
        const double zeta = 0.2, root = std::sqrt(1 - zeta * zeta), turn = omega * root * t;
        return std::exp(-zeta * omega * t) * (std::cos(turn) + zeta / root * std::sin(turn));
    };
    // Above a ratio of 1 the motion is a sum of two decays. The weights are chosen so that the
    // distance starts at 1 and the speed at 0; the slow decay dominates later on.
    const auto creeping = [](double t) {
        const double zeta = 3, root = std::sqrt(zeta * zeta - 1), slow = (root - zeta) * omega,
                     fast = (-root - zeta) * omega;
        return (fast * std::exp(slow * t) - slow * std::exp(fast * t)) / (fast - slow);
    };
    struct Case {
        float dampingRatio;
        double (*closedForm)(double);
    };
    for (const auto& [dampingRatio, closedForm] : {Case{1, critical}, Case{0.2f, swinging}, Case{3, creeping}}) {
        XpbdParts parts;
        // More than the 120 frames stepped here, so the body cannot fall asleep near its target
        // and step() has to return true throughout.
        parts.settings.sleepFrames = 1000;
        parts.nodes = {nodeAt(100, 200)};
        parts.anchors = {anchorAt(0, 100, 200, 1, dampingRatio)};
        XpbdBody body(parts);
        body.setNodePosition(0, {110, 200}, true);
        for (int frame = 1; frame <= 120; ++frame) {
            ASSERT_TRUE(body.step(kFrame));
            ASSERT_NEAR(positionOf(body, 0).x, 100 + 10 * closedForm(frame / 60.0), 0.01)
                << "damping " << dampingRatio << ", frame " << frame;
        }
        // Body gravity is added only to nodes without an anchor; an anchored node feels it through
        // its anchor's sag, which is not set here.
        EXPECT_FLOAT_EQ(positionOf(body, 0).y, 200);
    }
}

TEST(XpbdBody, freeNodesFallAgainstTheirDrag) {
    constexpr float h = 1 / 360.0f;
    XpbdBody body = bodyOf({nodeAt(0, 0), nodeAt(0, 0, 0)});
    body.step(6 * h);
    // Repeats the recurrence of moveNodes() by hand: the last way, reduced by a drag of 16, plus
    // gravity of 900 over a substep squared. One frame of 1/60 s is six substeps of 1/360 s.
    float y = 0, previous = 0;
    for (int substep = 0; substep < 6; ++substep) {
        const float next = y + (y - previous) / (1 + 16 * h) + 900 * h * h;
        previous = y;
        y = next;
    }
    EXPECT_FLOAT_EQ(positionOf(body, 0).y, y);
    EXPECT_EQ(positionOf(body, 1).y, 0);
    // The speed is that of the last substep alone, its way divided by its length.
    EXPECT_NEAR(body.maxSpeed(h), (y - previous) / h, 0.01);

    // Frames are cut to 0.1 s, so half a second moves the node exactly as far as a tenth does. The
    // copy is taken before either body has moved.
    XpbdBody half = bodyOf({nodeAt(0, 0)}), tenth = half;
    half.step(0.5f);
    tenth.step(0.1f);
    EXPECT_EQ(positionOf(half, 0).y, positionOf(tenth, 0).y);
    // A comparison with NaN is false, so the test for a positive time turns it away together with
    // zero and negative times.
    for (float nothing : {0.0f, -1.0f, kNotANumber}) EXPECT_FALSE(half.step(nothing));
}

TEST(XpbdBody, aTeleportResetsInsteadOfFlinging) {
    struct Case {
        float dt, jump;
        bool teleport;
    };
    // The pairs bracket the limit from both sides: about 100 px in a frame of 1/60 s, where the
    // top speed decides, and 400 px from 0.1 s on, where the largest jump does. The 0.5 s case
    // shows that a longer frame does not raise the limit further.
    for (const auto& [dt, jump, teleport] : {Case{0.1f, 401, true}, Case{0.1f, 399, false}, Case{kFrame, 101, true},
                                             Case{kFrame, 99, false}, Case{0.5f, 399, false}}) {
        // Only the pinned node 0 jumps. Node 1 starts 10 px away from its anchor, so finding it
        // exactly at 50 after one step tells a reset from ordinary spring motion.
        XpbdBody body = bodyOf({nodeAt(0, 0, 0), nodeAt(0, 50)}, {anchorAt(1, 0, 50)});
        body.setNodePosition(1, {0, 60}, true);
        body.setNodePosition(0, {jump, 0}, false);
        EXPECT_TRUE(body.step(dt));
        EXPECT_EQ(positionOf(body, 1).y == 50, teleport) << jump << " px in " << dt << " s";
        EXPECT_EQ(body.maxSpeed(dt) == 0, teleport);
    }
}

TEST(XpbdBody, sleepsAtRestUntilATargetMoves) {
    // At coordinates of this size neighbouring floats are about 0.0005 px apart, so rounding must
    // not keep the node awake.
    XpbdBody body = bodyOf({nodeAt(6000, 8000)}, {anchorAt(0, 6000, 8000, 2, 0.5f)});
    body.setNodePosition(0, {6003, 8000}, true);
    int steps = 0;
    while (body.step(kFrame) && steps < 600) ++steps;
    // A 2 Hz spring has to swing for more than one second and come to rest within five.
    EXPECT_GT(steps, 60);
    EXPECT_LT(steps, 300);
    EXPECT_TRUE(body.asleep());
    const Vector2 asleep = positionOf(body, 0);
    EXPECT_FALSE(body.step(kFrame));
    EXPECT_EQ(positionOf(body, 0).x, asleep.x);

    // Half a pixel is far above the 1e-6 px up to which step() takes a target as unmoved.
    body.setAnchorTarget(0, {6000.5f, 8000});
    EXPECT_TRUE(body.step(kFrame));
    EXPECT_FALSE(body.asleep());
    EXPECT_GT(positionOf(body, 0).x, asleep.x);

    while (body.step(kFrame)) {}
    // While asleep, step() compares nothing but anchor targets, so the setter itself has to end
    // the sleep for a new acceleration to be felt.
    body.setExternalAcceleration({500, 0});
    EXPECT_TRUE(body.step(kFrame));
}

TEST(XpbdBody, lostNodesComeBackToTheirTargets) {
    // Node 0 has three anchors and the first has no usable target, so the next one, at x = 2, must
    // win over the one at 3. The link carries the NaN on to node 1, which has no anchor and
    // returns to its rest position. Node 2 is not linked and simply falls.
    XpbdBody body = bodyOf({nodeAt(0, 0), nodeAt(5, 5), nodeAt(9, 9)},
                           {anchorAt(0, kNotANumber, 1), anchorAt(0, 2, 1), anchorAt(0, 3, 1)}, {{0, 1, 7}});
    body.setNodePosition(0, {kNotANumber, 0}, true);
    EXPECT_TRUE(body.step(kFrame));
    EXPECT_EQ(positionOf(body, 0).x, 2);
    EXPECT_EQ(positionOf(body, 1).x, 5);
    EXPECT_GT(positionOf(body, 2).y, 9);
}

TEST(XpbdBody, aRigidLinkKeepsItsLength) {
    XpbdParts parts;
    parts.settings.gravityY = 0;
    // Zero substeps are raised to one, so the link is solved exactly once and the result can be
    // worked out by hand.
    parts.settings.substeps = 0;
    parts.nodes = {nodeAt(0, 0), nodeAt(30, 40, 3)};
    parts.links = {{0, 1, 60}};
    XpbdBody body(parts);
    body.step(kFrame);
    // The link is 10 px short and the inverse masses add up to 4, so the push is 2.5. Node 0 moves
    // by 2.5 px and node 1 by 7.5 px, apart along the direction (0.6, 0.8), which ends at y = -2
    // and y = 46.
    const Vector2 between = positionOf(body, 1) - positionOf(body, 0);
    EXPECT_FLOAT_EQ(std::hypot(between.x, between.y), 60);
    EXPECT_FLOAT_EQ(positionOf(body, 0).y, -2);  // the heavier node gives way a quarter
    EXPECT_FLOAT_EQ(positionOf(body, 1).y, 46);
}

TEST(XpbdBody, aSoftLinkSwingsAtItsFrequency) {
    // Two nodes of mass 1 and a spring of 2 Hz with a ratio of 0.1, started 10 px too long.
    const CageBodySettings settings{16, {1, 0, 0, 0, 2, 0.1f, 0, 0}, 0};
    // Node i lists its neighbours from offsets[i] to offsets[i + 1]: node 0 names node 1, and node
    // 1 names none.
    const std::int32_t offsets[] = {0, 1, 1}, other[] = {1};
    const XpbdBody built = buildFromCage(settings, {{plainNode(0, 0), plainNode(100, 0)}}, {offsets, other}, true);
    XpbdParts parts;
    // Only settings, nodes and links are taken over. Anchors and bends stay behind, since they
    // would add forces of their own to the swing of the link.
    parts.settings = built.settings();
    parts.settings.gravityY = parts.settings.drag = 0;
    parts.nodes.assign(built.nodes().begin(), built.nodes().end());
    parts.links.assign(built.links().begin(), built.links().end());
    XpbdBody body(parts);
    // Both ends move by the same amount, so the stretch starts at 10 px while the middle stays in
    // place.
    body.setNodePosition(0, {-5, 0}, true);
    body.setNodePosition(1, {105, 0}, true);

    std::vector<float> crossings;
    float before = 10;
    for (int frame = 1; frame < 120; ++frame) {
        body.step(kFrame);
        const float stretch = positionOf(body, 1).x - positionOf(body, 0).x - 100;
        // A change of sign marks a crossing, and a straight line between the two frames gives its
        // time. With a stretch of 2 before and -1 at frame 10, the crossing lies at 10 - 1/3
        // frames.
        if (stretch * before < 0) crossings.push_back((float(frame) - stretch / (stretch - before)) / 60);
        before = stretch;
    }
    // A swing crosses zero twice, so the first and the fifth crossing are two whole swings apart.
    ASSERT_GE(crossings.size(), 5u);
    EXPECT_NEAR(crossings[4] - crossings[0], 1, 0.03);  // two swings of 0.5 s
}

TEST(XpbdBody, aBendPushesItsCentreBackOverTheLine) {
    for (const float start : {-3.0f, 3.0f}) {
        XpbdBend bend;
        bend.a = 0;
        bend.b = 1;
        bend.centre = 2;
        // The ends are already this far apart, so only the side of the centre is left to correct.
        bend.restDistance = 100;
        bend.side = 1;
        XpbdParts parts;
        parts.settings.gravityY = 0;
        parts.settings.substeps = 1;
        parts.nodes = {nodeAt(0, 0), nodeAt(100, 0), nodeAt(50, start)};
        parts.bends = {bend};
        XpbdBody body(parts);
        body.step(kFrame);
        // From -3 the push is 3 / 1.5 = 2, as the ends count a quarter each and the centre counts
        // one. The centre rises by 2 to -1 and both ends sink by 1 to -1, which puts it on the
        // line. From +3 nothing may move at all.
        const float above = positionOf(body, 2).y - (positionOf(body, 0).y + positionOf(body, 1).y) / 2;
        if (start < 0)
            EXPECT_NEAR(above, 0, 1e-5);
        else
            EXPECT_EQ(above, 3);
    }
}

TEST(XpbdBody, displacementsAreMeasuredFromTheTargets) {
    // Node 0 has no anchor and is measured from its rest position, node 1 from the first of its
    // two anchors. The pinned node 2 reports zero although it was moved.
    XpbdBody body = bodyOf({nodeAt(0, 0), nodeAt(10, 0), nodeAt(20, 0, 0)}, {anchorAt(1, 11, 1), anchorAt(1, 50, 50)});
    body.setNodePosition(0, {3, 4}, true);
    body.setNodePosition(2, {90, 90}, true);
    float out[6];
    EXPECT_EQ(body.displacements(out), 3);
    EXPECT_THAT(out, testing::ElementsAre(3, 4, -1, -1, 0, 0));
}

// --- Driven by a cage ----------------------------------------------------------------------

// A strip of 2 x 3 nodes, the upper two pinned, with its corner at (origin, origin).
XpbdBody strip(float origin = 0) {
    const CageBodySettings settings{16, {1, 2, 0.5f, 10, 5, 1, 6, 0.7f}, 0.2f};
    std::vector<CageNodeSpec> nodes;
    for (int i = 0; i < 6; ++i)
        nodes.push_back(plainNode(origin + float(i % 2) * 40, origin + float(i / 2) * 40, i < 2));
    // Each edge stands in the lists of both its ends. Node 2, for example, owns entries 4 to 6,
    // which are 0, 3 and 4.
    const std::int32_t offsets[] = {0, 2, 4, 7, 10, 12, 14}, neighbours[] = {1, 2, 0, 3, 0, 3, 4, 1, 2, 5, 2, 5, 3, 4};
    return buildFromCage(settings, nodes, {offsets, neighbours}, true);
}

// The shift counts from the rest positions and not from the last targets, so callers that keep
// moving the cage add up x themselves.
std::vector<float> targetsMovedBy(const XpbdBody& body, float x) {
    std::vector<float> targets;
    for (const XpbdNode& node : body.nodes()) targets.insert(targets.end(), {node.rest.x + x, node.rest.y});
    return targets;
}

TEST(DrivenBody, swingsWhileTheCageMovesAndSettlesExactlyOnIt) {
    constexpr float kFarAway = 8000;  // floats are coarse there
    XpbdBody body = strip(kFarAway);
    EXPECT_TRUE(body.stepTargets(kFrame, targetsMovedBy(body, 0).data()));
    EXPECT_EQ(body.settleFactor(), 0);
    float x = 0;
    body.stepTargets(kFrame, targetsMovedBy(body, x += 1).data());
    // One moving frame raises the factor to 1 - exp(-0.208), about 0.19. This factor scales
    // gravity, so a cage that begins to move does not make the body drop at once.
    EXPECT_NEAR(body.settleFactor(), 1 - std::exp(-kFrame / 0.08f), 1e-5);
    for (int frame = 0; frame < 30; ++frame) body.stepTargets(kFrame, targetsMovedBy(body, x += 1).data());
    EXPECT_GT(body.settleFactor(), 0.99f);
    // Pinned nodes take the cage position itself, so even at this distance equality is exact.
    EXPECT_EQ(positionOf(body, 0).x, kFarAway + x);
    EXPECT_GT(positionOf(body, 4).y, kFarAway + 80.5f);  // sags

    const std::vector<float> still = targetsMovedBy(body, x);
    int frames = 0;
    while (body.stepTargets(kFrame, still.data()) && frames < 1000) ++frames;
    EXPECT_LT(frames, 240);
    std::vector<float> rested(12);
    body.positions(rested.data());
    // Exact equality holds because a body that comes to rest is put on its targets, which removes
    // the last fraction of a pixel.
    EXPECT_EQ(rested, still);
}

// A braid: a crooked string on rigid links, held softly.
XpbdBody braid() {
    const CageBodySettings settings{6, {1, 1.4f, 0.5f, 10, 60, 1, 6, 0.7f}, 1};
    std::vector<CageNodeSpec> nodes;
    for (const auto& [x, y] : {std::pair{100, 0}, {105, 150}, {65, 320}, {62, 490}, {100, 650},
                               {95, 800}, {90, 940}, {50, 1090}, {25, 1220}})
        nodes.push_back(plainNode(float(x), float(y), y == 0));
    // The chain gives the end nodes one neighbour and the others two, so the offsets run 0, 1, 3,
    // 5 and so on up to 16.
    std::vector<std::int32_t> offsets{0}, neighbours;
    for (std::int32_t i = 0; i < 9; ++i) {
        if (i > 0) neighbours.push_back(i - 1);
        if (i < 8) neighbours.push_back(i + 1);
        offsets.push_back(std::int32_t(neighbours.size()));
    }
    return buildFromCage(settings, nodes, {offsets, neighbours}, true);
}

TEST(DrivenBody, settlesHoweverUnevenTheFramesAre) {
    // Long and short frames alternate, some far below and some far above 1/60 s. The last pair is
    // even and serves as the plain case.
    for (const auto& [one, other] : {std::pair{0.08f, 0.0015f}, {0.1f, 0.006f}, {0.05f, 0.012f}, {0.1f, 0.0167f}, {0.007f, 0.05f}, {0.0167f, 0.0167f}}) {
        XpbdBody body = braid();
        body.stepTargets(kFrame, targetsMovedBy(body, 0).data());
        const std::vector<float> turned = targetsMovedBy(body, -40);
        float displacements[18] = {};
        EvenSteps steps;
        for (float time = 0; time < 4; time += one + other)
            for (const float frame : {one, other}) {
                // When no step was due, the displacements of the last one stay and are checked
                // again.
                if (steps.advance(body, frame, turned)) body.displacements(displacements);
                // The cage jumps by 40 px once, so 50 leaves room for the lag and a little
                // overshoot but not for a swing that grows.
                EXPECT_THAT(displacements, testing::Each(testing::FloatNear(0, 50))) << one << " " << other;
            }
        EXPECT_THAT(displacements, testing::Each(testing::FloatNear(0, 1))) << one << " " << other;
    }
}

TEST(DrivenBody, swingsOnAfterAHitchAsIfThereHadBeenNone) {
    XpbdBody body = braid(), even = braid();
    EvenSteps steps;
    constexpr int kTip = 8, kHitch = 50, kMissed = 6;  // frames
    for (int frame = 0; frame < kHitch + 20; ++frame) {
        const std::vector<float> targets = targetsMovedBy(even, 150 * std::sin(6 * kFrame * float(frame)));
        even.stepTargets(kFrame, targets.data());
        // The uneven body misses five frames, then receives the time of six at once with only the
        // newest targets. Its tip must still stay within 5 px of the body that saw every frame.
        if (frame > kHitch && frame < kHitch + kMissed) continue;
        steps.advance(body, frame == kHitch + kMissed ? kMissed * kFrame : kFrame, targets);
        EXPECT_LT(lengthOf(positionOf(body, kTip) - positionOf(even, kTip)), 5) << frame;
    }
}

TEST(DrivenBody, theRestShapeFollowsTheCage) {
    XpbdBody body = strip();
    std::vector<float> wide = targetsMovedBy(body, 0);
    // Four floats are one row of two nodes, so this moves the left column only and widens the
    // strip from 40 to 50 px.
    for (std::size_t i = 0; i < wide.size(); i += 4) wide[i] -= 10;
    wide[6] = kNotANumber;  // node 3 stays as it was
    body.stepTargets(kFrame, wide.data());
    EXPECT_EQ(body.links()[0].restLength, 50);
    EXPECT_EQ(body.anchors()[1].target.x, 40);
    EXPECT_EQ(body.anchors()[0].target.x, -10);
    EXPECT_TRUE(std::isfinite(positionOf(body, 3).x));
}

TEST(DrivenBody, aPinnedNodeThatJumpsTeleportsTheBodyUnlessSpeedsAreFree) {
    XpbdBody body = strip();
    body.stepTargets(kFrame, targetsMovedBy(body, 0).data());
    // A jump of 1000 px within one frame is beyond the teleport limit, so the nodes must land
    // exactly on the new targets without any swing.
    const std::vector<float> far = targetsMovedBy(body, 1000);
    EXPECT_TRUE(body.stepTargets(kFrame, far.data()));
    std::vector<float> moved(12);
    body.positions(moved.data());
    EXPECT_EQ(moved, far);
}

TEST(DrivenBody, continuesTheMotionOfTheBodyItReplaces) {
    XpbdBody before = strip();
    // The cage moves 15 px a frame, 900 px/s, which keeps the body swinging but stays below the
    // teleport limit.
    for (int frame = 0; frame < 20; ++frame) before.stepTargets(kFrame, targetsMovedBy(before, 15.0f * frame).data());
    XpbdBody after = strip();
    after.continueFrom(before);
    const std::vector<float> next = targetsMovedBy(before, 15 * 20);
    // Both bodies get the same next targets. They agree only if speeds and the memory of the last
    // targets were carried over, not just positions.
    before.stepTargets(kFrame, next.data());
    after.stepTargets(kFrame, next.data());
    for (int i = 0; i < 6; ++i) {
        EXPECT_NEAR(positionOf(after, i).x, positionOf(before, i).x, 0.01) << i;
        EXPECT_NEAR(positionOf(after, i).y, positionOf(before, i).y, 0.01) << i;
    }

    // After this no speed and no sag may remain: a step on unmoved targets leaves the lower node
    // exactly at its rest position.
    after.returnToRest();
    after.stepTargets(kFrame, targetsMovedBy(after, 0).data());
    EXPECT_EQ(positionOf(after, 4).x, 0);
    EXPECT_EQ(positionOf(after, 4).y, 80);
}

TEST(DrivenBody, allocatesNothingPerFrame) {
    if (!kCountsAllocations) GTEST_SKIP() << "the sanitizers count allocations themselves";
    XpbdBody body = strip();
    std::vector<float> targets = targetsMovedBy(body, 0), out(12);
    const long before = allocationCount;
    // Building the body has allocated already, so a count of zero would mean that the counter is
    // not working and the test proves nothing.
    EXPECT_GT(before, 0);
    for (int frame = 0; frame < 100; ++frame) {
        // The height of node 2 changes in every frame, which keeps the body awake and on the full
        // path of a step.
        targets[5] += 1;
        body.stepTargets(kFrame, targets.data());
        body.displacements(out.data());
    }
    EXPECT_EQ(allocationCount, before);
}

}  // namespace
}  // namespace Vantor::Core
