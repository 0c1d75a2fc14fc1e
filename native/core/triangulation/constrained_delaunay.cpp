#include "native/core/triangulation/constrained_delaunay.h"

#include <algorithm>
#include <limits>

#include "native/core/triangulation/spatial_order.h"

namespace Vantor::Core {
namespace {

// Triangle t owns the half-edges 3t, 3t + 1 and 3t + 2, which run counter-clockwise around it.
struct HalfEdge {
    std::uint32_t origin : 30;
    // How many constraints lie on the edge: none, an odd number (1) or an even one (2).
    std::uint32_t constraints : 2;
    std::int32_t twin;  // the same edge seen from the neighbouring triangle, or kOutside
};

constexpr std::int32_t kOutside = -1;
constexpr std::int32_t kCorners = 3;
constexpr std::size_t kMostPoints = std::numeric_limits<std::int32_t>::max() / 6 - kCorners;

std::int32_t next(std::int32_t edge) { return edge % 3 == 2 ? edge - 2 : edge + 1; }
std::int32_t previous(std::int32_t edge) { return edge % 3 == 0 ? edge + 2 : edge - 1; }

std::uint32_t together(std::uint32_t someConstraints, std::uint32_t others) {
    const std::uint32_t sum = someConstraints + others;
    return sum > 2 ? sum - 2 : sum;
}

// Works inside one large triangle, whose corners are the vertices 0 to 2. The given points follow in
// the order in which they were added, then the points where constraints cross.
class Builder {
public:
    explicit Builder(std::span<const PlanePoint> points) : order_(spatialOrder(points)) {
        points_.reserve(points.size() + kCorners);
        half_.reserve(6 * points.size() + 3);
        addEnclosingTriangle(points);
        for (const std::int32_t index : order_) {
            points_.push_back(points[index]);
            const std::int32_t triangle = locate(points_.back());
            if (cornerAt(triangle, points_.back()) != kOutside) throw TriangulationError("two points in one place");
            insert(triangle);
        }
    }

    void constrain(std::span<const VertexPair> constraints) {
        leaving_.resize(points_.size());
        for (std::size_t edge = 0; edge < half_.size(); ++edge) leaving_[half_[edge].origin] = std::int32_t(edge);

        std::vector<std::int32_t> vertexOf(order_.size());
        for (std::size_t i = 0; i < order_.size(); ++i) vertexOf[order_[i]] = std::int32_t(i) + kCorners;
        for (const auto& [from, to] : constraints) {
            pieces_.push_back({vertexOf[from], vertexOf[to], 1});
            while (!pieces_.empty()) {
                const Piece piece = pieces_.back();
                pieces_.pop_back();
                if (piece.from != piece.to) constrainPiece(piece);
            }
        }
    }

    Triangulation enclosed(std::span<const PlanePoint> points) const {
        Triangulation result;
        result.points.assign(points.begin(), points.end());
        result.points.insert(result.points.end(), points_.begin() + kCorners + order_.size(), points_.end());

        const std::vector<char> kept = enclosedTriangles();
        result.triangles.reserve(std::count(kept.begin(), kept.end(), 1));
        for (std::size_t triangle = 0; triangle < kept.size(); ++triangle) {
            if (!kept[triangle]) continue;
            const HalfEdge* corner = &half_[3 * triangle];
            result.triangles.push_back(
                {indexOf(corner[0].origin), indexOf(corner[1].origin), indexOf(corner[2].origin)});
        }
        return result;
    }

private:
    struct Piece {
        std::int32_t from, to;
        std::uint32_t constraints;
    };

    // An edge around the hole that is dug along a constraint, its inner side to the left.
    struct Border {
        std::int32_t from;
        std::uint32_t constraints;
        std::int32_t outer;  // the half-edge behind it, kOutside, or beside(i) where the hole has border i there
        std::int32_t inner;  // the half-edge that takes its place
    };
    static std::int32_t beside(std::size_t border) { return -2 - std::int32_t(border); }

