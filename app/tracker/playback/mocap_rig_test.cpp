#include "app/engine/context/editing_session_testing.h"
#include "app/engine/live/posed_document_testing.h"
#include "app/tracker/drive/tracker_drive_settings.h"
#include "app/tracker/playback/mocap_bridge.h"
#include "app/tracker/playback/mocap_controller.h"

using namespace quillo;

namespace {

TEST(MocapBridge, TurnsTheLivePicture) {
    PosedStudio studio;
    TestEditingSession window;
    EditorContext context{studio.document.state, studio.pixels, window.images,   studio.commands,
                          studio.engine,         studio.rig,    window.viewport, window.workspace};
    context.part<MocapBridge>();
    context.part<TrackerDriveSettings>().setDrivesHead(true);

    const double c = std::cos(std::numbers::pi / 6);
    const double s = std::sin(std::numbers::pi / 6);
    context.part<MocapController>().setManualFrame(
        {.headTransform = {c, 0, -s, 0, 0, 1, 0, 0, s, 0, c, 0, 0, 0, 0, 1}});
    studio.rig.frame(0);
    studio.rig.frame(0);
    EXPECT_NEAR(studio.direction().direction.x(), 0.5, 1e-6);
    EXPECT_NEAR(studio.poseCageX(), 4, 0.01);
}

}  // namespace
