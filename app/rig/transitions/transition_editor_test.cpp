/*
 * Runs the editor inside a complete editing session with a rig that merely records what it is
 * asked to drive. The tests act through the editor, the selection or the list, then read the
 * stored expressions, the number of undo steps or the recorded weights. A new Studio is made for
 * each test, and for each case of the last one, so no state carries over. Time passes only where a
 * test ticks the EditorTicker itself.
 */
#include "app/rig/transitions/transition_editor.h"

#include <gmock/gmock.h>

#include "app/document/commands/closure_command.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/engine/context/looked_at.h"
#include "app/engine/live/editor_ticker.h"
#include "app/engine/session/live_drive_request.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/model/expressions/expression_list.h"

namespace quillo {

using testing::ElementsAre;
using testing::Pair;

namespace {

// Holds the expressions of the latest drive; an earlier one is overwritten.
struct RecordingRig : StillLiveRig {
    OrderedMap<QString, double> driven;
    void forwardLiveDrive(const LiveDriveRequest& drive) override { driven = drive.expressions; }
};

struct Studio : TestEditingSession {
    RecordingRig rig;
    // Declared after the rig that it is given and before the editor that is taken from it; members
    // are initialised in this order.
    EditorContext context{document, pixels, images, commands, engine, rig, viewport, workspace};
    ExpressionList& list = document.part<ExpressionList>();
    TransitionEditor& editor = context.part<TransitionEditor>();

