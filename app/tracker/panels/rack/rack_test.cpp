/*
 * Runs the rack on a synthetic recording, from the analysis through the choice of a look and of
 * one of its times to a saved group and a captured keyframe, and checks clockText() on its own.
 * The widgets are pressed by their visible texts, so each step relies on the selection that the
 * step before it left.
 */
#include <gmock/gmock.h>

#include "app/engine/context/editing_session_testing.h"
#include "app/files/tracker/frame_file.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/link/phone_link_service.h"
#include "app/tracker/link/tracker_service.h"
#include "app/tracker/panels/rack/mocap_rack.h"
#include "app/tracker/panels/rack/playback_card.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/panel_testing.h"

using namespace quillo;

namespace {

TEST(MocapRack, FindsLooksAndSavesThemAsAGroup) {
    useBuiltAssets();
    TestEditingSession session;
    auto& library = session.document.part<MocapLibrary>();
    PhoneLinkService link;
    MocapStoreService stores([&] { return &library; });
    TrackerService tracker(link, stores);
    session.context.parts.lend(link);
    session.context.parts.lend(tracker);
    session.workspace.openSidePanel(ToolLatch::device, true);

    // Rest and a smile in turn, two seconds each.
    FrameFileWriter frames;
    // A frame lasts 50/3 ms, so 120 frames are two seconds and 1440 are 24. `i / 120 % 2` is 1 in
    // every second stretch, which gives six smiles, from frames 120, 360, 600, 840, 1080 and 1320.
    // The jaw moves by 0.02 at most, a jitter that mustn't count as a look.
    for (int i = 0; i < 1440; ++i)
        frames.append(
            {.time = i * 50 / 3, .blendShapes = {{"mouthSmileLeft", i / 120 % 2}, {"jawOpen", 0.01 * (i % 3)}}});
    auto& mocap = session.context.part<MocapController>();
    mocap.playRecording(Recording("Talk", frames.finish()));

    MocapRack rack(session.context);
    ShownPanel shown(rack, {1500, 300});
    EXPECT_TRUE(shown.says("Connect phone") && shown.says("Add Mocap"));
    shown.press("Recompute");
    // The analysis needn't be done when the press returns, so the test waits for its row to
    // appear.
    ASSERT_TRUE(QTest::qWaitFor([&] { return shown.says("Common expression 1 · 6"); }))
        << shown.texts().join(", ").toStdString();
    shown.press("Common expression 1 · 6");
    EXPECT_EQ(mocap.frameIndex() / 120 % 2, 1) << "shows the smile";
    shown.press("#3");
    // The third smile begins at frame 600; the representative frame may lie a little to either
    // side.
    EXPECT_NEAR(mocap.frameIndex(), 600, 10);

    shown.press("Save as group");
    ASSERT_EQ(library.data().groups.size(), 1u);
    EXPECT_EQ(library.data().groups[0].name, "Mocap group 1");
    // One member for each of the six smiles.
    EXPECT_EQ(library.data().groups[0].members.size(), 6u);
    shown.press("Capture");
    EXPECT_EQ(library.data().keyframes.back().tracking.name, "Mocap 1");
}

TEST(MocapRack, WritesTimesAsAClockDoes) {
    EXPECT_EQ(clockText(65'000), "01:05");
    EXPECT_EQ(clockText(3'725'000), "1:02:05");
}

}  // namespace
