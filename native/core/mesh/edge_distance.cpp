/*
 * Computes distance grids from a picture's alpha in two ways, both by sweeping once down and once
 * up the rows. One counts steps between side neighbours inside the shape. The other measures from
 * both sides of the outline, also across corners, and merges the two results into one signed grid.
 */
#include "native/core/mesh/edge_distance.h"

#include <algorithm>
#include <array>
#include <utility>

namespace Vantor::Core {
namespace {

constexpr float kAside = 1, kAcross = 1.4f;

// `neighbours` must already be finished for the current sweep. The diagonal loops leave out the
// end column that has no neighbour on that side.
void reachFromRow(float* here, const float* neighbours, std::int32_t columns) {
    for (std::int32_t column = 0; column < columns; ++column)
        here[column] = std::min(here[column], neighbours[column] + kAside);
    for (std::int32_t column = 1; column < columns; ++column)
        here[column] = std::min(here[column], neighbours[column - 1] + kAcross);
    for (std::int32_t column = 0; column + 1 < columns; ++column)
        here[column] = std::min(here[column], neighbours[column + 1] + kAcross);
}

}  // namespace

// A shortest way out of the shape stays in it up to its last step: the distance to the nearest empty pixel tells all.
FloatGrid interiorDistance(const PictureView& picture) {
    const std::int32_t columns = picture.width, rows = picture.height;
    FloatGrid distance(columns, rows);
    const std::vector<float> outside(std::size_t(columns), 0.0f);
    // Counts 0 for empty pixels and 1 for edge pixels, first from the left and above, then from
    // the right and below. In an opaque 5 by 5 picture the middle gets 3, and the final
    // subtraction makes it 2.
    for (std::int32_t row = 0; row < rows; ++row) {
        const float* const above = row > 0 ? &distance.at(0, row - 1) : outside.data();
        float* const here = &distance.at(0, row);
        float left = 0;
        for (std::int32_t column = 0; column < columns; ++column)
            here[column] = left = isOpaquePixel(picture, column, row) ? std::min(left, above[column]) + 1 : 0;
    }
    for (std::int32_t row = rows - 1; row >= 0; --row) {
        const float* const below = row + 1 < rows ? &distance.at(0, row + 1) : outside.data();
        float* const here = &distance.at(0, row);
        float right = 0;
        // Empty pixels need no test here: they are 0 already, and the minimum keeps them so.
        for (std::int32_t column = columns - 1; column >= 0; --column)
            here[column] = right = std::min(here[column], std::min(right, below[column]) + 1);
    }
    for (float& value : distance.values) value -= 1;
    return distance;
}

FloatGrid signedEdgeDistance(const PictureView& picture, std::int32_t margin) {
    constexpr float kFar = 1e30f;
    // The starting values make the margin empty: far from any opaque pixel in one grid, a seed in
    // the other.
    FloatGrid outside(picture.width + 2 * margin, picture.height + 2 * margin, kFar);
    FloatGrid inside(outside.columns, outside.rows);
    for (std::int32_t y = 0; y < picture.height; ++y) {
        for (std::int32_t x = 0; x < picture.width; ++x) {
            if (!isOpaquePixel(picture, x, y)) continue;
            outside.at(x + margin, y + margin) = 0;
            inside.at(x + margin, y + margin) = kFar;
        }
    }
    chamferDistanceTransform(outside);
    chamferDistanceTransform(inside);
    // The outline runs between the centres of an edge pixel and its empty neighbour.
    for (std::size_t i = 0; i < outside.values.size(); ++i) {
        float& value = outside.values[i];
        // Opaque cells are seeds and exactly 0 here, empty ones at least 1. An edge pixel becomes
        // 0.5 - 1 = -0.5 and its empty neighbour 1 - 0.5 = 0.5, with zero halfway between.
        value = value != 0 ? value - 0.5f : 0.5f - inside.values[i];
    }
    return outside;
}

void chamferDistanceTransform(FloatGrid& grid) {
    const std::int32_t columns = grid.columns, rows = grid.rows;
    for (std::int32_t row = 0; row < rows; ++row) {
        float* here = &grid.at(0, row);
        // Has to come before the sweep along the row, which then passes on what arrived from
        // above: two columns and one row away costs 1.4 + 1 = 2.4.
        if (row > 0) reachFromRow(here, &grid.at(0, row - 1), columns);
        for (std::int32_t column = 1; column < columns; ++column)
            here[column] = std::min(here[column], here[column - 1] + kAside);
    }
    for (std::int32_t row = rows - 1; row >= 0; --row) {
        float* here = &grid.at(0, row);
        if (row + 1 < rows) reachFromRow(here, &grid.at(0, row + 1), columns);
        for (std::int32_t column = columns - 2; column >= 0; --column)
            here[column] = std::min(here[column], here[column + 1] + kAside);
    }
}

}  // namespace Vantor::Core
