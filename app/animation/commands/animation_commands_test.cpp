#include <numbers>

#include <gmock/gmock.h>

#include "app/animation/commands/clip_edit_controller.h"
#include "app/animation/commands/joint_commands.h"
#include "app/animation/commands/move_layers_command.h"
#include "app/animation/commands/physics_model_command.h"
#include "app/animation/model/joint_rig_store.h"
#include "app/animation/model/physics_model_store.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using Points = std::vector<QPointF>;

constexpr int kArm = 1;

/// An arm at (100, 0), drawn at twice its size, with an elbow at (100, 0) and a hand at (120, 0).
struct AnimationCommandsTest : testing::Test {
    AnimationCommandsTest() {
        LayerDocument tree{.width = 100, .height = 100};
        tree.rootLayers.push_back(std::make_unique<ImageLayer>(LayerFields{.id = kArm, .x = 100, .scale = 2}));
        document.layers.setDocument(std::move(tree));
        meshes.putCage(Cage("cage", kArm, {{0, 0}, {10, 0}}, {{0, 1}}, {}, {}));
        joints.put({.id = "rig",
                    .layerId = kArm,
                    .joints = {{0, {.id = 0, .rest = {100, 0}}}, {1, {.id = 1, .parent = 0, .rest = {120, 0}}}},
                    .bindings = {{1, {{"cage", 1}}}},
                    .nextJointId = 2});
        joints.rememberRestPosition({"cage", 1}, {120, 0});
    }

    DocumentState document;
    CommandStack stack;
    MeshStore& meshes = document.part<MeshStore>();
    JointRigStore& joints = document.part<JointRigStore>();
};

void expectNear(QPointF point, QPointF expected) {
    EXPECT_NEAR(point.x(), expected.x(), 1e-9);
    EXPECT_NEAR(point.y(), expected.y(), 1e-9);
}

TEST_F(AnimationCommandsTest, ATurnedJointCarriesItsPoints) {
    const Points byHand{{1, 1}, {2, 2}};
    meshes.setCageDeltas("cage", byHand);
    stack.push(std::make_unique<RotateJointCommand>(
        document,
        RotateJointCommand::Turn{
            .rigId = "rig", .jointId = 1, .angleAfter = std::numbers::pi / 2, .deltasBefore = {{kArm, byHand}}}));
    // The hand now stands 20 document pixels below the elbow.
    expectNear(meshes.cageById("cage")->deformedPoint(1), {0, 10});
    expectNear(stack.undoList().back()->cageShiftsByLayer().get(kArm)->at(1), {-12, 8});

    stack.undo();
    EXPECT_EQ(meshes.cageById("cage")->controlDeltas(), byHand);
    EXPECT_EQ(joints.rig("rig")->joint(1)->angle, 0);
    expectNear(stack.redoList().back()->cageShiftsByLayer().get(kArm)->at(1), {12, -8});
}

TEST_F(AnimationCommandsTest, AJointTurnsBackPointsOfFurtherCages) {
    meshes.putCage(Cage("second", kArm, {{10, 0}}, {}, {}, {}));
    JointRig rig = *joints.rig("rig");
    rig.bindings[1].insert({"second", 0});
    joints.put(rig);
    joints.rememberRestPosition({"second", 0}, {120, 0});
    stack.push(std::make_unique<RotateJointCommand>(
        document,
        RotateJointCommand::Turn{
            .rigId = "rig", .jointId = 1, .angleAfter = std::numbers::pi / 2, .deltasBefore = {{kArm, Points(2)}}}));
    expectNear(meshes.cageById("second")->deformedPoint(0), {0, 10});
    stack.undo();
    expectNear(meshes.cageById("second")->deformedPoint(0), {10, 0});
}

TEST_F(AnimationCommandsTest, AMovedLayerTakesItsJointsAlong) {
    auto& offset = document.layers.looks().offsetOf(kArm);
    stack.push(std::make_unique<MoveLayersCommand>(
        document, OrderedMap<int, MoveLayersCommand::Move>{{kArm, {.before = {1, 0}, .after = {6, 7}}}}));
    EXPECT_EQ(offset.value(), QPointF(6, 7));
    EXPECT_EQ(joints.rig("rig")->joint(1)->rest, QPointF(125, 7));
    EXPECT_EQ(joints.restPositions().at({"cage", 1}), QPointF(125, 7));
    stack.undo();
    EXPECT_EQ(offset.value(), QPointF(1, 0));
    EXPECT_EQ(joints.rig("rig")->joint(1)->rest, QPointF(120, 0));
}

TEST_F(AnimationCommandsTest, PhysicsEditsRunOnce) {
    auto& models = document.part<PhysicsModelStore>();
    stack.push(std::make_unique<PhysicsModelCommand>(document, kArm, [](PhysicsModel& model) { model.addNode({}); }));
    EXPECT_EQ(models.modelOfLayer(kArm)->nodes.size(), 1u);
    stack.undo();
    EXPECT_FALSE(models.modelOfLayer(kArm));
    stack.redo();
    const PhysicsModel before = *models.modelOfLayer(kArm);
    EXPECT_EQ(before.nodes.size(), 1u);

    EXPECT_FALSE(PhysicsModelCommand(document, kArm, before).changesAnything());
    models.update(kArm, [](PhysicsModel& model) { model.nodes[0].point = {5, 5}; });  // a drag
    auto drag = std::make_unique<PhysicsModelCommand>(document, kArm, before);
    EXPECT_TRUE(drag->changesAnything());
    stack.push(std::move(drag));
    stack.undo();
    EXPECT_EQ(*models.modelOfLayer(kArm), before);
    stack.redo();
    EXPECT_EQ(models.modelOfLayer(kArm)->nodes[0].point, QPointF(5, 5));
}

TEST_F(AnimationCommandsTest, ClipEditsAreUndoneByTheirIds) {
    auto& clips = document.part<ClipStore>();
    clips.add({.id = "blink", .name = "Blink", .layerId = kArm});
    ClipEditController controller(document, stack);
    std::vector<QString> edited;
    const Subscription listener = controller.clipEdited().listen([&](const QString& id) { edited.push_back(id); });

    EXPECT_TRUE(controller.runClipEdit("blink", [](AnimationClip& clip) { clip.loop = true; }));
    EXPECT_FALSE(controller.runClipEdit("gone", [](AnimationClip&) {}));
    EXPECT_THAT(edited, ElementsAre("blink"));
    EXPECT_EQ(stack.undoList().size(), 1u);
    stack.undo();
    EXPECT_FALSE(clips.findById("blink")->loop);
}

}  // namespace
}  // namespace quillo
