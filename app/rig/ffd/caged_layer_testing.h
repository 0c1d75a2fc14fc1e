/*
 * Builds a 121-vertex grid over the layer's 100 by 100 pixels and lays the cage over its middle,
 * so that tests find vertices on the cage, within it and beyond it.
 */
#pragma once

// One layer with a square cage over it, for tests of what deforms layers.

#include "app/engine/context/editing_session_testing.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

struct CagedLayer : TestEditingSession {
    static constexpr int kLayer = 7;
    static constexpr int kSide = 11;  // vertices along each side of the mesh, 10 pixels apart

    CagedLayer() {
        add(std::make_unique<ImageLayer>(LayerFields{.id = kLayer, .name = "face", .width = 100, .height = 100}, true));

        std::vector<float> vertices;
        std::vector<std::uint16_t> indices;
        for (int i = 0; i < kSide * kSide; ++i) {
            vertices.insert(vertices.end(), {10.f * (i % kSide), 10.f * (i / kSide)});
            if (i % kSide == kSide - 1 || i / kSide == kSide - 1) continue;
            // Two triangles for each cell: the one at vertex 0 gives 0, 1, 11 and 1, 12, 11. The
            // last column and row start no cell.
            for (const int vertex : {i, i + 1, i + kSide, i + 1, i + kSide + 1, i + kSide})
                indices.push_back(std::uint16_t(vertex));
        }
        document.meshes.create(kLayer, 100, 100).setVertices(vertices, vertices, indices);
        document.part<MeshStore>().putCage(square("cage"));
    }

    static Cage square(const QString& id, std::set<int> breakpoints = {}) {
        return Cage(id, kLayer, {{20, 20}, {80, 20}, {80, 80}, {20, 80}}, {{0, 1}, {1, 2}, {2, 3}, {3, 0}},
                    std::move(breakpoints), {});
    }
    const Cage& cage() { return *document.part<MeshStore>().firstCageOfLayer(kLayer); }
    // Takes multiples of 10 from 0 to 100, others are rounded down: (20, 30) gives 3 * 11 + 2 =
    // 35.
    static int vertexAt(int x, int y) { return y / 10 * kSide + x / 10; }
};

}  // namespace quillo
