/*
 * Drives the dispatcher and the tool manager against a real editing session with a few overlapping
 * layers. `LoggingTool` shows which tool is told what and in which order, `DraggedTool` shows the
 * positions it is given, and the remaining tests look at the selection. Nearly all the pointer
 * distances lie close to the click distance of 4: a pointer that is 3 away still clicks, one that
 * is 4 away does not.
 */
#include "app/tools/canvas_pointer_dispatcher.h"

#include <gmock/gmock.h>

#include "app/document/looks/clip_target_editor.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/model/groups/layer_groups.h"
#include "app/tools/tool_manager.h"

namespace quillo {

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Calls = std::vector<std::string>;

/// Writes down what it is told.
struct LoggingTool : CanvasTool {
    LoggingTool(Calls& calls, std::string name) : calls(calls), name(std::move(name)) {}
    void log(const char* what) { calls.push_back(name + " " + what); }

    void activated() override { log("activated"); }
    void deactivated() override { log("deactivated"); }
    void press(const CanvasPointer&) override {
        log("press");
        // The edit stays open until the release, so the log also shows whether it was committed or
        // taken back.
        edit().begin([this] { log("commit"); }, [this] { log("cancel"); });
    }
    void move(const CanvasPointer&) override { log("move"); }
    void hover(const CanvasPointer&) override { log("hover"); }
    void release(const CanvasPointer&) override {
        log("release");
        edit().commit();
    }
    // The thresholds let a test choose the behaviour by position: beyond x 300 the tool claims a
    // press as an overlay, and beyond y 200 it lets an active tool's press select as well.
    bool claims(const CanvasPointer& pointer) override { return pointer.position.x() > 300; }
    bool deleteSelection() override {
        log("delete");
        return name == "physics";
    }
    bool alsoSelects(const CanvasPointer& pointer) override { return pointer.position.y() > 200; }

    Calls& calls;
    std::string name;
};

/// Two layers that lie over each other at (20, 20), and a third beside them.
struct Canvas : testing::Test {
    Canvas() {
        // Layers 1 and 2 cover x 0 to 60 and layer 3 covers 100 to 160, so (20, 20) hits two
        // layers, (120, 20) one and (200, 200) none.
        for (const auto& [id, x] : {std::pair(1, 0), {2, 0}, {3, 100}}) {
            session.add(std::make_unique<ImageLayer>(LayerFields{.id = id, .width = 60, .height = 60, .x = x}, true));
            session.document.meshes.create(id, 60, 60);
        }
    }
    // Empties the log as well, so that each expectation covers only what happened since the last
    // one.
    Calls take() { return std::exchange(calls, {}); }
    std::vector<int> selected() const {
        const auto& ids = session.document.selection.selectedIds();
        return {ids.begin(), ids.end()};
    }
    void click(QPointF at, Qt::KeyboardModifiers keys = {}, AppAction action = AppAction::moveLayer) {
        dispatcher.press({at, keys, action});
        dispatcher.release({at, keys, action});
    }

