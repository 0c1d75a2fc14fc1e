/*
 * Runs the rig's undoable commands against a small document and checks what they change and what
 * undo brings back. The fixture holds three root layers, a command stack and a fitter with simple
 * arithmetic, so that expected deltas can be worked out by hand. Most checks go through push(),
 * which compares the document's JSON over repeated undo and redo; what the JSON lacks, such as
 * pixels, live meshes and selection, is checked in the tests themselves.
 */
#include <gmock/gmock.h>

#include "app/animation/model/clips/clip_store.h"
#include "app/animation/model/joint_rig_store.h"
#include "app/animation/model/physics_model_store.h"
#include "app/base/json.h"
#include "app/base/log.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/list_edit_controller.h"
#include "app/rig/commands/apply_expression_command.h"
#include "app/rig/commands/cage_commands.h"
#include "app/rig/commands/capture_look.h"
#include "app/rig/commands/edit_cage_command.h"
#include "app/rig/commands/kept_shapes_command.h"
#include "app/rig/commands/layer_removal.h"
#include "app/rig/commands/list_snapshots.h"
#include "app/rig/commands/pose_binding_commands.h"
#include "app/rig/commands/rename_link_group_command.h"
#include "app/rig/commands/replace_key_packages_command.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/tracker/library/calibration_pairs.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using Points = std::vector<QPointF>;

constexpr int kFace = 1, kEye = 2, kHead = 3;  // kHead is a pose layer

/// Art with a vertex on each point of a row, 10 pixels apart. Every vertex follows the nearest cage point.
class RowFitter final : public CageFitter {
public:
    void prepare(const Cage&) override { ++preparations; }

    // Vertex i rests at (10 * i, 0) and is shifted by the delta of its nearest point. A point
    // without a delta counts as unmoved. The result has x and y in turn, so 8 numbers for 4
    // vertices.
    std::optional<std::vector<float>> deform(const Cage& cage, std::span<const QPointF> deltas) override {
        std::vector<float> vertices;
        for (int i = 0; i < kVertexCount; ++i) {
            const auto nearest = std::size_t(nearestPoint(cage, i));
            const QPointF delta = nearest < deltas.size() ? deltas[nearest] : QPointF();
            vertices.push_back(float(10 * i + delta.x()));
            vertices.push_back(float(delta.y()));
        }
        return vertices;
    }
    // The reverse of deform(): each vertex hands its shift to its nearest point. If several
    // vertices share a point, the last one wins, and a point without vertices stays at zero. The
    // error in the report is a fixed 0.5.
    std::optional<Fit> fit(const Cage& cage, std::span<const float> vertices, std::span<const QPointF>) override {
        if (failing) return std::nullopt;
        // Counts only the fits that succeed, so tests can tell whether a redo fits again.
        ++fits;
        Fit fit{.deltas = Points(std::size_t(cage.pointCount())), .report = {.rmsError = 0.5}};
        for (int i = 0; i < kVertexCount; ++i)
            fit.deltas[std::size_t(nearestPoint(cage, i))] = {vertices[2 * i] - 10 * i, vertices[2 * i + 1]};
        return fit;
    }

    int preparations = 0;
    int fits = 0;
    bool failing = false;

private:
    static constexpr int kVertexCount = 4;
    // Compares x only. On a tie the lower index wins because of the strict comparison: with points
    // at 0 and 20, the vertex at 10 goes to the point at 0.
    static int nearestPoint(const Cage& cage, int vertex) {
        int nearest = 0;
        const auto distance = [&](int point) { return std::abs(cage.controlPoints()[point].x() - 10 * vertex); };
        for (int point = 1; point < cage.pointCount(); ++point)
            if (distance(point) < distance(nearest)) nearest = point;
        return nearest;
    }
};

// The x of each delta is the index of its point and the y is the amount. After a refit, x thus
// tells which old point a delta came from and y which record it belongs to.
Points movedBy(double amount) { return {{0, amount}, {1, amount}, {2, amount}, {3, amount}}; }

// The layers start without cages; tests either call fillDocument() or put in the cages they need.
struct RigCommandsTest : testing::Test {
    RigCommandsTest() {
        LayerDocument tree{.width = 100, .height = 100};
        tree.rootLayers.push_back(std::make_unique<ImageLayer>(LayerFields{.id = kFace}));
        tree.rootLayers.push_back(std::make_unique<ImageLayer>(LayerFields{.id = kEye}));
        tree.rootLayers.push_back(std::make_unique<PoseLayerNode>(LayerFields{.id = kHead}));
        document.layers.setDocument(std::move(tree));
    }

    // Four points at x = 0, 10, 20 and 30, so that each vertex of RowFitter has a point of its
    // own.
    static Cage rowCage(const QString& id, int layerId) {
        return Cage(id, layerId, {{0, 0}, {10, 0}, {20, 0}, {30, 0}}, {{0, 1}, {1, 2}, {2, 3}}, {0, 3}, {});
    }

