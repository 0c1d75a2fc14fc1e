/*
 * Sends a row of four pixels with alpha 200 through applyLayerMask() for every table entry and
 * compares the whole row.
 */
#include "native/imaging/import/layer_mask.h"

#include <gtest/gtest.h>

#include <vector>

namespace Vantor::Psd {

namespace {

using Bytes = std::vector<std::uint8_t>;

TEST(ApplyLayerMask, TakesAwayWhatTheMaskHides) {
    // Mask byte 51 leaves 200 * 51 / 255 = 40. With density 128 a mask byte 0 acts like 255 - 128
    // = 127, and 200 * 127 / 255 is cut to 99.
    const struct {
        const char* what;
        Bytes mask;
        int maskLeft;
        std::uint8_t defaultColor;
        std::optional<std::uint8_t> density;
        Bytes alpha;  // of four pixels that had 200
    } cases[] = {
        {"inside and outside", {255, 51}, 1, 0, {}, {0, 200, 40, 0}},
        {"sticking out to the left", {9, 9, 0}, -2, 255, {}, {0, 200, 200, 200}},
        {"sticking out to the right", {0, 9, 9}, 3, 255, {}, {200, 200, 200, 0}},
        {"far away", {7}, 50, 0, {}, {0, 0, 0, 0}},
        {"no samples", {}, 0, 51, {}, {40, 40, 40, 40}},
        {"half density", {0}, 0, 255, 128, {99, 200, 200, 200}},
        {"no density", {0}, 0, 0, 0, {200, 200, 200, 200}},
    };
    for (const auto& each : cases) {
        Bytes alpha(4, 200);
        applyLayerMask(alpha, each.mask, each.maskLeft, each.defaultColor, each.density);
        EXPECT_EQ(alpha, each.alpha) << each.what;
    }
}

}  // namespace

}  // namespace Vantor::Psd
