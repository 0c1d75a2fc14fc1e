#include "app/tools/cage/cage_build.h"

#include <algorithm>

namespace quillo {

int CageBuild::addNode(QPointF place) {
    nodes.push_back(place);
    handleIds.push_back(nextHandleId++);
    const int node = int(nodes.size()) - 1;
    current = node;
    return node;
}

void CageBuild::join(int a, int b) {
    const auto joins = [&](const CageEdge& edge) {
        return edge.size() >= 2 && ((edge[0] == a && edge[1] == b) || (edge[0] == b && edge[1] == a));
    };
    if (a != b && std::none_of(edges.begin(), edges.end(), joins)) edges.push_back({a, b});
}

void CageBuild::erase(int node) {
    if (node < 0 || node >= int(nodes.size())) return;
    nodes.erase(nodes.begin() + node);
    if (node < int(handleIds.size())) handleIds.erase(handleIds.begin() + node);
    edges = withoutNode(edges, node);
    breakpoints = withoutNode(breakpoints, node);
    std::map<int, int> pairs;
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
    const int first = nextHandleId;
    *this = {.nextHandleId = first};
    for (const QPointF& corner : corners) addNode(corner);
    const int count = int(nodes.size());
    for (int i = 0; i < count; ++i) join(i, (i + 1) % count);
    current.reset();
}

CageBuild CageBuild::of(const Cage& cage) {
    CageBuild build{.handleIds = cage.handleIds(),
                    .nextHandleId = cage.maxHandleId() + 1,
                    .edges = cage.edges(),
                    .breakpoints = cage.breakpoints()};
    for (int i = 0; i < cage.pointCount(); ++i) build.nodes.push_back(cage.deformedPoint(i));
    return build;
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

}  // namespace quillo