    const PlanePoint& originOf(std::int32_t edge) const { return points_[half_[edge].origin]; }

    std::int32_t indexOf(std::uint32_t vertex) const {
        const std::size_t place = vertex - kCorners;
        return place < order_.size() ? order_[place] : std::int32_t(place);
    }

    void link(std::int32_t edge, std::int32_t twin) {
        half_[edge].twin = twin;
        if (twin != kOutside) half_[twin].twin = edge;
    }

    void addEnclosingTriangle(std::span<const PlanePoint> points) {
        const auto [low, high] = boundsOf(points);
        const PlanePoint centre{low.x / 2 + high.x / 2, low.y / 2 + high.y / 2};
        const double size = std::max(high.x - low.x, high.y - low.y);
        resolution_ = 8 * 0x1p-52 * std::max({std::abs(low.x), std::abs(low.y), std::abs(high.x), std::abs(high.y)});
        points_.push_back({centre.x - 20 * size, centre.y - 10 * size});
        points_.push_back({centre.x + 20 * size, centre.y - 10 * size});
        points_.push_back({centre.x, centre.y + 20 * size});
        for (std::uint32_t corner = 0; corner < kCorners; ++corner) half_.push_back({corner, 0, kOutside});
    }

    // The triangle that holds the point, as its first half-edge; walks there from the last one found.
    std::int32_t locate(const PlanePoint& point) {
        std::int32_t edge = lastFound_;
        if (orientation(originOf(edge), originOf(next(edge)), point) < 0) edge = half_[edge].twin;
        for (;;) {
            // The point lies to the left of `edge`. Trying the other two in random order keeps the
            // walk from running in circles where constraints shaped the triangles.
            random_ = random_ * 1664525 + 1013904223;
            std::int32_t one = next(edge), other = previous(edge);
            if (random_ >> 31) std::swap(one, other);
            if (orientation(originOf(one), originOf(next(one)), point) < 0) {
                edge = half_[one].twin;
            } else if (orientation(originOf(other), originOf(next(other)), point) < 0) {
                edge = half_[other].twin;
            } else {
                return lastFound_ = edge - edge % 3;
            }
        }
    }

    std::int32_t cornerAt(std::int32_t triangle, const PlanePoint& point) const {
        for (std::int32_t edge = triangle; edge < triangle + 3; ++edge)
            if (originOf(edge) == point) return half_[edge].origin;
        return kOutside;
    }

    // Puts the last point into the triangle that holds it, and flips edges until no neighbour of the
    // triangles around it has the point in its circle. A point on an edge needs no care of its own:
    // it lies in the circle behind that edge, so the flat triangle that it makes there is flipped.
    void insert(std::int32_t triangle) {
        const std::uint32_t vertex = std::uint32_t(points_.size() - 1);
        const PlanePoint point = points_.back();
        const HalfEdge second = half_[triangle + 1], third = half_[triangle + 2];
        const std::uint32_t first = half_[triangle].origin;
        const std::int32_t left = std::int32_t(half_.size()), right = left + 3;
        half_.resize(half_.size() + 6);

        // The new point is the third corner of every triangle around it.
        half_[triangle + 1] = {second.origin, 0, left + 2};
        half_[triangle + 2] = {vertex, 0, right + 1};
        half_[left] = second;
        half_[left + 1] = {third.origin, 0, right + 2};
        half_[left + 2] = {vertex, 0, triangle + 1};
        half_[right] = third;
        half_[right + 1] = {first, 0, triangle + 2};
        half_[right + 2] = {vertex, 0, left + 1};
        link(left, second.twin);
        link(right, third.twin);

        suspects_.assign({triangle, left, right});
        while (!suspects_.empty()) {
            const std::int32_t edge = suspects_.back();
            suspects_.pop_back();
            const std::int32_t twin = half_[edge].twin;
            if (twin == kOutside || half_[edge].constraints) continue;
            const std::int32_t across = previous(twin);
            if (insideCircle(originOf(twin), originOf(next(twin)), originOf(across), point) <= 0) continue;

            const std::int32_t neighbour = twin - twin % 3;
            const HalfEdge near = half_[next(twin)], far = half_[across], side = half_[edge + 1];
            half_[edge] = near;
            half_[edge + 1] = {far.origin, 0, neighbour + 2};
            half_[neighbour] = far;
            half_[neighbour + 1] = side;
            half_[neighbour + 2] = {vertex, 0, edge + 1};
            link(edge, near.twin);
            link(neighbour, far.twin);
            link(neighbour + 1, side.twin);
            suspects_.push_back(edge);
            suspects_.push_back(neighbour);
        }
    }

