#pragma once

#include <map>
#include <optional>
#include <set>
#include <vector>

#include <QPointF>

#include "app/rig/model/cage.h"

namespace quillo {

/// A cage while it is being drawn, in the layer's pixels. A value: a step back is a copy from before.
struct CageBuild {
    std::vector<QPointF> nodes{};
    std::vector<int> handleIds{};  // of each node
    int nextHandleId = 0;
    std::vector<CageEdge> edges{};
    std::set<int> breakpoints{};
    std::optional<int> current{};   // where the next edge begins
    std::map<int, int> partners{};  // on the other side of the mirror axis, both ways

    /// The new node becomes the current one.
    int addNode(QPointF place);
    /// Nothing when they are joined already.
    void join(int a, int b);
    /// With its edges; the nodes behind it move up.
    void erase(int node);
    void toggleBreakpoint(int node);
    void pair(int a, int b);

    /// The corners of a closed outline, in place of everything.
    void setRing(std::vector<QPointF> corners);
    static CageBuild of(const Cage& cage);
};

/// Handle ids for points that take the place of a cage: each old one goes to the nearest new point that is free.
std::vector<int> handleIdsFrom(Cage cage, const std::vector<QPointF>& points);

/// The edge that joins the two; the end when none does.
std::vector<CageEdge>::const_iterator findEdge(const std::vector<CageEdge>& edges, int a, int b);

/// `node` is taken out of a list that counts nodes: those above it move down by one.
inline int indexWithout(int index, int node) { return index > node ? index - 1 : index; }
std::set<int> withoutNode(const std::set<int>& nodes, int node);
std::vector<CageEdge> withoutNode(const std::vector<CageEdge>& edges, int node);
/// The same, but a line that runs through the node goes on from one neighbour to the other.
std::vector<CageEdge> joinedWithoutNode(std::vector<CageEdge> edges, int node);

}  // namespace quillo
