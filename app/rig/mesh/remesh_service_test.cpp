#include "app/rig/mesh/remesh_service.h"

#include <QCoroTask>
#include <gmock/gmock.h>

#include "app/engine/bindings/engine_values.h"
#include "app/rig/mesh/mesh_notices.h"
#include "app/rig/mesh/mesh_snapshot.h"
#include "app/rig/mesh/pictured_layer_testing.h"

namespace quillo {

namespace {

constexpr int kLayer = 4;

struct RemeshSession : PictureSession {
    RemeshService service{context, workers};
    const LiveMeshRecord& mesh() { return *document.meshes.of(kLayer); }
};

}  // namespace

TEST(RemeshService, GivesALayerAMeshAsOneStep) {
    RemeshSession session;
    session.addDisc(kLayer, 200, {}, 100);  // pixels at half the resolution
    const std::vector<float> grid = session.mesh().vertices();

    auto remesh = session.service.remeshLayer(kLayer, {.padding = 10, .minSpacing = 10});
    EXPECT_FALSE(QCoro::waitFor(session.service.remeshLayer(kLayer))) << "one is under way";
    ASSERT_TRUE(QCoro::waitFor(std::move(remesh)));
    const std::vector<float> made = session.mesh().restVertices();
    EXPECT_GT(made.size(), 60u);
    const auto [least, most] = std::minmax_element(made.begin(), made.end());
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

    std::vector<float> posed = made;
    for (float& place : posed) place += 300;
    session.document.meshes.of(kLayer)->moveVertices(posed);
    EXPECT_TRUE(QCoro::waitFor(session.service.remeshLayer(kLayer, {.padding = 10, .minSpacing = 10})));
    EXPECT_EQ(session.mesh().vertices(), posed);
    EXPECT_GT(layer.outline()->boundingRect().left(), 250) << "clicks meet the layer where it is shown";
    EXPECT_TRUE(QCoro::waitFor(session.service.remeshLayer(kLayer))) << "the layer is free again";
}

TEST(RemeshService, LeavesLayersAloneThatChangedMeanwhile) {
    RemeshSession session;
    session.addDisc(kLayer, 100);
    const auto during = [&](const std::function<void()>& edit) {
        auto remesh = session.service.remeshLayer(kLayer);
        edit();
        return QCoro::waitFor(std::move(remesh));
    };
    EXPECT_FALSE(during([&] { session.pixels.put(kLayer, QByteArray(40000, '\xff'), 100, 100); }));
    EXPECT_FALSE(during([&] { session.document.meshes.remove(kLayer); }));
    EXPECT_FALSE(during([&] { session.document.layers.takeLayer(kLayer); }));
    EXPECT_TRUE(session.commands.undoList().empty());
    EXPECT_FALSE(QCoro::waitFor(session.service.remeshLayer(kLayer))) << "no such layer";
}

TEST(RemeshService, RefusesMeshesThatCannotBeDrawn) {
    RemeshSession session;
    session.addDisc(kLayer, 600);
    QString warning;
    const Subscription warnings =
        session.document.part<MeshNotices>().warning.listen([&](const QString& text) { warning = text; });
    const std::vector<float> grid = session.mesh().vertices();
    EXPECT_FALSE(QCoro::waitFor(session.service.remeshLayer(kLayer, {.padding = 1, .minSpacing = 1, .maxSpacing = 1})));
    EXPECT_THAT(warning.toStdString(), testing::HasSubstr("65535"));
    EXPECT_EQ(session.mesh().vertices(), grid);
}

}  // namespace quillo
