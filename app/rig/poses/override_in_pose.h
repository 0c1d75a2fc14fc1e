#pragma once

#include <vector>

#include <QPointF>

namespace quillo {

class Cage;
struct EditorContext;

/// What the keyframes of a pose layer add to the cage of a layer that it carries, as it is turned now: one offset for
/// each point.
std::vector<QPointF> overrideInPose(EditorContext& session, int poseLayer, const Cage& child);

}  // namespace quillo
