/*
 * Checks the commands that edit layers against a small real document: moving among siblings,
 * renaming, changing the look and dragging a mesh vertex. Each test pushes through the stack,
 * directly or by way of the service, and compares the document after undo and redo. Some also aim
 * at a layer or vertex that isn't there, which has to pass without effect.
 */
#include <gmock/gmock.h>

#include "app/base/json.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/layer_look_command.h"
#include "app/document/commands/layer_organization_service.h"
#include "app/document/commands/move_mesh_vertex_command.h"
#include "app/document/commands/set_layer_field_command.h"

namespace quillo {
namespace {

using testing::ElementsAre;

/// Layer 1, and group 2 with the layers 3, 4 and 5.
struct LayerCommandsTest : testing::Test {
    LayerCommandsTest() {
        LayerList children;
        for (const int id : {3, 4, 5}) children.push_back(std::make_unique<ImageLayer>(LayerFields{.id = id}));
        LayerDocument tree{.width = 10, .height = 10};
        tree.rootLayers.push_back(std::make_unique<ImageLayer>(LayerFields{.id = 1, .name = "Nose"}));
        tree.rootLayers.push_back(std::make_unique<GroupLayer>(LayerFields{.id = 2}, std::move(children)));
        document.layers.setDocument(std::move(tree));
    }

    // Flattens the tree, with a group ahead of its children, so that one list shows moves at the
    // root and inside the group.
    std::vector<int> order() {
        std::vector<int> ids;
        forEachLayer(document.layers.document()->rootLayers, [&](const LayerNode& layer) { ids.push_back(layer.id); });
        return ids;
    }

    DocumentState document;
    CommandStack stack;
    LayerOrganizationService organization{document, stack};
};

TEST_F(LayerCommandsTest, ALayerMovesWithinItsGroup) {
    organization.moveLayerDown(3);
    EXPECT_THAT(order(), ElementsAre(1, 2, 4, 3, 5));
    // A delta of 0 counts as up: among the children 4, 3, 5 the last one changes places with 3.
    organization.moveLayer(5, 0);
    EXPECT_THAT(order(), ElementsAre(1, 2, 4, 5, 3));
    // Layer 1 has the group as its sibling, so it goes past the group and its three children at
    // once.
    organization.moveLayer(1, 1);
    EXPECT_THAT(order(), ElementsAre(2, 4, 5, 3, 1));

    for (int i = 0; i < 3; ++i) stack.undo();
    EXPECT_THAT(order(), ElementsAre(1, 2, 3, 4, 5));

    // Layers 1 and 3 are first among their siblings, 5 is last in its group, and 99 doesn't exist.
    // None of these calls may leave a step.
    organization.moveLayerUp(1);
    organization.moveLayerUp(3);
    organization.moveLayerDown(5);
    organization.moveLayerDown(99);
    EXPECT_TRUE(stack.undoList().empty());
}

TEST_F(LayerCommandsTest, ANameComesBack) {
    stack.push(std::make_unique<RenameLayerCommand>(document, 1, "Mouth"));
    EXPECT_EQ(document.layers.layerNodeById(1)->name, "Mouth");
    stack.undo();
    EXPECT_EQ(document.layers.layerNodeById(1)->name, "Nose");

    stack.redo();
    // With the layer out of the tree, the undo finds nothing under the id and must return quietly.
    document.layers.takeLayer(1);
    stack.undo();  // nothing to do any more
}

TEST_F(LayerCommandsTest, ALookComesBackAndLeavesTheRestAlone) {
    auto& looks = document.layers.looks();
    auto& opacity = looks.opacityOf(1, 1.0);
    stack.push(std::make_unique<LayerLookCommand>(document, 1, LayerLookValues{.visible = false}));
    // Changed after the push by something other than the command, which holds a visibility alone;
    // its undo must not touch this.
    opacity.set(0.5);
    stack.undo();
    EXPECT_TRUE(looks.flagOf(1, false).value());
    EXPECT_EQ(opacity.value(), 0.5);

    looks.clipTargetsOf(1).set({3, 4});  // picked already
    // The present targets are {3, 4} already, so the command can't read the old ones from the
    // document and is given {3}.
    stack.push(std::make_unique<SetClipTargetsCommand>(document, 1, std::vector{3}, std::vector{3, 4}));
    stack.undo();
    EXPECT_THAT(looks.clipTargetsOf(1).value(), ElementsAre(3));
    stack.redo();
    EXPECT_THAT(looks.clipTargetsOf(1).value(), ElementsAre(3, 4));
}

TEST_F(LayerCommandsTest, AMeshVertexMovesAtRestAndNow) {
    auto& mesh = document.meshes.create(1, 10, 10);
    mesh.setVertices({0, 0, 4, 0, 0, 4}, {}, {0, 1, 2});
    // Shows each vertex 1 to the right of and 1 below its place at rest, an offset that the
    // command has to keep.
    mesh.moveVertices(std::vector<float>{1, 1, 5, 1, 1, 5});

    const QPointF before(4, 0), after(6, 0);
    stack.push(std::make_unique<MoveMeshVertexCommand>(document, 1, 1, before, after));
    EXPECT_THAT(mesh.restVertices(), ElementsAre(0, 0, 6, 0, 0, 4));
    EXPECT_THAT(mesh.vertices(), ElementsAre(1, 1, 7, 1, 1, 5));
    stack.undo();
    EXPECT_THAT(mesh.restVertices(), ElementsAre(0, 0, 4, 0, 0, 4));
    EXPECT_THAT(mesh.vertices(), ElementsAre(1, 1, 5, 1, 1, 5));

    // Vertex 3 would be the floats 6 and 7, but the mesh has six floats, so nothing may change.
    stack.push(std::make_unique<MoveMeshVertexCommand>(document, 1, 3, before, after));
    EXPECT_EQ(mesh.restVertices().size(), 6u);
}

}  // namespace
}  // namespace quillo
