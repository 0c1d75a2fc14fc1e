/*
 * Drives the transform tool with simulated drags and checks where points of the layers end up in
 * the document. The tests go through scaling, turning and moving one layer, then several at once.
 * They read positions back through `LayerGeometry`, so scale, rotation and offset are judged
 * together. Undo is checked too, since a finished drag must be one step.
 */
#include "app/tools/transform/transform_tool.h"

#include <numbers>

#include <gmock/gmock.h>

#include "app/animation/model/joint_rig_store.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/tools/common/tool_session_testing.h"

namespace quillo {
namespace {

struct TransformSession : ToolSession<TransformTool> {
    TransformSession() : ToolSession(AppTool::move) {}
    // Takes a point in the layer's own pixels and gives its present place in the document.
    QPointF at(int layer, QPointF point) { return LayerGeometry(document.layers).layerToDocument(layer, point); }
};
constexpr int kLayer = CagedLayer::kLayer;

void expectNear(QPointF a, QPointF b) {
    EXPECT_NEAR(a.x(), b.x(), 1e-6);
    EXPECT_NEAR(a.y(), b.y(), 1e-6);
}

TEST(TransformTool, ScalesALayerAwayFromTheOppositeCorner) {
    TransformSession session;
    // The corner keeps the proportions and follows the larger factor: 150 / 100 = 1.5 wins over
    // 130 / 100 = 1.3.
    session.drag({100, 100}, {{150, 130}});
    expectNear(session.at(kLayer, {0, 0}), {0, 0});
    expectNear(session.at(kLayer, {100, 100}), {150, 150});
    session.drag({0, 75}, {{75, 75}});  // the left edge; the right one stays
    expectNear(session.at(kLayer, {100, 0}), {150, 0});
    expectNear(session.at(kLayer, {0, 100}), {75, 150});
    EXPECT_EQ(session.steps(), 2u);
    session.commands.undo();
    session.commands.undo();
    expectNear(session.at(kLayer, {100, 100}), {100, 100});
    // Scaling by an edge gives the height a factor of its own, and undo must remove it again, not
    // set it to a number.
    EXPECT_EQ(session.document.layers.layerNodeById(kLayer)->scaleY, std::nullopt);

    session.click({50, 50});
    // A drag that ends where it began leaves nothing to undo.
    session.drag({50, 50}, {{60, 60}, {50, 50}});
    EXPECT_EQ(session.steps(), 0u);
    // Dragging far past the opposite corner stops at a scale of 0.01, so the layer neither flips
    // nor vanishes.
    session.drag({100, 100}, {{-900, -900}});
    EXPECT_NEAR(session.document.layers.layerNodeById(kLayer)->scale, 0.01, 1e-9);
}

TEST(TransformTool, GrabsHandlesBesideTheirPlaceWithoutAJump) {
    TransformSession session;
    // The press is 12 beside the right edge at 100. That distance is kept, so moving on by 10 puts
    // the edge at 110, not 122.
    session.drag({112, 50}, {{112, 50}, {122, 50}});
    expectNear(session.at(kLayer, {100, 100}), {110, 100});
    session.commands.undo();
    session.viewport.setTransform(QTransform::fromScale(0.3, 0.3));  // 30 pixels wide
    // So small a layer must still be movable: the press is 10 pixels from the top edge, yet it
    // moves the layer. Three pixels at 0.3 are 10 in the document.
    session.drag({15, 10}, {{18, 10}});
    expectNear(session.at(kLayer, {0, 0}), {10, 0});
    expectNear(session.at(kLayer, {100, 100}), {110, 100});
}

TEST(TransformTool, TurnsALayerAboutItsMiddle) {
    TransformSession session;
    auto& joints = session.document.part<JointRigStore>();
    joints.put({.id = "rig",
                .layerId = kLayer,
                .joints = {{0, {.id = 0, .rest = {20, 10}}}},
                .bindings = {},
                .nextJointId = 1});
    // From straight above the middle to its right is a quarter turn. The joint at (20, 10) lies
    // (-30, -40) from the middle, which becomes (40, -30), hence (90, 20).
    session.drag({50, -26}, {{126, 50}});
    EXPECT_NEAR(session.document.layers.layerNodeById(kLayer)->rotation, std::numbers::pi / 2, 1e-6);
    expectNear(session.at(kLayer, {50, 50}), {50, 50});
    expectNear(session.at(kLayer, {0, 0}), {100, 0});
    expectNear(joints.rig("rig")->joint(0)->rest, {90, 20});
    session.commands.undo();
    expectNear(joints.rig("rig")->joint(0)->rest, {20, 10});
}

TEST(TransformTool, TransformsSeveralLayersAsOne) {
    TransformSession session;
    session.add(std::make_unique<ImageLayer>(LayerFields{.id = 8, .width = 50, .height = 50, .x = 150, .y = 150}, true));
    session.document.selection.select(8, true);
    // The common box runs from (0, 0) to (200, 200); the larger factor, 400 / 200 = 2, counts for
    // both layers.
    session.drag({200, 200}, {{400, 300}});
    expectNear(session.at(kLayer, {0, 0}), {0, 0});
    expectNear(session.at(8, {50, 50}), {400, 400});
    session.drag({60, 60}, {{70, 55}});
    expectNear(session.at(8, {0, 0}), {310, 295});
    session.commands.undo();
    session.commands.undo();
    expectNear(session.at(8, {0, 0}), {150, 150});

    session.tool.press({{200, 200}});
    session.tool.move({{300, 300}});
    // Changing the tool in the middle of a drag puts the layers back.
    session.choice.set(AppTool::select);
    expectNear(session.at(8, {50, 50}), {200, 200});
}

TEST(TransformTool, MovesWhatAGroupHolds) {
    TransformSession session;
    session.add(std::make_unique<GroupLayer>(LayerFields{.id = 20}));
    session.document.layers.insertLayer(session.document.layers.takeLayer(kLayer), 20, 0);
    session.document.selection.select(20);
    session.drag({50, 50}, {{60, 50}});
    expectNear(session.at(kLayer, {0, 0}), {10, 0});
}

TEST(TransformTool, ASideWithoutALengthKeepsItsScale) {
    TransformSession session;
    session.document.layers.takeLayer(kLayer);
    for (const int id : {8, 9})
        session.add(std::make_unique<ImageLayer>(LayerFields{.id = id, .width = 0, .height = 50, .x = 100, .y = 60 * id}, true));
    session.document.selection.setAll({8, 9});
    // The common box has no width, so a factor made by dividing by it would not be finite.
    session.drag({100, 480}, {{120, 400}});
    EXPECT_TRUE(std::isfinite(session.document.layers.layerNodeById(8)->scale));
}

}  // namespace
}  // namespace quillo