    // The order matters: members go in reverse, so the dispatcher goes before the tools it
    // borrows, and the tools before the log that they write to.
    Calls calls;
    TestEditingSession session;
    ActiveTool choice;
    ToolManager tools{session.context, &choice};
    CanvasPointerDispatcher dispatcher{session.context, tools};
};

TEST_F(Canvas, ClicksSelectLayersAndTheirGroups) {
    click({120, 20});
    EXPECT_THAT(selected(), ElementsAre(3));
    // Layer 2 lies over layer 1, so it is the one that is added.
    click({20, 20}, Qt::ShiftModifier);
    EXPECT_THAT(selected(), ElementsAre(3, 2));
    // With Shift a click on nothing keeps the selection; without it the same click clears it.
    click({200, 200}, Qt::ShiftModifier);
    EXPECT_THAT(selected(), ElementsAre(3, 2));
    click({200, 200});
    EXPECT_THAT(selected(), IsEmpty());

    session.document.part<LayerGroups>().put("eg_1", {1, 3});
    click({120, 20});
    EXPECT_THAT(selected(), ElementsAre(1, 3));
}

TEST_F(Canvas, AClickTakesWhatCanBeAClipTarget) {
    // The pose layer is 200 wide and lies over all three images, so an ordinary click takes it
    // first. While a clip target is sought for layer 3 it is passed over, and the click at (40,
    // 40) reaches layer 2.
    session.add(std::make_unique<PoseLayerNode>(LayerFields{.id = 9, .width = 200, .height = 60}));
    session.document.meshes.create(9, 200, 60);
    click({20, 20});
    EXPECT_THAT(selected(), ElementsAre(9));
    session.context.part<ClipTargetEditor>().start(3);
    click({40, 40});
    EXPECT_THAT(selected(), ElementsAre(2));
    click({120, 20});
    EXPECT_THAT(selected(), IsEmpty()) << "nothing but the layer that is clipped";
}

TEST_F(Canvas, TheOtherButtonWalksBackThroughTheLayersUnlessItMoved) {
    click({20, 20});
    EXPECT_THAT(selected(), ElementsAre(2));
    dispatcher.pressSecondary({20, 20});
    // 4 away is no click any more, so the selection stays; 3 away still is one and steps from
    // layer 2 to layer 1 beneath it.
    dispatcher.releaseSecondary({20, 24});
    EXPECT_THAT(selected(), ElementsAre(2));
    dispatcher.pressSecondary({20, 20});
    dispatcher.releaseSecondary({20, 23});
    EXPECT_THAT(selected(), ElementsAre(1));
}

TEST_F(Canvas, PanningMovesTheViewAndAShortOneIsAClick) {
    const auto pan = [&](QPointF to) {
        // Only the press carries the pan action; the dispatcher has to remember that it is
        // panning.
        dispatcher.press({{120, 20}, Qt::ControlModifier, AppAction::panCanvas});
        dispatcher.move({to, {}, AppAction::moveLayer});  // the key may go up first
        dispatcher.release({to, {}, AppAction::moveLayer});
    };
    pan({124, 20});
    EXPECT_EQ(session.viewport.transform(), QTransform::fromTranslate(4, 0));
    EXPECT_THAT(selected(), IsEmpty());
    // The view has moved by 4 + 3 = 7 when this click is judged, so 123 on the canvas is 116 in
    // the document, still within layer 3.
    pan({123, 20});
    EXPECT_THAT(selected(), ElementsAre(3));
}

TEST_F(Canvas, ToolsHaveThePointerFromPressToRelease) {
    tools.add(AppTool::ffd, std::make_unique<LoggingTool>(calls, "ffd"));
    tools.addOverlay(AppTool::physics, std::make_unique<LoggingTool>(calls, "physics"));
    EXPECT_THROW(tools.add(AppTool::ffd, std::make_unique<LoggingTool>(calls, "again")), std::logic_error);
    ValueNotifier<bool>& gesture = session.document.part<CanvasGesture>().active;

    dispatcher.press({{310, 10}});
    EXPECT_TRUE(gesture.value());
    // At x 10 the overlay would no longer claim a press, but it keeps the pointer that it got at
    // 310.
    dispatcher.move({{10, 10}});
    dispatcher.release({{10, 10}});
    EXPECT_FALSE(gesture.value());
    EXPECT_THAT(take(), ElementsAre("physics press", "physics move", "physics release", "physics commit"));

    choice.set(AppTool::ffd);
    dispatcher.hover({{120, 20}});
    click({120, 20});
    EXPECT_THAT(take(), ElementsAre("ffd activated", "ffd hover", "ffd press", "ffd release", "ffd commit"));
    // Layer 3 lies under the click, yet the active tool has taken it: at y 20 it doesn't let the
    // press select as well.
    EXPECT_THAT(selected(), IsEmpty());
}

/// Where the tool at hand is told to drag to.
struct DraggedTool : CanvasTool {
    // Starts the list anew, so each drag reports only its own places.
    void press(const CanvasPointer& pointer) override { places = {pointer.position}; }
    void move(const CanvasPointer& pointer) override { places.push_back(pointer.position); }
    void release(const CanvasPointer& pointer) override { places.push_back(pointer.position); }
    PointerPress::Kind pressKind() const override { return kind; }

