/*
 * Carries the controller's current frame to its followers and to the session's rig. Any change in
 * the controller leads to follow(), which passes on only a frame it hasn't just seen; changed
 * drive settings and a resumed release pass the current one on again. The rig gets only the parts
 * that are tracked and not held back by the artist's hand.
 */
#include "app/tracker/playback/mocap_bridge.h"

#include <utility>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/tracker/drive/frame_drive.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/drive/tracker_drive_settings.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/playback/mocap_controller.h"

namespace quillo {

MocapBridge::MocapBridge(EditorContext& session)
    : session_(session),
      mocap_(session.part<MocapController>()),
      seen_(mocap_.currentFrame()),
      changes_(mocap_.listen([this] { follow(); })),
      choices_(mocap_.chosen.listen([this] {
          // Choosing a source, playing or seeking ends the hold of the artist's hand on head and
          // gaze.
          auto& takers = session_.part<LiveDriveTakers>();
          takers.isHeadByHand = takers.isGazeByHand = false;
      })),
      switches_(session.part<TrackerDriveSettings>().listen([this] {
          const LiveDriveParts on = trackedParts(session_);
          // What was switched off is given back first; then the current frame drives what is still
          // on.
          endLiveDrive(session_, {.head = !on.head, .gaze = !on.gaze, .expressions = !on.expressions});
          passOn(mocap_.currentFrame());
      })),
      takes_(session.document.part<MocapLibrary>().listen(
          [this] { mocap_.followLibrary(session_.document.part<MocapLibrary>()); })) {
    auto& release = session.part<TrackerRelease>();
    release.release = [this] {
        if (!isOnAir()) resetTrackerDrivenExpressions(session_);
    };
    // While the stage blocks, passOn() wouldn't reach the rig, so the stage is asked to move it.
    release.resume = [this] { isBlocked() ? moveAgain() : passOn(mocap_.currentFrame()); };
}

void MocapBridge::follow() {
    const TrackerFramePtr frame = mocap_.currentFrame();
    // The controller also tells of changes such as pausing, which leave the frame as it is.
    // `seen_` is updated before the frame goes out, so a notification caused by that doesn't pass
    // it on twice.
    if (std::exchange(seen_, frame) != frame) passOn(frame, true);
}

void MocapBridge::passOn(const TrackerFramePtr& frame, bool isNew) {
    // Comes before the check, so followers get the frame even while the stage moves the rig.
    frames.notify(frame);
    if (isBlocked()) return;
    // An empty frame means that nothing drives the session.
    if (*frame == TrackerFrame()) return endLiveDrive(session_);

    const auto& takers = session_.part<LiveDriveTakers>();
    LiveDriveParts parts = trackedParts(session_);
    // A phone takes head and eyes from the artist's hand, but not with a frame that has been there before.
    if (!isNew || mocap_.mode() != MocapSourceMode::live) parts = takers.besidesHand(parts);
    if (!parts.head && !parts.gaze && !parts.expressions) return;
    const auto schema = parts.expressions && takers.kernelSchema ? takers.kernelSchema() : std::nullopt;
    applyLiveDrive(session_, liveDriveFromFrame(*frame, schema), parts);
}

}  // namespace quillo
