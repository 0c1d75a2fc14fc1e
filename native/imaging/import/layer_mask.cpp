/*
 * Fades a row of alpha by a mask row that may start or end outside it, with the default colour
 * standing in where the mask does not reach.
 */
#include "native/imaging/import/layer_mask.h"

#include <algorithm>

#include "native/imaging/import/scale_byte.h"

namespace Vantor::Psd {

void applyLayerMask(std::span<std::uint8_t> alpha, std::span<const std::uint8_t> mask, std::int64_t maskLeft,
                    std::uint8_t defaultColor, std::optional<std::uint8_t> density) {
    const std::uint8_t strength = density.value_or(255);
    const auto fade = [&](std::uint8_t& pixel, std::uint8_t value) {
        // Density scales the mask value's distance from 255, so a lower density weakens the cut.
        pixel = scaleByte(pixel, 255 - scaleByte(255 - value, strength));
    };
    const auto width = static_cast<std::int64_t>(alpha.size());
    const std::int64_t left = std::clamp<std::int64_t>(maskLeft, 0, width);
    // A mask of 5 bytes at -3 covers columns 0 and 1, read from its bytes 3 and 4.
    const std::int64_t right = std::clamp<std::int64_t>(maskLeft + static_cast<std::int64_t>(mask.size()), left, width);
    for (std::int64_t column = left; column < right; ++column) fade(alpha[column], mask[column - maskLeft]);
    if (defaultColor == 255) return;
    for (std::int64_t column = 0; column < left; ++column) fade(alpha[column], defaultColor);
    for (std::int64_t column = right; column < width; ++column) fade(alpha[column], defaultColor);
}

}  // namespace Vantor::Psd
