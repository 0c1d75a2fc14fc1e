/*
 * Drives the mesh tool through whole gestures and checks the vertices, the cage and the number of
 * undo steps afterwards. Rest drags must change both the shown and the rest position, delta drags
 * must reach the same kind of target through the cage, and a drag cut short must leave nothing
 * behind.
 */
#include "app/tools/mesh/mesh_tool.h"

#include <gmock/gmock.h>

#include "app/tools/common/tool_session_testing.h"

namespace quillo {
namespace {

struct MeshSession : ToolSession<MeshTool> {
    QPointF vertex(int index) const {
        const std::vector<float>& all = document.meshes.of(kLayer)->vertices();
        return {all[2 * std::size_t(index)], all[2 * std::size_t(index) + 1]};
    }
    QPointF restVertex(int index) const {
        const std::vector<float>& all = document.meshes.of(kLayer)->restVertices();
        return {all[2 * std::size_t(index)], all[2 * std::size_t(index) + 1]};
    }
};

TEST(MeshTool, DragsTheVertexUnderThePointerForGood) {
    MeshSession session;
    const int vertex = CagedLayer::vertexAt(50, 50);
    EXPECT_TRUE(session.tool.alsoSelects({{50, 50}})) << "a new mesh is made first";
    session.tool.setMode(MeshToolMode::rest);
    EXPECT_FALSE(session.tool.alsoSelects({{50, 50}}));
    EXPECT_TRUE(session.tool.alsoSelects({{150, 150}}));

    // The press is 2 pixels right of the vertex at (50, 50). The drag covers (57, 53) - (52, 50) =
    // (5, 3), so the vertex ends at (55, 53) and not under the pointer.
    session.drag({52, 50}, {{55, 50}, {57, 53}});
    EXPECT_EQ(session.vertex(vertex), QPointF(55, 53));
    EXPECT_EQ(session.restVertex(vertex), QPointF(55, 53));
    session.commands.undo();
    EXPECT_EQ(session.vertex(vertex), QPointF(50, 50));
    EXPECT_EQ(session.restVertex(vertex), QPointF(50, 50));

    // A click opens and commits a drag of zero length, which must not become an undo step.
    session.click({50, 50});
    EXPECT_EQ(session.steps(), 0u);
}

TEST(MeshTool, AnotherToolTakesAnOpenDragBack) {
    MeshSession session;
    session.tool.setMode(MeshToolMode::rest);
    session.tool.press({{50, 50}});
    session.tool.move({{60, 60}});
    // No release comes before the change of tool, so the open edit has to be cancelled, not
    // committed.
    session.choice.set(AppTool::select);
    EXPECT_EQ(session.vertex(CagedLayer::vertexAt(50, 50)), QPointF(50, 50));
    EXPECT_EQ(session.steps(), 0u);
}

TEST(MeshTool, SculptsTheStateThroughTheCage) {
    MeshSession session;
    session.tool.setMode(MeshToolMode::delta);
    const int vertex = CagedLayer::vertexAt(30, 30);
    session.drag({30, 30}, {{36, 28}});
    ASSERT_EQ(session.steps(), 1u);
    const auto basis = session.bases.basisFor(CagedLayer::kLayer, session.cage());
    QPointF moved;
    // Works out the vertex's movement from the cage alone: the weighted sum of the four deltas
    // must equal the dragged offset, (36, 28) - (30, 30) = (6, -2).
    for (int i = 0; i < 4; ++i) moved += double(basis->weightsOf(i)[std::size_t(vertex)]) * session.cage().controlDeltas()[std::size_t(i)];
    EXPECT_NEAR(moved.x(), 6, 0.01);
    EXPECT_NEAR(moved.y(), -2, 0.01);
    session.commands.undo();
    EXPECT_TRUE(session.cage().isAtRest());
}

}  // namespace
}  // namespace quillo
