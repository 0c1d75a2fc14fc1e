// Where loops drawn over a triangle mesh meet it: which vertices lie inside, how many edges lie between
// a vertex and a loop, and how a point follows the loop around it.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace Vantor::Core {

struct Point {
    double x = 0;
    double y = 0;

    friend Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
    friend Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
    friend Point operator*(double factor, Point a) { return {factor * a.x, factor * a.y}; }
};

double dot(Point a, Point b);
double length(Point a);

using Triangle = std::array<std::int32_t, 3>;
using Flags = std::vector<std::uint8_t>;                   // one a vertex
using Adjacency = std::vector<std::vector<std::int32_t>>;  // the neighbours of each vertex

std::vector<Point> toPoints(std::span<const float> pairs);
// Whole triangles whose vertices all exist.
std::vector<Triangle> toTriangles(std::span<const std::int32_t> indices, std::size_t vertexCount);

Adjacency vertexAdjacency(std::size_t vertexCount, std::span<const Triangle> triangles);
// Vertices on an edge that only one triangle has.
Flags meshBoundaryVertices(std::size_t vertexCount, std::span<const Triangle> triangles);
// By the even-odd rule.
Flags pointsInPolygon(std::span<const Point> points, std::span<const Point> polygon);

// The rim of a region: inside vertices on the mesh boundary or beside a vertex that is not inside.
std::vector<std::int32_t> closedRegionSeeds(const Flags& inside, const Adjacency& adjacency, const Flags& boundary);
// Edges between each vertex and the nearest seed, over allowed vertices only (no flags: all are); -1 out of reach.
std::vector<std::int32_t> hopDepths(std::span<const std::int32_t> seeds, const Adjacency& adjacency,
                                    const Flags& allowed);

// Mean value coordinates: one weight per sample of the polygon, with which the samples give the point.
std::vector<double> meanValueWeights(Point point, std::span<const Point> polygon);
// The same for many points, without new memory for each.
void writeMeanValueWeights(Point point, std::span<const Point> polygon, std::vector<double>& weights);

double distanceToSegment(Point point, Point from, Point to);

}  // namespace Vantor::Core
