/*
 * Finds the closed loops and open chains that a cage's edges form and turns them into sampled
 * curves. The constructor sorts each point's neighbours by angle and walks around every face, then
 * gathers the edges that lie on no kept face into chains. Loops have to be found before chains,
 * because the count of loops on each edge decides what is left over. Sampling only reads these
 * results and takes the positions from outside, one for each point of the cage, so one outline
 * serves for every bend of it.
 */
#include "app/rig/ffd/cage_loops.h"

#include <algorithm>
#include <cmath>
#include <compare>
#include <set>
#include <utility>

#include "app/rig/model/cage.h"

namespace quillo {

namespace {

// Counts an edge's first point but not its last, which the next edge begins with. A loop of 4
// edges has 80 points.
constexpr int kSamplesPerEdge = 20;
constexpr int kCornerDegree = 3;  // where three edges meet, no curve can run on smoothly

using Neighbours = std::vector<std::vector<int>>;

// Gives an edge the same key in both directions, so 3 to 1 and 1 to 3 both become {1, 3}.
std::array<int, 2> edgeBetween(int a, int b) { return {std::min(a, b), std::max(a, b)}; }

Neighbours neighboursByAngle(const Cage& cage) {
    Neighbours neighbours(cage.pointCount());
    const auto connect = [&](int from, int to) {
        auto& list = neighbours[from];
        // An edge listed twice must not give a neighbour twice, or the step from one edge to the
        // next in walkFace would turn back along the copy.
        if (std::find(list.begin(), list.end(), to) == list.end()) list.push_back(to);
    };
    for (const auto& [a, b] : cage.validEdges()) {
        connect(a, b);
        connect(b, a);
    }
    const auto& points = cage.controlPoints();
    for (int from = 0; from < cage.pointCount(); ++from) {
        const auto angle = [&](int to) {
            return std::atan2(points[to].y() - points[from].y(), points[to].x() - points[from].x());
        };
        // A strong order also ranks values that are not numbers, which a plain comparison would
        // not, and sorting needs a consistent order. Neighbours at the same angle stay in the
        // order of the edges.
        std::stable_sort(neighbours[from].begin(), neighbours[from].end(),
                         [&](int a, int b) { return std::strong_order(angle(a), angle(b)) < 0; });
    }
    return neighbours;
}

/// Walks around the face to one side of an edge. Each edge has one successor, so the walk comes back to where it
/// began and meets no edge that an earlier one took in the same direction.
std::vector<int> walkFace(const Neighbours& neighbours, int from, int to, std::set<std::array<int, 2>>& walked) {
    std::vector<int> face;
    // Steps are kept by direction, so an edge can be walked once each way, for the face on either
    // side of it.
    while (walked.insert({from, to}).second) {
        face.push_back(from);
        const std::vector<int>& around = neighbours[to];
        const auto back = std::size_t(std::find(around.begin(), around.end(), from) - around.begin());
        // Goes on to the neighbour just before the one it came from in order of angle, wrapping at
        // the start of the list. In the square (0, 0), (10, 0), (10, 10), (0, 10), point 1 has its
        // neighbours in the order 2, 0; coming from 0 it goes on to 2. A point with a single
        // neighbour sends the walk back.
        from = std::exchange(to, around[(back + around.size() - 1) % around.size()]);
    }
    return face;
}

/// Leaves out the lines into a face that end there. The walk went out and back along them, so as a part of its outline
/// they would move nothing; they are chains.
void dropDeadEnds(std::vector<int>& face) {
    // A dead end shows as the same point two places apart. In 0, 1, 2, 4, 5, 4, 2, 3 the tip 5
    // goes first, which leaves 0, 1, 2, 4, 2, 3, and then 4 goes, which leaves 0, 1, 2, 3. Each
    // removal can bare another tip, also across the end of the list, so the search starts over.
    for (std::size_t i = 0; face.size() > 2 && i < face.size();) {
        const std::size_t end = (i + 1) % face.size(), back = (i + 2) % face.size();
        if (face[i] == face[back]) {
            // The higher index goes first, so that the lower one still points at the right entry.
            face.erase(face.begin() + std::ptrdiff_t(std::max(end, back)));
            face.erase(face.begin() + std::ptrdiff_t(std::min(end, back)));
            i = 0;
        } else {
            ++i;
        }
    }
}

double signedArea(const std::vector<int>& face, const std::vector<QPointF>& points) {
    // The shoelace formula; the sign tells the direction. The square 0, 1, 2, 3 with sides of 10
    // gives 100, and the same points backwards give -100.
    double doubled = 0;
    for (std::size_t i = 0; i < face.size(); ++i) {
        const QPointF a = points[face[i]];
        const QPointF b = points[face[(i + 1) % face.size()]];
        doubled += a.x() * b.y() - b.x() * a.y();
    }
    return doubled / 2;
}

/// Faces below it are slivers of edges that lie on each other.
double smallestArea(const std::vector<QPointF>& points) {
    const auto [left, right] =
        std::minmax_element(points.begin(), points.end(), [](QPointF a, QPointF b) { return a.x() < b.x(); });
    const auto [top, bottom] =
        std::minmax_element(points.begin(), points.end(), [](QPointF a, QPointF b) { return a.y() < b.y(); });
    // Scales with the cage, so that small and large ones are judged alike: a cage 10 wide has a
    // limit of 1e-7. If all points lie on one spot, a fixed limit above zero is used.
    const double size = std::max(right->x() - left->x(), bottom->y() - top->y());
    return size > 0 ? size * size * 1e-9 : 1e-9;
}

/// A uniform Catmull-Rom curve from b to c.
QPointF curvePoint(QPointF a, QPointF b, QPointF c, QPointF d, double t) {
    // Starts at b for t = 0 and ends at c for t = 1; a and d only set the direction there. With a
    // equal to b and d equal to c it is the straight line between them, which is how sample makes
    // corners.
    return 0.5 * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t * t + (3 * b - a - 3 * c + d) * t * t * t);
}

void addPoint(QPointF point, CageLoops& into) {
    into.points.push_back(float(point.x()));
    into.points.push_back(float(point.y()));
}

}  // namespace

