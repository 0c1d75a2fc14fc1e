#include "app/tracker/playback/mocap_bridge.h"

#include <utility>

#include "app/engine/context/editor_context.h"
#include "app/tracker/drive/frame_drive.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/drive/tracker_drive_settings.h"
#include "app/tracker/playback/mocap_controller.h"

namespace quillo {

MocapBridge::MocapBridge(EditorContext& session)
    : session_(session),
      mocap_(session.part<MocapController>()),
      seen_(mocap_.currentFrame()),
      changes_(mocap_.listen([this] { passOn(); })) {
    session.part<TrackerRelease>().release = [this] { resetTrackerDrivenExpressions(session_); };
}

void MocapBridge::passOn() {
    const TrackerFramePtr frame = mocap_.currentFrame();
    if (std::exchange(seen_, frame) == frame) return;
    frames.notify(frame);

    const auto& settings = session_.part<TrackerDriveSettings>();
    const LiveDriveParts parts{.head = settings.drivesHead(), .expressions = settings.drivesExpressions()};
    if ((!parts.head && !parts.expressions) || (isBlocked && isBlocked())) return;
    const auto& takers = session_.part<LiveDriveTakers>();
    const auto schema = parts.expressions && takers.kernelSchema ? takers.kernelSchema() : std::nullopt;
    applyLiveDrive(session_, liveDriveFromFrame(*frame, schema), parts);
}

}  // namespace quillo
