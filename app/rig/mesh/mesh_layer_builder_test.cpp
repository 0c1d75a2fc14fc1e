/*
 * Runs the builder on small discs with a real engine and checks the layers it makes, their pose
 * links, and undo and redo. Other cases change the document or repeat a request while a build is
 * under way, which works because a build is held as a task and finished later by valueOf or
 * finish. The last test drives the same builder through the form that starts it.
 */
#include "app/rig/mesh/mesh_layer_builder.h"

#include <QCoroTask>
#include <gmock/gmock.h>

#include "app/base/json.h"
#include "app/base/log.h"
#include "app/base/task_testing.h"
#include "app/rig/mesh/mesh_binding.h"
#include "app/rig/mesh/mesh_notices.h"
#include "app/rig/mesh/pictured_layer_testing.h"
#include "app/rig/mesh/pose_layer_form.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

using testing::ElementsAre;

namespace {

constexpr MeshSpacing kSpacing{.padding = 6, .minSpacing = 8, .maxSpacing = 20};

// Two discs that overlap, with meshes of their own.
struct DiscSession : PictureSession {
    // Built from members of the base, which are ready by the time this one is initialised.
    MeshLayerBuilder builder{context, workers, remesh};

    DiscSession() {
        addDisc(1, 100, {40, 40});
        addDisc(2, 80, {120, 60});
        for (const int id : {1, 2})
            EXPECT_TRUE(valueOf(remesh.remeshLayer(id, {.padding = 3, .minSpacing = 8})));
        // The setup leaves no history, so the undo counts in the tests show only what the builder
        // pushed.
        commands.clear();
    }
    // Relies on new layers being placed at the front of the root list, and on a document being
    // open.
    LayerNode& newest() { return *document.layers.document()->rootLayers.front(); }
    OrderedSet<int> posesOf(int layer) { return document.part<PoseBindings>().linkedIds(layer); }
};

}  // namespace

TEST(MeshLayerBuilder, MakesAPoseLayerThatItsLayersFollow) {
    DiscSession session;
    const Json before = documentToJson(*session.document.layers.document());
    session.document.selection.select(2);
    session.document.selection.select(1, true);
    // No layer has the id 77. It is dropped, and the two discs are still enough.
    ASSERT_TRUE(valueOf(session.builder.buildPoseLayer({1, 2, 77}, kSpacing)));
    const LayerNode& pose = session.newest();
    const int id = pose.id;
    ASSERT_EQ(pose.kind(), LayerKind::pose);
    EXPECT_EQ(pose.name, "Pose layer 1");
    EXPECT_EQ(session.document.selection.firstId(), id);
    EXPECT_EQ(session.posesOf(1), OrderedSet<int>{id});
    EXPECT_EQ(session.posesOf(2), OrderedSet<int>{id});

    const auto mesh = session.document.meshes.of(id);
    ASSERT_TRUE(mesh);
    EXPECT_EQ(mesh->uvs().size(), mesh->vertices().size());
    const QRectF bounds = pose.outline()->boundingRect();
    // The discs reach from 40 to 200 across. The outline must lie more than the padding of 6
    // outside on both sides, while its width stays below 206 so that the mesh really hugs them.
    EXPECT_LT(bounds.left(), 40 - 6);
    EXPECT_GT(bounds.right(), 200 + 6);
    EXPECT_LT(bounds.width(), 160 + 6 + 40);
    const std::vector<float> vertices = mesh->vertices();

    session.commands.undo();
    // Comparing the whole document as JSON shows that undo leaves no trace, neither in the layer
    // list nor in the layers' fields.
    EXPECT_EQ(documentToJson(*session.document.layers.document()), before);
    EXPECT_FALSE(session.document.meshes.of(id));
    EXPECT_TRUE(session.posesOf(1).empty());
    EXPECT_EQ(session.document.selection.selectedIds(), (OrderedSet<int>{2, 1})) << "to be built once more";
    EXPECT_EQ(session.document.selection.primaryId(), 1);
    session.commands.redo();
    // Redo brings back the same layer with its old id and vertices instead of building another.
    EXPECT_EQ(session.newest().id, id);
    EXPECT_EQ(session.document.meshes.of(id)->vertices(), vertices);
    EXPECT_EQ(session.posesOf(2), OrderedSet<int>{id});
}

