/*
 * Drives the cage tool and its panel through a real session and checks the document after each
 * gesture. A fixture supplies a layer that already has a four-point cage, plus helpers that click
 * out shapes, put a ring in the store or select points. Clicks and drags go into the tool's draft
 * while it builds, and otherwise into the stored cage. Two histories meet here: the tool's own
 * undo and redo return whether they took the key, and the session's command history holds what was
 * committed or left behind. Many tests therefore depend on the exact order of undo and redo calls,
 * and on the state the previous check left.
 */
#include "app/tools/cage/cage_builder_tool.h"

#include <gmock/gmock.h>

#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/context/mirror_switch.h"
#include "app/rig/commands/cage_retrofit_service.h"
#include "app/rig/ffd/engine_cage_fitter.h"
#include "app/rig/mesh/mesh_notices.h"
#include "app/rig/mesh/mesh_snapshot.h"
#include "app/rig/mesh/remesh_service.h"
#include "app/tools/cage/cage_section.h"
#include "app/tools/common/tool_session_testing.h"
#include "app/ui/kit/panel_testing.h"
#include "app/ui/kit/tool_card.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
constexpr int kLayer = CagedLayer::kLayer;

// The member order matters: the fitter has to exist before the service that takes it, and both are
// built before the constructor's body lends that service to the context.
struct CageSession : ToolSession<CageBuilderTool> {
    EngineCageFitter fitter{document, engine, bases};
    CageRetrofitService retrofit{document, fitter};
    MeshStore& cages = document.part<MeshStore>();

    CageSession() : ToolSession(AppTool::ffd) { context.parts.lend(retrofit); }
    // Goes straight to the click handler, without press or release, and ignores its answer. A
    // place that hits an existing node joins to it, so repeating the first place closes the shape.
    void chain(std::initializer_list<QPointF> places) {
        for (const QPointF& place : places) tool.takesClick({place});
    }
    /// A ring of points, 20 apart along a line.
    void putRing(int count, std::set<int> breakpoints) {
        std::vector<QPointF> points;
        std::vector<CageEdge> edges;
        for (int i = 0; i < count; ++i) {
            points.emplace_back(20 * i, i % 2 ? 60 : 20);
            // The modulo closes the ring: with 8 points the last edge is {7, 0}.
            edges.push_back({i, (i + 1) % count});
        }
        cages.putCage(Cage("cage", kLayer, points, edges, std::move(breakpoints), {}));
    }
    /// Each point has two neighbours.
    bool isRing() {
        // Counts how many edge ends meet at each point. An open end would count 1 and a branch 3,
        // so a lost or doubled line shows up.
        std::vector<int> ends(std::size_t(cage().pointCount()));
        for (const CageEdge& edge : cage().edges())
            for (const int end : edge) ++ends[std::size_t(end)];
        return std::ranges::all_of(ends, [](int count) { return count == 2; });
    }
    void selectPoints(std::initializer_list<int> points) {
        OrderedSet<CageNodeRef> refs;
        for (const int point : points) refs.insert({kLayer, point});
        document.selection.setPoints(refs, {});
    }
};

