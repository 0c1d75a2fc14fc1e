/*
 * Checks premultiplyRow() against plain division, color * alpha / 255 rounded down, for all 256
 * alphas. The row of 259 pixels makes 32 full vectors and leaves three for the scalar loop.
 */
#include "native/imaging/import/premultiply_row.h"

#include <gtest/gtest.h>

#include <vector>

namespace Vantor::Psd {

TEST(PremultiplyRow, IsExactForEveryColorAndAlpha) {
    constexpr int kWidth = 256 + 3;  // every colour, and a few pixels that fill no vector
    std::vector<std::uint8_t> rgba(kWidth * 4);
    std::vector<std::uint8_t> red, green, blue;
    // Bytes wrap at 256, so the last three pixels have red 0, 1 and 2; green still takes every
    // value, as 3 is odd.
    for (int i = 0; i < kWidth; ++i) {
        red.push_back(i);
        green.push_back(i * 3);
        blue.push_back(255 - i);
    }
    for (int alpha = 0; alpha < 256; ++alpha) {
        const std::vector<std::uint8_t> alphas(kWidth, alpha);
        premultiplyRow(red.data(), green.data(), blue.data(), alphas.data(), kWidth, rgba.data());
        std::vector<std::uint8_t> expected;
        for (int i = 0; i < kWidth; ++i) {
            for (const int color : {red[i], green[i], blue[i]}) expected.push_back(color * alpha / 255);
            expected.push_back(alpha);
        }
        ASSERT_EQ(rgba, expected) << alpha;
    }
}

}  // namespace Vantor::Psd
