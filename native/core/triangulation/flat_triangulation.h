// Triangulation and binding over plain arrays, as the C interface and the mesh tools hold them.
// Points are x, y pairs; edges and triangles are rows of point indices.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace Vantor::Core {

struct FlatTriangulation {
    std::vector<std::int32_t> triangles;
    // The given points, then those added where edges cross.
    std::vector<float> points;
};

// triangulateOutlines() (constrained_delaunay.h) for float points. Both lists are empty when there
// are fewer than three points, no edge, two points in one place or an index out of range.
FlatTriangulation triangulateConstrained(std::span<const float> points, std::span<const std::int32_t> edges);

// Where a point lies in a triangulation: point = sum of weight times vertex.
struct TriangleBinding {
    std::int32_t query;
    std::int32_t triangle;
    std::array<std::int32_t, 3> vertices;
    std::array<double, 3> weights;  // none below 0, together 1
};

// Binds each query point to the first triangle that holds it, its border included. Points outside
// every triangle get no binding. A triangle without area holds every point, with equal weights.
std::vector<TriangleBinding> bindPointsToTriangles(std::span<const float> points,
                                                   std::span<const std::int32_t> triangles,
                                                   std::span<const float> queries);

}  // namespace Vantor::Core
