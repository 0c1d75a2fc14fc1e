/*
 * Follows one layer's mesh in a real engine through its life: absent, created, replaced, set by
 * hand and destroyed. Old handles are kept to ask the engine itself whether their meshes are gone.
 */
#include "app/engine/session/layer_mesh_ids.h"

#include <gmock/gmock.h>

#include "app/document/model/live_mesh.h"
#include "app/engine/bindings/built_engine_testing.h"

namespace quillo {

TEST(LayerMeshIds, KeepOneEngineMeshForEachLayer) {
    const EngineBindings& engine = builtEngine().engine;
    LayerMeshIds meshes(engine);
    LiveMeshRecord record(10, 20);
    EXPECT_FALSE(meshes.readMesh(1, record));

    meshes.createGridMesh(1, 5, 5);
    const std::uint64_t first = meshes.of(1);
    meshes.createGridMesh(1, 10, 20);
    std::int32_t count = 0;
    EXPECT_EQ(engine.MeshGetVertices(first, &count), nullptr) << "the replaced mesh is freed";
    ASSERT_TRUE(meshes.readMesh(1, record));
    // The padding of 32 lies on all sides: a layer of 10 by 20 spans -32 to 10 + 32 = 42 across
    // and -32 to 20 + 32 = 52 down.
    EXPECT_EQ(record.restVertices(), (std::vector<float>{-32, -32, 42, -32, -32, 52, 42, 52}));
    EXPECT_EQ(record.indices().size(), 6u);

    const std::vector<float> triangle{0, 0, 1, 0, 0, 1};
    meshes.setMesh(1, triangle, triangle, std::vector<std::uint16_t>{2, 1, 0});
    ASSERT_TRUE(meshes.readMesh(1, record));
    EXPECT_EQ(record.vertices(), triangle);
    EXPECT_THAT(record.indices(), testing::ElementsAre(2, 1, 0));
    // A mesh set from plain lists brings no outline with it, so the engine has no loops to tell.
    EXPECT_TRUE(meshes.boundaryIndices(1).empty());

    const std::uint64_t last = meshes.of(1);
    meshes.destroyAll();
    EXPECT_EQ(meshes.of(1), 0u);
    EXPECT_EQ(engine.MeshGetVertices(last, &count), nullptr);
}

}  // namespace quillo
