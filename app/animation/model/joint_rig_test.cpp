/*
 * Checks how joint rigs are posed, read, stored and selected, and how references to cage points
 * survive a merge of cages. Several cases start from the same three-joint arm and compare it with
 * positions that can be worked out by hand. The store cases compare whole states as JSON text, so
 * a lost entry shows up as well as a wrong number. The merge case fills the mesh, rig and physics
 * stores first, because the merge has to change all three in step.
 */
#include <numbers>

#include <gmock/gmock.h>

#include "app/animation/model/apply_cage_merges.h"
#include "app/animation/model/joint_rig_store.h"
#include "app/animation/model/physics_model_store.h"
#include "app/base/json.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::Pair;
using testing::SizeIs;

// A quarter turn that takes +x to +y: (10, 0) turned about the origin becomes (0, 10).
constexpr double kRight = std::numbers::pi / 2;

void expectNear(QPointF actual, QPointF expected) {
    EXPECT_NEAR(actual.x(), expected.x(), 1e-9);
    EXPECT_NEAR(actual.y(), expected.y(), 1e-9);
}

/// Root at (0, 0), then (10, 0), then (20, 0).
JointRig arm(const QString& id = "arm", int layerId = 1) {
    // The next id has to stay above the ids used below, 0 to 2.
    JointRig rig{.id = id, .layerId = layerId, .nextJointId = 3};
    rig.joints[0] = {.id = 0};
    rig.joints[1] = {.id = 1, .parent = 0, .rest = {10, 0}};
    rig.joints[2] = {.id = 2, .parent = 1, .rest = {20, 0}};
    return rig;
}

TEST(JointRig, carries_the_branch_and_the_bound_cage_points) {
    // Joint 1 swings about its parent at the origin, so (10, 0) goes to (0, 10). Joint 2 has no
    // angle of its own but is carried from (20, 0) to (0, 20), and its accumulated angle is joint
    // 1's.
    JointRig rig = arm().withJointAngle(1, kRight);
    expectNear(rig.jointPosition(1), {0, 10});
    expectNear(rig.jointPosition(2), {0, 20});
    EXPECT_NEAR(rig.accumulatedAngle(2), kRight, 1e-12);

    // A radius replaces the rest distance to the parent and keeps the direction: joint 2 sits 4
    // instead of 10 beyond (0, 10).
    rig.joints[2].radius = 4;
    expectNear(rig.jointPosition(2), {0, 14});

    // Two points are bound but only one rest position is passed in, and just that point is posed.
    // It rests 2 beyond joint 1 and still does after the turn.
    rig.bindings[1] = {{"c", 0}, {"c", 1}};
    const auto posed = rig.poseCageNodes({{{"c", 0}, {12, 0}}});
    ASSERT_THAT(posed, SizeIs(1));
    expectNear(posed.at({"c", 0}), {0, 12});

    // A root has no parent to swing about, so its angle leaves it in place and moves its children.
    const JointRig turnedRoot = arm().withJointAngle(0, kRight);
    expectNear(turnedRoot.jointPosition(0), {0, 0});
    expectNear(turnedRoot.jointPosition(1), {0, 10});

    // Joint 1 rests exactly on its parent, which leaves no direction for the radius; +x is taken,
    // giving (2, 0).
    JointRig folded = arm();
    folded.joints[1].rest = {0, 0};
    folded.joints[1].radius = 2;
    expectNear(folded.jointPosition(1), {2, 0});
    // An id that the rig lacks is no error: the rig comes back equal, and the position is the
    // origin.
    EXPECT_EQ(folded.withJointAngle(40, 1), folded);
    EXPECT_EQ(folded.jointPosition(40), QPointF());
}