TEST(CageBuilder, DrawsACageNodeByNode) {
    CageSession session;
    session.cages.clear();
    session.tool.startNew();
    EXPECT_FALSE(session.tool.hasDraft());
    // The fourth click lands on node 0, so it adds the edge {2, 0} and no fourth node.
    session.chain({{10, 10}, {90, 10}, {50, 90}, {10, 10}});
    EXPECT_TRUE(session.tool.hasDraft());
    EXPECT_EQ(session.tool.build().edges, (std::vector<CageEdge>{{0, 1}, {1, 2}, {2, 0}}));
    // The press is 5 to the right of the node at (50, 90), and that offset is kept: the pointer
    // ends at (55, 80), the node at (50, 80).
    session.drag({55, 90}, {{55, 80}});
    EXPECT_EQ(session.tool.build().nodes[2], QPointF(50, 80));
    // Picking a node is no step of its own: the undo that follows takes back the drag before it.
    session.click({10, 10});
    EXPECT_TRUE(session.tool.undo());
    EXPECT_EQ(session.tool.build().nodes[2], QPointF(50, 90));
    EXPECT_TRUE(session.tool.redo());
    EXPECT_EQ(session.tool.build().nodes[2], QPointF(50, 80));
    // With nothing left to redo the tool still takes the key, so the document's history can't move
    // under the draft.
    EXPECT_TRUE(session.tool.redo()) << "no other layer changes meanwhile";
    EXPECT_TRUE(session.tool.undo());

    // The build remembers its own layer, so the commit needs no selection.
    session.document.selection.select(std::nullopt);  // what is drawn stays on its layer
    session.tool.commitBuild();
    ASSERT_TRUE(session.cages.firstCageOfLayer(kLayer));
    EXPECT_EQ(session.cage().pointCount(), 3);
    EXPECT_FALSE(session.tool.isBuilding());
    session.document.selection.select(kLayer);
    session.tool.startEditing();
    EXPECT_FALSE(session.tool.hasDraft()) << "it is as it was";
    session.drag({50, 90}, {{50, 80}});
    EXPECT_TRUE(session.tool.hasDraft());
    session.tool.cancelBuild();
    EXPECT_FALSE(session.tool.hasDraft());
    // Without a draft the tool declines the key. The next undo goes to the document and removes
    // the committed cage as one step.
    EXPECT_FALSE(session.tool.undo());
    session.commands.undo();
    EXPECT_FALSE(session.cages.firstCageOfLayer(kLayer));
}

TEST(CageBuilder, UndoBringsBackWhatWentWithTheTool) {
    CageSession session;
    session.tool.startNew();
    session.chain({{10, 10}, {90, 10}});
    int told = 0;
    const Subscription notice = session.document.part<MeshNotices>().warning.listen([&](const QString&) { ++told; });
    // Each round leaves with the same draft, since the undo at its end brings that back. Coming
    // back to the tool alone doesn't, and each departure warns once.
    for (const AppTool next : {AppTool::select, AppTool::lattice}) {
        session.choice.set(next);
        EXPECT_FALSE(session.tool.isBuilding());
        session.choice.set(AppTool::ffd);
        EXPECT_FALSE(session.tool.isBuilding());
        session.commands.undo();
        EXPECT_EQ(session.workspace.chosen, AppTool::ffd);
        EXPECT_EQ(session.tool.build().edges, (std::vector<CageEdge>{{0, 1}}));
    }
    EXPECT_EQ(told, 2);
    // The draft came back with its own steps: two undos go from two nodes to one to none, and the
    // third is left to the document.
    EXPECT_TRUE(session.tool.undo());
    EXPECT_EQ(session.tool.build().nodes.size(), 1u);
    EXPECT_TRUE(session.tool.undo());
    EXPECT_FALSE(session.tool.undo()) << "the document's edits before come next";
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(session.tool.redo());
    // Unlike in a fresh build, the key is passed on here, because the document's redo can put the
    // returned draft aside again.
    EXPECT_FALSE(session.tool.redo());
    session.commands.redo();
    EXPECT_FALSE(session.tool.isBuilding());

    session.commands.undo();
    session.chain({{50, 90}});
    // One node drawn since the return is enough for the tool to hold on to the key.
    EXPECT_TRUE(session.tool.redo()) << "what was drawn since isn't put aside";
}

