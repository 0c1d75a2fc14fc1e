/*
 * Keeps the nodes, edges, breakpoints and mirror pairs of a cage in step while it is drawn.
 * Everything refers to nodes by their index, so taking a node out means renumbering all the lists
 * together. The free functions do that renumbering for stored cages too, and match old handle ids
 * to new points.
 */
#include "app/tools/cage/cage_build.h"

#include <algorithm>

namespace quillo {

// An edge is found in either direction; one with fewer than two ends is passed over.
std::vector<CageEdge>::const_iterator findEdge(const std::vector<CageEdge>& edges, int a, int b) {
    return std::find_if(edges.begin(), edges.end(), [&](const CageEdge& edge) {
        return edge.size() >= 2 && ((edge[0] == a && edge[1] == b) || (edge[0] == b && edge[1] == a));
    });
}

int CageBuild::addNode(QPointF place) {
    nodes.push_back(place);
    handleIds.push_back(nextHandleId++);
    const int node = int(nodes.size()) - 1;
    current = node;
    return node;
}

void CageBuild::join(int a, int b) {
    if (a != b && findEdge(edges, a, b) == edges.end()) edges.push_back({a, b});
}

void CageBuild::erase(int node) {
    if (node < 0 || node >= int(nodes.size())) return;
    nodes.erase(nodes.begin() + node);
    if (node < int(handleIds.size())) handleIds.erase(handleIds.begin() + node);
    edges = withoutNode(edges, node);
    breakpoints = withoutNode(breakpoints, node);
    std::map<int, int> pairs;
    // A pair that contains the erased node is dropped, so its partner stays as a node without a
    // mirror. The keys change too, hence a new map.
    for (const auto& [a, b] : partners)
        if (a != node && b != node) pairs.emplace(indexWithout(a, node), indexWithout(b, node));
    partners = std::move(pairs);
    current.reset();
}

void CageBuild::toggleBreakpoint(int node) {
    if (!breakpoints.erase(node)) breakpoints.insert(node);
}

void CageBuild::pair(int a, int b) {
    partners[a] = b;
    partners[b] = a;
}

void CageBuild::setRing(std::vector<QPointF> corners) {
    // The counter outlives the reset, so the new corners don't get ids that were handed out
    // before.
    const int first = nextHandleId;
    *this = {.nextHandleId = first};
    for (const QPointF& corner : corners) addNode(corner);
    const int count = int(nodes.size());
    // `join` refuses the second edge of two corners and the loop of a single one.
    for (int i = 0; i < count; ++i) join(i, (i + 1) % count);
    current.reset();
}

CageBuild CageBuild::of(const Cage& cage) {
    return {.nodes = cage.controlPoints(),
            .handleIds = cage.handleIds(),
            .nextHandleId = cage.maxHandleId() + 1,
            .edges = cage.edges(),
            .breakpoints = cage.breakpoints()};
}

// The cage is a copy, as allocating ids changes it. All pairs are tried from the nearest on: old
// points at 0 and 10 and new ones at 1, 9 and 20 give 1 and 9 the old ids, and 20 gets a fresh
// one.
std::vector<int> handleIdsFrom(Cage cage, const std::vector<QPointF>& points) {
    struct Pair {
        double square;  // of the distance
        int old, point;
    };
    std::vector<Pair> pairs;
    for (int old = 0; old < cage.pointCount(); ++old)
        for (int point = 0; point < int(points.size()); ++point) {
            const QPointF away = points[std::size_t(point)] - cage.controlPoints()[std::size_t(old)];
            pairs.push_back({QPointF::dotProduct(away, away), old, point});
        }
    // Stable, so among equal distances the lower old index goes first.
    std::stable_sort(pairs.begin(), pairs.end(), [](const Pair& a, const Pair& b) { return a.square < b.square; });

    constexpr int kNone = -1;
    std::vector<int> ids(points.size(), kNone);
    std::set<int> given;
    for (const Pair& pair : pairs)
        if (int& id = ids[std::size_t(pair.point)]; id == kNone && given.insert(pair.old).second)
            id = cage.handleIds()[std::size_t(pair.old)];
    for (int& id : ids)
        if (id == kNone) id = cage.allocateHandleId();
    return ids;
}

std::set<int> withoutNode(const std::set<int>& nodes, int node) {
    std::set<int> kept;
    for (const int other : nodes)
        if (other != node) kept.insert(indexWithout(other, node));
    return kept;
}

std::vector<CageEdge> withoutNode(const std::vector<CageEdge>& edges, int node) {
    std::vector<CageEdge> kept;
    for (CageEdge edge : edges) {
        if (std::find(edge.begin(), edge.end(), node) != edge.end()) continue;
        for (int& end : edge) end = indexWithout(end, node);
        kept.push_back(std::move(edge));
    }
    return kept;
}

std::vector<CageEdge> joinedWithoutNode(std::vector<CageEdge> edges, int node) {
    std::set<int> neighbours;
    for (const CageEdge& edge : edges)
        if (edge.size() >= 2 && edge[0] != edge[1] && (edge[0] == node || edge[1] == node))
            neighbours.insert(edge[0] == node ? edge[1] : edge[0]);
    // Only a node with exactly two neighbours is bridged. Edges 0-1 and 1-2 without node 1 become
    // 0-2, renumbered 0-1; at an end or a junction the edges just go.
    if (neighbours.size() == 2) {
        const int a = *neighbours.begin(), b = *neighbours.rbegin();
        if (findEdge(edges, a, b) == edges.end()) edges.push_back({a, b});
    }
    return withoutNode(edges, node);
}

}  // namespace quillo
