#pragma once

#include <functional>

#include "app/base/signal.h"
#include "app/engine/context/editor_part.h"
#include "app/tracker/model/tracker_frame.h"

namespace quillo {

struct EditorContext;
class MocapController;

/// Passes each new frame of the session on: to all who follow its frames, such as figures on the stage, and to its
/// own rig: `context.part<MocapBridge>()`. What no frame drives any more, or is switched off, is given back.
class MocapBridge final : public EditorPart {
public:
    explicit MocapBridge(EditorContext& session);

    Signal<TrackerFramePtr> frames;
    /// Whether the stage moves the rig at this moment.
    std::function<bool()> isBlocked = [] { return false; };
    /// Whether an audience sees the rig perform. Then it keeps its face, whatever the artist does beside.
    std::function<bool()> isOnAir = [] { return false; };
    /// Has the stage show its face again, which the rig gave back for a moment.
    std::function<void()> moveAgain{};

private:
    void follow();
    void passOn(const TrackerFramePtr& frame, bool isNew = false);

    EditorContext& session_;
    MocapController& mocap_;
    TrackerFramePtr seen_;
    Subscription changes_;
    Subscription choices_;
    Subscription switches_;
    Subscription takes_;
};

}  // namespace quillo
