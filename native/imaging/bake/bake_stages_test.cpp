/*
 * Runs whole bakes on small canvases and compares ranges, messages and progress reports, then
 * checks that a PictureShelf returns its pictures unchanged. Most bakes use layers made of full
 * columns and depths that rise by a fixed step per column, so an expected depth can be read off a
 * column number. runBakeStages() takes its input by value, which lets a test change the same input
 * and bake it again.
 */
#include "native/imaging/bake/bake_stages.h"

#include <gmock/gmock.h>

#include <numeric>

namespace Vantor::Depth {

namespace {

using testing::Each;
using testing::ElementsAre;

constexpr std::int32_t kSide = 32;

// Covers the columns from "from" up to but not including "to"; equal bounds give an empty mask.
DepthMask columns(std::int32_t from, std::int32_t to) {
    DepthMask mask(kSide, kSide);
    for (std::size_t i = 0; i < mask.bytes.size(); ++i) {
        const auto x = static_cast<std::int32_t>(i % kSide);
        mask.bytes[i] = x >= from && x < to;
    }
    return mask;
}

Field rising(float from, float step) {
    Field field(kSide, kSide);
    for (std::size_t i = 0; i < field.values.size(); ++i) field.values[i] = from + step * static_cast<float>(i % kSide);
    return field;
}

// All layers are visible in the one composite, in the order given, and its depth at a pixel is the
// column number.
DepthBakeInput oneComposite(std::vector<PackedMask> layers) {
    DepthBakeInput input;
    input.width = input.height = kSide;
    input.visibleLayers = {{}};
    for (std::size_t i = 0; i < layers.size(); ++i) input.visibleLayers[0].push_back(static_cast<std::int32_t>(i));
    input.layerMasks = std::move(layers);
    input.compositeDepths = {rising(0, 1)};
    input.compositeMasks = {DepthMask(kSide, kSide, true)};
    return input;
}

TEST(BakeStages, RefuseWhatCannotBeBaked) {
    // Two depths and two visibility sets, but a single mask.
    DepthBakeInput noMask = oneComposite({columns(0, 4)});
    noMask.compositeDepths.push_back(rising(0, 1));
    noMask.visibleLayers.push_back({0});
    for (const DepthBakeInput& input : {DepthBakeInput(), noMask}) {
        EXPECT_EQ(runBakeStages(input).errorText,
                  "bake needs at least one composite, with a mask and a visibility set each");
    }
    // This input passes the check of the counts and fails later, when no layer has supplied a
    // sample.
    EXPECT_EQ(runBakeStages(oneComposite({columns(0, 0)})).errorText,
              "No layer had any pixels, so there is nothing to set the depth range from.");
}

// The upper layer hides half of the lower one in the first view and nothing in the second, whose scale differs.
TEST(BakeStages, TakeALayersDepthFromTheViewThatShowsMostOfIt) {
    // Layer 0 has 24 columns, of which layer 1 covers 16 to 27, so the first view shows just 12 of
    // them. The added view shows all 24.
    DepthBakeInput input = oneComposite({columns(4, 28), columns(16, 30)});
    input.params.erodePasses = 0;
    input.visibleLayers[0].insert(input.visibleLayers[0].end(), {-1, 2});  // no such layers
    // 50 + 2x has to be brought back to x before the ranges below can come out as 4 and 27.
    input.compositeDepths.push_back(rising(50, 2));
    input.compositeMasks.push_back(DepthMask(kSide, kSide, true));
    input.visibleLayers.push_back({0});
    std::vector<std::int32_t> asked;
    input.layerDepth = [&](std::int32_t layer) {
        asked.push_back(layer);
        return std::make_shared<const DepthEstimate>(rising(7, 3), kSide, kSide);
    };

    const DepthBakeResult both = runBakeStages(input);
    // The chosen view hides nothing of either layer, so the model is not asked.
    EXPECT_THAT(asked, ElementsAre());
    EXPECT_NEAR(both.layerRanges[0].low, 4, 1e-3);
    EXPECT_NEAR(both.layerRanges[0].high, 27, 1e-3);

    // With the first view alone, the model tells what the hidden half is like.
    input.compositeDepths.pop_back();
    input.compositeMasks.pop_back();
    input.visibleLayers.pop_back();
    const DepthBakeResult first = runBakeStages(input);
    // Layer 1 lies on top and is fully visible, so the question concerns layer 0 alone. The
    // model's 7 + 3x is on yet another scale; that the range is still 4 to 27 shows that it was
    // fitted to the composite.
    EXPECT_THAT(asked, ElementsAre(0));
    EXPECT_NEAR(first.layerRanges[0].low, 4, 1e-3);
    EXPECT_NEAR(first.layerRanges[0].high, 27, 1e-3);
}

TEST(BakeStages, SetTheRangeWithoutBackgrounds) {
    // The only layer fills the canvas, so there is nothing else to take the range from.
    const DepthBakeResult whole = runBakeStages(oneComposite({columns(0, 32)}));
    EXPECT_NEAR(whole.range.high, 31, 1e-3);
    // The second layer covers an eighth of the canvas and sets the range alone, with its depths 8
    // to 11.
    const DepthBakeResult part = runBakeStages(oneComposite({columns(0, 32), columns(8, 12)}));
    EXPECT_NEAR(part.range.low, 8, 1e-3);
    EXPECT_NEAR(part.range.high, 11, 1e-3);
    // The layers span 31 and 3, so the median is 17, and 17 * 256 / 3 is about 1450.7 levels.
    EXPECT_NEAR(part.medianLevels, (31 + 3) / 2.0 * 256 / 3, 0.1);
}

// Of more than 20000 pixels a fixed choice of 20000 counts. All 40000 would give 199.995 and 39799.004.
TEST(BakeStages, ChooseTheSameSamplesEveryTime) {
    DepthBakeInput input;
    input.width = input.height = 200;
    input.layerMasks = {DepthMask(200, 200, true)};
    // With an empty composite mask there are no composite depths to limit the range, so the
    // samples alone decide it.
    input.compositeMasks = {DepthMask(200, 200)};
    input.compositeDepths = {Field(200, 200)};
    input.visibleLayers = {{0}};
    for (std::size_t i = 0; i < 40000; ++i) {
        // 7919 and 40000 have no common factor, so each number from 0 to 39999 occurs exactly
        // once, in scattered order.
        input.compositeDepths[0].values[i] = static_cast<float>(i * 7919 % 40000);
    }
    const DepthBakeResult result = runBakeStages(input);
    // These figures depend on the seed, the way of drawing and the number of samples; a change to
    // one of them is expected to move them.
    EXPECT_FLOAT_EQ(result.range.low, 202.97f);
    EXPECT_FLOAT_EQ(result.range.high, 39812.0117f);
}

TEST(BakeStages, ReportWhatTheyAreAt) {
    // The second layer is empty, yet it counts in the totals and is reported in both layer stages.
    DepthBakeInput input = oneComposite({columns(0, 4), columns(0, 0)});
    std::vector<std::string> reports;
    input.progress = [&](std::int32_t done, std::int32_t total, const std::string& stage) {
        reports.push_back(stage + " " + std::to_string(done) + "/" + std::to_string(total));
    };
    runBakeStages(input);
    EXPECT_THAT(reports, ElementsAre("calibrating layers 0/2", "calibrating layers 1/2", "composite normals 0/1",
                                     "encoding layers 0/2", "encoding layers 1/2", "done 2/2"));
}

TEST(PictureShelf, GivesBackExactlyWhatItGot) {
    constexpr std::int32_t kWidth = 300, kHeight = 200;
    // The copies are taken while smooth is still all zero, so spot and nothing start out blank.
    std::vector<std::uint8_t> smooth(kWidth * kHeight * 4), noise = smooth, spot = smooth;
    const std::vector<std::uint8_t> nothing = smooth;
    std::uint32_t random = 1;
    for (std::size_t i = 0; i < smooth.size(); ++i) {
        smooth[i] = static_cast<std::uint8_t>(i / 4 % kWidth / 3 + i % 4);
        // The multiplication wraps at 2^32, and the top byte is used.
        noise[i] = static_cast<std::uint8_t>((random = random * 1664525 + 1013904223) >> 24);
    }
    // Two lone bytes in an otherwise blank picture: one in the last column of row 100, the other
    // in row 120, in different channels.
    spot[(100 * kWidth + 299) * 4 + 1] = 9;
    spot[(120 * kWidth + 7) * 4 + 3] = 8;

    for (const std::size_t room : {PictureShelf::kUsualRoom, std::size_t{0}}) {
        PictureShelf shelf(kWidth, kHeight, room);
        const std::vector<std::vector<std::uint8_t>> pictures{smooth, noise, spot, nothing};
        for (const auto& picture : pictures) shelf.add(picture.data());
        for (std::size_t i = 0; i < pictures.size(); ++i) {
            const auto picture = shelf.picture(i);
            EXPECT_TRUE(std::equal(picture.begin(), picture.end(), pictures[i].begin(), pictures[i].end())) << i;
        }
        // Four pictures hold 960000 bytes unpacked. The limit is 264000 without room and 528000
        // with the usual room, so the three plainer pictures must take very little beside the
        // noise.
        EXPECT_LT(shelf.bytesHeld(), noise.size() * (room == 0 ? 11 : 22) / 10);
    }
}

}  // namespace

}  // namespace Vantor::Depth
