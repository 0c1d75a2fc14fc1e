#include "native/imaging/import/layer_mask.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "native/imaging/import/scale_byte.h"

namespace Vantor::Psd {

void applyLayerMask(std::span<std::uint8_t> alpha, std::span<const std::uint8_t> mask, std::int64_t maskLeft,
                    std::uint8_t defaultColour, std::optional<std::uint8_t> density) {
    const std::uint8_t strength = density.value_or(255);
    const auto fade = [&](std::uint8_t& pixel, std::uint8_t value) {
        pixel = scaleByte(pixel, 255 - scaleByte(255 - value, strength));
    };
    const auto width = static_cast<std::int64_t>(alpha.size());
    const std::int64_t left = std::clamp<std::int64_t>(maskLeft, 0, width);
    const std::int64_t right = std::clamp<std::int64_t>(maskLeft + static_cast<std::int64_t>(mask.size()), left, width);
    for (std::int64_t column = left; column < right; ++column) fade(alpha[column], mask[column - maskLeft]);
    if (defaultColour == 255) return;
    for (std::int64_t column = 0; column < left; ++column) fade(alpha[column], defaultColour);
    for (std::int64_t column = right; column < width; ++column) fade(alpha[column], defaultColour);
}

void featherMask(std::span<std::uint8_t> mask, std::int32_t width, std::int32_t height, double feather) {
    const float rounded = std::round(static_cast<float>(feather));
    if (!(rounded >= 1) || width < 1 || height < 1 || mask.empty()) return;
    // A wider window than the mask holds nothing more.
    const auto radius = static_cast<std::int64_t>(std::min(rounded, static_cast<float>(std::max(width, height))));

    const std::vector<std::uint8_t> sharp(mask.begin(), mask.end());
    std::vector<std::uint64_t> columns(width);  // of each column, the sum of the rows in the window
    const auto addRow = [&](std::int64_t row, auto combine) {
        const std::uint8_t* bytes = sharp.data() + row * width;
        for (std::int32_t column = 0; column < width; ++column) {
            columns[column] = combine(columns[column], bytes[column]);
        }
    };
    std::int64_t top = 0;
    std::int64_t bottom = 0;  // first row below the window
    for (std::int64_t row = 0; row < height; ++row) {
        for (; bottom <= std::min<std::int64_t>(row + radius, height - 1); ++bottom) addRow(bottom, std::plus<>());
        for (; top < row - radius; ++top) addRow(top, std::minus<>());
        std::int64_t left = 0;
        std::int64_t right = 0;
        std::uint64_t sum = 0;
        for (std::int64_t column = 0; column < width; ++column) {
            for (; right <= std::min<std::int64_t>(column + radius, width - 1); ++right) sum += columns[right];
            for (; left < column - radius; ++left) sum -= columns[left];
            const std::uint64_t count = static_cast<std::uint64_t>((right - left) * (bottom - top));
            mask[row * width + column] = static_cast<std::uint8_t>(sum / count);
        }
    }
}

}  // namespace Vantor::Psd
