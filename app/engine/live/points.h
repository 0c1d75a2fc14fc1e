#pragma once

#include <span>
#include <vector>

#include <QPointF>

namespace quillo {

/// From the engine's x, y pairs.
inline std::vector<QPointF> pointsOf(std::span<const float> pairs) {
    std::vector<QPointF> points;
    points.reserve(pairs.size() / 2);
    for (std::size_t i = 0; i + 1 < pairs.size(); i += 2) points.emplace_back(pairs[i], pairs[i + 1]);
    return points;
}

}  // namespace quillo