TEST(JointRig, is_whole_after_a_damaged_record) {
    const auto read = [](const char* text) { return jointRigFromJson(parseJson(text)); };
    // Joints 0, 2 and 1 form a loop, 3 is its own parent and 5 names a parent that isn't there.
    // Cutting the loop once and freeing 3 and 5 gives three roots, while 6 stays under 2.
    const JointRig rig = read(R"({"id":"r","layerId":1,"joints":[
        {"id":0,"parent":2,"rx":0,"ry":0},{"id":1,"parent":0,"rx":1,"ry":0},{"id":2,"parent":1,"rx":2,"ry":0},
        {"id":3,"parent":3,"rx":0,"ry":0},{"id":5,"parent":9,"rx":0,"ry":0},{"id":6,"parent":2,"rx":0,"ry":0}],
        "bindings":[{"joint":0},{"joint":9,"refs":[{"cage":"c","node":1}]}]})");
    // The record has no nextJointId, so it follows from the highest joint id, 6.
    EXPECT_EQ(rig.nextJointId, 7);
    int roots = 0;
    for (const auto& [id, joint] : rig.joints) roots += !joint.parent;
    EXPECT_EQ(roots, 3);
    rig.jointPosition(6);  // comes to an end
    // The binding to the absent joint 9 is dropped; the one to joint 0 stays, though it lists no
    // points.
    EXPECT_THAT(rig.bindings, ElementsAre(Pair(0, SizeIs(0))));

    EXPECT_EQ(read(R"({"id":"r","layerId":1})").nextJointId, 0);
    // In turn: no rig id, a joint without an id, an id at the top of the int range that leaves no
    // room for a next one, and a reference without its node.
    for (const char* damaged : {R"({"layerId":1})", R"({"id":"r","layerId":1,"joints":[{"rx":0,"ry":0}]})",
                                R"({"id":"r","layerId":1,"joints":[{"id":2147483647,"rx":0,"ry":0}]})",
                                R"({"id":"r","layerId":1,"bindings":[{"joint":0,"refs":[{"cage":"c"}]}]})"})
        EXPECT_THROW(read(damaged), JsonError) << damaged;
}

TEST(JointRigStore, reads_what_it_wrote) {
    // Compared as text, so key order and number format count too. The 8 for nextJointId must
    // survive although the highest joint id is 4.
    const QByteArray text =
        R"({"rigs":[{"id":"a","layerId":2,"nextJointId":8,"joints":[{"id":0,"parent":null,"rx":1.0,"ry":2.0,"angle":0.5},)"
        R"({"id":4,"parent":0,"rx":3.0,"ry":4.0,"angle":0.0,"radius":2.5}],"bindings":[{"joint":0,"refs":[]},)"
        R"({"joint":4,"refs":[{"cage":"c1","node":2},{"cage":"c1","node":5},{"cage":"c2","node":1}]}]},)"
        R"({"id":"b","layerId":1,"nextJointId":0,"joints":[],"bindings":[]}],)"
        R"("restCache":[{"ref":{"cage":"c1","node":2},"x":1.0,"y":0.0},{"ref":{"cage":"c2","node":1},"x":0.0,"y":0.0}]})";
    JointRigStore store;
    store.replaceFromJson(parseJson(text));
    EXPECT_EQ(jsonText(store.toJson()), text);

    Json damaged = parseJson(text);
    damaged["restCache"][0].erase("y");
    EXPECT_THROW(store.replaceFromJson(damaged), JsonError);
    EXPECT_EQ(jsonText(store.toJson()), text);
}

TEST(JointRigStore, forgets_a_layer_and_takes_it_back) {
    JointRigStore store;
    // Both rigs bind point 1 of the cage, but only the first binds point 0. That decides which
    // rest positions go with layer 1.
    JointRig one = arm("one", 1);
    one.bindings[0] = {{"c", 0}, {"c", 1}};
    JointRig two = arm("two", 2);
    two.bindings[0] = {{"c", 1}};
    store.put(one);
    store.put(two);
    store.rememberRestPosition({"c", 0}, {1, 1});
    // The first position remembered for a point wins, so this call must leave (1, 1) in place.
    store.rememberRestPosition({"c", 0}, {5, 5});
    store.rememberRestPosition({"c", 1}, {2, 2});
    store.setActiveRig("one");
    const QByteArray before = jsonText(store.toJson());

    const auto forgotten = store.forgetLayer(1);
    EXPECT_THAT(store.rigs(), SizeIs(1));
    EXPECT_THAT(store.restPositions(), ElementsAre(Pair(JointCageRef{"c", 1}, QPointF(2, 2))));
    EXPECT_EQ(store.activeRigId(), std::nullopt);
    // Taking the layer back must also bring the forgotten rest position of point 0, or the texts
    // would differ.
    store.restore(forgotten);
    EXPECT_EQ(jsonText(store.toJson()), before);
    EXPECT_EQ(store.restPositions().at({"c", 0}), QPointF(1, 1));

    // Rest positions move with the joints of the layer: point 0 goes from (1, 1) to (101, 1),
    // while the rig of layer 2 stays put.
    store.mapRigsOfLayer(1, [](QPointF point) { return point + QPointF(100, 0); });
    EXPECT_EQ(store.rig("one")->joints.at(1).rest, QPointF(110, 0));
    EXPECT_EQ(store.rig("two")->joints.at(1).rest, QPointF(10, 0));
    EXPECT_EQ(store.restPositions().at({"c", 0}), QPointF(101, 1));

    store.pruneLayers({2});
    EXPECT_EQ(store.rig("one"), nullptr);
    EXPECT_THAT(store.restPositions(), SizeIs(1));
}

