#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "native/imaging/depth/pixels.h"

namespace Vantor::Depth {

// One byte per pixel, rows top first: 0 is clear, anything else set.
struct DepthMask {
    DepthMask() = default;
    DepthMask(std::int32_t width, std::int32_t height, bool fill = false)
        : width(width), height(height), bytes(static_cast<std::size_t>(width) * height, fill ? 1 : 0) {}

    std::size_t setCount() const;
    bool isFull() const { return setCount() == bytes.size(); }

    std::int32_t width = 0;
    std::int32_t height = 0;
    Pixels<std::uint8_t> bytes;
};

// Set where the picture's alpha is high enough to count as painted.
DepthMask coverageOf(std::span<const std::uint8_t> rgba, std::int32_t width, std::int32_t height);

// A pixel stays set when its four neighbours are; the canvas wraps around at its edges.
DepthMask erodeMask(DepthMask mask, std::int32_t passes);

// Takes away the outermost ring. What the canvas cuts off has no rim there.
DepthMask erodeRim(DepthMask mask);

// Sets the four neighbours of every set pixel; nothing grows across the canvas' edge.
DepthMask dilateMask(DepthMask mask, std::int32_t passes);

// The part of `mask` that `covered` leaves free. `covered` then includes the mask.
DepthMask takeVisiblePart(const DepthMask& mask, DepthMask& covered);

// What can be seen of each layer when they lie over each other, lowest first.
std::vector<DepthMask> visibleLayerParts(std::span<const DepthMask> masks);

}  // namespace Vantor::Depth
