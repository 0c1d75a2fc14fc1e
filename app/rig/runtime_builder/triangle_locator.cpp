#include "app/rig/runtime_builder/triangle_locator.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include <QtNumeric>

namespace quillo {

namespace {

constexpr double kOutside = 0.01;        // how far a weight may lie below 0
constexpr double kLeastArea = 1e-9;      // twice that of a triangle which can hold a point
constexpr double kReach = 3 * kOutside;  // of a triangle's height, that points within `kOutside` may lie off it

}  // namespace

TriangleLocator::TriangleLocator(std::span<const float> vertices, std::span<const std::uint16_t> indices)
    : vertices_(vertices), indices_(indices) {
    struct Range {
        double low = std::numeric_limits<double>::max();
        double high = std::numeric_limits<double>::lowest();
    };
    const int triangles = int(indices.size() / 3);
    std::vector<Range> ranges(triangles);
    Range all;
    for (int i = 0; i < triangles; ++i) {
        const auto [low, high] = std::minmax({corner(i, 0).y(), corner(i, 1).y(), corner(i, 2).y()});
        if (!std::isfinite(low) || !std::isfinite(high)) continue;
        const double reach = kReach * (high - low);
        ranges[i] = {low - reach, high + reach};
        all = {std::min(all.low, ranges[i].low), std::max(all.high, ranges[i].high)};
    }
    if (all.low > all.high) return;

    strips_.resize(std::size_t(std::sqrt(triangles)) + 1);
    top_ = all.low;
    stripHeight_ = std::max((all.high - all.low) / double(strips_.size()), 1e-6);
    for (int i = 0; i < triangles; ++i)
        if (ranges[i].low <= ranges[i].high)
            for (int strip = stripAt(ranges[i].low), last = stripAt(ranges[i].high); strip <= last; ++strip)
                strips_[strip].push_back(i);
}

int TriangleLocator::stripAt(double y) const {
    return int(std::clamp((y - top_) / stripHeight_, 0.0, double(strips_.size() - 1)));
}

QPointF TriangleLocator::corner(int triangle, int corner) const {
    const std::size_t vertex = indices_[3 * std::size_t(triangle) + std::size_t(corner)];
    if (2 * vertex + 1 >= vertices_.size()) return {qQNaN(), qQNaN()};
    return {vertices_[2 * vertex], vertices_[2 * vertex + 1]};
}

TriangleLocator::Place TriangleLocator::locate(QPointF point) const {
    if (strips_.empty() || !std::isfinite(point.x()) || !std::isfinite(point.y())) return {};
    for (const int triangle : strips_[stripAt(point.y())]) {
        const QPointF c = corner(triangle, 2);
        const QPointF a = corner(triangle, 0) - c, b = corner(triangle, 1) - c, p = point - c;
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
