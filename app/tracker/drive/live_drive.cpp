/*
 * Passes live drives on to the rig, cut down to the parts that are switched on, and remembers in
 * LiveDriveTakers what is being driven. A drive that moves the face also takes the session's
 * LookedAt, with `takers` as its key. Ending that turn runs restExpressions, which brings the
 * driven expressions back to 0. Head and gaze are given back apart from this, by endLiveDrive.
 */
#include "app/tracker/drive/live_drive.h"

#include <utility>

#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/context/looked_at.h"
#include "app/tracker/drive/tracker_drive_settings.h"

namespace quillo {

namespace {

void restExpressions(EditorContext& session) {
    LiveDriveRequest neutral;
    OrderedSet<QString>& driven = session.part<LiveDriveTakers>().drivenExpressions;
    for (const QString& name : driven) neutral.expressions.set(name, 0);
    driven.clear();
    if (!neutral.expressions.empty()) session.liveRig.forwardLiveDrive(neutral);
    // Also when no expression was driven by name, as kernel weights alone may have moved the face.
    session.liveRig.forgetTrackedFace();
}

}  // namespace

LiveDriveParts trackedParts(EditorContext& session) {
    const auto& settings = session.part<TrackerDriveSettings>();
    // The gaze has no setting of its own here and follows that of the head.
    return {.head = settings.drivesHead(), .gaze = settings.drivesHead(), .expressions = settings.drivesExpressions()};
}

void applyLiveDrive(EditorContext& session, const LiveDriveRequest& drive, LiveDriveParts parts) {
    auto& takers = session.part<LiveDriveTakers>();
    const bool steersPackages = !drive.parameters.empty() || !drive.parameterDirections.empty();
    if (steersPackages && takers.steerKeyPackages) takers.steerKeyPackages(drive.parameters, drive.parameterDirections);

    // Only names with a weight other than 0 stay noted, so that the reset touches just what is
    // still away from rest.
    for (const auto& [name, weight] : drive.expressions) {
        if (weight != 0) takers.drivenExpressions.insert(name);
        else takers.drivenExpressions.erase(name);
    }

    // Roll and named expressions go along whatever `parts` says; parts.expressions decides only
    // about the kernel weights.
    LiveDriveRequest forwarded{.headRoll = drive.headRoll, .expressions = drive.expressions};
    if (parts.head) forwarded.headDirection = drive.headDirection;
    if (parts.gaze) forwarded.gaze = drive.gaze;
    if (parts.expressions) {
        // A sample goes before ready weights: if there is one but no predictor, no weights are
        // sent, even if the drive brings some.
        if (!drive.kernelSample) forwarded.kernelWeights = drive.kernelWeights;
        else if (takers.predict) forwarded.kernelWeights = takers.predict(*drive.kernelSample);
    }
    // The roll isn't asked for, so a request with nothing else in it goes nowhere.
    const bool moves =
        forwarded.headDirection || forwarded.gaze || forwarded.kernelWeights || !forwarded.expressions.empty();
    if (moves) session.liveRig.forwardLiveDrive(forwarded);
    if (forwarded.headDirection) {
        takers.isHeadDriven = true;
        takers.isHeadByHand = false;
    }
    if (forwarded.gaze) {
        takers.isGazeDriven = true;
        takers.isGazeByHand = false;
    }
    if ((forwarded.headDirection || forwarded.gaze) && takers.headTurned) takers.headTurned(forwarded);
    // A drive of head or gaze alone doesn't take over what is looked at.
    if (!forwarded.kernelWeights && forwarded.expressions.empty()) return;
    session.part<LookedAt>().begin(&takers, {.show = [&session] { session.part<TrackerRelease>().resume(); },
                                             .giveBack = [&session] { restExpressions(session); },
                                             .isDriven = true});
}

void endLiveDrive(EditorContext& session, LiveDriveParts parts) {
    auto& takers = session.part<LiveDriveTakers>();
    if (parts.expressions) session.part<LookedAt>().end(&takers);
    LiveDriveRequest ahead;
    // The mark is cleared in any case, but the head turns to the zero direction only if it was
    // driven and hasn't been taken over by hand since. A second call therefore sends nothing.
    if (parts.head && std::exchange(takers.isHeadDriven, false) && !takers.isHeadByHand) ahead.headDirection.emplace();
    if (parts.gaze && std::exchange(takers.isGazeDriven, false) && !takers.isGazeByHand) ahead.gaze.emplace();
    if (!ahead.headDirection && !ahead.gaze) return;
    session.liveRig.forwardLiveDrive(ahead);
    if (takers.headLooksAhead) takers.headLooksAhead();
}

void renewTrackedFace(EditorContext& session) {
    // Does nothing while something other than the tracker's face is shown.
    if (session.part<LookedAt>().isShown(&session.part<LiveDriveTakers>())) session.part<TrackerRelease>().resume();
}

void resetTrackerDrivenExpressions(EditorContext& session) {
    // Leaves head and gaze as they are; endLiveDrive gives those back.
    session.part<LookedAt>().end(&session.part<LiveDriveTakers>());
}

}  // namespace quillo