    /// Something of every kind that holds points of the face's cage.
    void fillDocument() {
        // The cages are named after their layers: "cage_1" is the face's, "cage_2" the eye's and
        // "cage_3" the head's. Each record below has its own amount, so a mixed-up record shows in
        // the y of its deltas.
        auto& meshes = document.part<MeshStore>();
        for (const int layerId : {kFace, kEye, kHead})
            meshes.putCage(rowCage("cage_" + QString::number(layerId), layerId));
        meshes.setCageDeltas("cage_1", movedBy(1));
        document.part<EyeQueries>().setStance(kFace, EyeStance::looking);

        document.part<ExpressionList>().add({.id = "smile", .name = "Smile", .deltas = {{kFace, movedBy(2)}}});
        // The deltas of the pose belong to the head's cage, while its override belongs to the
        // face's. An edit of one cage must leave the other entry alone.
        document.part<PoseKeyframeStore>().add(
            kHead, {.id = "left", .deltas = movedBy(3), .overrides = {{kFace, movedBy(4)}}});
        document.part<EyeKeyframeStore>().add(kFace, {.id = "up", .deltas = movedBy(5)});
        document.part<ClipStore>().add(
            {.id = "blink", .layerId = kEye, .keys = {{.id = "shut", .deltas = {{kFace, movedBy(6)}}}}});
        document.part<PoseLayerRegistry>().setResidual(kFace, movedBy(8));
        document.part<MocapLibrary>().replaceAll(
            {.keyframes = {{.id = "grin", .cagePose = CagePoseSnapshot{.layerCageDeltas = {{kFace, movedBy(9)}}}}}});
        document.part<CalibrationPairs>().replaceAll({{.layerCageDeltas = {{kFace, movedBy(10)}}}});
        // Points 1 and 3 of the face's cage appear in regions, joints and rest positions alike.
        // editedShape() loses the first of them and keeps the second.
        document.part<KernelRegionSet>().replaceAll(
            {{.id = 0, .nodes = {{kFace, 1}, {kFace, 2}, {kEye, 2}}}, {.id = 1, .nodes = {{kFace, 3}}}});

        auto& joints = document.part<JointRigStore>();
        // The joint hangs on points of two cages, so that an edit of "cage_1" can be seen to leave
        // "cage_2" as it is.
        joints.put({.id = "rig",
                    .layerId = kFace,
                    .joints = {{0, {.id = 0}}},
                    .bindings = {{0, {{"cage_1", 1}, {"cage_1", 3}, {"cage_2", 1}}}},
                    .nextJointId = 1});
        for (const int node : {1, 3}) joints.rememberRestPosition({"cage_1", node}, {10.0 * node, 0});
        document.part<PhysicsModelStore>().update(kFace, [](PhysicsModel& model) {
            model.addNode({}).ownedBy = CageHandleRef{.cage = "cage_1", .handle = 1};
        });
    }

    // Puts the parts into one array in a fixed order, so that two states can be compared as text.
    // Pairs, key packages, selection, pixels and live meshes are not in it.
    std::string json() {
        Json all = Json::array();
        all.push_back(documentToJson(*document.layers.document()));
        all.push_back(document.part<MeshStore>().toJsonList());
        all.push_back(document.part<ExpressionList>().toJson());
        all.push_back(document.part<PoseKeyframeStore>().toJson());
        all.push_back(document.part<EyeKeyframeStore>().toJson());
        all.push_back(document.part<ClipStore>().toJson());
        all.push_back(layerDeltasToJson(document.part<PoseLayerRegistry>().residuals()));
        all.push_back(document.part<PoseBindings>().toJson());
        all.push_back(document.part<LayerGroups>().toJson());
        all.push_back(document.part<KernelRegionSet>().toJson());
        all.push_back(document.part<JointRigStore>().toJson());
        all.push_back(document.part<PhysicsModelStore>().toJsonList());
        for (const auto& face : document.part<MocapLibrary>().data().keyframes) all.push_back(face.toJson());
        for (const auto& pair : document.part<CalibrationPairs>().pairs()) all.push_back(pair.toJson());
        return encodeCanonicalJson(all).toStdString();  // as saved files have it
    }

    /// Undo and redo have to bring back the same documents, as often as one likes.
    void push(std::unique_ptr<DocumentCommand> command) {
        // The second round catches a command that gives away its stored state on the first undo or
        // redo and has nothing left for the next. The command ends up applied, so tests can go on
        // to check its effect.
        const std::string before = json();
        stack.push(std::move(command));
        const std::string after = json();
        for (int round = 0; round < 2; ++round) {
            stack.undo();
            EXPECT_EQ(json(), before);
            stack.redo();
            EXPECT_EQ(json(), after);
        }
    }

    // The layer must have a cage. With several cages it is the first one that counts.
    const Points& deltasOf(int layerId) { return document.part<MeshStore>().firstCageOfLayer(layerId)->ownDeltas(); }

