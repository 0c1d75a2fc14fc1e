#pragma once

#include <algorithm>
#include <cstdint>

namespace Vantor::Depth {

// Where a picture lies in the smallest square around it.
struct Letterbox {
    Letterbox(std::int32_t width, std::int32_t height)
        : side(std::max(width, height)), left((side - width) / 2), top((side - height) / 2) {}

    std::int32_t side;
    std::int32_t left;
    std::int32_t top;
};

}  // namespace Vantor::Depth
