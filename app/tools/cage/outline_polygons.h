#pragma once

// Outlines for automatic cages. A polygon is a list of corners; the last joins the first.

#include <span>
#include <vector>

#include <QPointF>

class QPainterPath;

namespace quillo {

using Polygon = std::vector<QPointF>;

/// The contours of a path.
std::vector<Polygon> samplePathPolygons(const QPainterPath& path);

/// The borders of a mesh. `boundary` names vertices (x, y pairs), with -1 between two borders.
std::vector<Polygon> meshBoundaryPolygons(std::span<const int> boundary, std::span<const float> vertices, QPointF offset);

/// Empty when there are none.
Polygon largestPolygon(const std::vector<Polygon>& polygons);

/// The largest one, or what encloses all when others lie beside it, as the lids of two eyes do: what lies outside a cage
/// doesn't move with it. Specks don't count.
Polygon polygonAround(const std::vector<Polygon>& polygons);

/// Outwards by a distance, or inwards by a negative one. Sharp corners move at most four times as far.
Polygon offsetPolygon(const Polygon& polygon, double distance);

/// With corners this far apart; from 3 to 400 of them.
Polygon resampleClosedPolygon(const Polygon& polygon, double spacing);

/// The widest spacing at which a smooth line through the corners, `padding` outside, still runs around the whole polygon.
/// Never below `least`.
double widestSpacingAround(const Polygon& polygon, double padding, double least);

}  // namespace quillo
