/*
 * Drives the pose panel as an artist would, by typing into fields, pressing buttons and using the
 * mouse on the head pad, then checks the stored keyframes and the pose. Each test builds its own
 * session and shows a panel on it. The cases cover keying and undo, the limits of a drag,
 * deletion, updating, and who holds the head while a phone is live.
 */
#include "app/rig/panels/pose/pose_panel.h"

#include <numbers>

#include <gmock/gmock.h>

#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/commands/cage_retrofit_service.h"
#include "app/rig/model/live/pose_direction_state.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/panel_testing.h"

namespace quillo {
namespace {

struct NoFitter final : CageFitter {
    void prepare(const Cage&) override {}
    std::optional<std::vector<float>> deform(const Cage&, std::span<const QPointF>) override { return std::nullopt; }
    std::optional<Fit> fit(const Cage&, std::span<const float>, std::span<const QPointF>) override { return std::nullopt; }
};

// A session with one pose layer and a square cage of four points on it. The retrofit service is
// lent to the context in the constructor, so it is there before a test creates its panel.
struct Head : TestEditingSession {
    NoFitter fitter;
    CageRetrofitService retrofit{document, fitter};

    Head() {
        useBuiltAssets();
        context.parts.lend(retrofit);
        add(std::make_unique<PoseLayerNode>(LayerFields{.id = 1, .name = "Head", .width = 100, .height = 100}));
        document.part<MeshStore>().putCage(Cage("c", 1, {{0, 0}, {100, 0}, {100, 100}, {0, 100}}, {}, {}, {}));
    }
    const std::vector<PoseKeyframe>& keyframes() { return document.part<PoseKeyframeStore>().keyframesOf(1); }
};

// Gives the first visible plot among the panel's descendants. The panel has to be shown
// beforehand, since hidden plots do not count.
QWidget* headPad(const QWidget& panel) {
    const QList<QWidget*> all = panel.findChildren<QWidget*>();
    return *std::ranges::find_if(all, [](QWidget* each) { return each->isVisible() && each->inherits("quillo::KPlot"); });
}

// Leaves two keyframes, one straight ahead and one at yaw 30, with the head still turned to the
// second. Entering a name is what adds the second one; "Add" is pressed just once.
void keyAheadAndLeft(ShownPanel& shown) {
    shown.press("Add");
    shown.type("YAW", "30");
    shown.type("Keyframe name", "Left");
}

TEST(PosePanel, turnsTheHeadAndKeysIt) {
    Head session;
    PosePanel panel(session.context);
    ShownPanel shown(panel, {1000, 360});
    shown.press("Add");
    ASSERT_EQ(session.keyframes().size(), 1u);
    EXPECT_EQ(session.keyframes()[0].name, "Pose 1");

    shown.type("YAW", "30");
    shown.type("Keyframe name", "Left");
    ASSERT_EQ(session.keyframes().size(), 2u);
    // 30 degrees is stored as 0.5, so a full deflection of 1 stands for 60 degrees.
    EXPECT_NEAR(session.keyframes()[1].dir.x(), 0.5, 1e-6);
    shown.press("Mirror");
    ASSERT_EQ(session.keyframes().size(), 3u);
    EXPECT_NEAR(session.keyframes()[2].dir.x(), -0.5, 1e-6);
    shown.press("Update");  // keeps the copy where it is: the head has turned to it
    EXPECT_NEAR(session.keyframes()[2].dir.x(), -0.5, 1e-6);
    // Four undos match the four edits: Add, the named keyframe, Mirror and Update. Turning the
    // head by typing a yaw takes no undo step of its own.
    for (int i = 0; i < 4; ++i) session.commands.undo();
    EXPECT_TRUE(session.keyframes().empty());
}

TEST(PosePanel, staysAmongTheKeyframesWhileItDrives) {
    Head session;
    PosePanel panel(session.context);
    ShownPanel shown(panel, {1000, 360});
    keyAheadAndLeft(shown);
    // The yaw is still 30 here, so the third keyframe also has x at 0.5. No keyframe lies further
    // to that side, and the drag to the pad's edge has to stop there.
    shown.type("PITCH", "30");
    shown.type("Keyframe name", "Low left");
    QWidget* const pad = headPad(panel);
    const QPoint corner(pad->width() - 2, pad->height() / 2);
    QTest::mousePress(pad, Qt::LeftButton, {}, pad->rect().center());
    QTest::mouseMove(pad, corner);
    QTest::mouseRelease(pad, Qt::LeftButton, {}, corner);
    shown.settle();
    const PoseDirection* const turned = session.document.part<PoseDirectionState>().find(1);
    ASSERT_TRUE(turned);
    EXPECT_NEAR(turned->direction.x(), 0.5, 0.02);
}

TEST(PosePanel, TheHeadStaysOnThePadWhenThePointerLeavesIt) {
    Head session;
    PosePanel panel(session.context);
    ShownPanel shown(panel, {1000, 360});
    QWidget* const pad = headPad(panel);
    const int side = std::min(pad->width(), pad->height());
    QTest::mousePress(pad, Qt::LeftButton, {}, {side / 2, side / 2});
    QTest::mouseMove(pad, {2 * side, side / 2});
    // The release is far outside the plot. With no keyframes yet to hold the head back, it ends at
    // exactly 1, the limit of the direction.
    QTest::mouseRelease(pad, Qt::LeftButton, {}, {2 * side, side / 2});
    shown.settle();
    shown.press("Add");
    ASSERT_EQ(session.keyframes().size(), 1u);
    EXPECT_EQ(session.keyframes()[0].dir.x(), 1);
}

TEST(PosePanel, DeleteTakesTheMarkThatWasClicked) {
    Head session;
    PosePanel panel(session.context);
    ShownPanel shown(panel, {1000, 360});
    shown.press("Add");
    QWidget* const pad = headPad(panel);
    const int middle = std::min(pad->width(), pad->height()) / 2;
    // The click on the mark at the centre is what gives the delete service its target.
    QTest::mouseClick(pad, Qt::LeftButton, {}, {middle, middle});
    EXPECT_TRUE(session.context.part<DeleteTargetService>().deleteTarget());
    EXPECT_TRUE(session.keyframes().empty());
}

TEST(PosePanel, ATapWhereTheHeadStandsKeepsWhatWasShapedForUpdate) {
    Head session;
    PosePanel panel(session.context);
    ShownPanel shown(panel, {1000, 360});
    keyAheadAndLeft(shown);
    shown.type("YAW", "0");
    // One offset for each of the cage's four points. They are set on the document alone, so they
    // would be lost if the tap reloaded the first keyframe.
    const std::vector<QPointF> shaped{{0, 0}, {5, 0}, {0, 0}, {0, 0}};
    session.document.part<MeshStore>().setCageDeltas("c", shaped);
    // Moves the pads away from the rig, so the tap does change the pads while the rig stays where
    // it was shaped.
    session.context.part<ManualHeadPose>().setHeadPose({}, {.pitch = 0.4});  // the pads alone, as without "Drive"
    QWidget* const pad = headPad(panel);
    const int middle = std::min(pad->width(), pad->height()) / 2;
    QTest::mouseClick(pad, Qt::LeftButton, {}, {middle, middle});
    shown.settle();
    shown.press("Update");
    EXPECT_EQ(session.keyframes()[0].deltas, shaped);
    // The second keyframe keeps its direction, which shows that Update wrote to the first alone.
    EXPECT_NEAR(session.keyframes()[1].dir.x(), 0.5, 1e-6);
}

TEST(PosePanel, IsTheArtistsUnlessAPhoneTurnsTheHeadJustNow) {
    Head session;
    PosePanel panel(session.context);
    ShownPanel shown(panel, {1000, 360});
    auto& pads = session.context.part<ManualHeadPose>();
    auto& takers = session.context.part<LiveDriveTakers>();
    bool isSending = true;
    takers.isPhoneSending = [&] { return isSending; };
    session.context.part<MocapController>().goLive();
    // Types a yaw and returns what the pads hold afterwards, in whole degrees, so a refused entry
    // shows as the old angle.
    const auto turnTo = [&](const char* degrees) {
        shown.type("YAW", degrees);
        return qRound(pads.angles().yaw * 180 / std::numbers::pi);
    };
    EXPECT_EQ(turnTo("10"), 10) << "the phone turns another head, or none";
    takers.isHeadDriven = true;
    takers.isHeadByHand = false;
    // Half of the full deflection is 30 degrees, which is why the next entry of 20 still reads 30.
    pads.follow({.yaw = 0.5 * kDirectionRadians, .roll = 0.2}, {});
    EXPECT_EQ(turnTo("20"), 30) << "the phone has it";
    shown.press("Add");
    ASSERT_EQ(session.keyframes().size(), 1u);
    EXPECT_NEAR(session.keyframes()[0].dir.x(), 0.5, 1e-6);
    EXPECT_EQ(session.keyframes()[0].roll, 0) << "keyframes take no tilt from a phone";
    // The phone stops sending while the other flags stay as they are. That alone gives the head
    // back to the artist.
    isSending = false;
    EXPECT_EQ(turnTo("20"), 20);
    EXPECT_NEAR(pads.angles().roll, 0.2, 1e-6) << "it goes on from where the rig stands";
}

}  // namespace
}  // namespace quillo
