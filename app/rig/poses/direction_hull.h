#pragma once

#include <vector>

#include <QPointF>

namespace quillo {

/// The point itself when it lies between the directions, else the nearest one that does. Fewer than three directions,
/// or some on one line, also roughly, hold nothing back.
QPointF nearestWithin(const std::vector<QPointF>& directions, QPointF point);

}  // namespace quillo