    void mark(std::int32_t edge, std::uint32_t constraints) {
        half_[edge].constraints = half_[half_[edge].twin].constraints = together(half_[edge].constraints, constraints);
    }

    // Makes the piece an edge, or its part up to the first point on it or constraint across it; what
    // is left over goes back to the pieces.
    void constrainPiece(const Piece& piece) {
        const PlanePoint from = points_[piece.from], to = points_[piece.to];

        // Turn around the start until the piece runs along an edge or between two.
        std::int32_t edge = leaving_[piece.from];
        double side = orientation(from, to, originOf(next(edge)));
        for (;;) {
            const std::int32_t end = half_[next(edge)].origin;
            if (end == piece.to || (side == 0 && isAhead(from, to, points_[end]))) {
                mark(edge, piece.constraints);
                pieces_.push_back({end, piece.to, piece.constraints});
                return;
            }
            const std::int32_t turned = half_[previous(edge)].twin;
            const double turnedSide = orientation(from, to, originOf(next(turned)));
            if (side < 0 && turnedSide > 0) break;
            edge = turned;
            side = turnedSide;
        }

        // Follow the piece through the triangles and collect what borders them on either side.
        right_.assign({edge});
        left_.assign({previous(edge)});
        dug_.assign({edge - edge % 3});
        std::int32_t crossed = next(edge), end;
        for (;;) {
            if (half_[crossed].constraints) return split(piece, crossed);
            const std::int32_t entered = half_[crossed].twin;
            const std::int32_t toLeft = previous(entered), toRight = next(entered);
            dug_.push_back(entered - entered % 3);
            end = half_[toLeft].origin;
            side = end == piece.to ? 0 : orientation(from, to, points_[end]);
            if (side >= 0) left_.push_back(toLeft);
            if (side <= 0) right_.push_back(toRight);
            if (side == 0) break;
            crossed = side > 0 ? toRight : toLeft;
        }
        rebuild(piece.constraints);
        pieces_.push_back({end, piece.to, piece.constraints});
    }

    // For a point on the line through both.
    static bool isAhead(const PlanePoint& from, const PlanePoint& to, const PlanePoint& point) {
        return (to.x - from.x) * (point.x - from.x) + (to.y - from.y) * (point.y - from.y) > 0;
    }

    // Replaces the triangles in dug_ by others that have an edge from end to end of the borders.
    void rebuild(std::uint32_t constraints) {
        borders_.clear();
        for (const std::int32_t edge : right_) addBorder(edge);
        for (auto edge = left_.rbegin(); edge != left_.rend(); ++edge) addBorder(*edge);
        const std::size_t turn = right_.size(), count = borders_.size();

        const std::int32_t rightBase = fill(0, turn), leftBase = fill(turn, count);
        link(rightBase, leftBase);
        mark(rightBase, constraints);
        for (const Border& border : borders_) {
            half_[border.inner].constraints = border.constraints;
            link(border.inner, border.outer <= beside(0) ? borders_[beside(0) - border.outer].inner : border.outer);
        }
    }