    // Members are destroyed in reverse order, so the stack goes before the document that its
    // commands refer to. The retrofit service comes last, as it is built from the document and the
    // fitter.
    DocumentState document;
    CommandStack stack;
    RowFitter fitter;
    CageRetrofitService retrofit{document, fitter};
};

/// Without its second point, and with a new one at the end.
CageShape editedShape() {
    // The handle ids tell which old point each new one is. Ids 0, 2 and 3 are the old points at 0,
    // 20 and 30, now at indices 0, 1 and 2; id 1 is gone, and 4 is new at x = 40.
    return {.points = {{0, 0}, {20, 0}, {30, 0}, {40, 0}},
            .edges = {{0, 1}},
            .breakpoints = {1},
            .handleIds = {0, 2, 3, 4}};
}

TEST_F(RigCommandsTest, AnEditedCageKeepsWhatWasMadeForTheOldOne) {
    fillDocument();
    push(std::make_unique<EditCageCommand>(document, retrofit, kFace, editedShape()));
    // One fit for each set of deltas on the face's cage: its own, the expression, the pose
    // override, the eye, the clip, the residual, the captured face and the calibration pair. The
    // deltas of the pose itself are on the head's cage and don't count.
    EXPECT_EQ(fitter.fits, 8) << "a redo fits nothing again";

    // The vertex of the lost point follows the first one now; the new point moves no vertex.
    const auto fitted = [](double amount) { return Points{{1, amount}, {2, amount}, {3, amount}, {0, 0}}; };
    // Vertex 1 at x = 10 is as far from 0 as from 20 and goes to point 0, where it overwrites
    // vertex 0. So point 0 gets the x of 1, the next two get 2 and 3, and the point at 40 has no
    // vertex and stays at zero.
    EXPECT_EQ(deltasOf(kFace), fitted(1));
    EXPECT_EQ(document.part<ExpressionList>().findById("smile")->deltas.valueOr(kFace, {}), fitted(2));
    const PoseKeyframe& pose = *document.part<PoseKeyframeStore>().findById(kHead, "left");
    EXPECT_EQ(pose.deltas, movedBy(3));
    EXPECT_EQ(pose.overrides.valueOr(kFace, {}), fitted(4));
    EXPECT_EQ(document.part<EyeKeyframeStore>().findById(kFace, "up")->deltas, fitted(5));
    EXPECT_EQ(document.part<ClipStore>().findById("blink")->keys[0].deltas.valueOr(kFace, {}), fitted(6));
    EXPECT_EQ(*document.part<PoseLayerRegistry>().residualOf(kFace), fitted(8));
    const auto& faces = document.part<MocapLibrary>().data().keyframes;
    EXPECT_EQ(faces[0].cagePose->layerCageDeltas.valueOr(kFace, {}), fitted(9));
    EXPECT_EQ(document.part<CalibrationPairs>().pairs()[0].layerCageDeltas.valueOr(kFace, {}), fitted(10));

    // The new point goes with the one beside it.
    const auto& regions = document.part<KernelRegionSet>();
    // The lost point 1 drops out, as the region still has old point 2, which is now index 1. The
    // eye's point is of another cage and keeps its number.
    EXPECT_THAT(regions.findById(0)->nodes, ElementsAre(CageNodeRef{kFace, 1}, CageNodeRef{kEye, 2}));
    // Old point 3 is now index 2, and the new point 3 beside it joins its region.
    EXPECT_THAT(regions.findById(1)->nodes, ElementsAre(CageNodeRef{kFace, 2}, CageNodeRef{kFace, 3}));
    const auto& joints = document.part<JointRigStore>();
    // The lost point 1 is gone, old point 3 became 2 and the new one was added after it. The
    // reference to "cage_2" is unchanged.
    EXPECT_THAT(joints.rig("rig")->bindings.at(0),
                ElementsAre(JointCageRef{"cage_1", 2}, JointCageRef{"cage_1", 3}, JointCageRef{"cage_2", 1}));
    // The rest position at (30, 0) moves with its point to index 2, the new point gets one at its
    // own place, and that of the lost point is gone.
    EXPECT_EQ(joints.restPositions(),
              (JointRigStore::RestPositions{{{"cage_1", 2}, {30, 0}}, {{"cage_1", 3}, {40, 0}}}));
}

