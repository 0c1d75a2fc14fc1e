// How far the pixels of a picture lie from the outline of what is visible in it.
#pragma once

#include <cstddef>
#include <vector>

#include "native/core/mesh/layer_mesh.h"
#include "platform/memory/system_memory.h"

namespace Vantor::Core {

// Large, and often read in random order: large pages make it quicker to get and to read.
template <class Value>
std::vector<Value> largeVector(std::size_t size, Value value) {
    std::vector<Value> values;
    values.reserve(size);
    quillo::platform::preferLargePages(values.data(), size * sizeof(Value));
    values.resize(size, value);
    return values;
}

// Rows from the top.
struct FloatGrid {
    std::int32_t columns;
    std::int32_t rows;
    std::vector<float> values;

    FloatGrid(std::int32_t columns, std::int32_t rows, float value = 0)
        : columns(columns), rows(rows), values(largeVector(std::size_t(columns) * std::size_t(rows), value)) {}

    float& at(std::int32_t column, std::int32_t row) {
        return values[std::size_t(row) * std::size_t(columns) + std::size_t(column)];
    }
    float at(std::int32_t column, std::int32_t row) const {
        return values[std::size_t(row) * std::size_t(columns) + std::size_t(column)];
    }
};

// Barely visible pixels count as empty, and so does everything outside the picture.
inline bool isOpaquePixel(const PictureView& picture, std::int32_t x, std::int32_t y) {
    constexpr std::uint8_t kFaintest = 20;
    if (x < 0 || y < 0 || x >= picture.width || y >= picture.height) return false;
    return picture.pixels[4 * (std::size_t(y) * std::size_t(picture.width) + std::size_t(x)) + 3] > kFaintest;
}

// An opaque pixel beside one that is not.
inline bool isEdgePixel(const PictureView& picture, std::int32_t x, std::int32_t y) {
    return isOpaquePixel(picture, x, y) &&
           !(isOpaquePixel(picture, x + 1, y) && isOpaquePixel(picture, x - 1, y) &&
             isOpaquePixel(picture, x, y + 1) && isOpaquePixel(picture, x, y - 1));
}

// Per pixel, the steps between opaque neighbours to the nearest edge pixel; -1 where it is not opaque.
FloatGrid interiorDistance(const PictureView& picture);

// Pixels to the outline, negative inside, for the picture with `margin` more cells on every side.
FloatGrid signedEdgeDistance(const PictureView& picture, std::int32_t margin);

// Turns a grid of 0 (seeds) and large values into each cell's distance to the nearest seed, in steps
// of 1 along rows and columns and 1.4 across corners.
void chamferDistanceTransform(FloatGrid& grid);

}  // namespace Vantor::Core
