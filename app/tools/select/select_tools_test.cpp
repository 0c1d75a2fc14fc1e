/*
 * Runs the move and marquee tools on a small document, sending pointer events in canvas places and
 * checking selection, layer offsets and the undo list. The fixture's drag() performs press, move
 * and release in that order, so a test that needs an edit left open calls the tool itself.
 */
#include <gmock/gmock.h>

#include "app/document/commands/command_stack.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/tools/layer_pick_tool.h"
#include "app/tools/select/layer_move_tool.h"
#include "app/tools/select/marquee_select_tool.h"

namespace quillo {

using testing::ElementsAre;

namespace {

/// Two layers of 50 × 50 beside each other.
struct SelectTools : testing::Test {
    // Layer 1 covers x from 100 to 150 and layer 2 from 200 to 250, both with y from 100 to 150.
    SelectTools() {
        session.viewport.setSize({400, 300});
        for (const int id : {1, 2}) {
            session.document.meshes.create(id, 50, 50);
            session.add(std::make_unique<PoseLayerNode>(
                LayerFields{.id = id, .name = QString::number(id), .width = 50, .height = 50, .x = id * 100, .y = 100}));
        }
    }
    QPointF canvas(QPointF document) { return session.viewport.transform().map(document); }
    void drag(CanvasTool& tool, QPointF from, QPointF to) {
        tool.press({.position = canvas(from)});
        tool.move({.position = canvas(to)});
        tool.release({.position = canvas(to)});
    }
    QPointF offset(int layer) { return session.document.layers.looks().offsetOf(layer).value(); }

    // Declaration order matters: the tools borrow the session's context and the picker, so these
    // are made before them and destroyed after.
    TestEditingSession session;
    LayerPickTool picker{session.context};
    LayerMoveTool mover{session.context, picker};
    MarqueeSelectTool marquee{session.context, picker};
};

TEST_F(SelectTools, DragAllThatIsSelectedInOneStep) {
    session.document.selection.setAll({1, 2});
    // From 110, 110 to 130, 105 is a travel of 20, -5, and both layers take it though just one
    // lies under the pointer.
    drag(mover, {110, 110}, {130, 105});
    EXPECT_EQ(offset(1), QPointF(20, -5));
    EXPECT_EQ(offset(2), QPointF(20, -5));
    EXPECT_EQ(session.commands.undoList().size(), 1u);
    session.commands.undo();
    EXPECT_EQ(offset(1), QPointF());
    EXPECT_EQ(offset(2), QPointF());
}

TEST_F(SelectTools, DragWhatAGroupHolds) {
    session.add(std::make_unique<GroupLayer>(LayerFields{.id = 20}));
    session.document.layers.insertLayer(session.document.layers.takeLayer(2), 20, 0);
    session.document.selection.setAll({1, 20});
    drag(mover, {110, 110}, {130, 105});
    EXPECT_EQ(offset(2), QPointF(20, -5));
    // The press falls on layer 2 at its shifted place, and the travel of -20, 5 brings both layers
    // back.
    drag(mover, {230, 110}, {210, 115});
    EXPECT_EQ(offset(1), QPointF());
    EXPECT_EQ(offset(2), QPointF());
}

TEST_F(SelectTools, AClickChoosesOneOfSeveral) {
    session.document.selection.setAll({1, 2});
    // Press and release coincide, so no offset changes, and the pick at the release narrows the
    // selection to layer 1.
    drag(mover, {110, 110}, {110, 110});
    EXPECT_THAT(session.document.selection.selectedIds(), ElementsAre(1));
    EXPECT_TRUE(session.commands.undoList().empty());
}

TEST_F(SelectTools, AnotherToolTakesAnOpenDragBack) {
    mover.press({.position = canvas({110, 110})});
    mover.move({.position = canvas({150, 150})});
    EXPECT_EQ(offset(1), QPointF(40, 40));
    mover.edit().cancel();
    EXPECT_EQ(offset(1), QPointF());
}

TEST_F(SelectTools, TheMarqueeAddsWhatLiesWhollyInside) {
    session.document.selection.setAll({2});
    drag(marquee, {160, 160}, {90, 90});
    EXPECT_THAT(session.document.selection.selectedIds(), ElementsAre(2, 1));
    session.document.selection.setAll({});
    // Layer 2 ends at 250, beyond 240, and stays out.
    drag(marquee, {90, 90}, {240, 160});
    EXPECT_THAT(session.document.selection.selectedIds(), ElementsAre(1));

    session.document.selection.setAll({});
    marquee.press({.position = canvas({90, 90})});
    marquee.move({.position = canvas({240, 160})});
    marquee.edit().cancel();
    marquee.release({.position = canvas({240, 160})});
    EXPECT_TRUE(session.document.selection.selectedIds().empty());
}

}  // namespace

}  // namespace quillo