TEST_F(RigCommandsTest, WhatHangsOnLostPointsAloneMovesToTheNearest) {
    fillDocument();
    auto& regions = document.part<KernelRegionSet>();
    // The edit below loses points 1 and 3. Region 0 then has only a lost point, region 1 only
    // points that survive, and region 2 again only a lost one.
    regions.replaceAll({{.id = 0, .nodes = {{kFace, 3}}},
                        {.id = 1, .nodes = {{kFace, 0}, {kFace, 2}}},
                        {.id = 2, .nodes = {{kFace, 1}}}});
    auto& joints = document.part<JointRigStore>();
    joints.put({.id = "rig", .layerId = kFace, .joints = {{0, {.id = 0}}}, .bindings = {{0, {{"cage_1", 3}}}}});
    auto& physics = document.part<PhysicsModelStore>();
    PhysicsModel body{.layerId = kFace};
    // A chain of four nodes, each owned by one handle and linked to the one before it.
    for (const int handle : {0, 1, 2, 3}) {
        PhysicsNode& node = body.addNode({});
        node.point = {10.0 * handle, 0};
        node.ownedBy = CageHandleRef{"cage_1", handle};
        node.anchorToOwner();
        if (handle > 0) body.linkNodes(handle - 1, handle);
    }
    // The second node, whose point will be lost, also carries a handle of another cage, which must
    // find a new carrier.
    body.nodes[1].handles = {{"cage_2", 0}};
    // This node has no owner. It hangs with full weight on handle 3, which will be lost as well, 5
    // above or below it in y.
    PhysicsNode& free = body.addNode({});
    free.point = {30, 5};
    free.anchors = {{{"cage_1", 3}, 1}};
    free.bindOffset = {0, 5};
    physics.set(kFace, body);

    // The points that stay are old 0, still at x = 0, and old 2, moved to x = 22, with the indices
    // 0 and 1.
    push(std::make_unique<EditCageCommand>(
        document, retrofit, kFace, CageShape{.points = {{0, 0}, {22, 0}}, .edges = {{0, 1}}, .handleIds = {0, 2}}));
    // The lost point at x = 30 is nearest to the one at 22, which is index 1.
    EXPECT_THAT(regions.findById(0)->nodes, ElementsAre(CageNodeRef{kFace, 1}));
    // Old point 2 is now index 1, but region 0 has taken it over, so only point 0 remains here.
    EXPECT_THAT(regions.findById(1)->nodes, ElementsAre(CageNodeRef{kFace, 0})) << "a point is in one region only";
    // Its lost point at x = 10 is nearest to point 0, 10 away against 12, and that one belongs to
    // region 1.
    EXPECT_THAT(regions.findById(2)->nodes, ElementsAre()) << "no point is left for it";
    // The joint hung on the lost point 3 alone and moves to the nearest as well.
    EXPECT_THAT(joints.rig("rig")->bindings.at(0), ElementsAre(JointCageRef{"cage_1", 1}));
    const std::vector<PhysicsNode>& nodes = physics.modelOfLayer(kFace)->nodes;
    ASSERT_EQ(nodes.size(), 3u) << "one for each point, and the free one";
    // The node follows its point from x = 20 to 22.
    EXPECT_EQ(nodes[1].point, QPointF(22, 0));
    EXPECT_THAT(nodes[0].links, ElementsAre(1)) << "the chain holds together";
    EXPECT_THAT(nodes[0].handles, ElementsAre(CageHandleRef{"cage_2", 0})) << "what the lost node carried";
    // Handles are named by id and not by index: the point at index 1 still has the handle id 2.
    EXPECT_EQ(nodes[2].anchors[0].handle, (CageHandleRef{"cage_1", 2}));
    // The node stays at (30, 5) while its anchor is now at (22, 0), which makes the offset (8, 5).
    EXPECT_EQ(nodes[2].bindOffset, QPointF(8, 5)) << "where it hung";
}

TEST_F(RigCommandsTest, AnEditOfAPoseLayersCageRefitsItsPoses) {
    fillDocument();
    push(std::make_unique<EditCageCommand>(document, retrofit, kHead, editedShape()));
    const PoseKeyframe& pose = *document.part<PoseKeyframeStore>().findById(kHead, "left");
    EXPECT_EQ(pose.deltas.size(), 4u);
    // Point 0 takes the delta of vertex 1, which followed the lost point: x is 1 and y is the
    // amount 3 of the pose.
    EXPECT_EQ(pose.deltas[0], QPointF(1, 3));
    // Overrides are stored for the face's cage, which was not edited.
    EXPECT_EQ(pose.overrides.valueOr(kFace, {}), movedBy(4));
}

TEST_F(RigCommandsTest, WhatCantBeFittedStays) {
    fillDocument();
    fitter.failing = true;
    push(std::make_unique<EditCageCommand>(document, retrofit, kFace, editedShape()));
    // The cage itself still takes its new shape. Its own deltas fall back to zero for each of the
    // 4 points, while the expression keeps its old ones.
    EXPECT_EQ(deltasOf(kFace), Points(4)) << "at rest";
    EXPECT_EQ(document.part<ExpressionList>().findById("smile")->deltas.valueOr(kFace, {}), movedBy(2));
}

