/*
 * Checks that joint turns, layer moves, physics edits and clip edits change the document when
 * pushed and give back the earlier state when undone. GoogleTest builds a fresh fixture for each
 * test, with an arm layer whose cage has two points, the second of them bound to the hand. The
 * tests push commands onto a CommandStack, or let a controller do so, and read the results from
 * the stores of the same DocumentState. Cage points are in layer units but joints in document
 * pixels, so lengths differ by the layer's scale of 2.
 */
#include <numbers>

#include <gmock/gmock.h>

#include "app/animation/commands/clip_edit_controller.h"
#include "app/animation/commands/joint_commands.h"
#include "app/animation/commands/move_layers_command.h"
#include "app/animation/commands/physics_model_command.h"
#include "app/animation/model/joint_rig_store.h"
#include "app/animation/model/physics_model_store.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/pose_bindings.h"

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
        // In the document these points lie on the joints: 100 + 2 * 0 = 100 for the elbow and 100
        // + 2 * 10 = 120 for the hand. Only point 1 is bound below, so point 0 has to stay put
        // when the hand turns.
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
    // Has to be declared after `document`, as members are initialised in the order of their
    // declaration.
    MeshStore& meshes = document.part<MeshStore>();
    JointRigStore& joints = document.part<JointRigStore>();
};

// Turned points pass through sines and cosines and scaling, so they are compared with a tolerance
// and not exactly.
void expectNear(QPointF point, QPointF expected) {
    EXPECT_NEAR(point.x(), expected.x(), 1e-9);
    EXPECT_NEAR(point.y(), expected.y(), 1e-9);
}

/// A quarter turn of the hand about the elbow.
std::unique_ptr<RotateJointCommand> quarterTurn(DocumentState& document) {
    const JointRig& rig = *document.part<JointRigStore>().rig("rig");
    return std::make_unique<RotateJointCommand>(document, JointTurn(document, rig, 1), std::numbers::pi / 2);
}

TEST_F(AnimationCommandsTest, ATurnedJointCarriesWhatWasSculpted) {
    const Points sculpted{{2, 1}, {2, 1}};
    // Points(2) is two zero offsets, so the first round turns an unsculpted arm and the second one
    // moved as a whole by (2, 1).
    for (const Points& shape : {Points(2), sculpted}) {
        meshes.setCageDeltas("cage", shape);
        stack.push(quarterTurn(document));
        // The hand now stands 20 document pixels below the elbow, which has gone along with the brush.
        expectNear(meshes.cageById("cage")->deformedPoint(1), shape[0] + QPointF(0, 10));
        expectNear(meshes.cageById("cage")->deformedPoint(0), shape[0]);

        stack.undo();
        // Exact comparison holds here because turning to the captured angle writes back the
        // captured shapes without calculating them anew.
        EXPECT_EQ(meshes.cageById("cage")->controlDeltas(), shape);
        EXPECT_EQ(joints.rig("rig")->joint(1)->angle, 0);
    }
}

TEST_F(AnimationCommandsTest, ATurnedJointLeavesTheTurnOfTheHeadAlone) {
    document.layers.insertLayer(std::make_unique<PoseLayerNode>(LayerFields{.id = 9}), {}, 0);
    document.part<PoseBindings>().bind(kArm, 9);
    meshes.setCageDeltas("cage", {{2, 1}, {2, 1}});
    meshes.followRig("cage", {{5, 1}, {6, 1}});  // the head has moved it by 4
    stack.push(quarterTurn(document));
    // The sculpted hand is at (12, 1) in the layer and the elbow has gone along to (2, 1). The
    // turn puts the hand 10 below it, at (2, 11), which is (-8, 11) from the laid point (10, 0).
    // The head's 4 then comes on top: -8 + 4 = -4.
    expectNear(meshes.cageById("cage")->ownDeltas()[1], {-8, 11});
    expectNear(meshes.cageById("cage")->controlDeltas()[1], {-4, 11});
    stack.undo();
    EXPECT_EQ(meshes.cageById("cage")->ownDeltas()[1], QPointF(2, 1));
    EXPECT_EQ(meshes.cageById("cage")->controlDeltas()[1], QPointF(6, 1));
}

TEST_F(AnimationCommandsTest, APoseLayerDepartsByWhatItsJointCarries) {
    // The new layer takes the id kArm, so the cage and the rig of the fixture now belong to a pose
    // layer.
    LayerDocument tree{.width = 100, .height = 100};
    tree.rootLayers.push_back(std::make_unique<PoseLayerNode>(LayerFields{.id = kArm, .x = 100, .scale = 2}));
    document.layers.setDocument(std::move(tree));
    const auto& registry = document.part<PoseLayerRegistry>();
    const Points sculpted{{0, 0}, {1, 0}};
    document.part<PoseLayerRegistry>().setResidual(kArm, sculpted);
    stack.push(quarterTurn(document));
    EXPECT_GT(std::abs((*registry.residualOf(kArm))[1].y()), 5);
    // For the first cage of a pose layer the carried shape goes into the residual, so the cage's
    // own offsets remain zero.
    EXPECT_EQ(meshes.cageById("cage")->ownDeltas(), Points(2));
    // Comes between push and undo to show that the undo restores the captured residual whatever
    // the rig has done to the cage meanwhile.
    meshes.followRig("cage", Points(2));  // a tracker turns the head
    stack.undo();
    expectNear((*registry.residualOf(kArm))[1], sculpted[1]);
}

TEST_F(AnimationCommandsTest, AJointTurnsBackPointsOfFurtherCages) {
    // A second cage on the same layer takes the other path in setShape(), which sets the cage's
    // offsets directly instead of a kept shape.
    meshes.putCage(Cage("second", kArm, {{10, 0}}, {}, {}, {}));
    JointRig rig = *joints.rig("rig");
    rig.bindings[1].insert({"second", 0});
    joints.put(rig);
    stack.push(quarterTurn(document));
    expectNear(meshes.cageById("second")->deformedPoint(0), {0, 10});
    stack.undo();
    expectNear(meshes.cageById("second")->deformedPoint(0), {10, 0});
}

TEST_F(AnimationCommandsTest, AMovedLayerTakesItsJointsAlong) {
    auto& offset = document.layers.looks().offsetOf(kArm);
    // The joints shift by after - before = (5, 7), so the hand goes from (120, 0) to (125, 7). The
    // remembered rest position of its cage point has to move equally, or the two would no longer
    // match.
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
    // A copy, since the update below changes the model within the store.
    const PhysicsModel before = *models.modelOfLayer(kArm);
    EXPECT_EQ(before.nodes.size(), 1u);

    // This constructor reads the present model as the result, so without a drag in between both
    // sides are equal.
    EXPECT_FALSE(PhysicsModelCommand(document, kArm, before).changesAnything());
    models.update(kArm, [](PhysicsModel& model) { model.nodes[0].point = {5, 5}; });  // a drag
    auto drag = std::make_unique<PhysicsModelCommand>(document, kArm, before);
    EXPECT_TRUE(drag->changesAnything());
    // The push leaves the dragged model as it is; undo and redo then switch between the two stored
    // models.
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
    // An unknown id must neither notify the listener nor leave an undo step, which the two
    // expectations below confirm.
    EXPECT_FALSE(controller.runClipEdit("gone", [](AnimationClip&) {}));
    EXPECT_THAT(edited, ElementsAre("blink"));
    EXPECT_EQ(stack.undoList().size(), 1u);
    stack.undo();
    EXPECT_FALSE(clips.findById("blink")->loop);
}

}  // namespace
}  // namespace quillo
