/*
 * Makes and reshapes the closed polygons from which a cage's outline can be drawn. Contours come
 * from a painter path or a mesh border, are reduced to one polygon by size or by a hull, and can
 * then be offset and given evenly spaced corners. Path sampling and resampling share the same walk
 * along the sides, and the search for the widest spacing tries offset, resampling and smoothing
 * together. The functions keep no state and return new polygons.
 */
#include "app/tools/cage/outline_polygons.h"

#include <algorithm>
#include <cmath>

#include <QPainterPath>

#include "app/tools/common/cage_gesture.h"

namespace quillo {

namespace {

double length(QPointF vector) { return std::hypot(vector.x(), vector.y()); }

/// Places at these distances from the first corner, in ascending order, along the closed outline.
Polygon placesAlong(const Polygon& corners, std::size_t count, double perimeter) {
    Polygon places;
    // Targets only rise, so the walk never goes back and passes each side once.
    std::size_t side = 0;
    double before = 0;
    const auto sideLength = [&](std::size_t i) { return length(corners[(i + 1) % corners.size()] - corners[i]); };
    double present = sideLength(0);
    for (std::size_t i = 0; i < count; ++i) {
        // The full perimeter is left out, as it would repeat the first corner: 4 places on 40 lie
        // at 0, 10, 20 and 30.
        const double target = perimeter * double(i) / double(count);
        // Stops at the last side even if rounding puts the target slightly past its end.
        while (target > before + present && side + 1 < corners.size()) {
            before += present;
            present = sideLength(++side);
        }
        // The floor avoids a division by zero where two corners coincide.
        const double share = std::clamp((target - before) / std::max(present, 1e-9), 0.0, 1.0);
        places.push_back(corners[side] + (corners[(side + 1) % corners.size()] - corners[side]) * share);
    }
    return places;
}

double perimeterOf(const Polygon& polygon) {
    double sum = 0;
    for (std::size_t i = 0; i < polygon.size(); ++i) sum += length(polygon[(i + 1) % polygon.size()] - polygon[i]);
    return sum;
}

// Andrew's monotone chain: one pass over the sorted points makes one side of the hull, the
// reversed pass the other. Needs at least one point, since each pass ends by removing one.
Polygon convexHull(Polygon points) {
    std::sort(points.begin(), points.end(),
              [](QPointF a, QPointF b) { return a.x() != b.x() ? a.x() < b.x() : a.y() < b.y(); });
    const auto turn = [](QPointF from, QPointF over, QPointF to) {
        const QPointF a = over - from, b = to - over;
        return a.x() * b.y() - a.y() * b.x();
    };
    Polygon hull;
    for (int half = 0; half < 2; ++half) {  // there and back
        // Keeps the second pass from removing corners of the first. A turn of 0 also removes a
        // corner, so none is left in the middle of a straight side.
        const std::size_t first = hull.size();
        for (const QPointF& point : points) {
            while (hull.size() >= first + 2 && turn(hull[hull.size() - 2], hull.back(), point) <= 0) hull.pop_back();
            hull.push_back(point);
        }
        hull.pop_back();  // begins the other half
        std::reverse(points.begin(), points.end());
    }
    return hull;
}

/// The smooth line through the corners.
Polygon smoothed(const Polygon& corners) {
    constexpr int kSteps = 6;  // from corner to corner
    const std::size_t count = corners.size();
    Polygon line;
    for (std::size_t i = 0; i < count; ++i) {
        const QPointF a = corners[i], b = corners[(i + 1) % count];
        // The same handles as in addEdgeCurve, so this line bends as a drawn cage does. Adding
        // count before subtracting keeps the unsigned index from wrapping below 0.
        const QPointF leave = a + (b - corners[(i + count - 1) % count]) / 6, arrive = b - (corners[(i + 2) % count] - a) / 6;
        for (int step = 0; step < kSteps; ++step) {
            // t stops at 5/6, because the next side begins with b; n corners give 6n places.
            const double t = double(step) / kSteps, s = 1 - t;
            line.push_back(s * s * s * a + 3 * s * s * t * leave + 3 * s * t * t * arrive + t * t * t * b);
        }
    }
    return line;
}

}  // namespace

std::vector<Polygon> samplePathPolygons(const QPainterPath& path) {
    constexpr double kStep = 3;
    std::vector<Polygon> polygons;
    for (const QPolygonF& contour : path.toSubpathPolygons()) {
        Polygon corners(contour.begin(), contour.end());
        // Closed contours repeat their first corner, which would add a side of no length.
        if (corners.size() > 1 && corners.front() == corners.back()) corners.pop_back();
        const double perimeter = corners.size() < 2 ? 0 : perimeterOf(corners);
        if (perimeter < kStep) continue;
        // A perimeter of 100 gives 34 places, slightly less than 3 apart. Very long contours stop
        // at 2000 and are sampled more coarsely.
        polygons.push_back(placesAlong(corners, std::size_t(std::clamp(std::ceil(perimeter / kStep), 3.0, 2000.0)), perimeter));
    }
    return polygons;
}

std::vector<Polygon> meshBoundaryPolygons(std::span<const int> boundary, std::span<const float> vertices, QPointF offset) {
    // Begins with one polygon, so the list needs no -1 in front.
    std::vector<Polygon> polygons(1);
    for (const int index : boundary) {
        if (index == -1) polygons.emplace_back();
        else if (index >= 0 && 2 * std::size_t(index) + 1 < vertices.size())
            polygons.back().push_back(QPointF(vertices[2 * std::size_t(index)], vertices[2 * std::size_t(index) + 1]) + offset);
    }
    // Also removes the empty ones that a -1 at the end or two in a row leave behind.
    std::erase_if(polygons, [](const Polygon& polygon) { return polygon.size() < 3; });
    return polygons;
}

Polygon largestPolygon(const std::vector<Polygon>& polygons) {
    // Compares absolute areas, so the direction in which a contour runs doesn't matter.
    const auto isSmaller = [](const Polygon& a, const Polygon& b) { return std::abs(signedArea(a)) < std::abs(signedArea(b)); };
    const auto largest = std::max_element(polygons.begin(), polygons.end(), isSmaller);
    return largest == polygons.end() ? Polygon() : *largest;
}

Polygon polygonAround(const std::vector<Polygon>& polygons) {
    constexpr double kSpeck = 0.02;  // of the largest one's area
    const Polygon largest = largestPolygon(polygons);
    // With a largest area of 1000, contours below 20 are specks and can't force a hull.
    const double least = kSpeck * std::abs(signedArea(largest));
    Polygon corners;
    bool isAlone = true;
    for (const Polygon& polygon : polygons) {
        if (polygon.empty() || std::abs(signedArea(polygon)) < least) continue;
        corners.insert(corners.end(), polygon.begin(), polygon.end());
        // Only the first corner of another contour is tested, so one that begins inside the
        // largest counts as lying within it.
        isAlone = isAlone && (polygon == largest || isInLasso(largest, polygon.front()));
    }
    return isAlone ? largest : convexHull(std::move(corners));
}

Polygon offsetPolygon(const Polygon& polygon, double distance) {
    if (polygon.size() <= 2 || distance == 0) return polygon;
    // Turns the normals outwards whichever way the corners run.
    const double side = signedArea(polygon) >= 0 ? 1 : -1;
    const auto normal = [&](QPointF from, QPointF to) {
        const QPointF along = to - from;
        const double size = length(along);
        return size < 1e-9 ? QPointF() : QPointF(along.y(), -along.x()) / size * side;
    };
    Polygon moved;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const QPointF corner = polygon[i];
        const QPointF before = normal(polygon[(i + polygon.size() - 1) % polygon.size()], corner);
        const QPointF sum = before + normal(corner, polygon[(i + 1) % polygon.size()]);
        // The sides fold back on themselves and their normals cancel out, so there is no direction
        // between them to follow.
        if (length(sum) < 1e-6) {
            moved.push_back(corner + before * distance);
            continue;
        }
        const QPointF out = sum / length(sum);
        const double along = std::clamp(QPointF::dotProduct(before, out), 0.05, 1.0);
        const double most = 4 * std::abs(distance);
        // Moving by distance / along shifts both sides by the full distance: a right angle offset
        // by 10 moves its corner 14.1. The limits hold back the spikes that sharp corners would
        // make.
        moved.push_back(corner + out * std::clamp(distance / along, -most, most));
    }
    return moved;
}

