#include "app/tracker/drive/live_drive.h"

#include <utility>

#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/tracker/drive/tracker_drive_settings.h"

namespace quillo {

LiveDriveParts trackedParts(EditorContext& session) {
    const auto& settings = session.part<TrackerDriveSettings>();
    return {.head = settings.drivesHead(), .expressions = settings.drivesExpressions()};
}

void applyLiveDrive(EditorContext& session, const LiveDriveRequest& drive, LiveDriveParts parts) {
    auto& takers = session.part<LiveDriveTakers>();
    const bool steersPackages = !drive.parameters.empty() || !drive.parameterDirections.empty();
    if (steersPackages && takers.steerKeyPackages) takers.steerKeyPackages(drive.parameters, drive.parameterDirections);

    OrderedSet<QString>& driven = session.part<TrackerDriveSettings>().drivenExpressions;
    for (const auto& [name, weight] : drive.expressions) {
        if (weight != 0) driven.insert(name);
        else driven.erase(name);
    }

    LiveDriveRequest forwarded{.headRoll = drive.headRoll, .expressions = drive.expressions};
    if (parts.head) {
        forwarded.headDirection = drive.headDirection;
        forwarded.gaze = drive.gaze;
    }
    if (parts.expressions) {
        if (!drive.kernelSample) forwarded.kernelWeights = drive.kernelWeights;
        else if (takers.predict) forwarded.kernelWeights = takers.predict(*drive.kernelSample);
    }
    const bool moves =
        forwarded.headDirection || forwarded.gaze || forwarded.kernelWeights || !forwarded.expressions.empty();
    if (moves) session.liveRig.forwardLiveDrive(forwarded);
    takers.driven.head |= forwarded.headDirection || forwarded.gaze;
    takers.driven.expressions |= forwarded.kernelWeights || !forwarded.expressions.empty();
}

void endLiveDrive(EditorContext& session, LiveDriveParts parts) {
    auto& takers = session.part<LiveDriveTakers>();
    if (parts.expressions && takers.driven.expressions) resetTrackerDrivenExpressions(session);
    if (!parts.head || !std::exchange(takers.driven.head, false)) return;
    session.liveRig.forwardLiveDrive({.headDirection = QPointF(), .gaze = QPointF()});
    if (takers.headLooksAhead) takers.headLooksAhead();
}

void resetTrackerDrivenExpressions(EditorContext& session) {
    LiveDriveRequest neutral;
    OrderedSet<QString>& driven = session.part<TrackerDriveSettings>().drivenExpressions;
    for (const QString& name : driven) neutral.expressions.set(name, 0);
    driven.clear();
    if (!neutral.expressions.empty()) session.liveRig.forwardLiveDrive(neutral);
    session.liveRig.forgetTrackedFace();
    session.part<LiveDriveTakers>().driven.expressions = false;
}

}  // namespace quillo
