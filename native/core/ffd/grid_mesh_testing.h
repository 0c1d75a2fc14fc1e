// A square grid mesh and loops over it, for tests and benchmarks.
#pragma once

#include <cmath>
#include <cstdint>
#include <numbers>
#include <vector>

#include "native/core/ffd/multi_loop_setup.h"

namespace Vantor::Core {

// cells x cells squares of two triangles each; vertex (column, row) has the number row * (cells + 1) + column.
struct GridMesh {
    std::vector<float> points;
    std::vector<std::int32_t> indices;

    explicit GridMesh(int cells, float spacing = 10) {
        const int side = cells + 1;
        for (int row = 0; row < side; ++row) {
            for (int column = 0; column < side; ++column) {
                points.push_back(spacing * column);
                points.push_back(spacing * row);
            }
        }
        for (int row = 0; row < cells; ++row) {
            for (int column = 0; column < cells; ++column) {
                const int a = row * side + column;
                for (const int v : {a, a + side, a + side + 1, a, a + side + 1, a + 1}) indices.push_back(v);
            }
        }
    }
    MeshView view() const { return {points, indices}; }
};

inline std::vector<float> circle(float x, float y, float radius, int samples) {
    std::vector<float> points;
    for (int i = 0; i < samples; ++i) {
        const double angle = 2 * std::numbers::pi * i / samples;
        points.push_back(static_cast<float>(x + radius * std::cos(angle)));
        points.push_back(static_cast<float>(y + radius * std::sin(angle)));
    }
    return points;
}

}  // namespace Vantor::Core