TEST(CageBuilder, WaitsOnTheStageUntilCagesAreDrawnAgain) {
    CageSession session;
    session.tool.startNew();
    session.chain({{10, 10}});
    const Subscription notice = session.document.part<MeshNotices>().warning.listen(
        [](const QString& text) { ADD_FAILURE() << text.toStdString() << ", but nothing is lost"; });
    // Going to the stage only suspends the draft. It returns with the image workspace and this
    // tool, without an undo and without a warning.
    for (const auto& [workspace, tool] : {std::pair(AppMode::stage, AppTool::select), {AppMode::image, AppTool::ffd}}) {
        session.workspace.shown = workspace;
        session.choice.set(tool);
        EXPECT_EQ(session.tool.isBuilding(), tool == AppTool::ffd);
    }
    EXPECT_EQ(session.tool.build().nodes.size(), 1u);

    session.workspace.shown = AppMode::stage;
    session.choice.set(AppTool::select);
    // An undo on the stage leaves the workspace alone. The draft it brings back waits, and shows
    // only when the image workspace and the tool are chosen again.
    session.commands.undo();
    EXPECT_EQ(session.workspace.shown, AppMode::stage);
    EXPECT_FALSE(session.tool.isBuilding());
    session.commands.redo();
    session.commands.undo();
    session.workspace.shown = AppMode::image;
    session.choice.set(AppTool::ffd);
    EXPECT_EQ(session.tool.build().nodes.size(), 1u);
    session.commands.redo();
    EXPECT_FALSE(session.tool.isBuilding());

    session.workspace.shown = AppMode::stage;
    session.commands.undo();
    // The waiting draft belongs to the document it was drawn in, so replacing that document keeps
    // it from being taken up.
    session.document.layers.setDocument(LayerDocument{.width = 400, .height = 300});
    session.choice.set(AppTool::select);
    session.choice.set(AppTool::ffd);
    EXPECT_FALSE(session.tool.isBuilding()) << "it was drawn in another document";
}

TEST(CageBuilder, LeavesBothKeysToTheDocumentWhileItsLayerIsGone) {
    CageSession session;
    session.cages.clear();
    session.tool.startNew();
    session.chain({{10, 10}, {90, 10}});
    // The test owns the layer while it is out of the document. The draft survives this, but both
    // keys are declined until the layer is back.
    auto layer = session.document.layers.takeLayer(kLayer);
    EXPECT_FALSE(session.tool.undo());
    EXPECT_FALSE(session.tool.redo());
    session.document.layers.insertLayer(std::move(layer), std::nullopt, 0);
    EXPECT_EQ(session.tool.build().nodes.size(), 2u);
    EXPECT_TRUE(session.tool.undo());

    layer = session.document.layers.takeLayer(kLayer);
    session.choice.set(AppTool::select);
    session.choice.set(AppTool::ffd);
    // The tool is active again but the layer is still missing, so the draft goes on waiting. Once
    // the layer is back, choosing the tool resumes it with the one node that the undo above had
    // left.
    EXPECT_FALSE(session.tool.isBuilding());
    session.choice.set(AppTool::select);
    session.document.layers.insertLayer(std::move(layer), std::nullopt, 0);
    session.choice.set(AppTool::ffd);
    EXPECT_EQ(session.tool.build().nodes.size(), 1u);
}

TEST(CageBuilder, KeepsAllThatWasDrawn) {
    CageSession session;
    session.cages.clear();
    const auto leave = [&] { session.choice.set(AppTool::select); };
    session.tool.startNew();
    leave();
    // A build that was started but is still empty leaves no step in the history.
    EXPECT_EQ(session.steps(), 0u) << "nothing was drawn";
    session.choice.set(AppTool::ffd);
    session.tool.startNew();
    session.chain({{10, 10}});
    leave();
    session.commands.undo();
    EXPECT_EQ(session.tool.build().nodes.size(), 1u) << "a point without lines";

    session.chain({{90, 10}, {50, 90}});
    // Putting the draft aside again takes it as it is now, with three nodes, and not as it was
    // when the tool was first left.
    session.commands.redo();
    EXPECT_FALSE(session.tool.isBuilding());
    session.commands.undo();
    EXPECT_EQ(session.tool.build().nodes.size(), 3u) << "with what was drawn after it had come back";

    // Cancelling empties the tool, but the redo must not store that emptiness over the three
    // nodes.
    session.tool.cancelBuild();
    session.commands.redo();
    session.commands.undo();
    EXPECT_EQ(session.tool.build().nodes.size(), 3u);
}