    std::vector<QPointF> places;
    PointerPress::Kind kind = PointerPress::Kind::drag;
};

TEST_F(Canvas, APressIsAClickUntilThePointerIsAway) {
    auto made = std::make_unique<DraggedTool>();
    DraggedTool& tool = *made;
    tools.add(AppTool::ffd, std::move(made));
    choice.set(AppTool::ffd);
    const auto drag = [&](std::initializer_list<QPointF> to) {
        dispatcher.press({{50, 50}});
        for (const QPointF& place : to) dispatcher.move({place});
        dispatcher.release({*std::prev(to.end())});
        return tool.places;
    };
    const QPointF start(50, 50);
    // (53, 52) is about 3.6 from the start, short of a drag, so there is no move and the release
    // is given the start itself.
    EXPECT_THAT(drag({{51, 50}, {53, 52}}), ElementsAre(start, start));
    // At 54 the press becomes a drag, and the 4 it took are held back from then on: 54 gives 50,
    // 55 gives 51, and going back to 51 gives 47.
    EXPECT_THAT(drag({{53, 50}, {54, 50}, {55, 50}, {51, 50}}),
                ElementsAre(start, start, QPointF(51, 50), QPointF(47, 50), QPointF(47, 50)));
    EXPECT_THAT(drag({{150, 50}}), ElementsAre(start, QPointF(146, 50), QPointF(146, 50))) << "a quick hand loses no more";
    tool.kind = PointerPress::Kind::outline;
    // An outline also waits for the click distance but then holds nothing back: 51 is not told,
    // and 60 arrives as 60.
    EXPECT_THAT(drag({{51, 50}, {60, 50}}), ElementsAre(start, QPointF(60, 50), QPointF(60, 50)));
    tool.kind = PointerPress::Kind::stroke;
    // A stroke doesn't wait at all, so a move of 1 is passed on.
    EXPECT_THAT(drag({{51, 50}}), ElementsAre(start, QPointF(51, 50), QPointF(51, 50)));
}

TEST_F(Canvas, WhatIsHeldStaysInItsPlaceWhenTheViewMoves) {
    auto made = std::make_unique<DraggedTool>();
    DraggedTool& tool = *made;
    tools.add(AppTool::ffd, std::move(made));
    choice.set(AppTool::ffd);
    // Maps the last place back into the document by the view of the moment, since tools are given
    // canvas positions.
    const auto place = [&] { return session.viewport.transform().inverted().map(tool.places.back()); };
    dispatcher.press({{50, 50}});
    session.viewport.setTransform(QTransform::fromScale(2, 2) * QTransform::fromTranslate(300, 0));
    dispatcher.move({{51, 50}});
    // The pointer has gone 14 on the canvas, less the 4 held back, which at scale 2 is 5 in the
    // document: 50 becomes 55.
    dispatcher.move({{64, 50}});
    EXPECT_EQ(place(), QPointF(55, 50));
    session.viewport.setTransform(QTransform::fromScale(0.5, 0.5));
    // One more step on the canvas is 2 in the document at scale 0.5, so 55 becomes 57.
    dispatcher.move({{65, 50}});
    EXPECT_EQ(place(), QPointF(57, 50));
    session.viewport.setTransform({});
    // The pointer is where it was, so the changed view alone must not move what is held.
    dispatcher.release({{65, 50}});
    EXPECT_EQ(place(), QPointF(57, 50));
}

TEST_F(Canvas, ANewToolCancelsTheEditAndGetsNothingOfTheDrag) {
    tools.add(AppTool::ffd, std::make_unique<LoggingTool>(calls, "ffd"));
    tools.add(AppTool::mesh, std::make_unique<LoggingTool>(calls, "mesh"));
    choice.set(AppTool::ffd);
    dispatcher.press({{10, 10}});
    take();
    choice.set(AppTool::mesh);
    dispatcher.move({{20, 10}});
    dispatcher.release({{20, 10}});
    // The old tool takes its edit back before it is deactivated, and only then is the new one
    // activated. Neither hears of the move or the release that follow.
    EXPECT_THAT(take(), ElementsAre("ffd cancel", "ffd deactivated", "mesh activated"));
    choice.set(AppTool::lattice);  // has no tool here
    EXPECT_EQ(tools.active(), nullptr);
}

TEST_F(Canvas, TheActiveToolIsAskedFirstForADelete) {
    // Chosen before there is such a tool: at first just the ffd tool can be asked, and adding the
    // mesh tool activates it at once.
    choice.set(AppTool::mesh);
    tools.add(AppTool::ffd, std::make_unique<LoggingTool>(calls, "ffd"));
    EXPECT_FALSE(tools.deleteSelection());
    tools.add(AppTool::mesh, std::make_unique<LoggingTool>(calls, "mesh"));
    tools.add(AppTool::physics, std::make_unique<LoggingTool>(calls, "physics"));
    // The active mesh tool is asked first, then the others until one says that it has deleted
    // something, here physics.
    EXPECT_TRUE(tools.deleteSelection());
    EXPECT_THAT(take(), ElementsAre("ffd delete", "mesh activated", "mesh delete", "ffd delete", "physics delete"));
    EXPECT_TRUE(session.context.part<DeleteTargetService>().deleteTarget());
    EXPECT_THAT(take(), ElementsAre("physics delete")) << "the next press";
}

}  // namespace
}  // namespace quillo
