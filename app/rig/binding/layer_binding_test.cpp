/*
 * Runs binding, undo and picking against a small document. Some tests start a binding and change
 * the document, or bind again, before finishing it, which covers the second check after the wait.
 * The last test drives the pick tool with clicks given in document coordinates.
 */
#include "app/rig/binding/layer_binding.h"

#include <QCoroTask>
#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/rig/binding/pose_bind_pick_tool.h"
#include "app/rig/mesh/pictured_layer_testing.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {
namespace {

using testing::ElementsAre;

// The pose layer is 1. The image layers 2 and 3 are 40 wide and start at x 0 and 100, so they
// don't overlap; 4 is a group, which can't be bound.
struct Head : PictureSession {
    Head() {
        add(std::make_unique<PoseLayerNode>(LayerFields{.id = 1, .name = "Head"}));
        add(std::make_unique<ImageLayer>(LayerFields{.id = 2, .name = "Hair", .width = 40, .height = 40}));
        add(std::make_unique<ImageLayer>(LayerFields{.id = 3, .name = "Ear", .width = 40, .height = 40, .x = 100}));
        add(std::make_unique<GroupLayer>(LayerFields{.id = 4, .name = "Group"}));
    }
    const PoseBindings& bindings() { return document.part<PoseBindings>(); }
};

TEST(LayerBinding, bindsEachImageLayerInAStepOfItsOwn) {
    Head session;
    EXPECT_THAT(layersToBind(session.document, {1, 4, 3, 2, 99}, 1), ElementsAre(3, 2));
    // Layer 3 is bound first, then 2. The repeated 2 must not add a step, or the single undo below
    // would not release layer 2.
    finish(bindChildLayers(session.context, {3, 2, 4, 2}, 1));
    EXPECT_THAT(session.bindings().ownersOf(1), ElementsAre(2, 3));
    EXPECT_THAT(layersToBind(session.document, {2, 3}, 1), ElementsAre());
    session.commands.undo();
    EXPECT_THAT(session.bindings().ownersOf(1), ElementsAre(3));

    EXPECT_FALSE(unbindChildLayer(session.context, 2, 1));
    EXPECT_TRUE(unbindChildLayer(session.context, 3, 1));
    EXPECT_THAT(session.bindings().ownersOf(1), ElementsAre());
    session.commands.undo();
    EXPECT_THAT(session.bindings().ownersOf(1), ElementsAre(3));
}

TEST(LayerBinding, givesLayersAMeshThatBendsInTheSameStep) {
    Head session;
    for (const int id : {8, 9}) session.addDisc(id, 100);
    const auto isMeshed = [&](int id) { return session.document.meshes.of(id)->indices().size() > 6; };
    auto binding = bindChildLayers(session.context, {8, 9, 2}, 1);
    // Layer 8 goes while the binding is under way, so it must be skipped without stopping 9 and 2.
    session.document.layers.takeLayer(8);
    finish(std::move(binding));
    EXPECT_THAT(session.bindings().ownersOf(1), ElementsAre(2, 9));
    EXPECT_TRUE(isMeshed(9));
    // Takes back layer 2, the last one bound. The next undo removes the link and the mesh of 9
    // together.
    session.commands.undo();
    EXPECT_TRUE(isMeshed(9));
    session.commands.undo();
    EXPECT_FALSE(isMeshed(9));
    EXPECT_THAT(session.bindings().ownersOf(1), ElementsAre());
}

TEST(LayerBinding, givesLayersTheirMeshWhenBindIsPressedTwice) {
    Head session;
    session.addDisc(8, 100);
    auto first = bindChildLayers(session.context, {8}, 1);
    // The second call finishes while the first is still held. When the first goes on, layer 8 is
    // already linked, and it must neither bind it again nor lose the mesh.
    finish(bindChildLayers(session.context, {8}, 1));
    finish(std::move(first));
    EXPECT_THAT(session.bindings().ownersOf(1), ElementsAre(8));
    EXPECT_GT(session.document.meshes.of(8)->indices().size(), 6u);
}

TEST(PoseBindPickTool, picksLayersAndLeavesTheSelection) {
    Head session;
    for (const int id : {2, 3}) {
        auto& layer = *layerAs<ImageLayer>(session.document.layers.layerNodeById(id));
        layer.hasPixelData = true;
        layer.boundaryIndices = {0, 1, 2, 3};
        layer.setOutlineVertices({0, 0, 40, 0, 40, 40, 0, 40});
    }
    LayerNode& pose = *session.document.layers.layerNodeById(1);  // over both
    pose.boundaryIndices = {0, 1, 2, 3};
    pose.setOutlineVertices({0, 0, 200, 0, 200, 40, 0, 40});
    session.document.selection.select(1);
    PoseBindPickTool tool(session.context);
    const auto& picks = session.context.part<PoseBindPicks>();
    // Maps the document point to the view, since press expects view positions, and gives the picks
    // in the order they were made.
    const auto click = [&](double x, Qt::KeyboardModifiers keys = {}) {
        const QPointF position = session.viewport.transform().map(QPointF(x, 20));
        tool.press({.position = position, .keys = keys});
        return std::vector<int>(picks.value().begin(), picks.value().end());
    };
    EXPECT_THAT(click(120), ElementsAre(3));
    EXPECT_THAT(click(20, Qt::ShiftModifier), ElementsAre(3, 2));
    // Nothing lies at x 300: with Shift the picks stay, while the plain click at the end empties
    // them.
    EXPECT_THAT(click(300, Qt::ShiftModifier), ElementsAre(3, 2));
    EXPECT_THAT(click(120, Qt::ShiftModifier), ElementsAre(2));
    EXPECT_THAT(click(300), ElementsAre());
    EXPECT_EQ(session.document.selection.firstId(), 1);
}

}  // namespace
}  // namespace quillo
