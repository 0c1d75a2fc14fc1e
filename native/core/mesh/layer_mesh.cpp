/*
 * Fills a layer's mesh from given arrays or as a regular grid, and scales it. New arrays are built
 * completely before they replace the old ones, and a grid that cannot be laid leaves the mesh as
 * it was. None of these methods touches the boundary loops.
 */
#include "native/core/mesh/layer_mesh.h"

#include <limits>
#include <utility>

namespace Vantor::Core {

void LayerMesh::set(std::span<const float> positions, std::span<const float> textureCoordinates,
                    std::span<const std::int32_t> triangles) {
    // The caller may hand back what the getters gave, so copy before anything is replaced.
    std::vector<float> newPositions(positions.begin(), positions.end());
    std::vector<float> newCoordinates(textureCoordinates.begin(), textureCoordinates.end());
    // Cuts an unfinished last triangle: of 7 indices 6 are kept.
    std::vector<std::int32_t> newTriangles(triangles.begin(), triangles.end() - triangles.size() % 3);
    // Surplus coordinates are dropped and absent ones become 0.
    newCoordinates.resize(newPositions.size());
    positions_ = std::move(newPositions);
    textureCoordinates_ = std::move(newCoordinates);
    triangles_ = std::move(newTriangles);
}

void LayerMesh::scale(float factor) {
    for (float& value : positions_) value *= factor;
    for (float& value : textureCoordinates_) value *= factor;
}

void LayerMesh::setupGrid(float width, float height, float padding, std::int32_t columns, std::int32_t rows) {
    // Written as a negation so that NaN is turned away too.
    if (!(width > 0 && height > 0) || columns < 1 || rows < 1) return;
    // Callers count indices in 32 bits.
    if (std::int64_t{6} * columns > std::numeric_limits<std::int32_t>::max() / rows) return;

    std::vector<float> positions;
    positions.reserve(2 * (std::size_t(columns) + 1) * (std::size_t(rows) + 1));
    for (std::int32_t row = 0; row <= rows; ++row) {
        for (std::int32_t column = 0; column <= columns; ++column) {
            // With a width of 100, a padding of 10 and 4 columns, x runs -10, 20, 50, 80, 110.
            positions.push_back(float(column) / float(columns) * (width + 2 * padding) - padding);
            positions.push_back(float(row) / float(rows) * (height + 2 * padding) - padding);
        }
    }
    std::vector<std::int32_t> triangles;
    triangles.reserve(6 * std::size_t(columns) * std::size_t(rows));
    for (std::int32_t row = 0; row < rows; ++row) {
        for (std::int32_t column = 0; column < columns; ++column) {
            // A row holds one vertex more than it has cells, and neighbouring cells share theirs.
            // With 2 columns the first cell gives 0 3 4 and 0 4 1.
            const std::int32_t topLeft = row * (columns + 1) + column, topRight = topLeft + 1;
            const std::int32_t bottomLeft = topLeft + columns + 1, bottomRight = bottomLeft + 1;
            triangles.insert(triangles.end(), {topLeft, bottomLeft, bottomRight, topLeft, bottomRight, topRight});
        }
    }
    // Must be copied before the next line moves the positions away.
    textureCoordinates_ = positions;
    positions_ = std::move(positions);
    triangles_ = std::move(triangles);
}

}  // namespace Vantor::Core
