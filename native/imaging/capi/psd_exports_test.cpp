/*
 * Loads a written two-layer picture through the exported calls and follows its pixels from load to
 * release. Loading fills the store, from which pixels are then lent by layer number until that
 * layer is released or the store is cleared.
 */
#include <gmock/gmock.h>

#include "native/imaging/psd/psd_writer_testing.h"
#include "native/rigbridge.h"

namespace Vantor::Psd {

namespace {

TEST(PsdExports, LendPixelsUntilTheyAreReleased) {
    const TemporaryFile file(TestFile{.layers = {solidLayer("a", {0, 0, 3, 2}, 200, 100, 50, 128),
                                                 solidLayer("b", {0, 0, 1, 1}, 1, 2, 3)}});
    EXPECT_THAT(LoadPsdMetadata(file.path.c_str(), 1), testing::HasSubstr("\"rootLayers\""));

    std::int32_t width = -1, height = -1, size = -1;
    const std::uint8_t* pixels = GetLayerPixelsFFI(0, &width, &height, &size);
    ASSERT_TRUE(pixels);
    // 3 by 2 pixels of 4 bytes make 24; byte 23 is the last pixel's alpha.
    EXPECT_THAT((std::vector{width, height, size}), testing::ElementsAre(3, 2, 24));
    EXPECT_EQ(pixels[23], 128);

    ReleaseLayerPixelsFFI(0);
    // Resetting to -1 shows that a failed lookup writes none of the outputs.
    width = height = size = -1;
    EXPECT_FALSE(GetLayerPixelsFFI(0, &width, &height, &size));
    EXPECT_THAT((std::vector{width, height, size}), testing::Each(-1));
    EXPECT_TRUE(GetLayerPixelsFFI(1, &width, &height, &size));
    ClearLayerPixelsFFI();
    EXPECT_FALSE(GetLayerPixelsFFI(1, &width, &height, &size));
    EXPECT_EQ(readPsdFFI(), 0);
}

}  // namespace

}  // namespace Vantor::Psd
