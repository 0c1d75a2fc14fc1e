#pragma once

#include <functional>
#include <optional>

#include "app/base/ordered_set.h"
#include "app/engine/session/live_drive_request.h"

namespace quillo {

struct EditorContext;

struct LiveDriveParts {
    bool head = true;
    bool gaze = true;
    bool expressions = true;
};

/// What the session's own controllers make of a drive request: `context.part<LiveDriveTakers>()`. Each is set by the
/// controller that does it; without one its share is left out.
struct LiveDriveTakers {
    explicit LiveDriveTakers(EditorContext&) {}

    /// The input of the trained expression kernel; none without one.
    std::function<std::optional<KernelSchema>()> kernelSchema{};
    /// What the kernel makes of a face; none for a face that doesn't fit it.
    std::function<std::optional<KernelWeightsRequest>(const KernelSample&)> predict{};
    /// Takes values and directions for the key packages, by name.
    std::function<void(const OrderedMap<QString, double>& values, const OrderedMap<QString, QPointF>& directions)>
        steerKeyPackages{};
    /// Head or gaze were turned.
    std::function<void(const LiveDriveRequest&)> headTurned{};
    /// They were let go of and look ahead, but for what is by hand.
    std::function<void()> headLooksAhead{};

    /// Whether the session follows a phone that sends frames at this moment.
    std::function<bool()> isPhoneSending = [] { return false; };
    /// Whether a phone turns the head now; else it is the artist's, and stands where it was turned last.
    bool isHeadTracked() const { return isHeadDriven && !isHeadByHand && isPhoneSending(); }
    bool isGazeTracked() const { return isGazeDriven && !isGazeByHand && isPhoneSending(); }

    /// But for head and gaze that are by hand.
    LiveDriveParts besidesHand(LiveDriveParts parts) const {
        return {parts.head && !isHeadByHand, parts.gaze && !isGazeByHand, parts.expressions};
    }

    bool isHeadDriven = false;              // and was not let go of since
    bool isGazeDriven = false;
    bool isHeadByHand = false;              // the artist has turned it since it was shown something else
    bool isGazeByHand = false;
    OrderedSet<QString> drivenExpressions;  // that are held away from neutral at this moment
};

/// Lets the tracker go of the session's expressions, for who wants to show them as the artist has them, unless an
/// audience sees the rig perform: `context.part<TrackerRelease>()()`.
struct TrackerRelease {
    explicit TrackerRelease(EditorContext&) {}
    void operator()() const { release(); }

    // Set by whoever drives the session.
    std::function<void()> release = [] {};
    std::function<void()> resume = [] {};  // shows the tracked face again
};

/// What the artist has switched on.
LiveDriveParts trackedParts(EditorContext& session);

/// Drives a session's live rig from outside: by a tracker, a peer or the stage.
void applyLiveDrive(EditorContext& session, const LiveDriveRequest& drive, LiveDriveParts parts = {});

/// Gives back what was driven: the head looks ahead, the face rests. Nothing for what nobody drove.
void endLiveDrive(EditorContext& session, LiveDriveParts parts = {});

/// For who has changed what the rig makes of a tracked face: the one that it wears is shown anew.
void renewTrackedFace(EditorContext& session);

/// Gives the session's expressions back to it when no tracker drives it any more.
void resetTrackerDrivenExpressions(EditorContext& session);

}  // namespace quillo
