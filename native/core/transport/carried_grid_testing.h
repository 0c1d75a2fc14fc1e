// A grid that rides on a larger grid, for tests and benchmarks.
#pragma once

#include <array>
#include <cmath>
#include <vector>

#include "native/core/ffd/grid_mesh_testing.h"
#include "native/core/transport/transport_pairs.h"

namespace Vantor::Core {

// A layer's affine, as the engine takes it; the identity by default.
struct Placement : std::array<float, 6> {
    Placement() : array{1, 0, 0, 0, 1, 0} {}
    Placement(float a, float b, float tx, float c, float d, float ty) : array{a, b, tx, c, d, ty} {}
};

inline std::vector<float> moved(const std::vector<float>& points, const Affine2& motion) {
    std::vector<float> result(points.size());
    for (std::size_t i = 0; i < points.size() / 2; ++i) storePoint(result.data(), i, motion(pointAt(points.data(), i)));
    return result;
}

struct CarriedGrid {
    GridMesh child;
    GridMesh parent;
    std::vector<std::int32_t> parentTriangle;
    std::vector<float> weights;

    // Placements may scale and shift. Vertices outside the parent are not bound.
    explicit CarriedGrid(const Placement& childPlacement = {}, const Placement& parentPlacement = {},
                         int childCells = 4, int parentCells = 3, float parentSpacing = 25)
        : child(childCells), parent(parentCells, parentSpacing) {
        for (std::size_t i = 0; i < child.points.size() / 2; ++i) {
            const Vector2 inDocument = Affine2::from(childPlacement.data())(pointAt(child.points.data(), i));
            const float x = (inDocument.x - parentPlacement[2]) / parentPlacement[0] / parentSpacing;
            const float y = (inDocument.y - parentPlacement[5]) / parentPlacement[4] / parentSpacing;
            const int column = std::floor(x);
            const int row = std::floor(y);
            if (column < 0 || row < 0 || column >= parentCells || row >= parentCells) {
                parentTriangle.push_back(-1);
                weights.insert(weights.end(), {0, 0, 0});
                continue;
            }
            // Each cell is cut from its first corner to the opposite one.
            const float u = x - column;
            const float v = y - row;
            const int cell = row * parentCells + column;
            parentTriangle.push_back(u < v ? 2 * cell : 2 * cell + 1);
            if (u < v) weights.insert(weights.end(), {1 - v, v - u, u});
            else weights.insert(weights.end(), {1 - u, v, u - v});
        }
    }

    void uploadTo(TransportPairs& pairs, std::int32_t childId, std::int32_t parentId) const {
        pairs.uploadPair(childId, parentId, child.points.data(), child.points.size() / 2, parentTriangle.data(),
                         weights.data(), child.indices.data(), child.indices.size());
    }
};

}  // namespace Vantor::Core