TEST_F(RigCommandsTest, ACageEditKnowsWhetherItIsStillCurrent) {
    // Nothing has been filled in yet, so the face has no cage to edit.
    EXPECT_FALSE(EditCageCommand(document, retrofit, kFace, editedShape()).isUpToDate()) << "no cage";
    fillDocument();
    const EditCageCommand edit(document, retrofit, kFace, editedShape());
    EXPECT_TRUE(edit.isUpToDate());
    // The edited cage can be asked for before the command is applied.
    EXPECT_EQ(edit.editedCage()->pointCount(), 4);
    // Other deltas on the cage are enough to make the edit outdated, even though its points are
    // the same.
    document.part<MeshStore>().setCageDeltas("cage_1", movedBy(9));
    EXPECT_FALSE(edit.isUpToDate());
}

TEST_F(RigCommandsTest, RetrofitReportsTellOfTheLastEdit) {
    fillDocument();
    stack.push(std::make_unique<EditCageCommand>(document, retrofit, kFace, editedShape()));
    ASSERT_TRUE(retrofit.latest());
    EXPECT_EQ(retrofit.latest()->layerId, kFace);
    std::vector<QString> keys;
    for (const auto& [key, report] : retrofit.latest()->reports) keys.push_back(key);
    // There are five reports for eight fits: the residual, the captured face and the calibration
    // pair are not listed. The keys come in alphabetical order.
    EXPECT_THAT(keys, ElementsAre("anim:shut", "baseline", "expr:smile", "eye:up", "override:left"));
    // This is the fixed error that RowFitter puts into each report.
    EXPECT_EQ(retrofit.worstFor("expr:smile")->rmsError, 0.5);

    stack.undo();
    // Undoing the edit withdraws its reports too.
    EXPECT_FALSE(retrofit.latest());
    EXPECT_FALSE(retrofit.worstFor("expr:smile"));
}

TEST_F(RigCommandsTest, ADeletedCageComesBackUnderItsIdAndInItsPlace) {
    fillDocument();
    auto& meshes = document.part<MeshStore>();
    // A second cage behind "cage_1" makes the order of cages visible: the first cage of the layer
    // changes with the removal and has to change back.
    meshes.putCage(rowCage("cage_b", kFace));
    document.selection.setPoints({{kFace, 1}, {kEye, 1}}, {});
    push(std::make_unique<RemoveCageCommand>(document, *meshes.cageById("cage_1")));
    EXPECT_EQ(meshes.firstCageOfLayer(kFace)->id(), "cage_b");
    // Only the selected point of the removed cage is dropped; the one on the eye's cage stays
    // selected.
    EXPECT_THAT(document.selection.cagePoints(), ElementsAre(CageNodeRef{kEye, 1}));
    stack.undo();
    EXPECT_EQ(meshes.firstCageOfLayer(kFace)->id(), "cage_1");

    auto& physics = document.part<PhysicsModelStore>();
    // Copied, because the model in the store is gone once both cages are removed.
    const PhysicsModel body = *physics.modelOfLayer(kFace);
    // The physics model has to outlive the first removal, since the layer still has a cage, and
    // goes only with the last one.
    for (const char* id : {"cage_b", "cage_1"}) {
        EXPECT_TRUE(physics.modelOfLayer(kFace));
        push(std::make_unique<RemoveCageCommand>(document, *meshes.cageById(id)));
    }
    EXPECT_FALSE(physics.modelOfLayer(kFace)) << "nothing is left to carry";
    stack.undo();
    EXPECT_EQ(*physics.modelOfLayer(kFace), body);
}

TEST_F(RigCommandsTest, ADeletedLayerComesBackWithEverything) {
    fillDocument();
    LayerPixelStore pixels(document.layers);
    // Pixels and mesh are compared further down with these very objects, since the JSON does not
    // show them.
    const LayerPixelRecordPtr art = pixels.put(kFace, QByteArray(4, 1), 1, 1);
    const auto mesh = std::make_shared<LiveMeshRecord>(1, 1);
    document.meshes.put(kFace, mesh);
    document.part<MeshStore>().putCage(rowCage("cage_b", kFace));
    // Both layers follow only the head, so deleting the head leaves them unbound, and undo has to
    // return their bindings as well as their shapes.
    document.part<PoseBindings>().bind(kFace, kHead);
    document.part<PoseBindings>().bind(kEye, kHead);
    document.part<LayerGroups>().put("eg_1", {kFace, kEye});
    document.part<ExpressionList>().update("smile", [](ExpressionKeyframe& smile) {
        // The deleted face appears here both as a key and as a target of another layer.
        smile.clipTargets = {{kFace, {kEye}}, {kEye, {kFace, kHead}}};
    });
    // Two expressions with one id must both survive, which relies on the separate keys from
    // byId().
    ExpressionKeyframe twin = *document.part<ExpressionList>().findById("smile");
    twin.name = "The same id";
    document.part<ExpressionList>().add(twin);
    document.part<PoseKeyframeStore>().setKeyframes(kFace, {});  // emptied lists are written too
    document.selection.select(kFace);

    // The pose layer goes first, so the face is deleted in a document where it is no longer bound.
    for (const int layerId : {kHead, kFace}) push(std::make_unique<DeleteLayerCommand>(document, pixels, layerId));
    EXPECT_FALSE(pixels.get(kFace));
    EXPECT_FALSE(document.meshes.of(kFace));
    EXPECT_EQ(document.selection.firstId(), std::nullopt);
    EXPECT_EQ(json().find("cage_1\","), std::string::npos);
    // The captured face and the calibration pair stay in their lists and lose only the entry of
    // the deleted layer.
    EXPECT_TRUE(document.part<MocapLibrary>().data().keyframes[0].cagePose->layerCageDeltas.empty());
    EXPECT_TRUE(document.part<CalibrationPairs>().pairs()[0].layerCageDeltas.empty());

    // Made past the undo history, as from the key panel.
    document.part<ExpressionList>().add({.id = "new", .name = "New"});
    // Takes back only the deletion of the face. The expression added in between must not be lost
    // when the old ones return.
    stack.undo();
    EXPECT_TRUE(document.part<ExpressionList>().findById("new"));
    EXPECT_EQ(pixels.get(kFace), art);
    EXPECT_EQ(document.meshes.of(kFace), mesh);
    EXPECT_EQ(document.selection.firstId(), kFace);
    // The eye comes first here, so the redo removes only the face from the selection instead of
    // clearing it.
    document.selection.setAll({kEye, kFace});
    stack.redo();
    EXPECT_THAT(document.selection.selectedIds(), ElementsAre(kEye));
}