TEST(MeshLayerBuilder, BoundLayersGetMeshesThatBendInTheSameStep) {
    DiscSession session;
    session.addDisc(3, 60, {60, 120});
    // Both meshes are held across the build, undo and redo, so the checks below see changes made
    // to these very objects.
    const auto mesh = session.document.meshes.of(3), meshed = session.document.meshes.of(1);
    const std::vector<float> first = mesh->restVertices(), own = meshed->restVertices();
    ASSERT_TRUE(valueOf(session.builder.buildPoseLayer({1, 3}, kSpacing)));
    const std::vector<float> made = mesh->restVertices();
    // More than 60 numbers are more than 30 vertices, enough for a disc to bend. Layer 1 already
    // had such a mesh and must keep it.
    EXPECT_GT(made.size(), 60u);
    EXPECT_EQ(meshed->restVertices(), own) << "the artist's stay";
    // The new mesh of layer 3 and the pose layer share one entry in the history.
    EXPECT_EQ(session.commands.undoList().size(), 1u);
    session.commands.undo();
    EXPECT_EQ(mesh->restVertices(), first);
    session.commands.redo();
    EXPECT_EQ(mesh->restVertices(), made);
    EXPECT_EQ(session.posesOf(3), OrderedSet<int>{session.newest().id});
}

TEST(MeshLayerBuilder, MakesAUnifiedImageAroundAllVerticesOfItsMembers) {
    DiscSession session;
    session.addDisc(3, 60, {60, 120});  // without a mesh of its own
    const CageShape cage{
        .points = {{100, 100}, {150, 100}, {120, 140}}, .edges = {{0, 1}, {1, 2}, {2, 0}}, .breakpoints = {1}};
    ASSERT_TRUE(valueOf(session.builder.createUnifiedImage({1, 2, 3}, cage)));
    const auto* unified = layerAs<UnifiedImageLayer>(&session.newest());
    ASSERT_TRUE(unified);
    const int id = unified->id;
    EXPECT_THAT(unified->memberLayerIds, ElementsAre(1, 2, 3));
    EXPECT_EQ(unified->name, "Unified layer 1");
    const Cage* own = session.document.part<MeshStore>().firstCageOfLayer(id);
    ASSERT_TRUE(own);
    EXPECT_TRUE(own->id().startsWith("cage_"));
    // The third point was given as (120, 140) in the document and is stored from the layer's
    // corner. Going back through the layer's placement must give the same place.
    EXPECT_EQ(unified->toDocument(own->controlPoints()[2]), QPointF(120, 140));

    const auto mesh = session.document.meshes.of(id);
    for (const int member : {1, 2, 3}) {
        std::vector<float> points;
        const auto vertices = session.document.meshes.of(member)->vertices();
        for (std::size_t i = 0; i < vertices.size(); i += 2) {
            // Each vertex goes from its own layer to the document and then to the corner of the
            // unified image, where the mesh has its origin.
            const QPointF point =
                session.document.layers.layerNodeById(member)->toDocument({vertices[i], vertices[i + 1]}) -
                QPointF(unified->x, unified->y);
            points.insert(points.end(), {float(point.x()), float(point.y())});
        }
        // The same lookup that the builder uses to verify its mesh, here on the mesh that ended up
        // in the document.
        const MeshBinding binding =
            bindMeshVerticesToCdt(builtEngine().engine, mesh->vertices(), mesh->indices(), points);
        for (std::size_t i = 0; i < binding.pointCount(); ++i) ASSERT_TRUE(binding.isInside(i)) << member << ", " << i;
    }

    // Its members are moved by it alone.
    session.addDisc(9, 50, {10, 10});
    // Layers 1 and 2 lead to the unified image and layer 9 stands for itself, so the pose is
    // linked to two drivers and not to three layers.
    ASSERT_TRUE(valueOf(session.builder.buildPoseLayer({1, 2, 9}, kSpacing)));
    const int pose = session.newest().id;
    EXPECT_EQ(session.posesOf(id), OrderedSet<int>{pose});
    EXPECT_EQ(session.posesOf(9), OrderedSet<int>{pose});
    EXPECT_TRUE(session.posesOf(1).empty());
}

