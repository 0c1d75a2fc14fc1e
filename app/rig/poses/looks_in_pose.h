#pragma once

#include <QPointF>

#include "app/rig/model/common/layer_values.h"

namespace quillo {

struct EditorContext;

/// What the keyframes of a pose layer make of the looks of those that ride on it, with the head in that direction. Looks
/// that no keyframe changes are not in it.
LayerAppearance looksInPoseAt(EditorContext& session, int poseLayer, QPointF head);

}  // namespace quillo