    void addBorder(std::int32_t edge) {
        const std::size_t index = borders_.size();
        const HalfEdge half = half_[edge];
        borders_.push_back({std::int32_t(half.origin), half.constraints, half.twin, kOutside});
        // An edge can stick into the hole, with a border on either side of it. The first one leaves
        // its number for the second.
        if (half.twin <= beside(0)) borders_[beside(0) - half.twin].outer = beside(index);
        else if (half.twin != kOutside) half_[half.twin].twin = beside(index);
    }

    // Triangulates between the borders from `first` up to `last` and the straight line that closes
    // them. Gives the half-edge on that line.
    std::int32_t fill(std::size_t first, std::size_t last) {
        const auto vertexAt = [this](std::size_t border) { return borders_[border % borders_.size()].from; };
        std::int32_t base = kOutside;
        gaps_.assign({{first, last, kOutside}});
        while (!gaps_.empty()) {
            const Gap gap = gaps_.back();
            gaps_.pop_back();
            if (gap.last - gap.first == 1) {
                borders_[gap.first].inner = gap.edge;
                continue;
            }
            const std::int32_t start = vertexAt(gap.first), end = vertexAt(gap.last);
            std::size_t apex = gap.first + 1;
            for (std::size_t other = apex + 1; other < gap.last; ++other)
                if (insideCircle(points_[start], points_[vertexAt(apex)], points_[end], points_[vertexAt(other)]) > 0)
                    apex = other;

            const std::int32_t triangle = dug_.back();
            dug_.pop_back();
            const std::array corners{start, vertexAt(apex), end};
            for (std::int32_t i = 0; i < 3; ++i) {
                half_[triangle + i] = {std::uint32_t(corners[i]), 0, kOutside};
                leaving_[corners[i]] = triangle + i;
            }
            if (gap.edge == kOutside) base = triangle + 2;
            else link(triangle + 2, gap.edge);
            gaps_.push_back({gap.first, apex, triangle});
            gaps_.push_back({apex, gap.last, triangle + 1});
        }
        return base;
    }

    // Two constraints cross: both are led through a point where they meet. Rounding may put it
    // beside them, so all four parts are laid anew.
    void split(const Piece& piece, std::int32_t crossed) {
        const std::int32_t start = half_[crossed].origin, end = half_[next(crossed)].origin;
        const std::uint32_t constraints = release(crossed);
        const std::int32_t meeting = meetingPoint(piece.from, piece.to, start, end, crossed);
        pieces_.push_back({start, meeting, constraints});
        pieces_.push_back({meeting, end, constraints});
        pieces_.push_back({meeting, piece.to, piece.constraints});
        pieces_.push_back({piece.from, meeting, piece.constraints});
    }

    std::int32_t meetingPoint(std::int32_t a, std::int32_t b, std::int32_t c, std::int32_t d, std::int32_t nearby) {
        const PlanePoint from = points_[a], to = points_[b], start = points_[c], end = points_[d];
        const double length = std::hypot(to.x - from.x, to.y - from.y);
        const double otherLength = std::hypot(end.x - start.x, end.y - start.y);
        const double before = std::abs(orientation(start, end, from)), behind = std::abs(orientation(start, end, to));
        // Lines that all but coincide meet at one of their ends: a rounded point between them would
        // make them cross others of their kind anew, without end.
        const std::pair<double, std::int32_t> ends[] = {
            {before / otherLength, a},
            {behind / otherLength, b},
            {std::abs(orientation(from, to, start)) / length, c},
            {std::abs(orientation(from, to, end)) / length, d},
        };
        const auto [distance, nearest] = *std::min_element(std::begin(ends), std::end(ends));
        if (distance <= resolution_) return nearest;

        const double part = before / (before + behind);
        lastFound_ = nearby;
        return vertexAtCrossing({from.x + part * (to.x - from.x), from.y + part * (to.y - from.y)});
    }

    std::uint32_t release(std::int32_t edge) {
        const std::uint32_t constraints = half_[edge].constraints;
        half_[edge].constraints = half_[half_[edge].twin].constraints = 0;
        return constraints;
    }

