/*
 * Keeps a point within the convex hull of a set of directions. The hull is built from two chains
 * over the sorted points, then one walk over its edges finds both whether the point is inside and
 * the nearest place on the outline. A point outside is moved there only as far as the breadth of
 * the set allows, so a thin set pulls weakly or not at all.
 */
#include "app/rig/poses/direction_hull.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>
#include <tuple>

namespace quillo {

namespace {

// Positive when b is turned from a the way the y axis is turned from the x axis. With a unit
// vector as a, it is the signed distance of b from the line along a, which holdOf() uses for the
// breadth.
double cross(QPointF a, QPointF b) { return a.x() * b.y() - a.y() * b.x(); }

/// One side of the hull of sorted points, without its last one.
template <class Iterator>
std::vector<QPointF> chain(Iterator first, Iterator last) {
    std::vector<QPointF> points;
    for (; first != last; ++first) {
        // Drops the middle point unless the turn is strictly positive, so points on a straight
        // side go too: of (0,0), (1,0), (2,0) the middle one gives 0 and is removed.
        while (points.size() >= 2) {
            const QPointF a = points[points.size() - 2], b = points.back();
            if (cross(b - a, *first - a) > 0) break;
            points.pop_back();
        }
        points.push_back(*first);
    }
    // The last point begins the chain of the other side and would otherwise be in the hull twice.
    // The range must not be empty.
    points.pop_back();
    return points;
}

std::vector<QPointF> hullOf(std::vector<QPointF> points) {
    const auto place = [](QPointF point) { return std::tuple(point.x(), point.y()); };
    // Sorting by x, then y, gives chain() its order and puts equal points side by side, which
    // std::unique needs.
    std::sort(points.begin(), points.end(), [&](QPointF a, QPointF b) { return place(a) < place(b); });
    points.erase(std::unique(points.begin(), points.end()), points.end());
    // Points on one line pass this test but leave one end from each chain, so they too come out
    // with fewer than three corners.
    if (points.size() < 3) return points;
    std::vector<QPointF> hull = chain(points.begin(), points.end());
    const std::vector<QPointF> back = chain(points.rbegin(), points.rend());
    hull.insert(hull.end(), back.begin(), back.end());
    return hull;
}

// Projects the point onto the edge and clamps to its ends. `length` is squared: from (0,0) to
// (2,0), the point (3,1) gives 6 / 4 = 1.5, clamped to 1, so the result is (2,0).
QPointF nearestOnEdge(QPointF from, QPointF to, QPointF point) {
    constexpr double kNoLength = 1e-12;
    const QPointF edge = to - from;
    const double length = QPointF::dotProduct(edge, edge);
    if (length < kNoLength) return from;
    return from + edge * std::clamp(QPointF::dotProduct(point - from, edge) / length, 0.0, 1.0);
}

/// How firmly the directions hold a point, 0 to 1. By mouse nobody sets them on one line to a hair: in a narrow band
/// they let go, as the engine then follows that (`plateShare()` of its pose model).
double holdOf(const std::vector<QPointF>& directions) {
    constexpr double kBandBreadth = 0.05, kPlateBreadth = 0.2, kBandLength = 0.4;
    QPointF middle;
    for (const QPointF each : directions) middle += each / double(directions.size());
    double xx = 0, xy = 0, yy = 0;
    for (const QPointF each : directions) {
        const QPointF away = each - middle;
        xx += away.x() * away.x(), xy += away.x() * away.y(), yy += away.y() * away.y();
    }
    // The main axis of the spread, so a slanted band is measured as well as a level one. Points
    // along x = y have xx equal to yy, which gives half of 90 degrees.
    const double angle = 0.5 * std::atan2(2 * xy, xx - yy);
    const QPointF along(std::cos(angle), std::sin(angle));
    const auto extent = [&](auto placeOf) {
        const auto [low, high] = std::ranges::minmax(directions | std::views::transform(placeOf));
        return high - low;
    };
    const double length = extent([&](QPointF each) { return QPointF::dotProduct(along, each); });
    const double breadth = extent([&](QPointF each) { return cross(along, each); });
    // Sets shorter than 0.4 have their breadth scaled up, so a small but round set still holds.
    // Length 1 and breadth 0.1 give a share of 1/3, smoothed below to about 0.26; length 0.2 with
    // the same breadth counts as 0.2 and holds fully.
    const double share = std::clamp(
        (breadth * std::max(1.0, kBandLength / length) - kBandBreadth) / (kPlateBreadth - kBandBreadth), 0.0, 1.0);
    return share * share * (3 - 2 * share);
}

}  // namespace

QPointF nearestWithin(const std::vector<QPointF>& directions, QPointF point) {
    constexpr double kOnTheEdge = 1e-9;
    const std::vector<QPointF> hull = hullOf(directions);
    if (hull.size() < 3) return point;

    bool isInside = true;
    QPointF nearest;
    double least = std::numeric_limits<double>::infinity();
    for (std::size_t i = 0; i < hull.size(); ++i) {
        const QPointF from = hull[i], to = hull[(i + 1) % hull.size()];
        // Inside means on the positive side of every edge, so this has to run before the
        // `continue` below. The small tolerance lets points on the outline count as inside.
        isInside &= cross(to - from, point - from) > -kOnTheEdge;  // the hull runs one way round
        const QPointF candidate = nearestOnEdge(from, to, point);
        const QPointF way = point - candidate;
        const double distance = QPointF::dotProduct(way, way);
        if (distance >= least) continue;
        least = distance;
        nearest = candidate;
    }
    // The hold is measured on all the directions, not just the corners. At 0.5 the point goes half
    // the way to the outline.
    return isInside ? point : point + holdOf(directions) * (nearest - point);
}

}  // namespace quillo