TEST_F(RigCommandsTest, ADeletedGroupComesBackInItsPlace) {
    LayerList children;
    children.push_back(std::make_unique<ImageLayer>(LayerFields{.id = 11}));
    // After both insertions the root has the layers 12, 1, 10, 2 and 3. The group is neither first
    // nor last, so a wrong index would show.
    document.layers.insertLayer(std::make_unique<GroupLayer>(LayerFields{.id = 10}, std::move(children)), {}, 1);
    // The unified image has the child of the group as a member. It must lose 11 with the group and
    // get it back, in the same order, on undo.
    document.layers.insertLayer(std::make_unique<UnifiedImageLayer>(LayerFields{.id = 12}, OrderedSet<int>{11, kEye}),
                                {}, 0);
    document.part<MeshStore>().putCage(rowCage("inner", 11));
    LayerPixelStore pixels(document.layers);
    push(std::make_unique<DeleteLayerCommand>(document, pixels, 10));
    EXPECT_EQ(document.layers.layerNodeById(11), nullptr);
    // Records of the layers inside the group go with it, not just those of the group itself.
    EXPECT_EQ(document.part<MeshStore>().cageById("inner"), nullptr);
    // There is no layer 99: remove() finds nothing, undo does nothing, and the document stays the
    // same throughout.
    push(std::make_unique<DeleteLayerCommand>(document, pixels, 99));
}

TEST_F(RigCommandsTest, TheFirstCageOfAPoseLayerBringsItsBase) {
    auto& poses = document.part<PoseKeyframeStore>();
    poses.setKeyframes(kHead, {});  // the store keeps, and writes, emptied lists
    // The command also makes the keyframe "Base" for the pose layer and a first expression; undo
    // has to take back all three.
    push(std::make_unique<AddCageCommand>(document, rowCage("cage", kHead)));
    ASSERT_EQ(poses.keyframesOf(kHead).size(), 1u);
    EXPECT_EQ(poses.keyframesOf(kHead)[0].name, "Base");
    EXPECT_EQ(document.part<ExpressionList>().expressions().size(), 1u);

    push(std::make_unique<AddCageCommand>(document, rowCage("second", kHead)));
    // The face is hidden before it gets its first cage, so that the look stored for it differs
    // from the default.
    document.layers.looks().flagOf(kFace, true).set(false);
    push(std::make_unique<AddCageCommand>(document, rowCage("third", kFace)));
    // Neither the second cage of the pose layer nor one on another layer adds another base pose.
    EXPECT_EQ(poses.keyframesOf(kHead).size(), 1u);
    // The existing first expression is extended by the face's look and deltas.
    const bool* const visible = document.part<ExpressionList>().expressions()[0].appearance.visibility.get(kFace);
    ASSERT_TRUE(visible) << "so that it can be returned to";
    EXPECT_FALSE(*visible);
    EXPECT_TRUE(document.part<ExpressionList>().expressions()[0].deltas.get(kFace)) << "so that transitions begin there";
}

TEST_F(RigCommandsTest, BaseHasTheLooksOfItsTime) {
    document.part<MeshStore>().putCage(rowCage("cage", kFace));
    const LayerLookValues look{
        .visible = false, .opacity = 0.25, .blendMode = LayerBlendMode::add, .clipTargets = std::vector{kEye}};
    setLayerLook(document, kFace, look);
    ensureBase(document);
    const std::vector<ExpressionKeyframe>& expressions = document.part<ExpressionList>().expressions();
    ASSERT_EQ(expressions.size(), 1u);
    EXPECT_EQ(expressions[0].appearance, (LayerAppearance{.opacity = {{kFace, 0.25}},
                                                          .visibility = {{kFace, false}},
                                                          .blendMode = {{kFace, LayerBlendMode::add}}}));
    // Clip targets are kept beside the appearance and not in it.
    EXPECT_EQ(*expressions[0].clipTargets.get(kFace), std::vector{kEye});
}

