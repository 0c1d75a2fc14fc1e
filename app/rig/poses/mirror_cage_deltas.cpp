/*
 * Gives each control point the mirrored offset of the point that lies nearest to its own mirror
 * image. The image is taken across the mean of the points, so pairs are found by position and not
 * by index.
 */
#include "app/rig/poses/mirror_cage_deltas.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace quillo {

namespace {

constexpr double kPartnerDistance = 0.05;  // of the diagonal of the cage's box

double reach(const std::vector<QPointF>& points) {
    const auto x = std::minmax_element(points.begin(), points.end(), [](QPointF a, QPointF b) { return a.x() < b.x(); });
    const auto y = std::minmax_element(points.begin(), points.end(), [](QPointF a, QPointF b) { return a.y() < b.y(); });
    const double diagonal = std::hypot(x.second->x() - x.first->x(), y.second->y() - y.first->y());
    // A box of 300 by 400 has a diagonal of 500 and lets partners lie up to 25 away. When the
    // points coincide there is no scale to measure by, so no distance is too far.
    return diagonal > 0 ? kPartnerDistance * diagonal : std::numeric_limits<double>::infinity();
}

}  // namespace

std::vector<QPointF> mirrorCageDeltas(const std::vector<QPointF>& points, const std::vector<QPointF>& deltas,
                                      MirrorAxis axis) {
    if (points.empty() || deltas.size() < points.size()) return deltas;
    const QPointF middle = std::accumulate(points.begin(), points.end(), QPointF()) / double(points.size());
    const double farthest = reach(points);

    std::vector<QPointF> across;
    across.reserve(points.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
        const QPointF goal = mirrored(points[i], axis, middle);
        const auto distance = [&](QPointF point) { return std::hypot(point.x() - goal.x(), point.y() - goal.y()); };
        const auto nearest = std::min_element(points.begin(), points.end(),
                                              [&](QPointF a, QPointF b) { return distance(a) < distance(b); });
        const std::size_t partner = distance(*nearest) > farthest ? i : std::size_t(nearest - points.begin());
        // An offset is a direction and not a place, so it is mirrored about the origin instead of
        // the middle.
        across.push_back(mirrored(deltas[partner], axis, {}));
    }
    return across;
}

}  // namespace quillo