CageOutline::CageOutline(const Cage& cage) {
    // Also keeps smallestArea from being asked about a cage without points.
    if (cage.pointCount() < 2) return;
    const Neighbours neighbours = neighboursByAngle(cage);
    for (int point = 0; point < cage.pointCount(); ++point)
        smooth_.push_back(neighbours[point].size() < kCornerDegree && !cage.breakpoints().contains(point));
    findLoops(cage, neighbours);
    findChains(cage);
}

void CageOutline::findLoops(const Cage& cage, const Neighbours& neighbours) {
    const double smallest = smallestArea(cage.controlPoints());
    std::set<std::array<int, 2>> walked;
    for (int from = 0; from < cage.pointCount(); ++from) {
        for (const int to : neighbours[from]) {
            if (walked.contains({from, to})) continue;
            std::vector<int> face = walkFace(neighbours, from, to, walked);
            dropDeadEnds(face);
            // The outer face goes round the other way.
            if (signedArea(face, cage.controlPoints()) > smallest) loops_.push_back(std::move(face));
        }
    }
    // Only kept loops count, so an edge has 1 or 2 here, or no entry at all if it belongs to a
    // sliver or a dead end. Those without an entry become chains.
    for (const std::vector<int>& loop : loops_)
        for (std::size_t i = 0; i < loop.size(); ++i) ++loopsOnEdge_[edgeBetween(loop[i], loop[(i + 1) % loop.size()])];
}