    std::int32_t vertexAtCrossing(const PlanePoint& point) {
        const std::int32_t triangle = locate(point);
        if (const std::int32_t corner = cornerAt(triangle, point); corner != kOutside) return corner;
        if (points_.size() >= kMostPoints) throw TriangulationError("too many crossing constraints");

        const std::int32_t vertex = std::int32_t(points_.size());
        for (std::int32_t edge = triangle; edge < triangle + 3; ++edge) {
            if (!half_[edge].constraints || orientation(originOf(edge), originOf(next(edge)), point) != 0) continue;
            const std::int32_t start = half_[edge].origin, end = half_[next(edge)].origin;
            const std::uint32_t constraints = release(edge);
            pieces_.push_back({start, vertex, constraints});
            pieces_.push_back({vertex, end, constraints});
        }
        points_.push_back(point);
        insert(triangle);

        // Every triangle that changed now has the new point as a corner.
        leaving_.push_back(triangle + 2);
        std::int32_t edge = triangle + 2;
        do {
            leaving_[half_[next(edge)].origin] = next(edge);
            edge = half_[previous(edge)].twin;
        } while (edge != triangle + 2);
        return vertex;
    }

    // Counts for every triangle the fewest constraints between it and the outside; odd ones stay.
    std::vector<char> enclosedTriangles() const {
        std::vector<char> kept(half_.size() / 3), seen(kept.size());
        std::array<std::vector<std::int32_t>, 3> fronts;  // this depth and, as an edge counts up to 2, the next two
        fronts[0].push_back(leaving_[0] / 3);
        for (std::size_t depth = 0; !(fronts[0].empty() && fronts[1].empty() && fronts[2].empty()); ++depth) {
            auto& front = fronts[depth % 3];
            while (!front.empty()) {
                const std::int32_t triangle = front.back();
                front.pop_back();
                if (seen[triangle]) continue;
                seen[triangle] = 1;
                kept[triangle] = depth % 2;
                for (std::int32_t edge = 3 * triangle; edge < 3 * triangle + 3; ++edge) {
                    const std::int32_t twin = half_[edge].twin;
                    if (twin != kOutside && !seen[twin / 3])
                        fronts[(depth + half_[edge].constraints) % 3].push_back(twin / 3);
                }
            }
        }
        return kept;
    }

    struct Gap {
        std::size_t first, last;
        std::int32_t edge;  // the half-edge across its closing line
    };

    std::vector<std::int32_t> order_;
    std::vector<PlanePoint> points_;
    std::vector<HalfEdge> half_;
    std::vector<std::int32_t> leaving_;  // per vertex, a half-edge that starts there
    double resolution_ = 0;  // what rounding can do to the place of a crossing
    std::int32_t lastFound_ = 0;
    std::uint32_t random_ = 1;

    // Kept between calls for their memory.
    std::vector<std::int32_t> suspects_, right_, left_, dug_;
    std::vector<Piece> pieces_;
    std::vector<Border> borders_;
    std::vector<Gap> gaps_;
};

void check(std::span<const PlanePoint> points, std::span<const VertexPair> constraints) {
    if (points.size() > kMostPoints) throw TriangulationError("too many points");
    for (const PlanePoint& point : points)
        if (!(std::abs(point.x) <= kLargestCoordinate && std::abs(point.y) <= kLargestCoordinate))
            throw TriangulationError("a coordinate is out of range");
    for (const VertexPair& constraint : constraints)
        for (const std::int32_t index : constraint)
            if (index < 0 || std::size_t(index) >= points.size())
                throw TriangulationError("a constraint names no point");
}

}  // namespace

Triangulation triangulateOutlines(std::span<const PlanePoint> points, std::span<const VertexPair> constraints) {
    check(points, constraints);
    if (points.size() < 3) return {{points.begin(), points.end()}, {}};
    Builder builder(points);
    builder.constrain(constraints);
    return builder.enclosed(points);
}

}  // namespace Vantor::Core