TEST(MeshLayerBuilder, UnitesLayersOfATurnedHeadAsTheyWereDrawn) {
    DiscSession session;
    ASSERT_TRUE(valueOf(session.builder.buildPoseLayer({1, 2}, kSpacing)));
    const int pose = session.newest().id;
    const auto mesh = session.document.meshes.of(1);
    std::vector<float> turned = mesh->restVertices();
    // Only the bent shape moves; the rest shape stays. Disc 1 would now reach from 140 to 230, so
    // a mesh made from the bent vertices could not pass the limit of 230 below.
    for (float& place : turned) place += 90;
    mesh->moveVertices(turned);

    ASSERT_TRUE(valueOf(session.builder.createUnifiedImage({1, 2})));
    const int unified = session.newest().id;
    EXPECT_LT(session.newest().outline()->boundingRect().right(), 200 + 30);
    // The pose passes from the members to the image that holds them, and undo gives it back.
    EXPECT_EQ(session.posesOf(unified), OrderedSet<int>{pose});
    EXPECT_TRUE(session.posesOf(1).empty());
    session.commands.undo();
    EXPECT_EQ(session.posesOf(1), OrderedSet<int>{pose});
    EXPECT_TRUE(session.posesOf(unified).empty());
}

TEST(MeshLayerBuilder, ASecondClickMakesNoSecondImageOfTheSameLayers) {
    DiscSession session;
    session.addDisc(3, 60, {60, 120});
    // The same two layers in another order count as the same request. Layers 1 and 3 are a
    // different set and are built alongside, although layer 1 is in both.
    auto first = session.builder.createUnifiedImage({1, 2}), second = session.builder.createUnifiedImage({2, 1});
    auto other = session.builder.createUnifiedImage({1, 3});
    EXPECT_FALSE(valueOf(std::move(second)));
    // The second call has ended by now, and the history already holds a step: it waited for the
    // first and did not return at once.
    EXPECT_FALSE(session.commands.undoList().empty()) << "it ends with the first";
    EXPECT_TRUE(valueOf(std::move(first)) && valueOf(std::move(other)));
    EXPECT_EQ(session.commands.undoList().size(), 2u);
    // When the first build is over its layers are free again, so a later request makes another
    // image.
    EXPECT_TRUE(valueOf(session.builder.createUnifiedImage({1, 2})));
}

TEST(MeshLayerBuilder, NeedsTwoImageLayersThatStay) {
    DiscSession session;
    // Dropping the unknown id leaves one layer, which is too few.
    EXPECT_FALSE(valueOf(session.builder.buildPoseLayer({1, 77}, kSpacing)));
    auto build = session.builder.buildPoseLayer({1, 2}, kSpacing);
    // The layer goes while the mesh is being made, so the check after the wait has to stop the
    // build.
    session.document.layers.takeLayer(2);
    EXPECT_FALSE(valueOf(std::move(build)));
    auto unify = session.builder.createUnifiedImage({1, 2});
    // Closing the document during the build ends it in the same way, and the next call finds none
    // open and stops before any work.
    session.document.layers.setDocument(std::nullopt);
    EXPECT_FALSE(valueOf(std::move(unify)));
    EXPECT_FALSE(valueOf(session.builder.createUnifiedImage({1, 2})));
    EXPECT_TRUE(session.commands.undoList().empty());
}

TEST(MeshLayerBuilder, RefusesMeshesThatCannotBeDrawn) {
    PictureSession session;
    for (const int id : {1, 2}) session.addDisc(id, 400);
    QString warning;
    const Subscription warnings =
        session.document.part<MeshNotices>().warning.listen([&](const QString& text) { warning = text; });
    MeshLayerBuilder builder(session.context, session.workers, session.remesh);
    // The spacing is raised to one raster pixel. A disc of 400 is about 788 raster pixels wide, so
    // filling it at that distance takes far more vertices than 16-bit indices can address.
    EXPECT_FALSE(valueOf(builder.buildPoseLayer({1, 2}, {.padding = 1, .minSpacing = 0.1, .maxSpacing = 0.1})));
    EXPECT_THAT(warning.toStdString(), testing::HasSubstr("65535"));
    EXPECT_TRUE(session.commands.undoList().empty());
}

TEST(PoseLayerForm, IsFreeAgainAfterEachAttempt) {
    DiscSession session;
    int attempts = 0;
    session.document.selection.setAll({1, 2});
    PoseLayerForm form(session.context, session.builder, [&] { ++attempts; });
    EXPECT_GT(form.spacing().minSpacing, 1);
    ASSERT_TRUE(form.canBuild());
    auto build = form.build();
    EXPECT_TRUE(form.isBusy());
    EXPECT_FALSE(form.canBuild());
    // The form must become free on this path too, and not just after a pose layer was made.
    session.document.layers.takeLayer(2);  // the attempt fails
    finish(std::move(build));
    EXPECT_FALSE(form.isBusy());
    // The callback runs once for an attempt, even for one that fails.
    EXPECT_EQ(attempts, 1);
}

}  // namespace quillo
