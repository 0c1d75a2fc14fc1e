/*
 * Converts between flat number arrays and the typed points, pairs and triples the triangulator
 * takes, and finds the triangle and corner weights for query points. triangulateConstrained()
 * widens the floats, hands them to triangulateOutlines() and flattens what comes back; an
 * exception on the way becomes an empty result. bindPointsToTriangles() lets weightRules() turn
 * the usable triangle rows into coefficients, then tries these in row order for one query after
 * another and stops at the first that fits. The two functions share no state.
 */
#include "native/core/triangulation/flat_triangulation.h"

#include <algorithm>
#include <cmath>
#include <exception>

#include "native/core/triangulation/constrained_delaunay.h"

namespace Vantor::Core {
namespace {

constexpr double kFlat = 1e-12;         // twice the area below which a triangle counts as having none
constexpr double kBorderSlack = -1e-8;  // lowest weight of a point that still counts as inside

// What the weights of any point in a triangle are computed from. Single precision on purpose: files
// hold bindings, and a point near an edge must fall to the same side of it every time.
struct WeightRule {
    std::int32_t triangle;
    float x2, y2;
    float x21, y12, y20, x02;
    double determinant;

    // The weights are ratios of signed areas, so the winding does not matter: its sign cancels in
    // the division. For corners (0, 0), (2, 0), (2, 2) and the point (1.5, 0.5) the determinant is
    // 4, the first weight 1 / 4, the second 2 / 4, and the third gets the remaining 0.25.
    std::array<double, 3> weightsOf(float x, float y) const {
        if (std::abs(determinant) < kFlat) return {1.0 / 3, 1.0 / 3, 1.0 / 3};
        const float dx = x - x2, dy = y - y2;
        const double first = (x21 * dy + y12 * dx) / determinant;
        const double second = (y20 * dx + x02 * dy) / determinant;
        return {first, second, 1 - first - second};
    }
};

// A rule keeps the number of its row, because skipped rows make its place in the result differ
// from it. Numbers after the last full row are ignored.
std::vector<WeightRule> weightRules(std::span<const float> points, std::span<const std::int32_t> triangles) {
    const std::size_t pointCount = points.size() / 2;
    std::vector<WeightRule> rules;
    rules.reserve(triangles.size() / 3);
    for (std::size_t row = 0; row + 3 <= triangles.size(); row += 3) {
        const auto corners = triangles.subspan(row, 3);
        // x() and y() below index the points unchecked, so a row with a corner out of range has to
        // go first.
        if (std::any_of(corners.begin(), corners.end(),
                        [=](std::int32_t corner) { return corner < 0 || std::size_t(corner) >= pointCount; }))
            continue;
        const auto x = [&](int corner) { return points[2 * std::size_t(corners[corner])]; };
        const auto y = [&](int corner) { return points[2 * std::size_t(corners[corner]) + 1]; };
        const float determinant = (y(0) - y(2)) * (x(2) - x(1)) + (y(1) - y(2)) * (x(0) - x(2));
        rules.push_back({std::int32_t(row / 3), x(2), y(2), x(2) - x(1), y(1) - y(2), y(2) - y(0), x(0) - x(2),
                         determinant});
    }
    return rules;
}

}  // namespace

FlatTriangulation triangulateConstrained(std::span<const float> points, std::span<const std::int32_t> edges) {
    // Halving the size drops an odd number at the end, here and for the edges.
    std::vector<PlanePoint> plane(points.size() / 2);
    for (std::size_t i = 0; i < plane.size(); ++i) plane[i] = {points[2 * i], points[2 * i + 1]};
    std::vector<VertexPair> constraints(edges.size() / 2);
    for (std::size_t i = 0; i < constraints.size(); ++i) constraints[i] = {edges[2 * i], edges[2 * i + 1]};
    if (plane.size() < 3 || constraints.empty()) return {};

    FlatTriangulation flat;
    try {
        const Triangulation result = triangulateOutlines(plane, constraints);
        flat.triangles.reserve(3 * result.triangles.size());
        for (const VertexTriple& triangle : result.triangles)
            flat.triangles.insert(flat.triangles.end(), triangle.begin(), triangle.end());
        flat.points.reserve(2 * result.points.size());
        for (const PlanePoint& point : result.points)
            flat.points.insert(flat.points.end(), {float(point.x), float(point.y)});
    } catch (const std::exception&) {
        // By now flat may be partly filled, so a fresh, empty result is returned instead.
        return {};
    }
    return flat;
}

std::vector<TriangleBinding> bindPointsToTriangles(std::span<const float> points,
                                                   std::span<const std::int32_t> triangles,
                                                   std::span<const float> queries) {
    const std::vector<WeightRule> rules = weightRules(points, triangles);
    std::vector<TriangleBinding> bindings;
    bindings.reserve(queries.size() / 2);
    for (std::size_t query = 0; query < queries.size() / 2; ++query) {
        for (const WeightRule& rule : rules) {
            auto weights = rule.weightsOf(queries[2 * query], queries[2 * query + 1]);
            // Written as a negated "inside" so that NaN weights, for which the comparisons are
            // false, reject the triangle too.
            if (!(weights[0] >= kBorderSlack && weights[1] >= kBorderSlack && weights[2] >= kBorderSlack)) continue;

            // Raising a slightly negative weight to 0 lifts the sum above 1, hence the division:
            // -1e-9 becomes 0, and the other two are scaled down a little.
            for (double& weight : weights) weight = std::max(weight, 0.0);
            const double sum = weights[0] + weights[1] + weights[2];
            if (sum > kFlat)
                for (double& weight : weights) weight /= sum;
            const auto corners = triangles.subspan(3 * std::size_t(rule.triangle), 3);
            bindings.push_back(
                {std::int32_t(query), rule.triangle, {corners[0], corners[1], corners[2]}, weights});
            break;
        }
    }
    return bindings;
}

}  // namespace Vantor::Core