TEST(CageBuilder, MirrorsNodesAcrossTheAxis) {
    CageSession session;
    auto& mirror = session.document.part<MirrorSwitch>();
    mirror.on.set(true);
    mirror.centre.set(QPointF(50, 0));
    session.tool.startNew();
    // The axis is at x = 50. The first click is 8 away and snaps onto it, so it gets no partner.
    // The others do: 10 becomes 2 * 50 - 10 = 90, and 20 becomes 80.
    session.chain({{42, 10}, {10, 30}, {20, 80}});
    EXPECT_THAT(session.tool.build().nodes, ElementsAre(QPointF(50, 10), QPointF(10, 30), QPointF(90, 30), QPointF(20, 80), QPointF(80, 80)));
    EXPECT_EQ(session.tool.build().edges, (std::vector<CageEdge>{{0, 1}, {0, 2}, {1, 3}, {2, 4}})) << "closed at the axis";
    // Only the current node (20, 80) goes. Its partner stays and moves from index 4 to 3, which
    // turns the edge {2, 4} into {2, 3}.
    EXPECT_TRUE(session.tool.deleteSelection());
    EXPECT_EQ(session.tool.build().edges, (std::vector<CageEdge>{{0, 1}, {0, 2}, {2, 3}}));
    // A node on the axis takes only the vertical part of a drag, even with the pointer 20 away
    // from the axis.
    session.drag({50, 10}, {{70, 20}});
    EXPECT_EQ(session.tool.build().nodes[0], QPointF(50, 20)) << "stays on the axis";
    // This is 8 across and 6 down from node 0, a distance of 10, which is near enough to pick that
    // node instead of adding one.
    session.chain({{58, 26}});
    EXPECT_EQ(session.tool.build().current, 0) << "the node that is there";
}

TEST(CageBuilder, ClosesTheMirroredOutlineToo) {
    CageSession session;
    auto& mirror = session.document.part<MirrorSwitch>();
    mirror.on.set(true);
    mirror.centre.set(QPointF(50, 0));
    session.tool.startNew();
    // Every click makes a pair, so the left side has the even indices and the right side the odd
    // ones. Closing {4, 0} closes {5, 1} with it.
    session.chain({{10, 10}, {30, 10}, {20, 60}, {10, 10}});
    EXPECT_EQ(session.tool.build().edges, (std::vector<CageEdge>{{0, 2}, {1, 3}, {2, 4}, {3, 5}, {4, 0}, {5, 1}}));

    // The press starts a drag of node 4. After the deletion its partner (80, 60) has index 4, so a
    // drag that went on would pull the wrong node.
    session.tool.press({{20, 60}});
    session.tool.deleteSelection();
    session.tool.move({{25, 65}});  // what is gone isn't dragged on
    EXPECT_EQ(session.tool.build().nodes.back(), QPointF(80, 60));
}

TEST(CageBuilder, ANewOutlineEndsTheDragOfANode) {
    CageSession session;
    const EngineWorkerService workers(builtEnginePath());
    RemeshService remesh(session.context, workers);
    session.context.parts.lend(remesh);
    session.cages.clear();
    session.tool.startOutline();
    const std::vector<QPointF> before = session.tool.build().nodes;
    // Makes sure that there is a node to press before the first one is read.
    ASSERT_GT(before.size(), 4u);
    session.tool.press({before.front()});
    session.tool.setOutline(5, 90);
    const std::vector<QPointF> nodes = session.tool.build().nodes;
    ASSERT_LT(nodes.size(), before.size());
    // The new outline also has a node 0, so a drag kept alive by its index would move it here.
    session.tool.move({{50, 50}});
    EXPECT_EQ(session.tool.build().nodes, nodes);
}

TEST(CageBuilder, DragsPointsAsOneStep) {
    CageSession session;
    // Both moves count from the press: the end (30, 30) less the start (20, 20) gives (10, 10).
    // The drag changes the point's displacement, not its rest position.
    session.drag({20, 20}, {{25, 20}, {30, 30}});
    EXPECT_THAT(session.cage().controlDeltas(), ElementsAre(QPointF(10, 10), QPointF(), QPointF(), QPointF()));
    // The drag starts on empty ground, so it draws a marquee. Shift adds points 1 and 2 to point
    // 0, which is still selected from the first drag.
    session.drag({70, 10}, {{90, 90}}, Qt::ShiftModifier);  // around two more points
    session.drag({80, 20}, {{80, 25}});
    EXPECT_THAT(session.cage().controlDeltas(), ElementsAre(QPointF(10, 15), QPointF(0, 5), QPointF(0, 5), QPointF()));
    // Two undos cover both drags, since selecting with the marquee adds no step.
    session.commands.undo();
    session.commands.undo();
    EXPECT_TRUE(session.cage().isAtRest());
    EXPECT_EQ(session.steps(), 0u);

    session.tool.press({{20, 20}});
    session.tool.move({{50, 50}});
    // Leaving the tool in the middle of a drag takes the displacement back.
    session.choice.set(AppTool::select);
    EXPECT_TRUE(session.cage().isAtRest());
}

