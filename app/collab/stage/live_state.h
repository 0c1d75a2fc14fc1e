#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "app/collab/transport/collab_service.h"
#include "app/engine/context/editor_session.h"
#include "app/tracker/model/tracker_frame.h"

namespace quillo {

struct EditorContext;
struct TrainedKernel;

/// The rig that an artist brings to a session, and the props that stand beside it.
struct CollabPick {
    EditorSession* main = nullptr;
    std::vector<EditorSession*> props{};
};

/// What a rig had learned when it was lent last: `session.part<LentTraining>()`. None for a rig that wasn't lent.
struct LentTraining {
    explicit LentTraining(EditorContext&) {}
    std::optional<std::shared_ptr<const TrainedKernel>> kernel{};  // null: nothing
    std::vector<int> regions{};                                    // of the kernel, that the lent model has; empty for all
};

/// Tells how a pick moves, one snapshot a call. Documents that were closed meanwhile are left out. `tracked` gives
/// the face that the artist performs with. There is nothing to tell once the main rig is closed and no other document
/// is in front.
RigFrameSource liveStateOf(const CollabPick& pick, std::function<TrackerFramePtr()> tracked,
                           std::function<bool()> hasFront = [] { return true; });

}  // namespace quillo
