/*
 * Joins four planes to RGBA pixels and multiplies the colours by alpha, rounding down. Vectors
 * take eight pixels at a time and scaleByte() the rest, so both ways must give the same bytes.
 */
#include "native/imaging/import/premultiply_row.h"

#include <bit>
#include <cstring>

#include "native/imaging/import/scale_byte.h"

namespace Vantor::Psd {

namespace {

// The low byte of each 16-bit lane must come first in memory, since red and blue are put there.
static_assert(std::endian::native == std::endian::little);

// Eight samples at a time: compilers don't find the instructions for it by themselves.
constexpr std::size_t kStep = 8;
using Samples = std::uint8_t __attribute__((vector_size(kStep)));
using WideSamples = std::uint16_t __attribute__((vector_size(kStep * 2)));

WideSamples load(const std::uint8_t* samples) {
    Samples bytes;
    std::memcpy(&bytes, samples, sizeof(bytes));
    return __builtin_convertvector(bytes, WideSamples);
}

// What scaleByte() does.
WideSamples scale(WideSamples values, WideSamples by) {
    // Gives product / 255 rounded down without dividing: 200 * 51 = 10200, and (10200 + 1 + 39) >>
    // 8 = 40. The largest sum, 65025 + 1 + 254 = 65280, still fits 16 bits.
    const WideSamples product = values * by;
    return (product + 1 + (product >> 8)) >> 8;
}

}  // namespace

void premultiplyRow(const std::uint8_t* red, const std::uint8_t* green, const std::uint8_t* blue,
                    const std::uint8_t* alpha, std::size_t width, std::uint8_t* rgba) {
    std::size_t i = 0;
    for (; i + kStep <= width; i += kStep) {
        const WideSamples by = load(alpha + i);
        const WideSamples redGreen = scale(load(red + i), by) | scale(load(green + i), by) << 8;
        const WideSamples blueAlpha = scale(load(blue + i), by) | by << 8;
        // Takes red-green and blue-alpha lanes in turn, which gives R, G, B, A for each pixel:
        // here the first four, below the other four.
        const WideSamples first = __builtin_shufflevector(redGreen, blueAlpha, 0, 8, 1, 9, 2, 10, 3, 11);
        const WideSamples second = __builtin_shufflevector(redGreen, blueAlpha, 4, 12, 5, 13, 6, 14, 7, 15);
        std::memcpy(rgba + i * 4, &first, sizeof(first));
        std::memcpy(rgba + i * 4 + sizeof(first), &second, sizeof(second));
    }
    for (; i < width; ++i) {
        rgba[i * 4] = scaleByte(red[i], alpha[i]);
        rgba[i * 4 + 1] = scaleByte(green[i], alpha[i]);
        rgba[i * 4 + 2] = scaleByte(blue[i], alpha[i]);
        rgba[i * 4 + 3] = alpha[i];
    }
}

}  // namespace Vantor::Psd