TEST(JointRigStore, selects_joints_of_the_active_rig) {
    JointRigStore store;
    store.put(arm());
    store.setActiveRig("arm");
    store.toggleJoint(1);
    // Joint 1 is selected already and remains the active one; toggling it off next hands that role
    // to joint 2.
    store.addJoints(std::vector{1, 2});
    EXPECT_EQ(store.activeJointId(), 1);
    store.toggleJoint(1);
    EXPECT_EQ(store.activeJointId(), 2);

    // Putting a rig with a known id replaces it, and a selected joint that the new rig lacks
    // leaves the selection.
    JointRig shorter = arm();
    shorter.joints.erase(2);
    store.put(shorter);
    EXPECT_EQ(store.activeJointId(), std::nullopt);
    EXPECT_THAT(store.selectedJoints(), SizeIs(0));

    store.selectJoint(0);
    store.setActiveRig("other");
    EXPECT_THAT(store.selectedJoints(), SizeIs(0));
}

TEST(ApplyCageMerges, joints_and_anchors_follow) {
    MeshStore meshes;
    const auto put = [&](const char* id, std::size_t points) {
        meshes.putCage(Cage(id, 3, std::vector<QPointF>(points), {}, {}, {}));
    };
    // The points are numbered on in this order: A keeps 0 to 3, B gets 4 to 6 and C gets 7 and 8.
    put("A", 4);
    put("B", 3);
    put("C", 2);

    JointRigStore joints;
    JointRig rig = arm();
    rig.bindings[1] = {{"C", 1}, {"C", 2}, {"A", 3}, {"elsewhere", 1}};
    joints.put(rig);
    joints.rememberRestPosition({"C", 1}, {7, 7});

    PhysicsModelStore physics;
    physics.update(3, [](PhysicsModel& model) {
        PhysicsNode& node = model.addNode({});
        node.ownedBy = CageHandleRef{"B", 0};
        // B has no point 9, so that anchor goes; the weights of the others stay as they are.
        node.anchors = {{{"B", 0}, 0.5}, {{"B", 9}, 0.25}, {{"A", 2}, 0.125}};
        node.handles = {{"C", 1}};
    });

    EXPECT_THAT(applyCageMerges(meshes, joints, physics), SizeIs(1));
    EXPECT_EQ(meshes.firstCageOfLayer(3)->pointCount(), 9);
    // C had no third point: bound to index 9 it would be lost, and from A to B it would hold a stranger.
    EXPECT_THAT(joints.rig("arm")->bindings.at(1),
                ElementsAre(JointCageRef{"A", 3}, JointCageRef{"A", 8}, JointCageRef{"elsewhere", 1}));
    EXPECT_EQ(joints.restPositions().at({"A", 8}), QPointF(7, 7));
    const PhysicsNode& node = physics.modelOfLayer(3)->nodes[0];
    EXPECT_EQ(node.ownedBy, (CageHandleRef{"A", 4}));
    EXPECT_THAT(node.anchors, ElementsAre(PhysicsAnchor{{"A", 4}, 0.5}, PhysicsAnchor{{"A", 2}, 0.125}));
    EXPECT_EQ(meshes.resolve(node.handles[0])->index, 8);
}

}  // namespace
}  // namespace quillo
