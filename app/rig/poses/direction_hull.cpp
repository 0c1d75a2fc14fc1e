#include "app/rig/poses/direction_hull.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <tuple>

namespace quillo {

namespace {

double cross(QPointF a, QPointF b) { return a.x() * b.y() - a.y() * b.x(); }

/// One side of the hull of sorted points, without its last one.
template <class Iterator>
std::vector<QPointF> chain(Iterator first, Iterator last) {
    std::vector<QPointF> points;
    for (; first != last; ++first) {
        while (points.size() >= 2) {
            const QPointF a = points[points.size() - 2], b = points.back();
            if (cross(b - a, *first - a) > 0) break;
            points.pop_back();
        }
        points.push_back(*first);
    }
    points.pop_back();
    return points;
}

std::vector<QPointF> hullOf(std::vector<QPointF> points) {
    const auto place = [](QPointF point) { return std::tuple(point.x(), point.y()); };
    std::sort(points.begin(), points.end(), [&](QPointF a, QPointF b) { return place(a) < place(b); });
    points.erase(std::unique(points.begin(), points.end()), points.end());
    if (points.size() < 3) return points;
    std::vector<QPointF> hull = chain(points.begin(), points.end());
    const std::vector<QPointF> back = chain(points.rbegin(), points.rend());
    hull.insert(hull.end(), back.begin(), back.end());
    return hull;
}

QPointF nearestOnEdge(QPointF from, QPointF to, QPointF point) {
    constexpr double kNoLength = 1e-12;
    const QPointF edge = to - from;
    const double length = QPointF::dotProduct(edge, edge);
    if (length < kNoLength) return from;
    return from + edge * std::clamp(QPointF::dotProduct(point - from, edge) / length, 0.0, 1.0);
}

/// Keyframes that were set by mouse never lie on one line to a hair. The engine follows a line only through such as
/// have each a place of their own on it.
bool isStrip(const std::vector<QPointF>& directions) {
    constexpr double kBreadth = 0.05;
    QPointF from, way;
    for (const QPointF a : directions)
        for (const QPointF b : directions)
            if (QPointF::dotProduct(b - a, b - a) > QPointF::dotProduct(way, way)) from = a, way = b - a;
    way /= std::sqrt(QPointF::dotProduct(way, way));
    std::vector<double> places;
    for (const QPointF point : directions) {
        if (std::abs(cross(way, point - from)) > kBreadth) return false;
        places.push_back(QPointF::dotProduct(way, point - from));
    }
    std::sort(places.begin(), places.end());
    const auto isClose = [](double a, double b) { return b - a < 2 * kBreadth; };
    return std::adjacent_find(places.begin(), places.end(), isClose) == places.end();
}

}  // namespace

QPointF nearestWithin(const std::vector<QPointF>& directions, QPointF point) {
    constexpr double kOnTheEdge = 1e-9;
    const std::vector<QPointF> hull = hullOf(directions);
    if (hull.size() < 3 || isStrip(directions)) return point;

    bool isInside = true;
    QPointF nearest;
    double least = std::numeric_limits<double>::infinity();
    for (std::size_t i = 0; i < hull.size(); ++i) {
        const QPointF from = hull[i], to = hull[(i + 1) % hull.size()];
        isInside &= cross(to - from, point - from) > -kOnTheEdge;  // the hull runs one way round
        const QPointF candidate = nearestOnEdge(from, to, point);
        const QPointF way = point - candidate;
        const double distance = QPointF::dotProduct(way, way);
        if (distance >= least) continue;
        least = distance;
        nearest = candidate;
    }
    return isInside ? point : nearest;
}

}  // namespace quillo
