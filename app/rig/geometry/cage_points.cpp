/*
 * Finds where a cage's control points stand now. Deltas from the live rig are read once for a call
 * and added to the control points; without usable deltas the cage's own deformed points are taken.
 */
#include "app/rig/geometry/cage_points.h"

#include "app/engine/context/live_rig_port.h"
#include "app/rig/model/cage.h"

namespace quillo {

namespace {

/// What the live rig read for another shape of the cage doesn't count.
std::span<const float> liveDeltasOf(LiveRigPort& liveRig, const Cage& cage) {
    const std::span<const float> deltas = liveRig.liveCageDeltas(cage.layerId());
    // Two floats, x and y, for each control point: a cage of 2 points takes exactly 4.
    return deltas.size() == cage.controlPoints().size() * 2 ? deltas : std::span<const float>();
}

QPointF positionOf(const Cage& cage, std::span<const float> live, int index) {
    if (live.empty()) return cage.deformedPoint(index);
    // Live deltas replace the stored deformation instead of adding to it.
    return cage.controlPoints()[index] + QPointF(live[2 * index], live[2 * index + 1]);
}

}  // namespace

std::vector<QPointF> cagePointPositions(LiveRigPort& liveRig, const Cage& cage) {
    const std::span<const float> live = liveDeltasOf(liveRig, cage);
    std::vector<QPointF> positions;
    positions.reserve(cage.controlPoints().size());
    for (int i = 0; i < cage.pointCount(); ++i) positions.push_back(positionOf(cage, live, i));
    return positions;
}

QPointF cagePointPosition(LiveRigPort& liveRig, const Cage& cage, int index) {
    return positionOf(cage, liveDeltasOf(liveRig, cage), index);
}

}  // namespace quillo
