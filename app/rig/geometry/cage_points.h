#pragma once

#include <vector>

#include <QPointF>

namespace quillo {

class Cage;
class LiveRigPort;

/// Where the control points of a cage stand now, in its layer's pixels: where the live preview shows them,
/// else where they were put.
std::vector<QPointF> cagePointPositions(LiveRigPort& liveRig, const Cage& cage);
QPointF cagePointPosition(LiveRigPort& liveRig, const Cage& cage, int index);

}  // namespace quillo
