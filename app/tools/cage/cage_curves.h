#pragma once

// The smooth lines between the points of a cage, as they are drawn.

#include <set>
#include <span>
#include <vector>

#include <QPainterPath>
#include <QPointF>

#include "app/rig/model/cage.h"

namespace quillo {

/// For each of `count` nodes the others that it is joined to. Edges to other nodes are ignored.
std::vector<std::vector<int>> nodeAdjacency(std::span<const CageEdge> edges, int count);

/// Where the curve along the edge from `node` to `other` would go on beyond `node`.
QPointF edgeNeighbour(int node, int other, std::span<const QPointF> points, std::span<const std::vector<int>> adjacency,
                      const std::set<int>& breakpoints);

/// From a to b, on its way from `before` to `after`.
void addEdgeCurve(QPainterPath& path, QPointF a, QPointF b, QPointF before, QPointF after);

/// All edges of a cage.
QPainterPath cageCurves(std::span<const QPointF> points, std::span<const CageEdge> edges, const std::set<int>& breakpoints);

}  // namespace quillo
