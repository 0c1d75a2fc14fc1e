/*
 * Makes wires for points that come without a mesh. The points are flattened to x and y and
 * triangulated one by one, starting from a huge triangle around them all; the edges are then
 * thinned by length and by whether their middle lies in an eye or the mouth. The triangulation is
 * flat, while the lengths count depth too. Edges come back sorted, as indices into the points
 * given.
 */
#include "app/tracker/face/guess_wires.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace quillo {

namespace {

struct Point {
    double x;
    double y;
};

struct Triangle {
    std::array<int, 3> corners;
    Point centre;   // of the circle around it
    double radius;  // squared
};

/// Holes of a face, in shares of its box from the top left: a centre and two radii.
constexpr double kHoles[][4]{{0.3, 0.4, 0.1, 0.06}, {0.7, 0.4, 0.1, 0.06}, {0.5, 0.73, 0.16, 0.09}};
constexpr double kLongestEdge = 2.5;  // times the usual one

/// Adds point after point to a triangulation in which no point lies within the circle around a triangle.
class Triangulation {
public:
    // Needs at least one point, as the box is read from the extremes.
    explicit Triangulation(std::vector<Point> points) : points_(std::move(points)) {
        const auto [left, right] =
            std::minmax_element(points_.begin(), points_.end(), [](Point a, Point b) { return a.x < b.x; });
        const auto [top, bottom] =
            std::minmax_element(points_.begin(), points_.end(), [](Point a, Point b) { return a.y < b.y; });
        // Worked out before the insertion below, which may move the points and leave the iterators
        // dangling.
        const double x = (left->x + right->x) / 2;
        const double y = (top->y + bottom->y) / 2;
        // A box 2 wide and 1 high gives 41. The added 1 keeps the outer triangle from collapsing
        // when all points coincide.
        const double margin = 20 * std::max(right->x - left->x, bottom->y - top->y) + 1;
        count_ = int(points_.size());
        points_.insert(points_.end(), {{x - margin, y - margin}, {x + margin, y - margin}, {x, y + margin}});
        add({count_, count_ + 1, count_ + 2});
        for (int point = 0; point < count_; ++point) insert(point);
    }

    /// Each once, without those to the three corners around everything.
    std::vector<FaceEdge> edges() const {
        std::vector<FaceEdge> edges;
        for (const Triangle& triangle : triangles_) {
            if (std::any_of(triangle.corners.begin(), triangle.corners.end(), [this](int c) { return c >= count_; }))
                continue;
            for (std::size_t side = 0; side < 3; ++side) edges.push_back(edgeOf(triangle, side));
        }
        std::sort(edges.begin(), edges.end());
        edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
        return edges;
    }

private:
    static FaceEdge edgeOf(const Triangle& triangle, std::size_t side) {
        const int a = triangle.corners[side];
        const int b = triangle.corners[(side + 1) % 3];
        return {std::min(a, b), std::max(a, b)};
    }

    // Removes the triangles whose circle holds the point and fills the gap with new ones from its
    // rim to the point. A side counted twice lay between two removed triangles: two neighbours
    // have five edges, four of them used once, so four triangles take their place.
    void insert(int point) {
        const Point at = points_[std::size_t(point)];
        std::map<FaceEdge, int> rim;
        std::erase_if(triangles_, [&](const Triangle& triangle) {
            const double x = at.x - triangle.centre.x;
            const double y = at.y - triangle.centre.y;
            if (x * x + y * y >= triangle.radius) return false;
            for (std::size_t side = 0; side < 3; ++side) ++rim[edgeOf(triangle, side)];
            return true;
        });
        for (const auto& [edge, uses] : rim)
            if (uses == 1) add({edge[0], edge[1], point});
    }

    void add(std::array<int, 3> corners) {
        const Point a = points_[std::size_t(corners[0])];
        const Point b = points_[std::size_t(corners[1])];
        const Point c = points_[std::size_t(corners[2])];
        const double bx = b.x - a.x, by = b.y - a.y, cx = c.x - a.x, cy = c.y - a.y;
        // Corners (0, 0), (2, 0), (0, 2) give 8, a centre of (1, 1) and a squared radius of 2. The
        // sign follows the turning direction and cancels out in the divisions, so the corners may
        // come in either order.
        const double area = 2 * (bx * cy - by * cx);
        if (area == 0) return;  // on one line
        const double x = (cy * (bx * bx + by * by) - by * (cx * cx + cy * cy)) / area;
        const double y = (bx * (cx * cx + cy * cy) - cx * (bx * bx + by * by)) / area;
        triangles_.push_back({corners, {a.x + x, a.y + y}, x * x + y * y});
    }

    std::vector<Point> points_;
    int count_ = 0;  // without the three corners around them
    std::vector<Triangle> triangles_;
};

}  // namespace

std::vector<FaceEdge> guessWires(std::span<const TrackerFrame::Point> points) {
    if (points.size() < 3) return {};
    std::vector<Point> flat;
    for (const TrackerFrame::Point& point : points) flat.push_back({point[0], point[1]});
    std::vector<FaceEdge> edges = Triangulation(flat).edges();
    // The median below needs at least one length, and points that all coincide give none.
    if (edges.empty()) return {};

    const auto lengthOf = [&](const FaceEdge& edge) {
        const TrackerFrame::Point& a = points[std::size_t(edge[0])];
        const TrackerFrame::Point& b = points[std::size_t(edge[1])];
        return std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
    };
    std::vector<double> lengths;
    std::transform(edges.begin(), edges.end(), std::back_inserter(lengths), lengthOf);
    const auto middle = lengths.begin() + std::ptrdiff_t(lengths.size() / 2);
    // This reorders the lengths, so they no longer match the edges by index and lengthOf() is
    // called again below.
    std::nth_element(lengths.begin(), middle, lengths.end());
    const double longest = kLongestEdge * *middle;

    const auto [left, right] =
        std::minmax_element(flat.begin(), flat.end(), [](Point a, Point b) { return a.x < b.x; });
    const auto [bottom, top] =
        std::minmax_element(flat.begin(), flat.end(), [](Point a, Point b) { return a.y < b.y; });
    const double width = std::max(right->x - left->x, 1e-9);
    const double height = std::max(top->y - bottom->y, 1e-9);
    // Judges an edge by its midpoint. In a box from 0 to 10, (3, 6) becomes 0.3, 0.4, the centre
    // of the first hole, and the edge goes; (4.5, 6) is 1.5 radii away from it and stays.
    const auto isInHole = [&](const FaceEdge& edge) {
        const Point a = flat[std::size_t(edge[0])];
        const Point b = flat[std::size_t(edge[1])];
        const double x = ((a.x + b.x) / 2 - left->x) / width;
        const double y = (top->y - (a.y + b.y) / 2) / height;
        return std::any_of(std::begin(kHoles), std::end(kHoles), [&](const double* hole) {
            return std::hypot((x - hole[0]) / hole[2], (y - hole[1]) / hole[3]) <= 1;
        });
    };
    std::erase_if(edges, [&](const FaceEdge& edge) { return lengthOf(edge) > longest || isInHole(edge); });
    return edges;
}

}  // namespace quillo