TEST_F(RigCommandsTest, ALayerThatIsHiddenAfterExpressionsWereMadeStaysHidden) {
    fillDocument();
    ExpressionKeyframe wink;
    // The look is taken while the face is visible, and both expressions in the list hold that same
    // look.
    captureLook(document, kFace, wink);
    wink.id = "wink";
    document.part<ExpressionList>().replaceAll({wink, ExpressionKeyframe{.appearance = wink.appearance}});
    setLayerLook(document, kFace, {.visible = false, .opacity = 0.5});
    // Applying the expression must not undo the hiding and the opacity that were set afterwards.
    push(std::make_unique<ApplyExpressionCommand>(document, "wink"));
    EXPECT_EQ(lookOfLayer(document, kFace).visible, false);
    EXPECT_EQ(lookOfLayer(document, kFace).opacity, 0.5);
}

TEST_F(RigCommandsTest, BaseResetsALayerWhoseCageCameBack) {
    auto& meshes = document.part<MeshStore>();
    auto& expressions = document.part<ExpressionList>();
    meshes.putCage(rowCage("first", kFace));
    ensureBase(document);
    push(std::make_unique<RemoveCageCommand>(document, *meshes.firstCageOfLayer(kFace)));
    // The first cage had four points and the new one has two, so the deltas that Base held for the
    // layer no longer fit and have to be made anew.
    push(std::make_unique<AddCageCommand>(document, Cage("second", kFace, {{0, 0}, {30, 0}}, {{0, 1}}, {}, {})));
    EXPECT_EQ(expressions.expressions()[0].deltas.get(kFace)->size(), 2u);
}

TEST_F(RigCommandsTest, AShapeComesBackWhereverOthersHaveMovedTheCage) {
    fillDocument();
    auto& meshes = document.part<MeshStore>();
    const KeptShapes before = keptShapes(document);
    // The offset is added to what the cage already has: amount 1 plus 2 gives 3, and x stays as it
    // was.
    shapeByHand(document, kFace, Points(4, {0, 2}));
    stack.push(shapesSince(document, before));
    // When nothing has changed since the given shapes, there is no command to push.
    EXPECT_FALSE(shapesSince(document, keptShapes(document)));
    EXPECT_EQ(deltasOf(kFace), movedBy(3));
    // The rig takes the cage to amount 9 while its own shape is 3, so the others contribute 6.
    meshes.followRig("cage_1", movedBy(9));
    stack.undo();
    EXPECT_EQ(keptShapes(document), before);
    // The own shape is back at 1, and the 6 from the others still come on top, which makes 7.
    EXPECT_EQ(meshes.cageById("cage_1")->controlDeltas(), movedBy(7)) << "the others still move it";

    meshes.putCage(rowCage("cage_b", kFace));
    push(std::make_unique<SetCageDeltasCommand>(document, "cage_b", Points(4), movedBy(1)));
    EXPECT_THAT(stack.undoList().back()->affectedLayerIds(), ElementsAre(kFace));
    stack.undo();
    // The cage is removed without the stack knowing. The redo must cope with that, and the command
    // then names no affected layer.
    meshes.removeCage("cage_b");
    stack.redo();
    EXPECT_TRUE(stack.undoList().back()->affectedLayerIds().empty());
}

TEST_F(RigCommandsTest, AnExpressionSetsEveryOrdinaryLayer) {
    fillDocument();
    auto& meshes = document.part<MeshStore>();
    meshes.setCageDeltas("cage_2", movedBy(1));
    meshes.setCageDeltas("cage_3", movedBy(1));
    document.part<PoseBindings>().bind(kFace, kHead);
    // Three deltas for a cage of four points: a keyframe that does not match must not disturb the
    // applying.
    document.part<EyeKeyframeStore>().add(kEye, {.deltas = Points(3)});  // of another cage
    document.part<ExpressionList>().update(
        "smile", [](ExpressionKeyframe& smile) { smile.appearance.opacity.set(kFace, 0.25); });

    push(std::make_unique<ApplyExpressionCommand>(document, "smile"));
    EXPECT_EQ(deltasOf(kFace), movedBy(2));
    EXPECT_EQ(deltasOf(kEye), Points(4)) << "a layer that the expression lacks is at rest";
    EXPECT_EQ(deltasOf(kHead), movedBy(1)) << "pose layers are left alone";
    // Held by reference, so that the same object shows the value after the command and again after
    // its undo.
    auto& opacity = document.layers.looks().opacityOf(kFace, 1);
    EXPECT_EQ(opacity.value(), 0.25);
    stack.undo();
    EXPECT_EQ(opacity.value(), 1);
}

