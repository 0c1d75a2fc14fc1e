/*
 * Tests the reduction of pictures by itself and then both channels from the app's side, through a
 * connected pair of messengers. The fixture sends calls over one end and looks at the resulting
 * pictures through the registrar behind the other.
 */
#include <QVariant>
#include <gtest/gtest.h>

#include "runner/layer_texture_channels.h"

namespace quillo {
namespace {

using platform::MethodReply;

TEST(MipChain, AveragesFourPixelsDownToOne) {
    struct Case {
        std::uint32_t width, height;
        std::vector<std::uint8_t> reds, smallest;  // of the first reduced level
        std::size_t levels;
    };
    // In the first row 1019 / 4 is rounded down to 254. In the 3 by 3 picture only 10, 20, 30 and
    // 40 count, which gives 25; the 99s lie in the odd column and row. The single pixel has no
    // reduced level, so its list is empty and chain[1] is not read.
    const Case cases[] = {
        {2, 2, {255, 255, 255, 254}, {254}, 2},
        {3, 3, {10, 20, 99, 30, 40, 99, 99, 99, 99}, {25}, 2},
        {5, 1, {10, 20, 30, 50, 99}, {15, 40}, 3},
        {1, 1, {7}, {}, 1},
    };
    for (const Case& c : cases) {
        std::vector<std::uint8_t> pixels;
        for (const std::uint8_t red : c.reds) pixels.insert(pixels.end(), {red, 0, 0, 255});
        const std::vector<MipLevel> chain = mipChain(pixels, c.width, c.height);
        ASSERT_EQ(chain.size(), c.levels);
        for (std::size_t i = 0; i < c.smallest.size(); ++i) EXPECT_EQ(chain[1].pixels[i * 4], c.smallest[i]);
    }
}

class LayerTextures : public testing::Test {
protected:
    // Declared first, so that it outlives the channels that use its ends.
    platform::MessengerPair line;
    LayerTextureChannels channels{line.host()};
    platform::MethodChannel layers{line.app(), QStringLiteral("vantor.texture/layers")};
    platform::MethodChannel sample{line.app(), QStringLiteral("vantor.texture/sample")};

    qint64 create(int layer, int width, int height) {
        return layers.invoke("createLayerTexture", QVariantMap{{"layerId", layer}, {"width", width}, {"height", height}}).value().toLongLong();
    }
};

TEST_F(LayerTextures, ServeTheSmallestPictureThatCovers) {
    const qint64 id = create(7, 256, 128);
    ASSERT_GE(id, 0);
    // A second create for the layer returns the first id and ignores the new size.
    EXPECT_EQ(create(7, 5, 5), id);
    EXPECT_EQ(create(8, 0, 5), -1);

    const auto widthFor = [&](int w, int h) { return channels.registrar().pixels(id, w, h)->width; };
    EXPECT_EQ(widthFor(100, 50), 128u);
    EXPECT_EQ(widthFor(300, 100), 256u);
    EXPECT_EQ(widthFor(1, 1), 1u);

    // Returns the first byte of the 1 by 1 level, so the value shows that the whole chain was
    // rebuilt.
    const auto upload = [&](qsizetype size) {
        layers.invoke("uploadLayerFromBytes", QVariantMap{{"layerId", 7}, {"bytes", QByteArray(size, char(9))}});
        return int(channels.registrar().pixels(id, 1, 1)->pixels[0]);
    };
    EXPECT_EQ(upload(256 * 128 * 4 - 1), 0);  // refused: the texture keeps its pixels
    EXPECT_EQ(upload(256 * 128 * 4), 9);
    // The refused upload announced a frame too, hence 2.
    EXPECT_EQ(channels.registrar().frame(id), 2u);

    layers.invoke("disposeAll");
    EXPECT_FALSE(channels.registrar().pixels(id, 1, 1));
    EXPECT_EQ(layers.invoke("getTextureId", QVariantMap{{"layerId", 7}}).value().toLongLong(), -1);
    // A bare 7 is not a map, so no layerId is found.
    EXPECT_EQ(layers.invoke("presentFrame", 7).errorCode(), QStringLiteral("bad-args"));
}

TEST_F(LayerTextures, TheSampleChangesItsColor) {
    const qint64 id = sample.invoke("create", QVariantList{64, 32}).value().toLongLong();
    const auto before = channels.registrar().pixels(id, 1, 1);
    sample.invoke("setColor", QVariantList{255, 0, 0});
    EXPECT_EQ(before->pixels[1], 43);  // whoever draws the old picture keeps it
    EXPECT_EQ(channels.registrar().pixels(id, 1, 1)->pixels[0], 255);
    EXPECT_EQ(sample.invoke("create", QVariantList{64}).errorCode(), QStringLiteral("bad-args"));
}

}  // namespace
}  // namespace quillo
