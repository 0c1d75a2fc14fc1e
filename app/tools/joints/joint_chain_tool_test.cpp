/*
 * Drives the joint tool through clicks and drags and checks the rig, the cage and the undo steps
 * that come of them. Every test starts from the same chain: joint 0 at (50, 0), joint 1 at (50,
 * 50) and joint 2 at (50, 90). The phase set before a gesture decides what it does, so the same
 * drag turns a joint when idle and lassoes cage points when binding. Gestures have to start where
 * a joint is shown at that moment, which after a turn or a shifted preview is no longer its first
 * place.
 */
#include "app/tools/joints/joint_chain_tool.h"

#include <gmock/gmock.h>

#include "app/rig/model/poses/own_shape.h"
#include "app/tools/common/tool_session_testing.h"

namespace quillo {
namespace {

using testing::ElementsAre;

struct JointSession : ToolSession<JointChainTool> {
    JointRigStore& rigs = document.part<JointRigStore>();

    // The first click needs the placeAnchor phase to start a rig. The two after it hang further
    // joints without the phase being set again here, so joint 2 ends up selected.
    JointSession() : ToolSession(AppTool::rotation) {
        rigs.setPhase(RotationToolPhase::placeAnchor);
        for (const QPointF place : {QPointF(50, 0), QPointF(50, 50), QPointF(50, 90)}) click(place);
    }
    const JointRig& rig() const { return rigs.rigs().begin()->second; }
};

// Turns are held as angles, so places come back with rounding errors.
void expectNear(QPointF a, QPointF b) {
    EXPECT_NEAR(a.x(), b.x(), 1e-6);
    EXPECT_NEAR(a.y(), b.y(), 1e-6);
}

TEST(JointChain, GrowsFromItsAnchor) {
    JointSession session;
    EXPECT_EQ(session.rig().joints.size(), 3u);
    EXPECT_EQ(session.rig().joint(2)->parent, 1);
    EXPECT_THAT(session.tool.selectedJoints(), ElementsAre(2));
    session.commands.undo();
    EXPECT_THAT(session.tool.selectedJoints(), ElementsAre(1)) << "the next joint hangs on the one before";
    session.commands.redo();

    // The click falls on joint 1 and selects it instead of laying a fourth one. Joint 2 hangs on
    // it, so the delete leaves one joint of three.
    session.click({50, 50});
    EXPECT_TRUE(session.tool.deleteSelection());
    EXPECT_EQ(session.rig().joints.size(), 1u);
    session.click({50, 0});
    session.tool.deleteSelection();
    EXPECT_TRUE(session.rigs.rigs().empty());
    // Each delete was one step: the first undo brings back the anchor, the second the two joints
    // below it.
    session.commands.undo();
    session.commands.undo();
    EXPECT_EQ(session.rig().joints.size(), 3u);
}

TEST(JointChain, LetsGoOfItsJointsWhenALayerIsChosen) {
    JointSession session;
    const int layer = session.rig().layerId;
    session.document.selection.select(layer);
    EXPECT_THAT(session.tool.selectedJoints(), ElementsAre(2)) << "the chain goes on";
    session.rigs.setPhase(RotationToolPhase::idle);
    session.document.selection.select(layer);
    EXPECT_FALSE(session.tool.deleteSelection()) << "Delete means the layer now";
    session.click({50, 90});
    session.rigs.setPhase(RotationToolPhase::placing);

    session.add(std::make_unique<ImageLayer>(LayerFields{.id = 8, .width = 50, .height = 50, .x = 150}, true));
    session.document.selection.select(8);
    EXPECT_FALSE(session.tool.deleteSelection());
    EXPECT_EQ(session.rigs.phase(), RotationToolPhase::idle) << "the next click would go on with the chain";
    // Takes back joint 2 of the first chain, which selects its parent although layer 8 is the
    // chosen one. The tool must disregard that joint, or Delete would reach into a layer that is
    // not selected.
    session.commands.undo();
    EXPECT_FALSE(session.tool.deleteSelection()) << "of a joint that came back on the other layer";
    EXPECT_EQ(session.rig().joints.size(), 2u);
    session.tool.takesClick({{170, 20}});
    EXPECT_EQ(session.rigs.rigs().size(), 2u);
    EXPECT_EQ(session.rig().joints.size(), 2u);
}

TEST(JointChain, LeavesAPressWithShiftToTheSelectionUnlessItIsActive) {
    JointSession session;
    session.choice.set(AppTool::select);
    EXPECT_TRUE(session.tool.claims({{50, 50}}));
    EXPECT_FALSE(session.tool.claims({{50, 50}, Qt::ShiftModifier}));
}

TEST(JointChain, TurnsTheCagePointsThatAreBoundToIt) {
    JointSession session;
    session.rigs.setPhase(RotationToolPhase::idle);
    // Picked before the phase changes, because bindings go to the selected joint: the lasso fills
    // the entry of joint 1.
    session.click({50, 50});
    session.rigs.setPhase(RotationToolPhase::binding);
    session.drag({10, 70}, {{90, 70}, {90, 95}, {10, 95}});  // around the lower two points of the cage
    EXPECT_EQ(session.rig().bindings.at(1).size(), 2u);
    session.click({80, 80});
    session.click({80, 80});  // off and on again
    EXPECT_EQ(session.rig().bindings.at(1).size(), 2u);
    session.click({50, 90});
    EXPECT_THAT(session.tool.selectedJoints(), ElementsAre(2)) << "the next joint to bind to";

    session.rigs.setPhase(RotationToolPhase::idle);
    const std::size_t before = session.steps();
    // The way from the centre to joint 1 goes from (0, 50) to (-50, 0), so an offset (x, y)
    // becomes (-y, x). The cage point at (80, 80) has the offset (30, 80), which becomes (-80, 30)
    // and lands on (-30, 30). Point 0 is not bound and stays.
    session.drag({50, 50}, {{20, 40}, {0, 0}});  // a quarter about (50, 0)
    expectNear(session.rig().jointPosition(1), {0, 0});
    expectNear(session.cage().deformedPoint(2), {-30, 30});
    expectNear(session.cage().deformedPoint(0), {20, 20});
    EXPECT_EQ(session.steps(), before + 1);
    session.commands.undo();
    EXPECT_TRUE(session.cage().isAtRest());

    // No release follows: a change of tool in the middle of a turn has to put back both the cage
    // and the joint.
    session.tool.press({{50, 50}});
    session.tool.move({{0, 0}});
    session.choice.set(AppTool::select);
    EXPECT_TRUE(session.cage().isAtRest());
    expectNear(session.rig().jointPosition(1), {50, 50});
}

TEST(JointChain, BindsPointsWhereTheyStandOnATurnedChain) {
    JointSession session;
    session.rigs.setPhase(RotationToolPhase::idle);
    session.drag({50, 50}, {{0, 0}});
    session.rigs.setPhase(RotationToolPhase::binding);
    session.click({20, 20});
    session.rigs.setPhase(RotationToolPhase::idle);
    // The drag ends where it began, so the chain does not turn. Point 0 would still jump if its
    // rest place had been taken as though the chain were straight.
    session.drag({0, 0}, {{1, -5}, {0, 0}});
    expectNear(session.cage().deformedPoint(0), {20, 20});
}

/// Whichever joint they went with before.
TEST(JointChain, StaysWhereItIsWhenPointsAreBoundAnew) {
    for (const bool isUndone : {false, true}) {
        SCOPED_TRACE(isUndone);
        JointSession session;
        const auto bindLowerPointsTo = [&](QPointF joint) {
            session.rigs.setPhase(RotationToolPhase::idle);
            session.click(joint);
            session.rigs.setPhase(RotationToolPhase::binding);
            session.drag({10, 70}, {{90, 70}, {90, 95}, {10, 95}});
        };
        session.rigs.setPhase(RotationToolPhase::idle);
        session.drag({50, 50}, {{0, 0}});
        bindLowerPointsTo({50, 0});
        if (isUndone) {
            session.commands.undo();
            EXPECT_TRUE(session.rigs.restPositions().empty());
        }
        // In the first round joint 0 holds the points already and joint 1 takes over as their
        // carrier; in the second they are bound for the first time. Both have to end alike.
        bindLowerPointsTo({0, 0});
        EXPECT_EQ(session.rig().bindings.at(1).size(), 2u);

        session.rigs.setPhase(RotationToolPhase::idle);
        session.click({50, 0});
        // Turning back makes (x, y) into (y, -x): the offset (30, 80) becomes (80, -30), so the
        // point that stayed at (80, 80) through the binding goes to (130, -30).
        session.drag({0, 0}, {{50, 50}});
        EXPECT_THAT(session.tool.selectedJoints(), ElementsAre(1));
        expectNear(session.cage().deformedPoint(2), {130, -30});
    }
}

TEST(JointChain, StandsWhereItsLayerIsShown) {
    JointSession session;
    // Writes the cage's own deltas plus a shift, x and y in turn. This is a snapshot, so a later
    // change of the cage does not show in it.
    const auto show = [&](QPointF way) {
        std::vector<float>& shown = session.liveRig.cageDeltas;
        shown.clear();
        for (const QPointF delta : session.cage().controlDeltas())
            shown.insert(shown.end(), {float(delta.x() + way.x()), float(delta.y() + way.y())});
    };
    for (const bool isBound : {false, true}) {
        SCOPED_TRACE(isBound);
        session.rigs.setPhase(RotationToolPhase::idle);
        // Clears the shift of the round before, without which joint 1 would not be found at (50,
        // 50).
        show({});
        session.click({50, 50});
        if (isBound) {
            session.rigs.setPhase(RotationToolPhase::binding);
            session.drag({10, 70}, {{90, 70}, {90, 95}, {10, 95}});
            session.rigs.setPhase(RotationToolPhase::idle);
        }
        show({100, 0});  // a turned head, a clip that plays
        session.click({150, 90});
        EXPECT_THAT(session.tool.selectedJoints(), ElementsAre(2));
        session.rigs.setPhase(RotationToolPhase::placing);
        session.click({150, 120});
        expectNear(session.rig().joints.rbegin()->second.rest, {50, 120});
        session.commands.undo();

        session.rigs.setPhase(RotationToolPhase::idle);
        session.drag({150, 50}, {{120, 40}, {100, 0}});  // a quarter about (150, 0)
        expectNear(session.rig().jointPosition(1), {0, 0});
        expectNear(session.cage().deformedPoint(2), isBound ? QPointF(-30, 30) : QPointF(80, 80));
        session.commands.undo();
        EXPECT_TRUE(session.cage().isAtRest());
    }
}

/// A key of a clip shows the layer as it was before its joints were turned.
TEST(JointChain, GoesWithTheCageWhereverTheJointsWouldHaveIt) {
    JointSession session;
    session.rigs.setPhase(RotationToolPhase::idle);
    session.click({50, 50});
    session.rigs.setPhase(RotationToolPhase::binding);
    session.drag({10, 10}, {{90, 10}, {90, 95}, {10, 95}});
    session.rigs.setPhase(RotationToolPhase::idle);
    session.drag({50, 50}, {{20, 40}, {0, 0}});
    // Four zero points put the cage back at rest, so the next drag has to find joint 1 at (50, 50)
    // and not at (0, 0), where the first turn took it.
    setKeptShape(session.document, CagedLayer::kLayer, {.own = std::vector<QPointF>(4)});

    session.drag({50, 50}, {{20, 40}, {0, 0}});
    EXPECT_THAT(session.tool.selectedJoints(), ElementsAre(1));
    expectNear(session.cage().deformedPoint(2), {-30, 30});
    session.commands.undo();
    EXPECT_TRUE(session.cage().isAtRest());
}

}  // namespace
}  // namespace quillo
