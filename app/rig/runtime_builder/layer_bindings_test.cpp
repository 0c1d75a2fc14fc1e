/*
 * Checks that layers are bound by their meshes at rest, and bound anew after a change of mesh or
 * placement. The first two tests change one thing at a time on a small rig and collect again
 * through the same LayerBindings, so that kept bindings are in play. The last one compares
 * TriangleLocator with a plain search through random triangles.
 */
#include "app/rig/runtime_builder/layer_bindings.h"

#include <random>

#include <gmock/gmock.h>

#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/runtime_builder/rigged_document_testing.h"
#include "app/rig/runtime_builder/triangle_locator.h"

namespace quillo {

namespace {

// The base class is constructed first, so document and engine exist by the time the bindings
// borrow them.
struct BoundNose : RiggedDocument {
    LayerBindings bindings{document, engine};

    BoundNose() { document.part<PoseBindings>().bind(kNose, kHead); }
    TransformChunk transport() {
        const auto found = bindings.collectTransportBindings(collectLayerRecords(document, pixels));
        EXPECT_EQ(found.size(), 1u);
        return found.empty() ? TransformChunk() : found[0];
    }
};

}  // namespace

TEST(LayerBindings, BindAtRestAndAnewForAnotherMesh) {
    BoundNose rig;
    const auto nose = rig.document.meshes.of(rig.kNose);
    const std::vector<float> rest = nose->restVertices();
    nose->moveVertices(std::vector<float>(rest.size(), 500));  // the art is deformed at this moment
    const TransformChunk first = rig.transport();
    EXPECT_EQ(first.bindPose, rest);
    // The nose lies 10 pixels to the right: its first vertex on the head's second one, its last column outside.
    EXPECT_EQ(first.tri[0], 0);
    // The second weight of the first vertex: 1 means that it lies exactly on the second corner of
    // its triangle.
    EXPECT_FLOAT_EQ(first.w3[1], 1);
    EXPECT_EQ(first.tri[4], -1);

    // Moves the head without touching a mesh, so the changed placement alone has to cause the new
    // binding. A row of four cells has two triangles in each, so 6 is the first triangle of the
    // last cell.
    LayerNode& head = *rig.document.layers.layerNodeById(rig.kHead);
    head.x += 10;
    EXPECT_EQ(rig.transport().tri[4], 6) << "now the nose lies on the head, column by column";
    // Back in place, so that the next difference comes from the mesh alone.
    head.x -= 10;

    rig.setMesh(rig.kHead, 3);
    const TransformChunk coarser = rig.transport();
    EXPECT_NE(coarser.tri, first.tri);
    // A grid of 3 by 3 points has four cells and thus eight triangles, 0 to 7.
    EXPECT_LT(*std::max_element(coarser.tri.begin(), coarser.tri.end()), 8);

    rig.setMesh(rig.kNose, 9);
    EXPECT_EQ(rig.transport().tri.size(), 81u);

    rig.document.meshes.remove(rig.kHead);
    EXPECT_TRUE(rig.bindings.collectTransportBindings(collectLayerRecords(rig.document, rig.pixels)).empty());
}

TEST(LayerBindings, MembersLieInTheirUnifiedImage) {
    RiggedDocument rig;
    LayerBindings bindings(rig.document, rig.engine);
    const auto collect = [&] { return bindings.collectMemberBindings(collectLayerRecords(rig.document, rig.pixels)); };
    const auto found = collect();
    ASSERT_EQ(found.size(), 2u);
    EXPECT_EQ(std::pair(found[0].member, found[1].member), std::pair(int(rig.kBrow), int(rig.kEar)));
    // Three corners for each of 25 vertices; with 3 by 3 vertices it is 27 below.
    EXPECT_EQ(found[0].tri3.size(), 75u);
    EXPECT_GE(found[0].tri3[0], 0);
    EXPECT_EQ(found[1].tri3[3 * 4], -1) << "the ear reaches beyond";

    rig.setMesh(rig.kBrow, 3);
    EXPECT_EQ(collect()[0].tri3.size(), 27u);
    // Keeps the vertices but passes empty lists for the rest, so the mesh is still there and just
    // its triangles are gone.
    rig.document.meshes.of(rig.kEyes)->setVertices(rig.document.meshes.of(rig.kEyes)->vertices(), {}, {});
    EXPECT_TRUE(collect().empty()) << "without triangles there is nothing to lie in";
}

TEST(TriangleLocator, FindsTheFirstTriangleThatHoldsAPoint) {
    std::mt19937 random(5);
    std::uniform_real_distribution<float> place(0, 100);
    std::vector<float> vertices(200);
    // A hundred triangles over the same hundred points overlap widely, so the test notices if a
    // later triangle is found before an earlier one.
    std::vector<std::uint16_t> indices(300);
    for (float& value : vertices) value = place(random);
    for (auto& index : indices) index = std::uint16_t(random() % 100);
    const TriangleLocator locator(vertices, indices);

    int inside = 0;
    for (int i = 0; i < 2000; ++i) {
        // Coordinates run from -10 to 110, so some points lie outside all triangles.
        const QPointF point(place(random) * 1.2 - 10, place(random) * 1.2 - 10);
        int expected = -1;
        for (int triangle = 0; triangle < 100 && expected < 0; ++triangle)
            if (TriangleLocator(vertices, std::span(indices).subspan(3 * triangle, 3)).locate(point).triangle == 0)
                expected = triangle;
        const auto found = locator.locate(point);
        ASSERT_EQ(found.triangle, expected);
        if (expected < 0) continue;
        ++inside;
        // The corners, weighted and added up, have to give the point back.
        QPointF there;
        for (int corner = 0; corner < 3; ++corner) {
            const int vertex = indices[3 * expected + corner];
            there += found.weights[corner] * QPointF(vertices[2 * vertex], vertices[2 * vertex + 1]);
        }
        ASSERT_NEAR(there.x(), point.x(), 1e-4);
        ASSERT_NEAR(there.y(), point.y(), 1e-4);
    }
    EXPECT_GT(inside, 100);

    const std::vector<float> corner{0, 0, 10, 0, 0, 10};
    const std::vector<std::uint16_t> whole{0, 1, 2};
    // The weight of the second corner is x / 10 here: -0.009 still counts as inside, -0.011
    // doesn't.
    EXPECT_EQ(TriangleLocator(corner, whole).locate({-0.09, 5}).triangle, 0);
    EXPECT_EQ(TriangleLocator(corner, whole).locate({-0.11, 5}).triangle, -1);
    // Two equal corners leave a triangle without area, which holds nothing, not even a point on
    // its edge.
    EXPECT_EQ(TriangleLocator(corner, std::vector<std::uint16_t>{0, 1, 1}).locate({5, 0}).triangle, -1);
}

}  // namespace quillo
