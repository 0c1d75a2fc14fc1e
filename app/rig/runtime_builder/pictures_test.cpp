/*
 * Checks the packing of layer pictures into atlases and the bilinear cutting of pictures, with
 * inputs small enough to work out by hand. The packing test builds chunk lists, lets packAtlases
 * change them in place, and looks at the order of placements, their rectangles and single bytes.
 * The cutting test reads the red channel alone.
 */
#include <stdexcept>

#include <gmock/gmock.h>

#include "app/rig/runtime_builder/atlas_packing.h"
#include "app/rig/runtime_builder/normal_map.h"

namespace quillo {

using testing::ElementsAre;

namespace {

// Each byte is the layer's id, so a pixel found in an atlas tells which layer it came from.
RuntimeChunk layer(int id, int width, int height) {
    LayerChunk chunk;
    chunk.id = id;
    chunk.texW = width;
    chunk.texH = height;
    chunk.texture = QByteArray(4 * width * height, char(id));
    return chunk;
}

std::vector<int> placedLayers(const AtlasChunk& atlases, int atlas) {
    std::vector<int> ids;
    for (const auto& placement : atlases.placements)
        if (placement.atlas == atlas) ids.push_back(placement.layer);
    return ids;
}

}  // namespace

// Pictures keep 2 pixels from the atlas border and 4 from each other. In a width of 4096 that
// leaves room for 4092 pixels, so layer 2 fits and layer 1, one pixel wider, keeps its own texture
// and normal map.
TEST(PackAtlases, TallestFirstAndLargeOnesStay) {
    std::vector<RuntimeChunk> chunks{DocChunk{},
                                     layer(1, 4093, 10),
                                     layer(2, 4092, 10),
                                     layer(3, 5, 30),
                                     layer(4, 5, 20),
                                     layer(5, 5, 30),
                                     DepthChunk{1, 4093, 10, QByteArray(163720, 'n')},
                                     DepthChunk{4, 5, 20, QByteArray(400, 'n')},
                                     BaseChunk{}};
    packAtlases(chunks);
    ASSERT_EQ(chunks.size(), 9u);  // one normal map went, the atlases came
    const auto& atlases = std::get<AtlasChunk>(chunks[7]);
    // By height: 30, 30, 20, 10. Layers 3 and 5 are equally tall and keep their order.
    EXPECT_THAT(placedLayers(atlases, 0), ElementsAre(3, 5, 4, 2));
    EXPECT_EQ(std::get<LayerChunk>(chunks[1]).texture.size(), 163720);
    EXPECT_TRUE(std::get<LayerChunk>(chunks[2]).texture.isEmpty());
    EXPECT_EQ(std::get<DepthChunk>(chunks[6]).layer, 1);

    const AtlasChunk::Atlas& atlas = atlases.atlases[0];
    EXPECT_EQ(std::pair(atlas.w, atlas.h), std::pair(4096, 64));
    // Layer 4, the third one placed: layer 3 takes columns 2 to 7 and layer 5 takes 11 to 16, so
    // it starts at 20.
    const auto& placement = atlases.placements[2];
    EXPECT_EQ(std::pair(placement.left * 4096, placement.right * 4096), std::pair(20., 25.));
    EXPECT_EQ(std::pair(placement.top * 64, placement.bottom * 64), std::pair(2., 22.));
    EXPECT_TRUE(placement.hasDepth);
    const auto at = [](const QByteArray& bytes, int x, int y) { return bytes[4 * (y * 4096 + x)]; };
    EXPECT_EQ(at(atlas.color, 20, 2), 4);
    // Column 19 is in the gap before layer 4, while (24, 21) below is its last pixel.
    EXPECT_EQ(at(atlas.color, 19, 2), 0);
    EXPECT_EQ(at(atlas.color, 24, 21), 4);
    EXPECT_EQ(at(atlas.depth, 20, 2), 'n');
    // Layer 3 lies here and has no normal map, so its place in the depth picture stays zero.
    EXPECT_EQ(at(atlas.depth, 2, 2), 0);

    // 3000 and 2000 rows don't go into one atlas. The small third layer follows the second into
    // the new one.
    std::vector<RuntimeChunk> full{layer(1, 4092, 3000), layer(2, 4092, 2000), layer(3, 10, 10)};
    packAtlases(full);
    const auto& two = std::get<AtlasChunk>(full[3]);
    EXPECT_THAT(placedLayers(two, 1), ElementsAre(2, 3));
    EXPECT_TRUE(two.atlases[1].depth.isEmpty());

    // A layer without pixels isn't placed, and no empty atlas chunk is added.
    std::vector<RuntimeChunk> none{DocChunk{}, layer(1, 0, 0)};
    packAtlases(none);
    EXPECT_EQ(none.size(), 2u);
}

TEST(ResampleBilinear, CutsAPartOutOfAPicture) {
    QImage picture(2, 1, QImage::Format_RGBA8888);
    // The alphas differ so that weighting colours by alpha would show: the 25 and 75 expected
    // below would then come out otherwise.
    picture.setPixelColor(0, 0, QColor(0, 10, 255, 0));
    picture.setPixelColor(1, 0, QColor(100, 30, 255, 200));
    const auto reds = [&](QRectF area, int columns) {
        const QByteArray rgba = resampleBilinear(picture, area, {columns, 1});
        std::vector<int> values;
        for (qsizetype i = 0; i < rgba.size(); i += 4) values.push_back(uchar(rgba[i]));
        return values;
    };
    EXPECT_THAT(reds({0, 0, 1, 1}, 2), ElementsAre(0, 100));
    EXPECT_THAT(reds({0, 0, 1, 1}, 4), ElementsAre(0, 25, 75, 100));
    // The middle of the half that starts at 0.25 is 0.5 * 2 - 0.5 = 0.5, halfway between 0 and
    // 100.
    EXPECT_THAT(reds({0.25, 0, 0.5, 1}, 1), ElementsAre(50));
    EXPECT_THAT(reds({-2, 0, 1, 1}, 1), ElementsAre(0));
    EXPECT_THAT(reds({qQNaN(), 0, 1, 1}, 1), ElementsAre(100));
    EXPECT_THROW(resampleBilinear(QImage(), {0, 0, 1, 1}, {1, 1}), std::invalid_argument);
}

}  // namespace quillo
