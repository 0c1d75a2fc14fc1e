#pragma once

#include <vector>

#include <QPointF>

namespace quillo {

/// The point itself when it lies between the directions, else the nearest one that does. Fewer than three directions,
/// or some on one line, hold nothing back, and the nearer they are to one, the less they do.
QPointF nearestWithin(const std::vector<QPointF>& directions, QPointF point);

}  // namespace quillo
