#pragma once

#include <cstddef>
#include <cstdint>

#include "native/imaging/depth/pixels.h"

namespace Vantor::Depth {

// One float per pixel, rows top first. Without values it stands for "no result".
struct Field {
    Field() = default;
    Field(std::int32_t width, std::int32_t height, float fill = 0.0f)
        : width(width), height(height), values(static_cast<std::size_t>(width) * height, fill) {}

    bool empty() const { return values.empty(); }
    bool hasSize(std::int32_t w, std::int32_t h) const { return width == w && height == h; }

    std::int32_t width = 0;
    std::int32_t height = 0;
    Pixels<float> values;
};

}  // namespace Vantor::Depth