TEST(CageBuilder, DeletesAndFillsPoints) {
    CageSession session;
    session.putRing(8, {3, 6});
    session.selectPoints({2, 5});
    // Neighbours of a deleted point are joined, 1 with 3 and 4 with 6. Breakpoints follow their
    // points to new indices, 3 to 2 and 6 to 4, while the handle ids keep their old numbers.
    session.tool.deletePoints();
    EXPECT_EQ(session.cage().pointCount(), 6);
    EXPECT_THAT(session.cage().breakpoints(), ElementsAre(2, 4));
    EXPECT_THAT(session.cage().handleIds(), ElementsAre(0, 1, 3, 4, 6, 7));
    EXPECT_THAT(session.tool.selectedPoints(), IsEmpty());
    EXPECT_TRUE(session.isRing());

    // These two are joined by a line, which the new points must replace: if it stayed beside them,
    // points 1 and 2 would have three neighbours.
    session.selectPoints({1, 2});
    session.tool.setFillCount(2);
    session.tool.fillPoints();
    EXPECT_EQ(session.cage().pointCount(), 8);
    EXPECT_TRUE(session.isRing());
    session.commands.undo();

    session.selectPoints({1, 4});  // no line joins them
    session.tool.setFillCount(3);
    session.tool.fillPoints();
    // The three new points go in before the second selected one, at 4, 5 and 6, and push it from 4
    // to 7. The middle one, 5, is therefore halfway between 1 and 7, and the breakpoint at 4 moves
    // along to 7.
    EXPECT_EQ(session.cage().pointCount(), 9);
    const auto& points = session.cage().controlPoints();
    EXPECT_EQ(points[5], (points[1] + points[7]) / 2);
    EXPECT_THAT(session.cage().breakpoints(), ElementsAre(2, 7));
    session.commands.undo();
    session.commands.undo();
    EXPECT_EQ(session.cage().pointCount(), 8);

    session.selectPoints({0, 1, 2, 3, 4, 5, 6, 7});
    // Deleting every point removes the cage itself, so no empty one stays on the layer.
    session.tool.deletePoints();
    EXPECT_FALSE(session.cages.firstCageOfLayer(kLayer));
}

TEST(CageBuilder, EditsAShapeAndKeepsItsHandles) {
    CageSession session;
    session.tool.startEditing();
    // During a build the same drag changes the rest shape, so the result is read from the control
    // points and not from the deltas.
    session.drag({20, 20}, {{10, 10}});
    session.tool.commitBuild();
    EXPECT_EQ(session.cage().controlPoints()[0], QPointF(10, 10));
    EXPECT_THAT(session.cage().handleIds(), ElementsAre(0, 1, 2, 3));
    EXPECT_FALSE(session.cages.editingLayerId());
}

