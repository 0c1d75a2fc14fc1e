/*
 * Drives the library panel as an artist would, first through the clips and then through the
 * snapshots. It checks the effects on MocapController, on undo and on the rows that stay visible.
 */
#include <gmock/gmock.h>

#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/files/tracker/frame_file.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/panels/library/mocap_library_panel.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/panel_testing.h"

using namespace quillo;

namespace {

TEST(MocapLibraryPanel, PlaysShowsRenamesAndDeletes) {
    useBuiltAssets();
    TestEditingSession session;
    auto& library = session.document.part<MocapLibrary>();
    const QByteArray frames = writeVFramesFile(std::vector<TrackerFrame>{{.time = 0}, {.time = 5000}});
    library.replaceAll({.snapshots = {{.time = 3, .label = "Grin"}, {.time = 4}},
                        .recordings = {Recording("Warm-up", frames), Recording("Talk", frames)}});
    MocapLibraryPanel panel(session.context);
    ShownPanel shown(panel);
    auto& mocap = session.context.part<MocapController>();

    shown.press("Talk");
    EXPECT_EQ(mocap.recording()->name(), "Talk");
    // Pressing the row made the take the delete target, so this removes "Talk" and not the first
    // take.
    session.context.part<DeleteTargetService>().deleteTarget();
    shown.settle();
    EXPECT_FALSE(shown.says("Talk"));
    session.commands.undo();
    shown.settle();
    EXPECT_TRUE(shown.says("Talk"));

    QTest::keyClick(shown.find("Warm-up"), Qt::Key_F2);
    shown.settle();
    shown.type("Warm-up", "Vowels");
    EXPECT_TRUE(shown.says("Vowels"));
    // The search ignores case, so "tal" keeps "Talk" and hides "Vowels".
    shown.type("Search clips", "tal", Qt::Key(0));
    EXPECT_FALSE(shown.says("Vowels"));

    shown.press("Snapshots");
    // The second snapshot has no label, so its title comes from its index, 1, plus one.
    shown.press("Frame 2");
    EXPECT_EQ(mocap.mode(), MocapSourceMode::manual);
    EXPECT_EQ(mocap.currentFrame()->time, 4);
}

}  // namespace
