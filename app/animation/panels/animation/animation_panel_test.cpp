/*
 * Drives the panel as an artist would, by pressing its buttons and clicking its plots, and then
 * checks the clip, the texts on show and the undo list. A shared fixture sets up a selected layer
 * with a cage, which recording needs. Most steps build on the clip made by the press before them,
 * so their order matters. The undo counts also check that a whole gesture leaves a single step.
 */
#include <gtest/gtest.h>

#include "app/animation/clips/clip_trigger_engine.h"
#include "app/animation/model/clips/clip_store.h"
#include "app/animation/model/clips/clip_timing.h"
#include "app/animation/panels/animation/animation_panel.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/model/mesh_store.h"
#include "app/ui/kit/panel_testing.h"
#include "app/ui/kit/plot.h"
#include "app/ui/kit/tool_card.h"

namespace quillo {
namespace {

// The panel is declared before its shown wrapper, so the wrapper is destroyed first.
struct Studio : TestEditingSession {
    AnimationPanel panel{context};
    std::optional<ShownPanel> shown;

    Studio() {
        add(std::make_unique<ImageLayer>(LayerFields{.id = 4, .width = 20, .height = 20}, true));
        document.part<MeshStore>().putCage(Cage("cage", 4, {{0, 0}, {10, 0}}, {{0, 1}}, {}, {}));
        document.selection.select(4);
        // Shown last, once the layer, its cage and the selection are there, so the first build
        // already allows recording.
        shown.emplace(panel, QSize(1300, 300));
    }
    // Needs a selected clip, so it is not for use before "New Clip" or after "Done".
    const AnimationClip& clip() { return *context.part<ClipTriggerEngine>().selectedClip(); }
    // Moves the second cage point before pressing, so keys recorded with different values of y
    // hold different shapes.
    void record(double y) {
        document.part<MeshStore>().setCageDeltas("cage", {{0, 0}, {0, y}});
        shown->press("Add Key");
    }
};

TEST(AnimationPanel, ABlinkIsRecordedTimedAndTriggered) {
    Studio studio;
    ShownPanel& shown = *studio.shown;
    shown.press("New Clip");
    for (const double y : {0.0, 8.0, 0.0}) studio.record(y);
    ASSERT_EQ(studio.clip().keys.size(), 3u);
    shown.type("Clip name", "Blink");
    EXPECT_EQ(studio.clip().name, "Blink");
    shown.press("Timed");
    EXPECT_EQ(studio.clip().triggerSettings.type, AnimTrigger::timed);
    EXPECT_TRUE(shown.says("Interval"));
    shown.press("S");
    EXPECT_TRUE(studio.clip().timing.has_value());
    shown.press("Mirror");
    // New keys come half a second apart, so three of them span 1000 ms, and mirroring doubles
    // that.
    EXPECT_EQ(studio.clip().duration(), 2000);
    shown.press("Done");
    EXPECT_FALSE(shown.says("Add Key"));
    // One step each for the new clip, the three keys, the name, the trigger, the preset and the
    // mirroring. Done adds none.
    EXPECT_EQ(studio.commands.undoList().size(), 8u);
}

TEST(AnimationPanel, ListsTheKeysAtTheirTimes) {
    Studio studio;
    studio.shown->press("New Clip");
    for (const double y : {0.0, 8.0}) studio.record(y);
    EXPECT_TRUE(studio.shown->says("2 · 0.50s"));
    // Stretches the clip from 500 to 900 ms behind the panel's back, so the row can only change if
    // the panel watches the store.
    studio.document.part<ClipStore>().update(studio.clip().id, [](AnimationClip& clip) { setClipDuration(clip, 900); });
    studio.shown->settle();
    EXPECT_TRUE(studio.shown->says("2 · 0.90s")) << studio.shown->texts().join(", ").toStdString();
}

TEST(AnimationPanel, SaysThatClipsNeverMoveAPoseLayer) {
    Studio studio;
    const auto tooltipOf = [&](const char* button) {
        studio.panel.grab();  // painting sets it
        return studio.shown->find(button)->toolTip();
    };
    const QString usual = tooltipOf("New Clip");
    studio.add(std::make_unique<PoseLayerNode>(LayerFields{.id = 5}));
    studio.document.part<MeshStore>().putCage(Cage("head", 5, {{0, 0}, {10, 0}}, {{0, 1}}, {}, {}));
    studio.document.selection.select(5);
    studio.shown->settle();
    EXPECT_NE(tooltipOf("New Clip"), usual);
    studio.shown->press("New Clip");  // it can move others
    // Both buttons take their text from the same helper, which gives the same reason for either on
    // a pose layer.
    EXPECT_EQ(tooltipOf("Add Key"), tooltipOf("New Clip"));
}

TEST(AnimationPanel, IsAsWideWithoutAClip) {
    Studio studio;
    const auto width = [&] { return studio.panel.findChild<KToolCard*>()->sizeHint().width(); };
    // Compared in three states: no clip, a clip without keys, and one whose keys bring up the
    // timing view.
    const int alone = width();
    studio.shown->press("New Clip");
    EXPECT_EQ(width(), alone);
    for (const double y : {0.0, 8.0}) studio.record(y);
    EXPECT_EQ(width(), alone);
}

TEST(AnimationPanel, TheCurveBendsWhereItIsTapped) {
    Studio studio;
    studio.shown->press("New Clip");
    for (const double y : {0.0, 8.0}) studio.record(y);
    auto* const curve = dynamic_cast<KPlot*>(studio.shown->find("Warp curve"));
    ASSERT_TRUE(curve);
    // A quarter of the way down is 0.75 on the curve, whose values grow upwards.
    const QPoint at(curve->width() / 2, curve->height() / 4);
    QTest::mouseClick(curve, Qt::LeftButton, {}, at);
    studio.shown->settle();
    ASSERT_TRUE(studio.clip().timing);
    EXPECT_NEAR(studio.clip().timing->stops[1].y(), 0.75, 0.02);

    QTest::mousePress(curve, Qt::LeftButton, {}, at);
    for (const int y : {10, 20, 40}) QTest::mouseMove(curve, at + QPoint(0, y));
    QTest::mouseRelease(curve, Qt::LeftButton, {}, at + QPoint(0, 40));
    studio.shown->settle();
    EXPECT_LT(studio.clip().timing->stops[1].y(), 0.75);
    // The new clip, two keys, the tap and the drag; the three mouse moves add no steps of their
    // own.
    EXPECT_EQ(studio.commands.undoList().size(), 5u);
    // Puts the stop back under the point of the first tap, where the right click has to find it.
    studio.commands.undo();
    studio.shown->settle();

    QTest::mouseClick(curve, Qt::RightButton, {}, at);
    // With its only inner stop gone, the curve is dropped altogether.
    EXPECT_FALSE(studio.clip().timing);
}

}  // namespace
}  // namespace quillo