    Studio() {
        // "Base" is deliberately not in front: the default target is the first other expression,
        // and the source has to be found by its name.
        list.replaceAll({{.id = "smile", .name = "Smile"}, {.id = "base", .name = "Base"}, {.id = "wink", .name = "Wink"}});
    }
    const ExpressionKeyframe& of(const char* id) { return *list.findById(id); }
    std::size_t steps() const { return commands.undoList().size(); }
};

TEST(TransitionEditor, ShapesTheWayIntoAnExpression) {
    Studio studio;
    EXPECT_EQ(studio.editor.target()->id, "smile");
    EXPECT_EQ(studio.editor.source()->id, "base");
    studio.editor.editCurve([](TimingCurve& curve) { curve.addStop({0.5, 0.2}); });
    // The even curve has two stops, so one added stop makes three.
    EXPECT_EQ(studio.of("smile").weightCurve->stops.size(), 3u);
    EXPECT_EQ(studio.steps(), 1u);

    // A drag is one step, and can be taken back as a whole.
    const auto move = [&](double y) { studio.editor.editCurve([=](TimingCurve& curve) { curve.stops[1].setY(y); }); };
    studio.editor.beginEdit();
    // Three moves inside one bracket add a single step to the one from the first edit.
    for (const double y : {0.3, 0.5, 0.7}) move(y);
    studio.editor.commitEdit();
    EXPECT_EQ(studio.steps(), 2u);
    studio.editor.beginEdit();
    move(0.9);
    studio.editor.revertEdit();
    // Reverting returns to the value at the last commit, 0.7, and undoing the drag then returns to
    // 0.2.
    EXPECT_EQ(studio.of("smile").weightCurve->valueAt(0.5), 0.7);
    studio.commands.undo();
    EXPECT_EQ(studio.of("smile").weightCurve->valueAt(0.5), 0.2);

    studio.editor.setThreshold(TransitionChannel::visSwitch, 0.2);
    // The curve has its stop at time 0.5 with weight 0.2, so that is when the threshold is
    // reached.
    EXPECT_EQ(studio.editor.switchTime(TransitionChannel::visSwitch), 0.5);
    // The channel is still the cage, so this clears the curve and leaves the threshold, which
    // resetSwitches() clears next.
    studio.editor.resetChannel();
    EXPECT_FALSE(studio.of("smile").weightCurve);
    studio.editor.resetSwitches();
    EXPECT_FALSE(studio.editor.threshold(TransitionChannel::visSwitch));
}

TEST(TransitionEditor, GivesAPairItsOwnCurvesInBothDirections) {
    Studio studio;
    // Written straight to the list, so it is the curve for all sources and adds no pair curve.
    studio.list.update("smile", [](ExpressionKeyframe& smile) { smile.weightCurve = TimingCurve{{{0, 0}, {0.4, 1}, {1, 1}}}; });
    studio.editor.selectPair(QStringLiteral("wink"), QStringLiteral("smile"));
    EXPECT_EQ(studio.editor.curve().stops.size(), 3u) << "it begins with the curve for all sources";
    const QPointF shape[] = {{0, 0}, {0.5, 0.1}, {1, 1}};
    const std::pair<double, double> range[] = {{0.5, 1}};
    studio.editor.applyShape(shape, {});
    // The second call reshapes only the later half of what the first one laid down.
    studio.editor.applyShape(shape, range);
    const TimingCurve own = *studio.of("smile").pairWeightCurves.get("wink");
    // The range runs from weight 0.1 at 0.5 to weight 1 at 1. Its middle, 0.75, gets the shape's
    // 0.1 of that rise of 0.9, which is 0.19.
    EXPECT_DOUBLE_EQ(own.valueAt(0.75), 0.1 + 0.1 * 0.9);
    EXPECT_EQ(*studio.of("wink").pairWeightCurves.get("smile"), own);
    EXPECT_EQ(studio.of("smile").weightCurve->stops.size(), 3u);
    // No opacity curve was set, so the pair's weight curve stands in for it.
    EXPECT_EQ(*studio.editor.opacityCurve(), own);
    studio.editor.resetChannel();
    EXPECT_TRUE(studio.of("wink").pairWeightCurves.empty());
    studio.commands.undo();
    // One undo is enough for the way back too, since the mirrored change is in the same step.
    EXPECT_EQ(*studio.of("wink").pairWeightCurves.get("smile"), own);
}

TEST(TransitionEditor, AWheelBurstIsOneStepWhateverComesNext) {
    Studio studio;
    studio.editor.setChannel(TransitionChannel::clipSwitch);
    for (int i = 0; i < 8; ++i) studio.editor.nudge(0.5, 0.02);
    // The edit is still open, as no time has passed for the debouncer to end it.
    EXPECT_EQ(studio.steps(), 0u);
    studio.commands.push(std::make_unique<ClosureCommand>([] {}, [] {}));
    // Pushing an unrelated command closes the burst first, which makes two steps: the burst and
    // the command.
    EXPECT_EQ(studio.steps(), 2u);
    studio.commands.undo();
    studio.commands.undo();
    EXPECT_FALSE(studio.of("smile").clipThreshold);
    studio.editor.nudge(0.5, 0.02);
    // Choosing another pair commits the waiting step at once, and it stays with smile, the target
    // at the time.
    studio.editor.selectPair(std::nullopt, QStringLiteral("wink"));
    EXPECT_EQ(studio.steps(), 1u);
    EXPECT_DOUBLE_EQ(*studio.of("smile").clipThreshold, 0.52);
}

TEST(TransitionEditor, FollowsTheArtistToAnotherExpression) {
    Studio studio;
    auto& expressions = studio.context.part<ExpressionController>();
    const auto target = [&] { return studio.editor.target()->id; };
    expressions.select("wink");
    EXPECT_EQ(target(), "wink");
    studio.editor.jumpToEnd(0);
    // Selecting the source tells the editor of a new selection, but the pair already has it at one
    // end.
    EXPECT_EQ(expressions.selected()->id, "base");
    EXPECT_EQ(target(), "wink") << "the beginning is a part of it";
    studio.editor.selectPair(QStringLiteral("wink"), QStringLiteral("base"));
    expressions.select("smile");
    EXPECT_EQ(target(), "smile");
    // Following the selection drops the chosen source, so wink isn't kept as the beginning.
    EXPECT_EQ(studio.editor.source()->id, "base");
}

TEST(TransitionEditor, PlaysItOnTheRig) {
    Studio studio;
    studio.editor.previewAt(0.25);
    EXPECT_THAT(studio.rig.driven, ElementsAre(Pair("smile", 0.25), Pair("base", 0.75)));
    studio.editor.setReversed(true);
    studio.editor.previewAt(0.25);
    EXPECT_THAT(studio.rig.driven, ElementsAre(Pair("smile", 0.75), Pair("base", 0.25)));
    // Turning it round jumps to the beginning, so playing starts from progress 0.
    studio.editor.setReversed(false);

    studio.editor.togglePlay();
    EditorTicker& ticker = studio.context.part<EditorTicker>();
    int beats = 0;
    // The ticker is given 16 ms per beat. A second takes 62.5 such steps, so 63, and one more beat
    // because the first is at time 0. The limit of 1000 keeps a failure from looping forever.
    for (; studio.editor.isPlaying() && beats < 1000; ++beats) ticker.tick(std::chrono::milliseconds(16 * beats));
    EXPECT_NEAR(beats, 64, 1);
    EXPECT_EQ(studio.editor.progress(), 1);
    EXPECT_THAT(studio.rig.driven, ElementsAre(Pair("smile", 1.0), Pair("base", 0.0)));
    // Expressions that are no longer driven stay in the record with weight 0.
    const auto atRest = ElementsAre(Pair("smile", 0.0), Pair("base", 0.0));
    {
        // The preview is set aside while this object lives; leaving the block brings it back, by
        // then at progress 1.
        const auto saving = studio.context.part<LookedAt>().putAside();
        EXPECT_THAT(studio.rig.driven, atRest);
        studio.editor.previewAt(1);
        EXPECT_THAT(studio.rig.driven, atRest) << "the file isn't done";
    }
    EXPECT_THAT(studio.rig.driven, ElementsAre(Pair("smile", 1.0), Pair("base", 0.0)));
    studio.editor.endPreview();
    EXPECT_THAT(studio.rig.driven, atRest);
    EXPECT_FALSE(studio.editor.isPreviewing());

    studio.editor.jumpToEnd(1);
    // A change to the list drives a blend again, but not a preview at an end, so the weights have
    // to stay at 0.
    studio.list.update("wink", [](ExpressionKeyframe& wink) { wink.name = "Winks"; });
    EXPECT_THAT(studio.rig.driven, atRest) << "the rig wears it, and it can be shaped";
    EXPECT_TRUE(studio.editor.isPreviewing());
    studio.editor.endPreview();
    EXPECT_FALSE(studio.editor.isPreviewing());

    studio.list.clear();
    studio.editor.togglePlay();
    EXPECT_FALSE(studio.editor.isPlaying());
}

TEST(TransitionEditor, NeverLeadsFromAnExpressionToItself) {
    Studio studio;
    studio.editor.selectPair(QStringLiteral("smile"), QStringLiteral("wink"));
    // The target falls back to smile, which was the chosen source; the source has to give way to
    // "Base".
    studio.list.removeAt(*studio.list.indexOf("wink"));
    EXPECT_EQ(studio.editor.target()->id, "smile");
    EXPECT_EQ(studio.editor.source()->id, "base");
}

TEST(TransitionEditor, EndsThePreviewOfWhatIsGone) {
    // Without smile, wink takes over as target and there is still a pair, though not the one
    // shown. Without "Base" there is no pair left.
    for (const char* gone : {"smile", "base"}) {
        for (const bool plays : {false, true}) {
            Studio studio;
            studio.editor.previewAt(0.5);
            if (plays) studio.editor.togglePlay();
            studio.list.removeAt(*studio.list.indexOf(gone));
            EXPECT_FALSE(studio.editor.isPreviewing());
            EXPECT_FALSE(studio.editor.isPlaying());
            for (const auto& [id, weight] : studio.rig.driven) EXPECT_EQ(weight, 0) << id.toStdString();
        }
    }
}

}  // namespace
}  // namespace quillo
