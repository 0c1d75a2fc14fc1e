/*
 * Runs the remesh service on white discs with a real engine and checks the mesh, its undo step,
 * the progress and the warning. Most tests start a remesh, change something while its task is
 * pending and then wait for the result, which shows what a late edit, a deleted layer or a closed
 * document does to it.
 */
#include "app/rig/mesh/remesh_service.h"

#include <numeric>

#include <QCoroTask>
#include <QPainterPath>
#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/engine/bindings/engine_values.h"
#include "app/rig/mesh/mesh_notices.h"
#include "app/rig/mesh/mesh_snapshot.h"
#include "app/rig/mesh/pictured_layer_testing.h"

namespace quillo {

namespace {

constexpr int kLayer = 4;

struct RemeshSession : PictureSession {
    const LiveMeshRecord& mesh() { return *document.meshes.of(kLayer); }
};

}  // namespace

TEST(RemeshService, GivesALayerAMeshAsOneStep) {
    RemeshSession session;
    session.addDisc(kLayer, 200, {}, 100);  // pixels at half the resolution
    const std::vector<float> grid = session.mesh().vertices();

    auto remesh = session.remesh.remeshLayer(kLayer, {.padding = 10, .minSpacing = 10});
    // Asked for while the first is pending, so the layer is still reserved and this one is refused
    // without waiting for it.
    EXPECT_FALSE(valueOf(session.remesh.remeshLayer(kLayer))) << "one is under way";
    ASSERT_TRUE(valueOf(std::move(remesh)));
    const std::vector<float> made = session.mesh().restVertices();
    // These are x, y pairs, so more than 30 points, against the four corners of two triangles.
    EXPECT_GT(made.size(), 60u);
    const auto [least, most] = std::minmax_element(made.begin(), made.end());
    // The disc spans 0 to 200 and the padding adds 10 on each side, in layer units although the
    // picture has half as many pixels. The tolerance leaves room for where the points fall.
    EXPECT_NEAR(*least, -10, 4);
    EXPECT_NEAR(*most, 210, 4);
    const LayerNode& layer = *session.document.layers.layerNodeById(kLayer);
    EXPECT_EQ(layer.meshPadding, 10);
    EXPECT_FALSE(layer.boundaryIndices->empty());
    const std::uint64_t engineMesh = session.engine.meshes.of(kLayer);
    EXPECT_EQ(copied(enginePoints(builtEngine().engine.MeshGetVertices, engineMesh)), made);

    session.commands.undo();
    EXPECT_EQ(session.mesh().vertices(), grid);
    EXPECT_EQ(layer.meshPadding, 32);
    session.commands.redo();
    EXPECT_EQ(session.mesh().restVertices(), made);

    // The same values give the same mesh again, so restore leaves the points alone and the pose
    // survives. The left edge then lies near 290, that is -10 + 300, well beyond the 250 asked for
    // below.
    std::vector<float> posed = made;
    for (float& place : posed) place += 300;
    session.document.meshes.of(kLayer)->moveVertices(posed);
    EXPECT_TRUE(valueOf(session.remesh.remeshLayer(kLayer, {.padding = 10, .minSpacing = 10})));
    EXPECT_EQ(session.mesh().vertices(), posed);
    EXPECT_GT(layer.outline()->boundingRect().left(), 250) << "clicks meet the layer where it is shown";
    EXPECT_TRUE(valueOf(session.remesh.remeshLayer(kLayer))) << "the layer is free again";
}

TEST(RemeshService, LeavesLayersAloneThatChangedMeanwhile) {
    RemeshSession session;
    session.addDisc(kLayer, 100);
    // The edit runs after the remesh has started and before its result is awaited.
    const auto during = [&](const std::function<void()>& edit) {
        auto remesh = session.remesh.remeshLayer(kLayer);
        edit();
        return valueOf(std::move(remesh));
    };
    // 100 by 100 pixels of four bytes are 40000. The size stays the same, so it is the new picture
    // itself that must be noticed.
    EXPECT_FALSE(during([&] { session.pixels.put(kLayer, QByteArray(40000, '\xff'), 100, 100); }));
    EXPECT_FALSE(during([&] { session.document.meshes.remove(kLayer); }));
    EXPECT_FALSE(during([&] { session.document.layers.takeLayer(kLayer); }));
    EXPECT_TRUE(session.commands.undoList().empty());
    EXPECT_FALSE(valueOf(session.remesh.remeshLayer(kLayer))) << "no such layer";
}

TEST(RemeshService, GivesManyLayersMeshesInOneStep) {
    // Ids 10 to 21 are twelve layers. One is reshaped and one deleted during the work, which
    // leaves ten to be meshed.
    constexpr int kFirst = 10, kShaped = 14, kDeleted = 15, kLast = 21;
    RemeshSession session;
    for (int id = kFirst; id <= kLast; ++id) session.addDisc(id, 100);
    std::vector<int> layers(kLast - kFirst + 1);
    std::iota(layers.begin(), layers.end(), kFirst);
    const std::vector<float> grid = session.document.meshes.of(kFirst)->restVertices();
    std::vector<float> shaped = grid;
    // Moving one coordinate is enough to make the rest shape differ from what the batch began
    // with.
    shaped[0] -= 20;

    auto remesh = session.remesh.remeshLayers(layers);
    ASSERT_EQ(session.tasks.tasks().size(), 1u);
    EXPECT_EQ(session.tasks.tasks()[0].label, "Remesh 12 Layers 0%");
    QStringList told;
    const Subscription progress = session.tasks.listen([&] {
        // The list is also empty when the task ends, and that change reaches this listener too.
        if (!session.tasks.tasks().empty()) told += session.tasks.tasks()[0].label;
    });
    session.document.meshes.of(kShaped)->setRestVertices(shaped);
    session.document.layers.takeLayer(kDeleted);
    finish(std::move(remesh));
    // Six of twelve give 50. The two layers that drop out count as done as well, or the share
    // would stop short.
    EXPECT_TRUE(told.contains("Remesh 12 Layers 50%"));
    EXPECT_TRUE(session.tasks.tasks().empty());

    ASSERT_EQ(session.commands.undoList().size(), 1u);
    const auto meshed = [&] {
        return std::ranges::count_if(layers,
                                     [&](int id) { return session.document.meshes.of(id)->indices().size() > 6; });
    };
    EXPECT_EQ(meshed(), 10);
    EXPECT_EQ(session.document.meshes.of(kShaped)->restVertices(), shaped) << "an edit made meanwhile";
    session.commands.undo();
    EXPECT_EQ(meshed(), 0);
    EXPECT_EQ(session.document.meshes.of(kFirst)->restVertices(), grid);
}

TEST(RemeshService, EndsWithItsDocument) {
    PictureSession session;
    session.addDisc(kLayer, 300);
    // A service of its own, so that it can be destroyed in the middle of its work while the
    // session and its document live on.
    auto service = std::make_unique<RemeshService>(session.context, session.workers, &session.tasks);
    auto closed = service->remeshLayer(kLayer);
    service.reset();
    EXPECT_FALSE(valueOf(std::move(closed)));

    auto binding = session.remesh.firstMeshes({kLayer});
    session.document.layers.setDocument(std::nullopt);
    // The optional itself is empty, which tells a closed document from a map without meshes.
    EXPECT_FALSE(valueOf(std::move(binding)));
    EXPECT_TRUE(session.commands.undoList().empty());
    EXPECT_TRUE(session.tasks.tasks().empty());
}

TEST(RemeshService, RefusesMeshesThatCannotBeDrawn) {
    RemeshSession session;
    session.addDisc(kLayer, 600);
    QString warning;
    const Subscription warnings =
        session.document.part<MeshNotices>().warning.listen([&](const QString& text) { warning = text; });
    const std::vector<float> grid = session.mesh().vertices();
    // A disc 600 wide covers about 283,000 square units, so points one unit apart far exceed what
    // the mesh may hold. All three values are given, so the defaults play no part.
    EXPECT_FALSE(valueOf(session.remesh.remeshLayer(kLayer, {.padding = 1, .minSpacing = 1, .maxSpacing = 1})));
    EXPECT_THAT(warning.toStdString(), testing::HasSubstr("65535"));
    // The refusal comes before any command exists, so the old mesh stays as it was.
    EXPECT_EQ(session.mesh().vertices(), grid);
}

}  // namespace quillo
