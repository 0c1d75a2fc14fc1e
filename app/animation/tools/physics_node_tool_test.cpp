/*
 * Drives the physics tool through press, move and release in a test session that already holds a
 * cage, then compares where the node stands and how many undo steps were made. The first test
 * reads the stored point from the document, the other two the position the editor works out with
 * the cage applied, which is why those allow a tiny rounding error.
 */
#include "app/animation/tools/physics_node_tool.h"

#include <gtest/gtest.h>

#include "app/animation/model/physics_model_store.h"
#include "app/animation/physics/physics_editor.h"
#include "app/tools/common/tool_session_testing.h"

namespace quillo {
namespace {

TEST(PhysicsNodeTool, ADragThatWasTakenBackIsOver) {
    ToolSession<PhysicsNodeTool> session(AppTool::physics);
    session.context.part<PhysicsEditor>().addNode({50, 50});
    const auto place = [&] {
        return session.document.part<PhysicsModelStore>().modelOfLayer(CagedLayer::kLayer)->nodes.front().point;
    };
    session.tool.press({{50, 50}});
    session.tool.move({{70, 50}});
    EXPECT_EQ(place(), QPointF(70, 50));
    session.tools.cancelEdits();
    // The drag ended with the cancel, so this move and release must leave the node at its restored
    // place.
    session.tool.move({{90, 50}});
    session.tool.release({{90, 50}});
    EXPECT_EQ(place(), QPointF(50, 50));

    session.tool.press({{5, 5}, Qt::ShiftModifier});
    session.tools.cancelEdits();  // its release never comes
    // The press left without a release must not turn this drag into a rectangle.
    session.drag({50, 50}, {{60, 50}});
    EXPECT_EQ(place(), QPointF(60, 50));
    // One step for adding the node and one for the last drag; the cancelled gestures leave none.
    EXPECT_EQ(session.steps(), 2u);
}

TEST(PhysicsNodeTool, ANodeStaysWhereItWasDraggedHoweverItsCageStands) {
    ToolSession<PhysicsNodeTool> session(AppTool::physics);
    const auto& editor = session.context.part<PhysicsEditor>();
    const auto place = [&] { return editor.nodePosition(*editor.model(), 0); };
    const auto expectAt = [&](QPointF expected, const char* when) {
        EXPECT_NEAR(place().x(), expected.x(), 1e-9) << when;
        EXPECT_NEAR(place().y(), expected.y(), 1e-9) << when;
    };
    session.context.part<PhysicsEditor>().addNode({50, 50});
    const auto headMovesTo = [&](double x) {
        session.document.part<MeshStore>().followRig("cage", std::vector<QPointF>(4, {x, 0}));
    };
    headMovesTo(20);
    expectAt({70, 50}, "it hangs on the cage");
    session.drag({70, 50}, {{90, 50}, {90, 60}});
    expectAt({90, 60}, "released");
    // The node was dropped at 90 while the cage stood 20 to the right, so with the cage back at
    // rest it is expected at 70.
    headMovesTo(0);
    expectAt({70, 60}, "with the head ahead");
    session.commands.undo();
    expectAt({50, 50}, "undone");
}

TEST(PhysicsNodeTool, AHeadThatMovesDoesntTakeANodeFromTheHand) {
    ToolSession<PhysicsNodeTool> session(AppTool::physics);
    const auto& editor = session.context.part<PhysicsEditor>();
    session.context.part<PhysicsEditor>().addNode({20, 50});
    const auto headTurns = [&](double x) {  // only the left side moves
        session.document.part<MeshStore>().followRig("cage", {{x, 0}, {}, {}, {x, 0}});
    };
    headTurns(20);
    session.drag({23, 50}, {{80, 50}, {23, 50}});
    EXPECT_EQ(session.steps(), 1u) << "it was brought back";

    headTurns(0);
    session.tool.press({{20, 50}});
    // The cage changes between the moves, so an error made in converting the pointer's place would
    // add up over the ten rounds.
    for (int nod = 0; nod < 10; ++nod) {
        headTurns(20);
        session.tool.move({{80, 50}});
        headTurns(0);
        session.tool.move({{30, 50}});
    }
    session.tool.release({{30, 50}});
    EXPECT_NEAR(editor.nodePosition(*editor.model(), 0).x(), 30, 1e-9);
}

}  // namespace
}  // namespace quillo
