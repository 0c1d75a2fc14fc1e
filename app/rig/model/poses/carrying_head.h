#pragma once

#include <optional>

#include "app/rig/model/live/eye_queries.h"
#include "app/rig/model/live/pose_direction_state.h"

namespace quillo {

class DocumentState;

/// The pose layer on which a layer rides, also through others. None for one that rides on none.
std::optional<int> poseLayerCarrying(DocumentState& document, int layer);
/// Whether a pose layer has a keyframe that fits its cage.
bool canBeTurned(DocumentState& document, int poseLayer);
/// How the one is turned that carries a layer; null also before it was, and when nothing can turn it any more.
const PoseDirection* headCarrying(DocumentState& document, int layer);

/// Where the eyes of a layer look at this moment: with the head that carries them, or else with the pads.
EyeQuery shownEyesOf(DocumentState& document, int layer);

}  // namespace quillo
