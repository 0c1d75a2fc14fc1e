/*
 * Checks the blur on a mask with a single bright corner pixel, stored run-length packed and read
 * back by two separate readers.
 */
#include "native/imaging/import/feathered_rows.h"

#include <gmock/gmock.h>

#include <limits>

#include "native/imaging/psd/psd_writer_testing.h"

namespace Vantor::Psd {

namespace {

using testing::Each;
using testing::ElementsAre;

TEST(FeatheredRows, AverageTheWindow) {
    constexpr std::int32_t kWidth = 4, kHeight = 3;
    const Bytes mask = {0, 0, 0, 90, 0, 0, 0, 0, 0, 0, 0, 0};
    const TemporaryFile stored(packChannel(mask, kWidth, kHeight, 1, kRunLength, false));
    const FileBytes file(stored.path);
    const auto feathered = [&](double feather) {
        const auto rows = [&] { return ChannelRows(ByteReader(file), {kWidth, kHeight, 1, false}); };
        FeatheredRows blurred(rows(), rows(), kWidth, kHeight, feather);
        Bytes result(mask.size());
        for (std::int32_t row = 0; row < kHeight; ++row) blurred.next(&result[row * kWidth]);
        return result;
    };
    EXPECT_EQ(feathered(0.4), mask);
    // The window shrinks at the edges: the corner averages 4 pixels, 90 / 4 = 22.5, cut to 22,
    // while the middle row's third pixel averages 9 and gets 10.
    EXPECT_THAT(feathered(0.5), ElementsAre(0, 0, 15, 22, 0, 0, 10, 15, 0, 0, 0, 0));
    // The window now holds the whole mask everywhere: 90 / 12 = 7.5, cut to 7.
    EXPECT_THAT(feathered(1e300), Each(7));
    EXPECT_EQ(feathered(std::numeric_limits<double>::quiet_NaN()), mask);
}

}  // namespace

}  // namespace Vantor::Psd
