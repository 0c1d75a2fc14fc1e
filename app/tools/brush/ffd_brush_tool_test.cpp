/*
 * Plays whole strokes on a cage of four points and checks where the points end up, how many undo
 * steps are left and what remains after a tool change or a cancel. Each case opens a session of
 * its own for one brush mode, sends it pointer events as the canvas would, and then reads the cage
 * back.
 */
#include "app/tools/brush/ffd_brush_tool.h"

#include <cmath>

#include <gmock/gmock.h>

#include "app/tools/common/tool_session_testing.h"

namespace quillo {
namespace {

struct BrushSession : ToolSession<FfdBrushTool> {
    explicit BrushSession(BrushMode mode) : ToolSession(AppTool::inverseBrush) {
        tool.setSettings({.mode = mode, .radius = 40, .strength = 0.25, .damping = 0.05});
    }
    QPointF point(int index) { return cage().deformedPoint(index); }
};

TEST(Brush, GrabsTheDrawing) {
    BrushSession session(BrushMode::grab);
    EXPECT_TRUE(session.tool.hasBasis()) << "made when the tool was chosen";
    // A click without a move has nothing to drag, so it must leave no undo step.
    session.click({20, 20});
    EXPECT_EQ(session.steps(), 0u);
    session.drag({20, 20}, {{25, 20}, {30, 20}});
    EXPECT_GT(session.point(0).x(), 22);
    EXPECT_LT(std::abs(session.point(2).x() - 80), session.point(0).x() - 20);
    EXPECT_EQ(session.steps(), 1u);
    session.commands.undo();
    EXPECT_TRUE(session.cage().isAtRest());
}

TEST(Brush, PullsHandlesToItsMiddleAndNotBeyond) {
    BrushSession session(BrushMode::pull);
    // Twenty clicks at one place would show an overshoot: the point has to settle at 20.1.
    for (int i = 0; i < 20; ++i) session.click({20.1, 20});
    EXPECT_NEAR(session.point(0).x(), 20.1, 1e-6);
    BrushSession pushing(BrushMode::push);
    pushing.click({30, 20});
    EXPECT_LT(pushing.point(0).x(), 20);
    // From (30, 20) to (80, 80) is about 78 pixels, outside the radius of 40, so this point must
    // not move at all.
    EXPECT_EQ(pushing.point(2), QPointF(80, 80));
}

TEST(Brush, LeavesTheTurnOfAPerformerOutOfTheDrawing) {
    for (const BrushMode mode : {BrushMode::grab, BrushMode::push}) {
        std::vector<QPointF> drawn[2];
        for (const bool isTurned : {false, true}) {
            BrushSession session(mode);
            session.tool.press({{30, 20}});
            // The rig shifts all points by 4 between press and move; the cage's own deltas must
            // come out the same as without it.
            if (isTurned) session.document.part<MeshStore>().followRig("cage", std::vector<QPointF>(4, {4, 0}));
            session.tool.move({{40, 20}});
            session.tool.release({{40, 20}});
            drawn[isTurned] = session.cage().ownDeltas();
        }
        EXPECT_EQ(drawn[0], drawn[1]);
        // Without this, two strokes that did nothing would pass as equal.
        EXPECT_NE(drawn[0], std::vector<QPointF>(4));
    }
}

TEST(Brush, AnotherToolKeepsTheStroke) {
    BrushSession session(BrushMode::push);
    session.tool.press({{30, 20}});
    session.choice.set(AppTool::select);
    EXPECT_FALSE(session.cage().isAtRest());
    EXPECT_EQ(session.steps(), 1u);
}

TEST(Brush, EscapeTakesTheStrokeBack) {
    BrushSession session(BrushMode::push);
    session.tool.press({{30, 20}});
    session.tools.cancelEdits();
    // A release after the cancel must not commit anything.
    session.tool.release({{30, 20}});
    EXPECT_TRUE(session.cage().isAtRest());
    EXPECT_EQ(session.steps(), 0u);
}

}  // namespace
}  // namespace quillo
