/*
 * Drives the expression panels through their visible texts and buttons in a test session, then
 * checks the document behind them. The first case is one long story: each step starts from the
 * selection and the pairs that the step before left, so its steps can't be reordered. The others
 * check that a long name doesn't push the buttons away and that new expressions are stored under
 * the right names.
 */
#include "app/rig/panels/expression/expression_panel.h"

#include <gmock/gmock.h>

#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/rig/panels/expression/keyframes_panel.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/panel_testing.h"

namespace quillo {
namespace {

TEST(ExpressionPanel, pairsACapturedFaceWithAnExpression) {
    TestEditingSession session;
    useBuiltAssets();
    ExpressionPanel panel(session.context);
    ShownPanel shown(panel, {900, 360});
    // The checks further down read this after each change, so it has to stay bound to the live
    // list; a copy taken here would stay empty.
    const auto& pairs = session.document.part<PairList>().pairs();

    shown.type("Keyframe name", "Grin");
    EXPECT_TRUE(shown.says("Grin"));
    shown.press("Capture");
    EXPECT_TRUE(session.document.part<MocapLibrary>().data().keyframes.empty()) << "no face is tracked";
    // A frame set by hand takes the place of a tracked face, so this time "Capture" has something
    // to keep.
    session.context.part<MocapController>().setManualFrame({.blendShapes = {{"jawOpen", 0.5}}});
    shown.settle();
    shown.press("Capture");
    EXPECT_TRUE(shown.says("Mocap 1"));
    ASSERT_EQ(session.document.part<MocapLibrary>().data().keyframes.size(), 1u);

    // With a face and an expression both chosen, a text entered under "Name" makes the pair.
    shown.press("Mocap 1");
    shown.press("Grin");
    EXPECT_TRUE(shown.says("expression \"Grin\"")) << "what would be deleted is told";
    shown.type("Name", "Happy");
    ASSERT_EQ(pairs.size(), 1u);
    EXPECT_EQ(pairs.front().name, "Happy");

    shown.press("Happy");
    EXPECT_TRUE(session.context.part<DeleteTargetService>().deleteTarget());
    EXPECT_TRUE(pairs.empty());
    shown.press("Fit");
    EXPECT_TRUE(shown.says(poseMessages().noTrainingPairsMatchSavedExpressionKeyframes()));

    // The face and the expression aren't pressed again, so this relies on both still being chosen
    // after the pair was deleted.
    shown.type("Name", "Happy again");
    shown.press("Happy again");
    shown.press("Delete selected");
    EXPECT_TRUE(pairs.empty());
    EXPECT_TRUE(shown.says("Nothing selected"));
    shown.press("Delete selected");
    EXPECT_TRUE(shown.says("Grin")) << "the pair's expression stays";
}

TEST(ExpressionPanel, keepsItsButtonsInPlaceWhateverIsSelected) {
    TestEditingSession session;
    useBuiltAssets();
    ExpressionPanel panel(session.context);
    ShownPanel shown(panel, {900, 360});
    // Looks the button up anew at each call and measures in the panel's coordinates, so a rebuilt
    // row or a moved parent doesn't spoil the comparison.
    const auto placeOfFit = [&] { return shown.find("Fit")->mapTo(&panel, QPoint()); };
    const QPoint before = placeOfFit();
    const QString name = "A smile that takes more than one line";
    shown.type("Keyframe name", name);
    shown.press(name);
    ASSERT_TRUE(shown.says(QStringLiteral("expression \"%1\"").arg(name)));
    EXPECT_EQ(placeOfFit(), before);
}

TEST(NewExpressionPanel, keepsTheStateUnderAName) {
    TestEditingSession session;
    useBuiltAssets();
    NewExpressionPanel panel(session.context);
    ShownPanel shown(panel, {700, 240});
    shown.press("Add");
    shown.type("Keyframe name", "Wink");
    const auto& list = session.document.part<ExpressionList>().expressions();
    // Two entries: "Add" takes the offered name as it stands, and the typed name is submitted
    // without a press.
    ASSERT_EQ(list.size(), 2u);
    EXPECT_EQ(list[0].name, "Expression 1");
    EXPECT_EQ(list[1].name, "Wink");
}

}  // namespace
}  // namespace quillo