TEST_F(RigCommandsTest, AnExpressionOfAnotherCageIsSkipped) {
    fillDocument();
    // Three stored deltas cannot belong to the face's cage of four points, so its shape has to
    // stay as it was.
    document.part<ExpressionList>().add({.id = "old", .name = "Old", .deltas = {{kFace, Points(3)}}});
    QString lines;
    setLogSink([&](const QString& line) { lines += line; });
    push(std::make_unique<ApplyExpressionCommand>(document, "old"));
    // The sink refers to the local string and has to be taken off before that goes out of scope.
    setLogSink({});
    EXPECT_EQ(deltasOf(kFace), movedBy(1));
    // Only the beginning is compared, as push() applies the command several times and each run may
    // add to the text.
    EXPECT_TRUE(
        lines.startsWith("[ExpressionKeyframes] \"Old\": layer 1 cage has 4 points, keyframe stored 3 — skipped"))
        << lines.toStdString();
}

TEST_F(RigCommandsTest, BindingsComeBackWithTheArtistsShape) {
    fillDocument();
    push(std::make_unique<BindChildCommand>(document, kFace, kHead));
    // This binding is made past the stack, between two commands. Undoing the second one must leave
    // it in place.
    document.part<PoseBindings>().bind(kEye, kHead);
    push(std::make_unique<UnbindChildCommand>(document, kFace, kHead));
    EXPECT_FALSE(document.part<PoseBindings>().isBound(kFace));
    // The cage's own deltas and the residual are added up: amounts 1 and 8 give 9, and x is
    // doubled because both have the point's index there.
    EXPECT_EQ(document.part<MeshStore>().firstCageOfLayer(kFace)->ownDeltas(), (Points{{0, 9}, {2, 9}, {4, 9}, {6, 9}}))
        << "with what was sculpted on it";
}

TEST_F(RigCommandsTest, GroupNamesAndKeyPackagesComeBack) {
    auto& groups = document.part<LayerGroups>();
    groups.put("eg_1", {kFace, kEye});
    // The blanks around the name are trimmed when it is set.
    stack.push(std::make_unique<RenameLinkGroupCommand>(document, "eg_1", " Head "));
    EXPECT_EQ(groups.nameOf("eg_1"), "Head");
    stack.undo();
    // The group had no name before, and undo returns it to that state rather than to an empty
    // name.
    EXPECT_EQ(groups.nameOf("eg_1"), std::nullopt);

    auto& packages = document.part<KeyPackageList>();
    packages.add({.id = "a"});
    // The type of the empty list is spelled out because make_unique cannot deduce it from bare
    // braces.
    stack.push(std::make_unique<ReplaceKeyPackagesCommand>(document, std::vector<KeyPackage>{}));
    EXPECT_TRUE(packages.packages().empty());
    stack.undo();
    EXPECT_EQ(packages.packages()[0].id, "a");
}

/// As the panels of expressions and of poses edit their lists.
template <class Snapshot>
class SnapshotController final : public ListEditController<Snapshot> {
public:
    // The snapshot is taken through a function, since the two kinds need different arguments: one
    // only the document, the other also the pose layer.
    SnapshotController(CommandStack& stack, DocumentState& document, std::function<Snapshot()> take)
        : ListEditController<Snapshot>(stack), document_(document), take_(std::move(take)) {}

private:
    Snapshot snapshot() const override { return take_(); }
    void restore(const Snapshot& snapshot) override { snapshot.restore(document_); }

    DocumentState& document_;
    std::function<Snapshot()> take_;
};

TEST_F(RigCommandsTest, ListEditsBringBackEqualLists) {
    fillDocument();
    // The pairs are not part of json(), so they get a check of their own at the end.
    document.part<PairList>().add({.mocapId = "mo", .exprId = "smile", .name = "Pair"});
    const std::string before = json();

    SnapshotController<ExpressionsSnapshot> expressions(stack, document,
                                                        [&] { return ExpressionsSnapshot::take(document); });
    expressions.runUndoableListEdit([&] {
        // Pairs and expressions change in one edit and must come back together with a single undo.
        document.part<PairList>().replaceAll({});
        return document.part<ExpressionList>().removeAt(0);
    });
    SnapshotController<PoseEyeSnapshot> poses(stack, document, [&] { return PoseEyeSnapshot::take(document, kHead); });
    // Clears the eye keyframes of all layers and removes the only pose of the head, which covers
    // both halves of the snapshot.
    poses.runUndoableListEdit([&] {
        document.part<EyeKeyframeStore>().clear();
        return document.part<PoseKeyframeStore>().removeAt(kHead, 0).has_value();
    });
    EXPECT_NE(json(), before);
    // One undo for each of the two list edits, the poses first.
    stack.undo();
    stack.undo();
    EXPECT_EQ(json(), before);
    EXPECT_EQ(document.part<PairList>().pairs().size(), 1u);
}

}  // namespace
}  // namespace quillo
