/*
 * Sorts a mesh's triangles into a grid once, so that finding the one under a point tests a single
 * cell's list. The constructor enters each usable triangle in the cells its widened box touches;
 * `locate` picks the point's cell with the same `cellAt` and works out the weights there. The grid
 * isn't rebuilt, yet corners are read anew from the borrowed spans, so both must stay alive and
 * unchanged.
 */
#include "app/rig/runtime_builder/triangle_locator.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include <QtNumeric>

namespace quillo {

namespace {

constexpr double kOutside = 0.01;        // how far a weight may lie below 0
constexpr double kLeastArea = 1e-9;      // twice that of a triangle which can hold a point
// Weights down to -0.01 let a point lie at 1.02 * high - 0.02 * low, 0.02 of the extent off the
// box; 0.03 covers that.
constexpr double kReach = 3 * kOutside;  // of a triangle's height, that points within `kOutside` may lie off it

struct Range {
    double low = std::numeric_limits<double>::max();
    double high = std::numeric_limits<double>::lowest();

    bool isEmpty() const { return low > high; }
    void take(const Range& other) { *this = {std::min(low, other.low), std::max(high, other.high)}; }
};

Range reachOf(double a, double b, double c) {
    if (!std::isfinite(a) || !std::isfinite(b) || !std::isfinite(c)) return {};
    const auto [low, high] = std::minmax({a, b, c});
    const double reach = kReach * (high - low);
    return {low - reach, high + reach};
}

}  // namespace

TriangleLocator::TriangleLocator(std::span<const float> vertices, std::span<const std::uint16_t> indices)
    : vertices_(vertices), indices_(indices) {
    struct Reach {
        Range x, y;
    };
    const int triangles = int(indices.size() / 3);
    std::vector<Reach> reaches;
    Reach all;
    for (int i = 0; i < triangles; ++i) {
        const QPointF a = corner(i, 0), b = corner(i, 1), c = corner(i, 2);
        Reach reach{reachOf(a.x(), b.x(), c.x()), reachOf(a.y(), b.y(), c.y())};
        // One bad axis empties both, so the later check of `x` alone keeps the triangle out of the
        // grid.
        if (reach.x.isEmpty() || reach.y.isEmpty()) reach = {};
        all.x.take(reach.x);
        all.y.take(reach.y);
        reaches.push_back(reach);
    }
    if (all.x.isEmpty()) return;

    // 100 triangles give 11 columns and 11 rows. The least step avoids a division by zero on a
    // mesh with no extent along an axis.
    const auto axis = [cells = int(std::sqrt(triangles)) + 1](const Range& range) {
        return Axis{range.low, std::max((range.high - range.low) / cells, 1e-6), cells};
    };
    columns_ = axis(all.x);
    rows_ = axis(all.y);
    cells_.resize(std::size_t(columns_.cells) * std::size_t(rows_.cells));
    for (int i = 0; i < triangles; ++i) {
        const auto& [x, y] = reaches[std::size_t(i)];
        if (x.isEmpty()) continue;
        const int left = columns_.cellAt(x.low), right = columns_.cellAt(x.high), bottom = rows_.cellAt(y.high);
        for (int row = rows_.cellAt(y.low); row <= bottom; ++row)
            for (int column = left; column <= right; ++column)
                cells_[std::size_t(row * columns_.cells + column)].push_back(i);
    }
}

int TriangleLocator::Axis::cellAt(double place) const {
    // Clamped before the cast: a far point would overflow an int, and lands in an edge cell
    // instead.
    return int(std::clamp((place - start) / step, 0.0, double(cells - 1)));
}

QPointF TriangleLocator::corner(int triangle, int corner) const {
    const std::size_t vertex = indices_[3 * std::size_t(triangle) + std::size_t(corner)];
    // NaN makes `reachOf` return an empty range, so a triangle with a missing vertex enters no
    // cell.
    if (2 * vertex + 1 >= vertices_.size()) return {qQNaN(), qQNaN()};
    return {vertices_[2 * vertex], vertices_[2 * vertex + 1]};
}

TriangleLocator::Place TriangleLocator::locate(QPointF point) const {
    if (cells_.empty() || !std::isfinite(point.x()) || !std::isfinite(point.y())) return {};
    const int cell = rows_.cellAt(point.y()) * columns_.cells + columns_.cellAt(point.x());
    for (const int triangle : cells_[std::size_t(cell)]) {
        const QPointF c = corner(triangle, 2);
        const QPointF a = corner(triangle, 0) - c, b = corner(triangle, 1) - c, p = point - c;
        // Signed, so either winding works: a (4, 0), b (0, 4), c (0, 0) give -16, and p (1, 1)
        // gets -4 / -16 = 0.25 twice and 0.5 for c.
        const double area = b.x() * a.y() - b.y() * a.x();
        if (!(std::abs(area) >= kLeastArea)) continue;
        const double first = (b.x() * p.y() - b.y() * p.x()) / area;
        const double second = (a.y() * p.x() - a.x() * p.y()) / area;
        const double third = 1 - first - second;
        if (first >= -kOutside && second >= -kOutside && third >= -kOutside) return {triangle, {first, second, third}};
    }
    return {};
}

}  // namespace quillo
