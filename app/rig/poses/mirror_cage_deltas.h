#pragma once

#include <vector>

#include <QPointF>

#include "app/base/tool_enums.h"

namespace quillo {

/// What the offsets of a cage's control points are on its other side: each point takes those of the one that lies
/// across the middle of the cage. A point without such a partner keeps its own, turned round. Offsets that are too few
/// for the points come back as they are.
std::vector<QPointF> mirrorCageDeltas(const std::vector<QPointF>& points, const std::vector<QPointF>& deltas,
                                      MirrorAxis axis);

}  // namespace quillo
