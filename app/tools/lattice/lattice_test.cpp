/*
 * Checks the grid's arithmetic by itself first, then the tool as a whole: a session draws lassos
 * and drags handles on the canvas, and the tests read back the cage's deltas, the number of undo
 * steps and the modified mark. A lasso has to open a grid before a drag can grip one of its
 * handles, so most tool tests start with lasso().
 */
#include <gmock/gmock.h>

#include "app/document/project/document_file_state.h"
#include "app/tools/common/tool_session_testing.h"
#include "app/tools/lattice/lattice_warp_tool.h"

namespace quillo {
namespace {

using Handle = WarpGrid::Handle;

TEST(WarpGrid, ChangesNothingAtFirst) {
    const WarpGrid grid(QRectF(10, 20, 60, 40), 3, 5);
    // The last pair falls inside a cell: 0.13 * 4 = 0.52 lies in column cell 0, and 0.77 * 2 =
    // 1.54 in row cell 1.
    for (const auto& [u, v] : {std::pair(0.0, 0.0), {0.5, 0.5}, {1.0, 1.0}, {0.13, 0.77}}) {
        const QPointF place = grid.evaluatePoint(u, v);
        EXPECT_NEAR(place.x(), 10 + 60 * u, 1e-9);
        EXPECT_NEAR(place.y(), 20 + 40 * v, 1e-9);
    }
}

TEST(WarpGrid, BringsHandlesToThePointer) {
    WarpGrid grid(QRectF(0, 0, 100, 100), 3, 3);
    // The moves add up on one grid, so each tangent is set from wherever its node stands by then.
    for (const Handle& handle : grid.handles()) {
        grid.moveTo(handle, {33, 44});
        EXPECT_NEAR(grid.placeOf(handle).x(), 33, 1e-9);
        EXPECT_NEAR(grid.placeOf(handle).y(), 44, 1e-9);
    }
    WarpGrid bent(QRectF(0, 0, 100, 100), 3, 3);
    bent.moveTo({Handle::Kind::Node, 1, 1}, {60, 50});
    // Half of a grid of three lines falls exactly on the middle one, so the node alone decides the
    // place.
    EXPECT_EQ(bent.evaluatePoint(0.5, 0.5), QPointF(60, 50));
    EXPECT_EQ(bent.evaluatePoint(0, 0.5), QPointF(0, 50));
}

struct LatticeSession : ToolSession<LatticeWarpTool> {
    LatticeSession() : ToolSession(AppTool::lattice) {}
    // Press and three moves give four points, the least that the tool takes.
    void lasso() { drag({0, 0}, {{100, 0}, {100, 100}, {0, 100}}); }
};

TEST(Lattice, BendsTheDrawingAsOneStep) {
    LatticeSession session;
    session.drag({0, 0}, {{100, 0}, {100, 100}});
    EXPECT_FALSE(session.tool.isDeforming()) << "too short a lasso";
    // Five points are enough, but the two slivers they enclose have an area of 25 each, far too
    // thin.
    session.drag({0, 0}, {{25, 26}, {50, 50}, {75, 74}, {100, 100}});
    EXPECT_FALSE(session.tool.isDeforming()) << "a straight drag";
    session.drag({0, 0}, {{100, 100}, {100, 0}, {0, 100}});
    EXPECT_TRUE(session.tool.isDeforming()) << "an eight holds two loops";
    session.tool.undo();
    session.lasso();
    ASSERT_TRUE(session.tool.isDeforming());
    // Both drags happen in the same open edit, hence the single step further down.
    session.drag({0, 0}, {{-10, -10}});
    session.drag({100, 0}, {{110, 0}});
    EXPECT_FALSE(session.cage().isAtRest());
    session.tool.edit().commit();
    EXPECT_FALSE(session.tool.isDeforming());
    EXPECT_EQ(session.steps(), 1u);
    session.commands.undo();
    EXPECT_TRUE(session.cage().isAtRest());
}

TEST(Lattice, MovesTheHandlesThemselvesAndCanBeTakenBack) {
    LatticeSession session;
    session.tool.setApplyMode(LatticeApplyMode::direct);
    session.tool.setSize(9, 1);
    EXPECT_EQ(session.tool.rows(), 8);
    session.tool.setSize(3, 3);
    session.lasso();
    // With three lines over 100 pixels, the middle node stands at (50, 50).
    session.drag({50, 50}, {{60, 50}});
    const auto deltas = session.cage().controlDeltas();
    EXPECT_GT(deltas[0].x(), 0);
    EXPECT_LT(deltas[0].x(), 10);
    session.tool.setSize(4, 4);
    EXPECT_TRUE(session.cage().isAtRest()) << "a fresh grid";
    // Four lines stand 33.3 apart, so this grips an inner node of the new grid.
    session.drag({33.3, 33.3}, {{40, 40}});
    EXPECT_FALSE(session.cage().isAtRest());
    session.tool.edit().cancel();
    EXPECT_TRUE(session.cage().isAtRest());
    EXPECT_EQ(session.steps(), 0u);

    session.lasso();
    session.drag({33.3, 33.3}, {{40, 40}});
    const auto bent = session.cage().controlDeltas();
    session.tool.press({{40, 40}});
    session.tool.move({{90, 90}});
    EXPECT_NE(session.cage().controlDeltas(), bent);
    session.tools.cancelEdits();  // in the middle of the drag, which goes on
    // The cancel dropped the grip, so the rest of the drag must leave the cage alone.
    session.tool.move({{0, 90}});
    session.tool.release({{0, 90}});
    EXPECT_EQ(session.cage().controlDeltas(), bent);
    session.tools.cancelEdits();
    EXPECT_TRUE(session.cage().isAtRest());
    EXPECT_FALSE(session.tool.isDeforming());
}

TEST(Lattice, CountsAsAChangeWhileItIsOpen) {
    LatticeSession session;
    auto& files = session.document.part<DocumentFileState>();
    files.markSaved();
    session.lasso();
    // Opening a grid writes no deltas, so the document still counts as saved.
    EXPECT_FALSE(files.isModified());
    session.drag({0, 0}, {{-10, -10}});
    EXPECT_TRUE(files.isModified());
    files.markSaved();
    session.tool.edit().cancel();
    // Cancelling changes the cage back from what was saved, which is a change as well.
    EXPECT_TRUE(files.isModified()) << "an autosave has the grid";
}

TEST(Lattice, LeavesUndoOfWhatItBentToTheDocument) {
    LatticeSession session;
    session.lasso();
    EXPECT_TRUE(session.tool.undo()) << "nothing is bent yet";
    EXPECT_FALSE(session.tool.isDeforming());
    session.lasso();
    EXPECT_TRUE(session.tool.redo()) << "no other layer changes meanwhile";
    for (const QPointF node : {QPointF(0, 0), QPointF(100, 0), QPointF(100, 100)}) session.drag(node, {node * 1.1});
    const std::vector<QPointF> bent = session.cage().controlDeltas();
    // False hands the undo on to the document, which takes back all the drags in one go.
    EXPECT_FALSE(session.tool.undo());
    session.commands.undo();
    EXPECT_TRUE(session.cage().isAtRest());
    EXPECT_FALSE(session.tool.redo());
    session.commands.redo();
    EXPECT_EQ(session.cage().controlDeltas(), bent);
}

TEST(Lattice, IsDoneWhenTheArtistGoesOn) {
    LatticeSession session;
    const std::function<void()> ways[] = {
        [&] { session.commands.commitOpenEdits(); },  // as another edit, Save and a change of document do
        [&] { session.choice.set(AppTool::select); },
    };
    for (const auto& goOn : ways) {
        // The round before may have ended in another tool.
        session.choice.set(AppTool::lattice);
        session.lasso();
        session.drag({0, 0}, {{-10, -10}});
        goOn();
        EXPECT_FALSE(session.tool.isDeforming());
        // deactivated() cancels an open edit, so the bend survives a change of tool only if it is
        // committed before that.
        EXPECT_FALSE(session.cage().isAtRest());
        EXPECT_EQ(session.steps(), 1u);
        session.commands.undo();
        EXPECT_TRUE(session.cage().isAtRest());
    }
}

}  // namespace
}  // namespace quillo
