#pragma once

#include <functional>
#include <vector>

#include "app/base/signal.h"
#include "app/engine/session/live_drive_request.h"

namespace quillo {

/// The clips that play in a document: `document.part<PlayingClips>()`. The clip player keeps it; the live rig, and
/// whoever else shows the document, follows it.
struct PlayingClips {
    /// Told of every start and stop by the artist, a key or a trigger.
    Signal<ClipRequest> requested;
    /// What starts, in a model that knows nothing of it, all that plays now; in the order in which it was started.
    std::function<std::vector<ClipRequest>()> running;
};

}  // namespace quillo
