#include "native/core/triangulation/spatial_order.h"

#include <algorithm>
#include <bit>

namespace Vantor::Core {
namespace {

constexpr int kCurveBits = 16;  // per axis
constexpr int kRounds = 8;

// Place of a cell along the Hilbert curve through a grid of 2^16 by 2^16 cells.
std::uint32_t curvePosition(std::uint32_t x, std::uint32_t y) {
    std::uint32_t position = 0;
    for (int bit = kCurveBits - 1; bit >= 0; --bit) {
        const std::uint32_t right = x >> bit & 1, upper = y >> bit & 1;
        position = position << 2 | ((3 * right) ^ upper);
        // Turn the quadrant so that its curve starts where the previous one ended.
        const std::uint32_t mirror = -(right & (upper ^ 1));
        const std::uint32_t swap = (x ^ y) & -(upper ^ 1);
        x ^= swap ^ mirror;
        y ^= swap ^ mirror;
    }
    return position;
}

// Three quarters of the indices fall into the last round, three quarters of the rest into the one
// before, and so on.
std::uint32_t roundOf(std::uint32_t index) {
    std::uint32_t mixed = index * 0x9E3779B9u;
    mixed = (mixed ^ mixed >> 15) * 0x85EBCA6Bu;
    mixed ^= mixed >> 13;
    return kRounds - 1 - std::min(std::countr_zero(mixed) / 2, kRounds - 1);
}

}  // namespace

PlaneBox boundsOf(std::span<const PlanePoint> points) {
    PlaneBox box{points[0], points[0]};
    for (const PlanePoint& point : points) {
        box.low = {std::min(box.low.x, point.x), std::min(box.low.y, point.y)};
        box.high = {std::max(box.high.x, point.x), std::max(box.high.y, point.y)};
    }
    return box;
}

std::vector<std::int32_t> spatialOrder(std::span<const PlanePoint> points) {
    if (points.empty()) return {};
    const auto [low, high] = boundsOf(points);
    const double size = std::max(high.x - low.x, high.y - low.y);
    const double cells = size > 0 ? ((1 << kCurveBits) - 1) / size : 0;

    struct Entry {
        std::uint64_t key;
        std::int32_t index;
    };
    std::vector<Entry> entries(points.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
        const auto x = static_cast<std::uint32_t>((points[i].x - low.x) * cells);
        const auto y = static_cast<std::uint32_t>((points[i].y - low.y) * cells);
        const auto index = static_cast<std::uint32_t>(i);
        entries[i] = {std::uint64_t{roundOf(index)} << 2 * kCurveBits | curvePosition(x, y), std::int32_t(i)};
    }
    std::sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) {
        return a.key != b.key ? a.key < b.key : a.index < b.index;
    });

    std::vector<std::int32_t> order(points.size());
    std::transform(entries.begin(), entries.end(), order.begin(), [](const Entry& entry) { return entry.index; });
    return order;
}

}  // namespace Vantor::Core
