/*
 * Turns flat coordinate and index lists into points and triangles, works out how the vertices are
 * joined, and measures them against a polygon. The flags from pointsInPolygon and
 * meshBoundaryVertices go with the adjacency into closedRegionSeeds, and hopDepths then counts
 * edges outward from those seeds. Separately, writeMeanValueWeights expresses a point by the
 * samples of a polygon. Vertex numbers index the lists unchecked, so indices have to pass
 * toTriangles first.
 */
#include "native/core/ffd/loop_geometry.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Vantor::Core {

double dot(Point a, Point b) { return a.x * b.x + a.y * b.y; }
double length(Point a) { return std::sqrt(dot(a, a)); }

std::vector<Point> toPoints(std::span<const float> pairs) {
    std::vector<Point> points(pairs.size() / 2);
    for (std::size_t i = 0; i < points.size(); ++i) points[i] = {pairs[2 * i], pairs[2 * i + 1]};
    return points;
}

std::vector<Triangle> toTriangles(std::span<const std::int32_t> indices, std::size_t vertexCount) {
    std::vector<Triangle> triangles;
    triangles.reserve(indices.size() / 3);
    for (std::size_t i = 0; i + 3 <= indices.size(); i += 3) {
        const Triangle triangle{indices[i], indices[i + 1], indices[i + 2]};
        const bool exists = std::all_of(triangle.begin(), triangle.end(), [&](std::int32_t v) {
            return v >= 0 && static_cast<std::size_t>(v) < vertexCount;
        });
        if (exists) triangles.push_back(triangle);
    }
    return triangles;
}

Adjacency vertexAdjacency(std::size_t vertexCount, std::span<const Triangle> triangles) {
    Adjacency adjacency(vertexCount);
    const auto add = [&](std::int32_t vertex, std::int32_t neighbour) {
        auto& known = adjacency[vertex];
        if (std::find(known.begin(), known.end(), neighbour) == known.end()) known.push_back(neighbour);
    };
    for (const auto& triangle : triangles) {
        for (int i = 0; i < 3; ++i) {
            const std::int32_t a = triangle[i];
            const std::int32_t b = triangle[(i + 1) % 3];
            if (a == b) continue;
            add(a, b);
            add(b, a);
        }
    }
    return adjacency;
}

Flags meshBoundaryVertices(std::size_t vertexCount, std::span<const Triangle> triangles) {
    std::vector<std::pair<std::int32_t, std::int32_t>> edges;
    edges.reserve(triangles.size() * 3);
    for (const auto& triangle : triangles) {
        for (int i = 0; i < 3; ++i) {
            // Lower number first, so that both triangles at an edge write the same pair: 5 to 2
            // and 2 to 5 become (2, 5).
            const auto [low, high] = std::minmax(triangle[i], triangle[(i + 1) % 3]);
            if (low != high) edges.emplace_back(low, high);
        }
    }
    std::sort(edges.begin(), edges.end());

    Flags boundary(vertexCount, 0);
    for (auto edge = edges.begin(); edge != edges.end();) {
        // Equal pairs stand together after the sort, so the distance to the next pair is the
        // number of triangles at the edge.
        const auto next = std::upper_bound(edge, edges.end(), *edge);
        if (next - edge == 1) boundary[edge->first] = boundary[edge->second] = 1;
        edge = next;
    }
    return boundary;
}

Flags pointsInPolygon(std::span<const Point> points, std::span<const Point> polygon) {
    Flags inside(points.size(), 0);
    if (polygon.size() <= 2) return inside;
    // From the top: a side of the polygon matters to the few points that lie beside it.
    std::vector<std::uint32_t> order;
    // A NaN height would break the ordering that the sort relies on; such a point stays outside.
    for (std::size_t p = 0; p < points.size(); ++p)
        if (!std::isnan(points[p].y)) order.push_back(static_cast<std::uint32_t>(p));
    std::sort(order.begin(), order.end(), [&](auto a, auto b) { return points[a].y < points[b].y; });
    const auto firstAt = [&](double y) {
        return std::lower_bound(order.begin(), order.end(), y, [&](auto p, double height) { return points[p].y < height; });
    };
    Point previous = polygon.back();
    for (const Point sample : polygon) {
        // Heights run from the lower end up to but not including the upper one. Where the outline
        // rises through a corner, a point level with it thus meets one side, not two, and a level
        // side has an empty range, which keeps the division below from meeting zero.
        const auto end = firstAt(std::max(previous.y, sample.y));
        for (auto place = firstAt(std::min(previous.y, sample.y)); place < end; ++place) {
            const auto [x, y] = points[*place];
            // Each side to the right of the point flips its flag. In a square from 0 to 10 the
            // point (5, 5) is left of x = 10 but not of x = 0, so one flip leaves it inside.
            if (x < (previous.x - sample.x) * (y - sample.y) / (previous.y - sample.y) + sample.x) inside[*place] ^= 1;
        }
        previous = sample;
    }
    return inside;
}

