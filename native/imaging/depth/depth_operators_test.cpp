/*
 * Checks the building blocks of a depth bake on inputs small enough to work out by hand. Helpers
 * make square masks, fields that rise evenly to the right and fields from listed values, and the
 * tests compare whole results or chosen pixels. They go from fitting and statistics over masks,
 * filling and resizing to normals and the final RGBA bytes. Many cases exist for the borders:
 * empty masks, canvas edges, leftover pixels and limits.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <numeric>

#include "native/imaging/depth/depth_picture.h"
#include "native/imaging/depth/field_filters.h"
#include "native/imaging/depth/resample.h"
#include "native/imaging/depth/statistics.h"

namespace Vantor::Depth {

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::FloatNear;
using testing::Pointwise;

struct Rect {
    std::int32_t left, top, right, bottom;  // the last two lie outside
};

// Makes a mask of size by size pixels in which the rectangle is set.
DepthMask maskOf(std::int32_t size, Rect set) {
    DepthMask mask(size, size);
    for (std::int32_t y = set.top; y < set.bottom; ++y) {
        for (std::int32_t x = set.left; x < set.right; ++x) mask.bytes[static_cast<std::size_t>(y * size + x)] = 1;
    }
    return mask;
}

// Every row holds 0, slope, 2 * slope and so on; i % width is the column.
Field rising(std::int32_t width, std::int32_t height, float slope) {
    Field field(width, height);
    for (std::size_t i = 0; i < field.values.size(); ++i) field.values[i] = slope * static_cast<float>(i % width);
    return field;
}

// The height follows from the number of values, which should be a multiple of the width.
Field fieldOf(std::int32_t width, const std::vector<float>& values) {
    Field field(width, static_cast<std::int32_t>(values.size()) / width);
    field.values.assign(values.begin(), values.end());
    return field;
}

// x runs through 0..99, y is given per case; the mask covers the first `pixels`.
TEST(FitDepthAffine, KnowsTheScaleAndNeverTurnsDepthUpsideDown) {
    struct Case {
        float slope, offset;
        std::size_t pixels;
        float scale, shift;
    };
    // The first case recovers y = 2x + 3. With 63 pixels there are too few to fit, so the answer
    // is scale 1 and offset 0. In the third, y falls as x rises; the scale stays 1 and the offset
    // is the difference of the means, -49.5 - 49.5 = -99.
    for (const Case& c : {Case{2, 3, 100, 2, 3}, Case{2, 3, 63, 1, 0}, Case{-1, 0, 100, 1, -99}}) {
        Field x(10, 10), y(10, 10);
        DepthMask mask(10, 10);
        std::iota(x.values.begin(), x.values.end(), 0.0f);
        for (std::size_t i = 0; i < 100; ++i) y.values[i] = c.slope * x.values[i] + c.offset;
        std::fill_n(mask.bytes.begin(), c.pixels, std::uint8_t{1});
        const DepthAffine fit = fitDepthAffine(x, y, mask, 0.1f);
        EXPECT_FLOAT_EQ(fit.scale, c.scale);
        EXPECT_FLOAT_EQ(fit.offset, c.shift);
    }
}

TEST(FitDepthAffine, LeavesOutWhatFitsWorst) {
    Field x(10, 10), y(10, 10);
    std::iota(x.values.begin(), x.values.end(), 0.0f);
    for (std::size_t i = 0; i < 100; ++i) y.values[i] = 2 * x.values[i] + 3;
    // Five of the hundred pixels are spoiled. A plain fit through all of them would be pulled far
    // off 2 and 3.
    for (std::size_t i = 45; i < 50; ++i) y.values[i] = 5000;
    const DepthAffine fit = fitDepthAffine(x, y, DepthMask(10, 10, true), 0.1f);
    EXPECT_FLOAT_EQ(fit.scale, 2);
    EXPECT_NEAR(fit.offset, 3, 1e-4);
}

TEST(FitLeastSquares, OnlyShiftsWhenAllXAreEqual) {
    const std::vector<double> x{4, 4, 4}, y{1, 2, 6};
    // Equal x values give no slope, so it is set to 1 and the means decide the offset: 3 - 4 = -1.
    const Line line = fitLeastSquares(x, y);
    EXPECT_EQ(line.slope, 1);
    EXPECT_EQ(line.offset, -1);
}

TEST(PercentileOf, LiesBetweenNeighbours) {
    const auto percentile = [](std::vector<float> values, float percent) { return percentileOf(values, percent); };
    // Sorted, the values are 1, 2, 3, 4 at positions 0 to 3. 50 percent falls on position 1.5,
    // which gives 2.5, and 0.5 percent on 0.015, which gives 1.015. No values give 0.
    EXPECT_FLOAT_EQ(percentile({3, 1, 4, 2}, 50), 2.5f);
    EXPECT_FLOAT_EQ(percentile({3, 1, 4, 2}, 0.5f), 1.015f);
    EXPECT_FLOAT_EQ(percentile({3, 1, 4, 2}, 100), 4);
    EXPECT_FLOAT_EQ(percentile({}, 50), 0);
}

TEST(ErodeMask, WrapsAroundTheCanvas) {
    const DepthMask block = maskOf(10, {4, 4, 7, 7}), band = maskOf(10, {0, 3, 10, 7});
    // The block of 3 by 3 keeps its middle after one pass and nothing after two. The band touches
    // both sides of the canvas, where its ends are neighbours of each other, so it loses rows 3
    // and 6 but no columns.
    EXPECT_EQ(erodeMask(block, 1).bytes, maskOf(10, {5, 5, 6, 6}).bytes);
    EXPECT_EQ(erodeMask(block, 2).setCount(), 0u);
    EXPECT_EQ(erodeMask(band, 1).bytes, maskOf(10, {0, 4, 10, 6}).bytes);
    EXPECT_EQ(erodeMask(block, 0).bytes, block.bytes);
}

TEST(DilateMask, StopsAtTheEdge) {
    // The corner grows to the right and downwards; the opposite edges stay clear.
    EXPECT_THAT(dilateMask(maskOf(3, {0, 0, 1, 1}), 1).bytes, ElementsAre(1, 1, 0, 1, 0, 0, 0, 0, 0));
}

TEST(GrowFillMasked, GivesEachRingTheMeanOfItsKnownNeighbours) {
    Field field(5, 5, -1);
    DepthMask mask = maskOf(5, {2, 2, 3, 3});
    // Index 12 is the middle of the 5 by 5 field. One pass reaches 7, 11, 13 and 17, and pixels
    // not reached keep their -1.
    field.values[12] = 5;
    growFillMasked(field, mask, 1);
    EXPECT_THAT(mask.bytes,
                ElementsAreArray({0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 1, 1, 1, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0}));
    for (std::size_t i = 0; i < 25; ++i) EXPECT_EQ(field.values[i], mask.bytes[i] ? 5 : -1);

    // Two known ends of a row that wraps around: the pixel between them first, then nothing is left.
    Field row = fieldOf(5, {1, 0, 0, 0, 3});
    // The first pass gives pixel 1 the value 1 and pixel 3 the value 3, the second gives the
    // middle their mean, 2. If a pass used values it had just written, the middle would take 1
    // from its left side alone. Further passes find nothing to fill.
    DepthMask ends(5, 1);
    ends.bytes = {1, 0, 0, 0, 1};
    growFillMasked(row, ends, 9);
    EXPECT_THAT(row.values, ElementsAre(1, 1, 2, 3, 3));
    EXPECT_TRUE(ends.isFull());
}

TEST(BoxDownsampleField, IgnoresWhatIsLeftOver) {
    // Of 5 by 3 pixels, cells of 2 cover the first four columns and two rows. The means are (1 + 2
    // + 5 + 6) / 4 = 3.5 and (3 + 4 + 7 + 8) / 4 = 5.5; the nines do not count.
    const Field small = boxDownsampleField(fieldOf(5, {1, 2, 3, 4, 9, 5, 6, 7, 8, 9, 9, 9, 9, 9, 9}), 2);
    EXPECT_TRUE(small.hasSize(2, 1));
    EXPECT_THAT(small.values, ElementsAre(3.5f, 5.5f));
}

TEST(FillOutsideMask, KeepsTheKnownAndContinuesIt) {
    const Field field = rising(16, 16, 1);
    // A full mask gives the field back exactly, and with nothing known the result is 0 everywhere.
    EXPECT_EQ(fillOutsideMask(field, DepthMask(16, 16, true), 4, 10).values, field.values);
    EXPECT_THAT(fillOutsideMask(field, DepthMask(16, 16), 4, 10).values, Each(0.0f));

    // Columns 0 to 7 are known. In cells of 4 their means are 1.5 and 5.5, and what is continued
    // from them has to stay between these two.
    const DepthMask half = maskOf(16, {0, 0, 8, 16});
    const Field filled = fillOutsideMask(field, half, 4, 240);
    for (std::size_t i = 0; i < filled.values.size(); ++i) {
        if (half.bytes[i]) EXPECT_EQ(filled.values[i], field.values[i]);
        else EXPECT_THAT(filled.values[i], testing::AllOf(testing::Ge(1.5f), testing::Le(5.5f)));
    }
}

TEST(MedianFilterMasked, TakesTheUpperOfTwoMiddleValues) {
    Field field = fieldOf(3, {1, 7, 5, 7, 2, 7, 7, 7, 9});
    DepthMask mask(3, 3);
    mask.bytes = {1, 0, 1, 0, 1, 0, 0, 0, 1};
    const Field filtered = medianFilterMasked(field, mask, 1);
    // The set pixels around the middle hold 1, 2, 5 and 9. Of the two middle values, 2 and 5, the
    // upper one is taken. Pixel 1 is not set and keeps its 7, and a radius of 0 changes nothing.
    EXPECT_EQ(filtered.values[4], 5);
    EXPECT_EQ(filtered.values[1], 7);
    EXPECT_EQ(medianFilterMasked(field, mask, 0).values, field.values);
}

TEST(VisibleLayerParts, HideWhatLiesBelow) {
    const std::vector<DepthMask> masks{maskOf(4, {0, 0, 3, 3}), maskOf(4, {0, 0, 3, 3}), maskOf(4, {2, 0, 4, 4})};
    const std::vector<DepthMask> parts = visibleLayerParts(masks);
    // Masks 0 and 1 are equal, so the upper one hides the lower completely. The topmost covers
    // columns 2 and 3 and leaves columns 0 and 1 of mask 1 visible.
    EXPECT_EQ(parts[0].setCount(), 0u);
    EXPECT_EQ(parts[1].bytes, maskOf(4, {0, 0, 2, 3}).bytes);
    EXPECT_EQ(parts[2].bytes, masks[2].bytes);
}

TEST(ResizeField, AveragesWhenShrinkingAndJoinsWhenGrowing) {
    // The outputs' middles fall at -0.25, 0.25, 0.75 and 1.25 between the two inputs; positions
    // outside take the end value.
    EXPECT_THAT(resizeField(fieldOf(2, {0, 4}), 4, 1).values, ElementsAre(0, 1, 3, 4));
    // Weights 1/4, 3/4, 3/4, 1/4 around each output's middle, less what lies outside.
    EXPECT_THAT(resizeField(fieldOf(4, {0, 1, 2, 3}), 2, 1).values,
                Pointwise(FloatNear(1e-6f), {(0.75f + 0.5f) / 1.75f, (0.25f + 1.5f + 2.25f) / 1.75f}));
    // A flat field must stay flat, which holds only if the weights are made to sum to 1 at the
    // edges as well.
    EXPECT_THAT(resizeField(Field(7, 5, 2.5f), 13, 3).values, Each(FloatNear(2.5f, 1e-6f)));
}

TEST(ResizeRgb8, OvershootsLikeACubicAndKeepsFlatColor) {
    const std::vector<std::uint8_t> flat(7 * 7 * 3, 128);
    EXPECT_THAT(resizeRgb8(flat, 7, 7, 4, 9), Each(128));
    // An edge from 100 to 200 at twice the size.
    std::vector<std::uint8_t> edge;
    for (const int value : {100, 100, 200, 200}) edge.insert(edge.end(), 3, static_cast<std::uint8_t>(value));
    const Pixels<std::uint8_t> wide = resizeRgb8(edge, 4, 1, 8, 1);
    std::vector<int> red;
    for (std::size_t i = 0; i < wide.size(); i += 3) red.push_back(wide[i]);
    // The result dips to 93 before the edge and rises to 207 after it. Values mirrored around the
    // edge add up to 300, such as 120 and 180.
    EXPECT_THAT(red, ElementsAre(100, 98, 93, 120, 180, 207, 202, 200));
}

TEST(NormalsFromDepth, LeanWithTheSlope) {
    // Equal depth everywhere gives normals of (0, 0, 1).
    EXPECT_THAT(normalsFromDepth(Field(4, 4, 0.3f), 8, 3, 0.12f, 0.25f, 0.4f), ElementsAreArray([] {
                    std::vector<float> flat;
                    for (int i = 0; i < 16; ++i) flat.insert(flat.end(), {0, 0, 1});
                    return flat;
                }()));

    // Returns the normal of pixel 40, the middle of 9 by 9, whose neighbours on both sides lie on
    // the canvas.
    const auto middle = [](float slope, float knee, float limit) {
        const NormalMap normals = normalsFromDepth(rising(9, 9, slope), 1, 1, 0.12f, knee, limit);
        return std::vector<float>(normals.begin() + 40 * 3, normals.begin() + 41 * 3);
    };
    const auto leaning = [](float slope) {
        const float length = std::hypot(slope, 0.12f);
        return std::vector<float>{-slope / length, 0, 0.12f / length};
    };
    // A rise of 0.5 per pixel measured from one neighbour to the other gives 1.0. Past the knee
    // this becomes 0.25 + 0.15 * tanh((1 - 0.25) / 0.15), just below the limit of 0.4.
    const float steep = 0.25f + 0.15f * std::tanh(5.0f);
    // 0.1 per pixel gives 0.2 over both neighbours, which is below the knee and stays as it is.
    EXPECT_THAT(middle(0.1f, 0.25f, 0.4f), Pointwise(FloatNear(1e-5f), leaning(0.2f)));
    EXPECT_THAT(middle(0.5f, 0.25f, 0.4f), Pointwise(FloatNear(1e-5f), leaning(steep)));
    // When knee and limit are equal there is no room to compress into, and the slope of 1.0 goes
    // through unchanged.
    EXPECT_THAT(middle(0.5f, 0.25f, 0.25f), Pointwise(FloatNear(1e-5f), leaning(1.0f)));
}

// Art that the canvas cuts off goes on there: neither the far side nor a rim of its own bends it.
TEST(NormalsFromDepth, KeepTheirSlopeAtTheEdgeOfTheCanvas) {
    // With a step of 8 the depth differs by 16 * 0.01 = 0.16 between the two sides. The knee of 9
    // lies far above, so nothing is compressed.
    NormalMap normals = normalsFromDepth(rising(40, 40, 0.01f), 8, 1, 0.12f, 9, 1);
    flattenNormalsAtRim(normals, maskOf(40, {0, 20, 40, 40}), 2);
    // These pixels lie in the left column, inside, in the last row and in the last corner. The
    // mask's only true rim is row 20, too far away for a fade of 2 pixels.
    for (const std::size_t pixel : {30u * 40, 30u * 40 + 20, 39u * 40 + 5, 40u * 40 - 1}) {
        EXPECT_NEAR(normals[pixel * 3] / normals[pixel * 3 + 2], -0.16f / 0.12f, 1e-3) << pixel;
        EXPECT_NEAR(normals[pixel * 3 + 1], 0, 1e-6) << pixel;
    }
}

TEST(FlattenNormalsAtRim, FadesInwards) {
    const DepthMask square = maskOf(40, {5, 5, 35, 35});
    NormalMap normals(40 * 40 * 3, 0.0f);
    // Leans by 0.6 / 0.8 = 0.75, the value to be found again where the fade has ended.
    for (std::size_t i = 0; i < normals.size(); i += 3) normals[i] = 0.6f, normals[i + 2] = 0.8f;
    flattenNormalsAtRim(normals, square, 8);
    const auto lean = [&](std::size_t x) { return normals[(20 * 40 + x) * 3] / normals[(20 * 40 + x) * 3 + 2]; };
    EXPECT_EQ(lean(0), 0);
    EXPECT_EQ(lean(5), 0);
    // The outermost set column, 5, is flat and each step inwards adds an eighth. Column 6 mixes
    // 1/8 of the leaning normal with 7/8 of (0, 0, 1), column 12 the other way round, and column
    // 13 is untouched.
    EXPECT_FLOAT_EQ(lean(6), 0.125f * 0.6f / (0.125f * 0.8f + 0.875f));
    EXPECT_FLOAT_EQ(lean(12), 0.875f * 0.6f / (0.875f * 0.8f + 0.125f));
    EXPECT_FLOAT_EQ(lean(13), 0.75f);
}

TEST(BlurNormalsMasked, TakesTheMeanOfSetPixelsOnly) {
    NormalMap normals;
    for (int i = 0; i < 9; ++i) normals.insert(normals.end(), {i == 4 ? 0.6f : 0.0f, 0, i == 4 ? 0.8f : 1.0f});
    const NormalMap before = normals;
    // The middle is the only set pixel, so its mean is itself, although the radius reaches past
    // the whole picture.
    blurNormalsMasked(normals, maskOf(3, {1, 1, 2, 2}), 4);
    EXPECT_THAT(normals, Pointwise(FloatNear(1e-6f), before));

    // Pixels 4 and 5 are now set. Their normals (0.6, 0, 0.8) and (0, 0, 1) average to (0.3, 0,
    // 0.9), which is brought back to length 1. Pixel 3 is not set and keeps its normal.
    blurNormalsMasked(normals, maskOf(3, {1, 1, 3, 2}), 1);
    const float length = std::hypot(0.3f, 0.9f);
    for (const std::size_t pixel : {4u, 5u}) {
        EXPECT_NEAR(normals[pixel * 3], 0.3f / length, 1e-6);
        EXPECT_NEAR(normals[pixel * 3 + 2], 0.9f / length, 1e-6);
    }
    EXPECT_EQ(normals[3 * 3 + 2], 1);
}

// Which bytes a depth gives, and how far a composite's normals reach.
TEST(EncodeDepthRgba, HoldsNormalsAndDepth) {
    const DepthMask all(4, 1, true);
    Field depth(4, 1);
    // In the range 0 to 1 these depths become the alpha bytes 0, 127, 255 and 255; what lies
    // outside is clamped. A normal's component of -1, 0 or 1 becomes 0, 127 or 255.
    depth.values = {-1, 0.5f, 1, 9};
    const Pixels<std::uint8_t> picture = encodeDepthRgba(
        depth, all, all, NormalMap{0, 0, 1, 1, 0, 0, 0, -1, 0, 0, 0, 1}, 0, 1, {}, DepthPictureKind::Composite);
    EXPECT_THAT(picture, ElementsAre(127, 127, 255, 0, 255, 127, 127, 127, 127, 0, 127, 255, 127, 127, 255, 255));

    DepthBakeParams params;
    params.erodePasses = 1;
    params.extendPasses = 2;
    // One set pixel in the corner, with 1 pass to erode and 2 to extend. Its normals show up to
    // three pixels away: column 3 has them and column 4 is flat. Column 13 is three pixels to the
    // left across the canvas' edge and has them too.
    const DepthMask corner = maskOf(16, {0, 0, 1, 1});
    NormalMap sideways(16 * 16 * 3, 0.0f);
    for (std::size_t i = 0; i < sideways.size(); i += 3) sideways[i] = 1;
    const Pixels<std::uint8_t> layer =
        encodeDepthRgba(Field(16, 16), corner, corner, sideways, 0, 1, params, DepthPictureKind::Layer);
    EXPECT_EQ(layer[3 * 4], 255);
    EXPECT_EQ(layer[4 * 4], 127);
    EXPECT_EQ(layer[13 * 4], 255);
}

TEST(EncodeDepthRgba, BlursLargeLayersOnly) {
    // A ridge of leaning normals: blurring spreads it.
    NormalMap ridge(40 * 40 * 3, 0.0f);
    // Normals lean fully to the right in column 10 and point straight up elsewhere.
    for (std::size_t i = 0; i < ridge.size() / 3; ++i) ridge[i * 3 + (i % 40 == 10 ? 0 : 2)] = 1;
    for (const std::int32_t missing : {0, 1}) {
        DepthMask layer = maskOf(40, {2, 2, 20, 20});
        // Clears one corner in the second round, so the layer has 323 pixels and no longer 324,
        // which is enough to turn the blur off.
        layer.bytes[2 * 40 + 2] = missing == 0;
        ASSERT_EQ(layer.setCount(), 324u - missing);
        const Pixels<std::uint8_t> picture =
            encodeDepthRgba(Field(40, 40), layer, layer, ridge, 0, 1, {}, DepthPictureKind::Layer);
        // Column 12 is two pixels from the ridge, within the default blur radius of 4. Its red
        // byte rises above the flat 127 only if the normals were blurred.
        EXPECT_EQ(picture[(10 * 40 + 12) * 4] > 127, missing == 0);
    }
}

}  // namespace

}  // namespace Vantor::Depth