void CageOutline::findChains(const Cage& cage) {
    Neighbours neighbours(cage.pointCount());
    std::set<Edge> unwalked;
    for (const auto& [a, b] : cage.validEdges()) {
        // Skips edges that a loop draws already, and second copies of an edge, whichever way round
        // they are given.
        if (loopsOnEdge_.contains(edgeBetween(a, b)) || !unwalked.insert(edgeBetween(a, b)).second) continue;
        neighbours[a].push_back(b);
        neighbours[b].push_back(a);
    }
    // Uses up edges as it goes, so no edge lands in two chains. It stops where no unused edge is
    // left or when it is back at its start; a ring then has the same point first and last.
    const auto walk = [&](int start) {
        std::vector<int> chain{start};
        for (int point = start;;) {
            const auto next = std::find_if(neighbours[point].begin(), neighbours[point].end(),
                                           [&](int to) { return unwalked.contains(edgeBetween(point, to)); });
            if (next == neighbours[point].end()) break;
            unwalked.erase(edgeBetween(point, *next));
            chain.push_back(point = *next);
            if (point == start) break;
        }
        if (chain.size() > 1) chains_.push_back(std::move(chain));
    };
    // Free ends go first, so that a line stays in one piece. With the edges 1-0 and 0-2, starting
    // at point 0 would break it into two chains. If a walk from the other end has already used the
    // line, the chain has one point and is dropped.
    for (int point = 0; point < cage.pointCount(); ++point)
        if (neighbours[point].size() == 1) walk(point);
    // Picks up what the free ends did not reach, such as rings. Several chains can begin at one
    // point, hence the inner loop.
    for (int point = 0; point < cage.pointCount(); ++point)
        while (std::any_of(neighbours[point].begin(), neighbours[point].end(),
                           [&](int to) { return unwalked.contains(edgeBetween(point, to)); }))
            walk(point);
}

void CageOutline::sample(std::span<const QPointF> positions, CageLoops& into) const {
    const auto addEdge = [&](int before, int from, int to, int after) {
        for (int i = 0; i < kSamplesPerEdge; ++i)
            addPoint(curvePoint(positions[before], positions[from], positions[to], positions[after],
                                double(i) / kSamplesPerEdge),
                     into);
    };
    const auto finish = [&](std::size_t begin, bool isClosed) {
        into.sizes.push_back(std::int32_t((into.points.size() - begin) / 2));
        into.closed.push_back(isClosed);
    };

    for (const std::vector<int>& loop : loops_) {
        const std::size_t begin = into.points.size();
        const std::size_t count = loop.size();
        for (std::size_t i = 0; i < count; ++i) {
            const int from = loop[i], to = loop[(i + 1) % count];
            // Two faces must agree on the edge between them, so it is straight.
            const bool isShared = loopsOnEdge_.at(edgeBetween(from, to)) == 2;
            // Giving the edge's own point in place of the one beyond it makes a corner there. The
            // remainders wrap around the loop, so its last edge runs on into its first.
            addEdge(!isShared && smooth_[from] ? loop[(i + count - 1) % count] : from, from, to,
                    !isShared && smooth_[to] ? loop[(i + 2) % count] : to);
        }
        finish(begin, true);
    }
    for (const std::vector<int>& chain : chains_) {
        const std::size_t begin = into.points.size();
        for (std::size_t i = 0; i + 1 < chain.size(); ++i) {
            const int from = chain[i], to = chain[i + 1];
            // The first and last points have nothing beyond them, so they stand in for their own
            // neighbours. The index is checked before the neighbour is read.
            addEdge(i > 0 && smooth_[from] ? chain[i - 1] : from, from, to,
                    i + 2 < chain.size() && smooth_[to] ? chain[i + 2] : to);
        }
        // The edges leave out their end points, and an open curve has no next edge to supply the
        // last one: two edges give 2 * 20 + 1 = 41 points.
        addPoint(positions[chain.back()], into);
        finish(begin, false);
    }
}

}  // namespace quillo
