#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include <QPointF>

namespace quillo {

/// Finds the triangle of a mesh that a point lies in; of several it is the first. Points a hundredth of a
/// triangle outside the mesh count as inside.
class TriangleLocator {
public:
    /// `vertices` are x, y pairs. Borrows both.
    TriangleLocator(std::span<const float> vertices, std::span<const std::uint16_t> indices);

    struct Place {
        int triangle = -1;                // none
        std::array<double, 3> weights{};  // of its corners
    };
    Place locate(QPointF point) const;

private:
    /// The cells along one side of the mesh.
    struct Axis {
        double start = 0;
        double step = 1;
        int cells = 0;
        int cellAt(double place) const;
    };
    QPointF corner(int triangle, int corner) const;

    std::span<const float> vertices_;
    std::span<const std::uint16_t> indices_;
    Axis columns_;
    Axis rows_;
    std::vector<std::vector<int>> cells_;  // row by row; the triangles that reach into each, ascending
};

}  // namespace quillo
