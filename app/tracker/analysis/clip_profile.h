#pragma once

#include <vector>

#include "app/base/rig_enums.h"
#include "app/files/tracker/frame_index.h"

namespace quillo {

/// A take at a glance, from its start to its end in at most 1,000 steps.
struct ClipProfile {
    struct Step {
        float motion = 0;  // how far the face moves from frame to frame, 0 to 1
        EmotionId mood = EmotionId::neutral;
        float strength = 0;  // of the mood, 0 to 1
    };
    std::vector<Step> steps{};
};

/// Throws FrameFileError for a damaged frame.
ClipProfile clipProfileOf(const FrameIndex& take);

}  // namespace quillo
