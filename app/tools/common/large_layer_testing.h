/*
 * Sets up a layer heavy enough to time a tool on: a square grid of triangles as its mesh and a
 * closed ring of cage points that lies within it.
 */
#pragma once

// A layer with a mesh of many vertices and a round cage of many points, for benchmarks.

#include <cmath>
#include <numbers>

#include "app/tools/common/tool_session_testing.h"

namespace quillo {

template <class Tool>
struct LargeLayer : ToolSession<Tool> {
    /// `side` vertices along each side, 4 pixels apart.
    LargeLayer(AppTool name, int side, int cagePoints) : ToolSession<Tool>(name) {
        // Indices are 16 bits wide, so `side` can be 256 at most: 256 * 256 vertices use the
        // numbers 0 to 65535.
        std::vector<float> vertices;
        std::vector<std::uint16_t> indices;
        for (int i = 0; i < side * side; ++i) {
            vertices.insert(vertices.end(), {4.f * (i % side), 4.f * (i / side)});
            // Vertices of the last column and row begin no cell: with `side` 3, only 0, 1, 3 and 4
            // do.
            if (i % side == side - 1 || i / side == side - 1) continue;
            for (const int vertex : {i, i + 1, i + side, i + 1, i + side + 1, i + side}) indices.push_back(std::uint16_t(vertex));
        }
        this->document.meshes.create(this->kLayer, 4 * side, 4 * side).setVertices(vertices, vertices, indices);

        std::vector<QPointF> points;
        std::vector<CageEdge> edges;
        // With `side` 100 the ring has its centre at 200 and a radius of 180, so it stays between
        // 20 and 380, within the mesh that ends at 396.
        const double middle = 2 * side;
        for (int i = 0; i < cagePoints; ++i) {
            const double angle = 2 * std::numbers::pi * i / cagePoints;
            points.push_back(QPointF(middle, middle) + 0.9 * middle * QPointF(std::cos(angle), std::sin(angle)));
            edges.push_back({i, (i + 1) % cagePoints});
        }
        this->document.template part<MeshStore>().putCage(Cage("cage", this->kLayer, points, edges, {}, {}));
    }
};

}  // namespace quillo
