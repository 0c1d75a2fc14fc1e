#include "native/core/mesh/edge_distance.h"

#include <algorithm>
#include <array>
#include <utility>

namespace Vantor::Core {
namespace {

constexpr float kAside = 1, kAcross = 1.4f;

void reachFromRow(float* here, const float* neighbours, std::int32_t columns) {
    for (std::int32_t column = 0; column < columns; ++column)
        here[column] = std::min(here[column], neighbours[column] + kAside);
    for (std::int32_t column = 1; column < columns; ++column)
        here[column] = std::min(here[column], neighbours[column - 1] + kAcross);
    for (std::int32_t column = 0; column + 1 < columns; ++column)
        here[column] = std::min(here[column], neighbours[column + 1] + kAcross);
}

}  // namespace

FloatGrid interiorDistance(const PictureView& picture) {
    struct Pixel {
        std::int32_t x, y;
    };
    FloatGrid distance(picture.width, picture.height, -1);
    std::vector<Pixel> front, next;
    for (std::int32_t y = 0; y < picture.height; ++y) {
        for (std::int32_t x = 0; x < picture.width; ++x) {
            if (!isEdgePixel(picture, x, y)) continue;
            distance.at(x, y) = 0;
            front.push_back({x, y});
        }
    }
    for (float steps = 1; !front.empty(); ++steps) {
        next.clear();
        for (const Pixel& pixel : front) {
            const std::array<Pixel, 4> neighbours{
                {{pixel.x + 1, pixel.y}, {pixel.x - 1, pixel.y}, {pixel.x, pixel.y + 1}, {pixel.x, pixel.y - 1}}};
            for (const auto& [x, y] : neighbours) {
                if (!isOpaquePixel(picture, x, y) || distance.at(x, y) >= 0) continue;
                distance.at(x, y) = steps;
                next.push_back({x, y});
            }
        }
        std::swap(front, next);
    }
    return distance;
}

FloatGrid signedEdgeDistance(const PictureView& picture, std::int32_t margin) {
    constexpr float kFar = 1e30f;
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
        value = value != 0 ? value - 0.5f : 0.5f - inside.values[i];
    }
    return outside;
}

void chamferDistanceTransform(FloatGrid& grid) {
    const std::int32_t columns = grid.columns, rows = grid.rows;
    for (std::int32_t row = 0; row < rows; ++row) {
        float* here = &grid.at(0, row);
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
