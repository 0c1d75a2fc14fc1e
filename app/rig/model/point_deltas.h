#pragma once

#include <vector>

#include <QPointF>

namespace quillo {

/// Offsets of a cage's points with others on top, which may be taken away or weighed by `times`. As they are where the
/// others don't fit them.
inline std::vector<QPointF> sumOf(std::vector<QPointF> deltas, const std::vector<QPointF>& more, double times = 1) {
    if (deltas.size() != more.size()) return deltas;
    for (std::size_t i = 0; i < deltas.size(); ++i) deltas[i] += more[i] * times;
    return deltas;
}

}  // namespace quillo
