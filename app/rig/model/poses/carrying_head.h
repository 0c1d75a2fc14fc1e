#pragma once

#include <optional>

#include "app/rig/model/live/eye_queries.h"
#include "app/rig/model/live/pose_direction_state.h"

namespace quillo {

class DocumentState;

/// The pose layer on which a layer rides, also through others. None for one that rides on none.
std::optional<int> poseLayerCarrying(DocumentState& document, int layer);
/// How that one is turned; null also before it was.
const PoseDirection* headCarrying(DocumentState& document, int layer);

/// Where the eyes of a layer look at this moment: with the head that carries them, or else with the pads.
EyeQuery shownEyesOf(DocumentState& document, int layer);

}  // namespace quillo
