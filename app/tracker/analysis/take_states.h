#pragma once

#include <memory>
#include <vector>

#include "app/base/task.h"
#include "app/files/tracker/frame_index.h"

namespace quillo {

/// A stretch of a take in which the face stays in one state.
struct TakeSegment {
    int frame = 0;  // its first
    qint64 startMs = 0;
    qint64 durationMs = 0;
};

/// A look that comes back in a take.
struct TakeState {
    int frame = 0;        // that shows it best
    double share = 0;     // of the take
    bool isBase = false;  // the one nearest to the face at rest
    std::vector<TakeSegment> segments{};
};

/// The looks of a take, the most frequent first: at most 12, and none for a take that is too short to tell.
std::vector<TakeState> takeStatesOf(const FrameIndex& take);
/// The same on a worker thread.
Task<std::vector<TakeState>> discoverTakeStates(std::shared_ptr<const FrameIndex> take);

}  // namespace quillo
