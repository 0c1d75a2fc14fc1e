/*
 * Traces closed lines of equal value through a grid and spaces points evenly along them. The
 * tracer visits the grid cell by cell, notes which of a cell's sides the level crosses and joins
 * these crossings in a graph; cells that share a side meet in the same node. Once the whole grid
 * is in, the graph is walked from node to node to collect the loops. Resampling is a separate step
 * that works on any closed contour.
 */
#include "native/core/mesh/contours.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <unordered_map>

namespace Vantor::Core {
namespace {

// Where the level crosses the lines between neighbouring grid points, and which crossings are joined
// through a cell. A line is named by its upper or left end: twice the cell's number, plus 1 when it
// runs down.
class CrossingGraph {
public:
    // Works with indices because adding a node may move the others in memory. When the
    // neighbouring cell has already added a crossing, its node is reused and the point passed here
    // is ignored.
    void addCrossingSegment(std::uint64_t keyA, PlanePoint a, std::uint64_t keyB, PlanePoint b) {
        const std::size_t first = nodeOf(keyA, a), second = nodeOf(keyB, b);
        crossings_[first].join(second);
        crossings_[second].join(first);
    }

    std::vector<Contour> loops() const {
        std::vector<Contour> loops;
        std::vector<char> visited(crossings_.size());
        for (std::size_t start = 0; start < crossings_.size(); ++start) {
            // A crossing with a single partner lies on the grid's border, where a line ends.
            // Starts go by the order of insertion and not by the hash map, so the loops come out
            // in the same order for the same grid.
            if (visited[start] || crossings_[start].count != 2) continue;
            if (auto loop = loopFrom(start, visited)) loops.push_back(std::move(*loop));
        }
        return loops;
    }

private:
    struct Crossing {
        PlanePoint point;
        std::array<std::size_t, 2> joined;  // one for each of the two cells beside the line
        int count = 0;

        // There is room for two calls: a grid line borders at most two cells, and a cell uses each
        // of its sides in at most one segment.
        void join(std::size_t other) { joined[count++] = other; }
    };

    std::size_t nodeOf(std::uint64_t key, PlanePoint point) {
        // The index is taken before the crossing is appended, so it is the place where push_back()
        // puts it.
        const auto [entry, isNew] = nodes_.try_emplace(key, crossings_.size());
        if (isNew) crossings_.push_back({point, {}, 0});
        return entry->second;
    }

    // Walks on to the neighbour it did not come from until it is back at the start. A line that
    // ends at the border, or runs into a part walked earlier, gives nothing; its nodes stay marked
    // so that they are not tried as a start again.
    std::optional<Contour> loopFrom(std::size_t start, std::vector<char>& visited) const {
        Contour loop;
        std::optional<std::size_t> previous;
        for (std::size_t current = start;;) {
            visited[current] = true;
            const Crossing& crossing = crossings_[current];
            loop.push_back(crossing.point);
            const auto end = crossing.joined.begin() + crossing.count;
            // At the start `previous` is empty and equals no node, so the first partner is taken.
            const auto next =
                std::find_if(crossing.joined.begin(), end, [&](std::size_t node) { return node != previous; });
            if (next != end && *next == start) {
                if (loop.size() < 3) return {};
                return loop;
            }
            if (next == end || visited[*next]) return {};
            previous = current;
            current = *next;
        }
    }

