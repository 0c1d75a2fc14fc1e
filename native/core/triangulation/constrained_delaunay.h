// Constrained Delaunay triangulation of the areas that closed outlines enclose.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <stdexcept>
#include <vector>

#include "native/core/triangulation/predicates.h"

namespace Vantor::Core {

using VertexPair = std::array<std::int32_t, 2>;
using VertexTriple = std::array<std::int32_t, 3>;

struct Triangulation {
    // The given points in their order, then those added where constraints cross.
    std::vector<PlanePoint> points;
    // Counter-clockwise with y upwards.
    std::vector<VertexTriple> triangles;
};

// Two points in the same place, a coordinate that is no usable number or an index out of range.
struct TriangulationError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Triangulates the points so that every constraint is an edge, or a row of edges where it passes
// through points or crosses another constraint. Of the triangles, those remain that are enclosed by
// an odd number of constraint loops: what lies outside and in holes goes, an island in a hole stays.
// Constraints that enclose nothing take no part in that count.
//
// The same input gives the same result. Time grows as n log n.
Triangulation triangulateOutlines(std::span<const PlanePoint> points, std::span<const VertexPair> constraints);

}  // namespace Vantor::Core
