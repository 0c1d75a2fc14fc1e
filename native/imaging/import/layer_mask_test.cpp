#include "native/imaging/import/layer_mask.h"

#include <gmock/gmock.h>

#include <vector>

namespace Vantor::Psd {

namespace {

using Bytes = std::vector<std::uint8_t>;
using testing::Each;
using testing::ElementsAre;

TEST(ApplyLayerMask, TakesAwayWhatTheMaskHides) {
    const struct {
        const char* what;
        Bytes mask;
        int maskLeft;
        std::uint8_t defaultColour;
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
        applyLayerMask(alpha, each.mask, each.maskLeft, each.defaultColour, each.density);
        EXPECT_EQ(alpha, each.alpha) << each.what;
    }
}

TEST(FeatherMask, AveragesTheWindow) {
    const auto feathered = [](double feather) {
        Bytes mask = {0, 0, 0, 90, 0, 0, 0, 0, 0, 0, 0, 0};
        featherMask(mask, 4, 3, feather);
        return mask;
    };
    EXPECT_THAT(feathered(0.4), ElementsAre(0, 0, 0, 90, 0, 0, 0, 0, 0, 0, 0, 0));
    EXPECT_THAT(feathered(0.5), ElementsAre(0, 0, 15, 22, 0, 0, 10, 15, 0, 0, 0, 0));
    EXPECT_THAT(feathered(1e300), Each(7));
    EXPECT_THAT(feathered(std::numeric_limits<double>::quiet_NaN())[3], 90);
}

}  // namespace

}  // namespace Vantor::Psd
