/*
 * Draws the edges of a cage as one path of cubic curves. For each edge, the adjacency gives the
 * nodes that lie beyond its two ends, and these set the tangents, so two edges that meet at a
 * plain node run through it without a kink. An edge that names a node outside the points is left
 * out of the adjacency and of the path alike.
 */
#include "app/tools/cage/cage_curves.h"

namespace quillo {

namespace {

bool joins(const CageEdge& edge, int count) {
    return edge.size() >= 2 && edge[0] >= 0 && edge[1] >= 0 && edge[0] < count && edge[1] < count;
}

}  // namespace

std::vector<std::vector<int>> nodeAdjacency(std::span<const CageEdge> edges, int count) {
    std::vector<std::vector<int>> neighbours(std::size_t(std::max(count, 0)));
    for (const CageEdge& edge : edges) {
        if (!joins(edge, count)) continue;
        neighbours[std::size_t(edge[0])].push_back(edge[1]);
        neighbours[std::size_t(edge[1])].push_back(edge[0]);
    }
    return neighbours;
}

QPointF edgeNeighbour(int node, int other, std::span<const QPointF> points, std::span<const std::vector<int>> adjacency,
                      const std::set<int>& breakpoints) {
    const QPointF place = points[std::size_t(node)];
    // The node's own place as its neighbour keeps a breakpoint's tangent from depending on the
    // edges beyond it, which leaves a corner there.
    if (breakpoints.contains(node)) return place;
    std::vector<int> further;
    for (const int neighbour : adjacency[std::size_t(node)])
        if (neighbour != other) further.push_back(neighbour);
    // An open end mirrors the other node: a node at (10, 0) joined to (4, 0) goes on to (16, 0).
    if (further.empty()) return 2 * place - points[std::size_t(other)];
    // Where several edges go on, none is preferred and the curve ends as at a breakpoint.
    return further.size() == 1 ? points[std::size_t(further.front())] : place;
}

void addEdgeCurve(QPainterPath& path, QPointF a, QPointF b, QPointF before, QPointF after) {
    path.moveTo(a);
    // A Catmull-Rom segment in Bézier form: with before, a and b at x = 0, 6 and 12, the first
    // handle lies at 8.
    path.cubicTo(a + (b - before) / 6, b - (after - a) / 6, b);
}

QPainterPath cageCurves(std::span<const QPointF> points, std::span<const CageEdge> edges, const std::set<int>& breakpoints) {
    const int count = int(points.size());
    const auto adjacency = nodeAdjacency(edges, count);
    QPainterPath path;
    for (const CageEdge& edge : edges) {
        if (!joins(edge, count)) continue;
        const int a = edge[0], b = edge[1];
        addEdgeCurve(path, points[std::size_t(a)], points[std::size_t(b)],
                     edgeNeighbour(a, b, points, adjacency, breakpoints), edgeNeighbour(b, a, points, adjacency, breakpoints));
    }
    return path;
}

}  // namespace quillo