    std::unordered_map<std::uint64_t, std::size_t> nodes_;
    std::vector<Crossing> crossings_;
};

struct GridPoint {
    PlanePoint place;
    double height;  // above the level
};

// Needs heights of opposite sign, which also keeps the divisor from being zero. Heights of 1 and
// -3 put the crossing a quarter of the way along.
PlanePoint edgeCrossingPoint(const GridPoint& from, const GridPoint& to) {
    const double part = from.height / (from.height - to.height);
    return {from.place.x + part * (to.place.x - from.place.x), from.place.y + part * (to.place.y - from.place.y)};
}

}  // namespace

std::vector<Contour> traceIsoContours(const FloatGrid& grid, double level) {
    // Keeps crossings off the grid points, where several lines would share them.
    constexpr double kLeastHeight = 1e-4;
    // A value at the level, or just below it, becomes 1e-4 and so counts as above.
    const auto pointAt = [&](std::int32_t column, std::int32_t row) {
        const double height = grid.at(column, row) - level;
        return GridPoint{{double(column), double(row)}, std::abs(height) < kLeastHeight ? kLeastHeight : height};
    };

    CrossingGraph graph;
    for (std::int32_t row = 0; row + 1 < grid.rows; ++row) {
        for (std::int32_t column = 0; column + 1 < grid.columns; ++column) {
            // Corners clockwise from the top left.
            const std::array<GridPoint, 4> corner{pointAt(column, row), pointAt(column + 1, row),
                                                  pointAt(column + 1, row + 1), pointAt(column, row + 1)};
            int below = 0;
            // Bit i stands for corner i: 1 means that just the top left lies below, 5 the top left
            // and bottom right. With 0 or 15 the level does not pass through the cell.
            for (int i = 0; i < 4; ++i) below |= (corner[i].height < 0) << i;
            if (below == 0 || below == 15) continue;

            const std::uint64_t here = 2 * (std::uint64_t(row) * std::uint64_t(grid.columns) + std::uint64_t(column));
            const std::uint64_t under = here + 2 * std::uint64_t(grid.columns);
            enum Side { top, left, bottom, right };
            const auto join = [&](Side one, Side other) {
                // In the order of Side. The bottom is the top of the cell underneath, the right is
                // the left side of the next cell: with 10 columns, the cell at column 2, row 1 has
                // top 24, left 25, bottom 44 and right 27.
                const std::uint64_t keys[] = {here, here + 1, under, here + 3};
                // Upper or left end first, so both cells beside a line compute the same point.
                const std::array<int, 2> ends[] = {{0, 1}, {0, 3}, {3, 2}, {1, 2}};
                const auto crossing = [&](Side side) {
                    return edgeCrossingPoint(corner[ends[side][0]], corner[ends[side][1]]);
                };
                graph.addCrossingSegment(keys[one], crossing(one), keys[other], crossing(other));
            };
            // A mask and its complement separate the same corners and share a case; 5 and 10 are
            // left for the default.
            switch (below) {
                case 1: case 14: join(top, left); break;
                case 2: case 13: join(top, right); break;
                case 3: case 12: join(left, right); break;
                case 4: case 11: join(right, bottom); break;
                case 6: case 9: join(top, bottom); break;
                case 7: case 8: join(left, bottom); break;
                default: {
                    // Two opposite corners lie below: they are joined when the middle does too.
                    const double middle =
                        (corner[0].height + corner[1].height + corner[2].height + corner[3].height) / 4;
                    // With 5 and a low middle, the line cuts off the two high corners, top right
                    // and bottom left. With 10 and a high middle these same corners are the low
                    // ones, and they are cut off from each other.
                    if ((middle < 0) == (below == 5)) {
                        join(top, right);
                        join(left, bottom);
                    } else {
                        join(top, left);
                        join(right, bottom);
                    }
                }
            }
        }
    }
    return graph.loops();
}

Contour resampleContour(const Contour& contour, double spacing) {
    if (contour.size() < 3 || !(spacing > 0)) return {};
    const auto segmentFrom = [&](std::size_t i) { return std::pair(contour[i], contour[(i + 1) % contour.size()]); };
    double perimeter = 0;
    for (std::size_t i = 0; i < contour.size(); ++i) {
        const auto [from, to] = segmentFrom(i);
        perimeter += std::hypot(to.x - from.x, to.y - from.y);
    }
    if (spacing > perimeter) return {};

    // Rounding to whole steps lets the last point lie one step before the first. A perimeter of 40
    // at a spacing of 6 gives 7 points, 5.71 apart; at 30 it still gives 3.
    const auto count = std::size_t(std::max(3.0, std::round(perimeter / spacing)));
    const double step = perimeter / double(count);
    Contour resampled;
    resampled.reserve(count);
    double walked = 0, target = 0;
    for (std::size_t i = 0; i < contour.size() && resampled.size() < count; ++i) {
        const auto [from, to] = segmentFrom(i);
        const double length = std::hypot(to.x - from.x, to.y - from.y);
        // Repeated points would lead to a division by zero below.
        if (length == 0) continue;
        // A long segment may take several points, a short one none. The limit on the count keeps
        // rounding from adding a point at the full perimeter, which would repeat the first.
        while (target <= walked + length && resampled.size() < count) {
            const double part = (target - walked) / length;
            resampled.push_back({from.x + part * (to.x - from.x), from.y + part * (to.y - from.y)});
            target += step;
        }
        walked += length;
    }
    return resampled;
}

}  // namespace Vantor::Core
