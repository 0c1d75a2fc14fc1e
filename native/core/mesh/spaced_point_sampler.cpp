/*
 * Draws repeatable random numbers and uses them to scatter points that keep a given distance. The
 * sampler lays a grid over the picture and its margin, and each cell heads a chain of indices into
 * the point list, newest first. A candidate is jittered, then compared only with the chains of
 * nearby cells, and is stored if none of their points is too close.
 */
#include "native/core/mesh/spaced_point_sampler.h"

#include <algorithm>
#include <utility>

namespace Vantor::Core {
namespace {

constexpr double kMargin = 100;  // pixels around the picture in which points still keep apart
constexpr double kJitter = 0.1;
constexpr std::int32_t kNone = -1;

}  // namespace

// Each word is worked out from the one before it and its own index. `used_` starts at kSize, so
// the first draw calls refill.
UniformSource::UniformSource(std::uint32_t seed) {
    for (std::uint32_t i = 0; i < kSize; ++i) {
        state_[i] = seed;
        seed = 1812433253u * (seed ^ (seed >> 30)) + i + 1;
    }
}

// In loops that the compiler does several steps of at once.
void UniformSource::refill() {
    constexpr std::size_t kAhead = 397;
    const auto twisted = [](std::uint32_t high, std::uint32_t low) {
        const std::uint32_t mixed = (high & 0x80000000u) | (low & 0x7fffffffu);
        // The subtraction gives all ones for an odd `low` and zero for an even one, which applies
        // the constant without a branch.
        return (mixed >> 1) ^ ((0u - (low & 1)) & 0x9908b0dfu);
    };
    std::uint32_t* const state = state_.data();
    for (std::size_t i = 0; i < kSize - kAhead; ++i) state[i] = state[i + kAhead] ^ twisted(state[i], state[i + 1]);
    // From here on the word 227 places back has already been renewed in the loop above. The
    // sequence depends on that, so the loops cannot be swapped.
    for (std::size_t i = kSize - kAhead; i + 1 < kSize; ++i)
        state[i] = state[i - (kSize - kAhead)] ^ twisted(state[i], state[i + 1]);
    // The last word wraps round to state[0], which is already the new one.
    state[kSize - 1] = state[kAhead - 1] ^ twisted(state[kSize - 1], state[0]);
    for (std::size_t i = 0; i < kSize; ++i) {
        std::uint32_t bits = state[i];
        bits ^= bits >> 11;
        bits ^= (bits << 7) & 0x9d2c5680u;
        bits ^= (bits << 15) & 0xefc60000u;
        bits_[i] = bits ^ (bits >> 18);
    }
    used_ = 0;
}

// A width of 100 with a spacing of 50 gives (100 + 200) / 50 + 1 = 7 columns; the extra one takes
// points on the far edge.
SpacedPointSampler::SpacedPointSampler(std::int32_t width, std::int32_t height, double spacing, UniformSource& random)
    : spacing_(spacing),
      columns_(std::int64_t((width + 2 * kMargin) / spacing) + 1),
      rows_(std::int64_t((height + 2 * kMargin) / spacing) + 1),
      random_(random),
      newest_(std::size_t(columns_) * std::size_t(rows_), kNone) {}

// Draws for x first and then for y. Swapping the two would change every mesh made from a seed.
PlanePoint SpacedPointSampler::jittered(PlanePoint point) {
    point.x += random_.between(-kJitter, kJitter);
    point.y += random_.between(-kJitter, kJitter);
    return point;
}

bool SpacedPointSampler::tryInsertAt(PlanePoint point, double radius) {
    const auto [x, y] = point;
    const std::int64_t column = cellOf(x), row = cellOf(y);
    if (!holdsCell(column, row)) return false;

    // The extra cell is needed because the point may sit at the edge of its own cell: a radius of
    // 2.5 spacings looks 3 cells each way.
    const std::int64_t reach = std::int64_t(radius / spacing_) + 1;
    const std::int64_t firstColumn = std::max<std::int64_t>(column - reach, 0);
    const std::int64_t lastColumn = std::min(column + reach, columns_ - 1);
    // Most points are refused, and mostly by a close one: start with the own row and move away from it.
    for (std::int64_t step = 0; step <= 2 * reach; ++step) {
        // Steps 0, 1, 2, 3, 4 give the rows +0, +1, -1, +2, -2.
        const std::int64_t nearRow = row + (step % 2 ? step / 2 + 1 : -(step / 2));
        if (nearRow < 0 || nearRow >= rows_) continue;
        for (std::int64_t nearColumn = firstColumn; nearColumn <= lastColumn; ++nearColumn) {
            for (std::int32_t other = newestIn(nearColumn, nearRow); other != kNone; other = older_[other]) {
                const double dx = points_[other].x - x, dy = points_[other].y - y;
                if (dx * dx + dy * dy < radius * radius) return false;
            }
        }
    }
    insertFixed(x, y);
    return true;
}

std::int32_t SpacedPointSampler::insertFixed(double x, double y) {
    const auto index = std::int32_t(points_.size());
    points_.push_back({x, y});
    older_.push_back(kNone);
    const std::int64_t column = cellOf(x), row = cellOf(y);
    // The new point becomes the head of its cell's chain and links to the former head. One outside
    // the grid still gets an index but joins no chain, so later candidates are not held away from
    // it.
    if (holdsCell(column, row)) older_.back() = std::exchange(newestIn(column, row), index);
    return index;
}

std::int64_t SpacedPointSampler::cellOf(double place) const { return std::int64_t((place + kMargin) / spacing_); }

bool SpacedPointSampler::holdsCell(std::int64_t column, std::int64_t row) const {
    return column >= 0 && row >= 0 && column < columns_ && row < rows_;
}

std::int32_t& SpacedPointSampler::newestIn(std::int64_t column, std::int64_t row) {
    return newest_[std::size_t(row * columns_ + column)];
}

}  // namespace Vantor::Core