std::vector<std::int32_t> closedRegionSeeds(const Flags& inside, const Adjacency& adjacency, const Flags& boundary) {
    std::vector<std::int32_t> seeds;
    for (std::size_t v = 0; v < inside.size(); ++v) {
        const auto outside = [&](std::int32_t neighbour) { return !inside[neighbour]; };
        // A mesh boundary vertex has no neighbour beyond it, so a loop around the whole mesh gets
        // its seeds from the boundary flags alone.
        if (inside[v] && (boundary[v] || std::any_of(adjacency[v].begin(), adjacency[v].end(), outside))) {
            seeds.push_back(static_cast<std::int32_t>(v));
        }
    }
    return seeds;
}

std::vector<std::int32_t> hopDepths(std::span<const std::int32_t> seeds, const Adjacency& adjacency,
                                    const Flags& allowed) {
    std::vector<std::int32_t> depths(adjacency.size(), -1);
    std::vector<std::int32_t> queue;
    for (const std::int32_t seed : seeds) {
        // The exchange returns -1 the first time and 0 after that, so a repeated seed is queued
        // once.
        if (std::exchange(depths[seed], 0) != 0) queue.push_back(seed);
    }
    // Breadth first: vertices are taken in order of depth, so the first value a vertex gets is its
    // smallest.
    for (std::size_t next = 0; next < queue.size(); ++next) {
        const std::int32_t vertex = queue[next];
        for (const std::int32_t neighbour : adjacency[vertex]) {
            if (depths[neighbour] != -1 || (!allowed.empty() && !allowed[neighbour])) continue;
            depths[neighbour] = depths[vertex] + 1;
            queue.push_back(neighbour);
        }
    }
    return depths;
}

std::vector<double> meanValueWeights(Point point, std::span<const Point> polygon) {
    std::vector<double> weights;
    writeMeanValueWeights(point, polygon, weights);
    return weights;
}

void writeMeanValueWeights(Point point, std::span<const Point> polygon, std::vector<double>& weights) {
    const std::size_t count = polygon.size();
    weights.assign(count, 0.0);
    if (count <= 2) return;

    thread_local std::vector<Point> offsets;
    thread_local std::vector<double> distances, halfTangents;
    offsets.resize(count);
    distances.resize(count);
    halfTangents.resize(count);
    for (std::size_t i = 0; i < count; ++i) {
        offsets[i] = polygon[i] - point;
        distances[i] = length(offsets[i]);
    }
    const auto onSample = std::find_if(distances.begin(), distances.end(), [](double d) { return d < 1e-9; });
    if (onSample != distances.end()) {
        weights[onSample - distances.begin()] = 1;
        return;
    }

    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t j = (i + 1) % count;
        const double cross = offsets[i].x * offsets[j].y - offsets[i].y * offsets[j].x;
        const double along = dot(offsets[i], offsets[j]);
        if (std::abs(cross) < 1e-12 && along < 0) {  // on the edge between the two
            // The nearer sample weighs more: at distances 2 and 6 the weights are 0.75 and 0.25,
            // and the others keep their zero.
            weights[i] = distances[j] / (distances[i] + distances[j]);
            weights[j] = distances[i] / (distances[i] + distances[j]);
            return;
        }
        // The tangent of half the angle between the two, on the side where nothing cancels out.
        const double both = distances[i] * distances[j];
        // tan(a/2) equals sin / (1 + cos) and (1 - cos) / sin, here with both parts scaled by the
        // distances. A clockwise polygon turns the signs around, which dividing by the sum
        // cancels.
        halfTangents[i] = along >= 0 ? cross / (both + along) : (both - along) / cross;
    }
    double sum = 0;
    for (std::size_t i = 0; i < count; ++i) {
        weights[i] = (halfTangents[(i + count - 1) % count] + halfTangents[i]) / distances[i];
        sum += weights[i];
    }
    if (std::abs(sum) > 1e-12) {
        for (double& weight : weights) weight /= sum;
    }
}

double distanceToSegment(Point point, Point from, Point to) {
    const Point along = to - from;
    const double squared = dot(along, along);
    // Clamping holds the nearest place on the segment: from (0, 0) to (10, 0), the point (13, 4)
    // has t = 1.3, cut to 1, and distance 5. Ends that coincide count as one point.
    const double t = squared > 1e-12 ? std::clamp(dot(point - from, along) / squared, 0.0, 1.0) : 0.0;
    return length(point - from - t * along);
}

}  // namespace Vantor::Core