TEST(CageBuilder, EditsAPosedCageAtRest) {
    CageSession session;
    const std::vector<QPointF> pose{{5, 0}, {5, 0}, {0, 9}, {0, 0}};
    session.cages.setCageDeltas("cage", pose);
    const Cage before = session.cage();
    session.tool.startEditing();
    // The hold lives as long as the build does and ends with the commit.
    EXPECT_FALSE(session.liveRig.hold.expired()) << "shows the drawing at rest";
    // Committing an unchanged shape leaves the pose exactly as it was and adds no step to the
    // history.
    session.tool.commitBuild();
    EXPECT_TRUE(session.liveRig.hold.expired());
    EXPECT_EQ(session.cage(), before);
    EXPECT_EQ(session.steps(), 0u);

    session.tool.startEditing();
    // The node is grabbed at its rest place (20, 20), although its pose had moved it to (25, 20).
    session.drag({20, 20}, {{18, 18}});
    session.tool.commitBuild();
    EXPECT_EQ(session.cage().controlPoints()[0], QPointF(18, 18));
    EXPECT_EQ(session.cage().controlPoints()[1], QPointF(80, 20));
    for (std::size_t i = 0; i < pose.size(); ++i) {
        // The pose is fitted again to the changed shape, so it is compared within half a unit and
        // not exactly.
        const QPointF away = session.cage().controlDeltas()[i] - pose[i];
        EXPECT_LT(std::hypot(away.x(), away.y()), 0.5) << i;
    }
}

TEST(CageBuilder, HandsTheNamesOfItsPointsToANewOutline) {
    CageSession session;
    session.tool.startNew();
    // Names go by place, not by drawing order. (19, 23) is close to the old point 0 at (20, 20)
    // and takes 0, (78, 18) takes 1, and (50, 90) has no old point near it and gets the next free
    // number, 4.
    session.chain({{82, 78}, {50, 90}, {22, 82}, {19, 23}, {78, 18}, {82, 78}});
    session.tool.commitBuild();
    EXPECT_THAT(session.cage().handleIds(), ElementsAre(2, 4, 3, 0, 1));
}

TEST(CageSection, LeadsThroughABuild) {
    CageSession session;
    useBuiltAssets();
    CageSection panel(session.context);
    ShownPanel shown(panel, {900, 200});
    const auto width = [&] { return panel.findChild<KToolCard*>()->sizeHint().width(); };
    const int before = width();
    shown.press("Edit Cage");
    EXPECT_TRUE(shown.says("4 nodes, 4 edges"));
    EXPECT_EQ(width(), before) << "the cards beside it stay where they are";
    shown.press("Cancel");
    shown.press("Delete cage");
    EXPECT_EQ(width(), before);
    EXPECT_FALSE(shown.says("Edit Cage"));
    EXPECT_TRUE(shown.says("New Cage"));
    session.commands.undo();
    session.document.selection.setPoints({{kLayer, 1}}, {});
    // The breakpoint button acts on the selected node of the store, so both this and the point
    // selection are set before the panel settles.
    session.cages.setSelectedNode(1);
    shown.settle();
    shown.press("Breakpoint");
    EXPECT_THAT(session.cage().breakpoints(), ElementsAre(1));
    EXPECT_TRUE(shown.says("Unbreak"));

    // Node 1 is no longer among the selected points, so the tool forgets it. Selecting it again
    // together with point 2 doesn't bring it back.
    session.document.selection.setPoints({{kLayer, 2}}, {});
    EXPECT_EQ(session.tool.isBreakpoint(), std::nullopt);
    session.document.selection.setPoints({{kLayer, 1}, {kLayer, 2}}, {});
    EXPECT_EQ(session.tool.isBreakpoint(), std::nullopt) << "it was let go of";
}

TEST(CageSection, AsksForAMeshUntilTheLayerHasOne) {
    CageSession session;
    useBuiltAssets();
    // Has to be captured before the plain mesh replaces it, as it is put back at the end.
    const MeshSnapshot fine = MeshSnapshot::capture(session.context, kLayer);
    const std::vector<float> corners{0, 0, 100, 0, 100, 100, 0, 100};
    // Two triangles over the four corners, with no vertices inside. The panel treats this as a
    // layer that has no mesh yet.
    const MeshSnapshot first{.restVertices = corners, .vertices = corners, .uvs = corners, .indices = {0, 1, 2, 0, 2, 3}};
    first.restore(session.context, kLayer);
    CageSection panel(session.context);
    ShownPanel shown(panel, {900, 200});
    const char* const request = "Make a mesh for this layer first, or nothing bends.";
    EXPECT_TRUE(shown.says(request));
    fine.restore(session.context, kLayer);
    shown.settle();
    EXPECT_FALSE(shown.says(request));
}

}  // namespace
}  // namespace quillo
