#pragma once

#include <cstdint>
#include <span>

#include "native/imaging/depth/field.h"
#include "native/imaging/depth/pixels.h"

namespace Vantor::Depth {

// Tent filter, widened when shrinking.
Field resizeField(const Field& field, std::int32_t width, std::int32_t height);

// Bicubic, widened when shrinking. Three bytes a pixel.
Pixels<std::uint8_t> resizeRgb8(std::span<const std::uint8_t> rgb, std::int32_t width, std::int32_t height,
                                std::int32_t newWidth, std::int32_t newHeight);

}  // namespace Vantor::Depth