Polygon resampleClosedPolygon(const Polygon& polygon, double spacing) {
    if (polygon.size() <= 2 || spacing <= 0) return polygon;
    const double perimeter = perimeterOf(polygon);
    if (perimeter < 1e-6) return polygon;
    // The corners divide the perimeter evenly, so the spacing is only approximate: 100 at a
    // spacing of 30 gives 3 corners, 33.3 apart.
    return placesAlong(polygon, std::size_t(std::clamp(std::round(perimeter / spacing), 3.0, 400.0)), perimeter);
}

double widestSpacingAround(const Polygon& polygon, double padding, double least) {
    constexpr double kFewest = 12;  // corners that an artist finds useful
    constexpr double kCloser = 0.85;
    if (polygon.size() < 3) return least;
    const Polygon around = offsetPolygon(polygon, padding);
    // Tries wide spacings first: a perimeter of 1200 starts at 100, then 85, then 72.25. A start
    // at or below least skips the search.
    for (double spacing = perimeterOf(around) / kFewest; spacing > least; spacing *= kCloser) {
        // Wide spacing cuts across corners, so the smoothed line is tested against the polygon
        // before padding, and the first that holds all its corners wins.
        const Polygon line = smoothed(resampleClosedPolygon(around, spacing));
        if (std::all_of(polygon.begin(), polygon.end(), [&](QPointF corner) { return isInLasso(line, corner); })) return spacing;
    }
    return least;
}

}  // namespace quillo
