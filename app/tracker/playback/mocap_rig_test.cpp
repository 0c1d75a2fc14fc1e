/*
 * Follows a turned head from the controller through the bridge into a posed document, and reads
 * the result off the rig and the pose cage. Switching the drive off or resetting the controller
 * must bring the picture back to the front.
 */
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
    // Document, pixels, commands, engine and rig come from the studio, so the bridge drives the
    // very rig that is measured below.
    EditorContext context{studio.document.state, studio.pixels, window.images,   studio.commands,
                          studio.engine,         studio.rig,    window.viewport, window.workspace};
    context.part<MocapBridge>();
    auto& settings = context.part<TrackerDriveSettings>();
    settings.setDrivesHead(true);
    auto& mocap = context.part<MocapController>();

    // A turn of 30 degrees about the y axis, whose sine is 0.5.
    const double c = std::cos(std::numbers::pi / 6);
    const double s = std::sin(std::numbers::pi / 6);
    const TrackerFrame turned{.headTransform = {c, 0, -s, 0, 0, 1, 0, 0, s, 0, c, 0, 0, 0, 0, 1}};
    const auto expectDirection = [&](double direction) {
        // The rig is stepped by hand before it is read. A direction of 0.5 has to move the cage by
        // 8 * 0.5 = 4.
        studio.rig.frame(0);
        studio.rig.frame(0);
        EXPECT_NEAR(studio.direction().direction.x(), direction, 1e-6);
        EXPECT_NEAR(studio.poseCageX(), 8 * direction, 0.01);
    };
    mocap.setManualFrame(turned);
    expectDirection(0.5);
    settings.setDrivesHead(false);
    expectDirection(0);

    settings.setDrivesHead(true);
    mocap.setManualFrame(turned);
    expectDirection(0.5);
    mocap.reset();
    expectDirection(0);
}

}  // namespace
