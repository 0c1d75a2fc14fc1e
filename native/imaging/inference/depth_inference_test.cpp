/*
 * Runs DepthInference on tiny ONNX models built by the tests, so the expected depths can be worked
 * out by hand. The brightness model answers with the mean of a pixel's three normalised colours,
 * which brightness computes separately for comparison. The tests follow a picture through
 * letterbox, scaling and model back to its own size, and then cover failures, the fallback to the
 * CPU and the cache. DepthCache::instance() is shared between tests and models, so a test that
 * relies on its content clears it first.
 */
#include "native/imaging/inference/depth_inference.h"

#include <gmock/gmock.h>

#include "native/imaging/inference/depth_cache.h"
#include "native/imaging/inference/letterbox.h"
#include "native/imaging/inference/onnx_model_testing.h"

namespace Vantor::Depth {

namespace {

using testing::Each;
using testing::FloatNear;

// Repeats the normalisation of colorPlanes with its own constants, so a change to only one of the
// two shows up.
float brightness(int red, int green, int blue) {
    return ((red / 255.0f - 0.485f) / 0.229f + (green / 255.0f - 0.456f) / 0.224f + (blue / 255.0f - 0.406f) / 0.225f) /
           3;
}

std::vector<std::uint8_t> flat(std::size_t pixels, std::vector<std::uint8_t> color) {
    std::vector<std::uint8_t> picture;
    for (std::size_t i = 0; i < pixels; ++i) picture.insert(picture.end(), color.begin(), color.end());
    return picture;
}

TEST(DepthInference, ReadsTheModelsInputSide) {
    // A stated side of 0 stands for a model without a fixed size, for which the default of 518
    // remains.
    for (const auto& [stated, side] : {std::pair{504, 504}, std::pair{0, 518}}) {
        const ModelFile file(brightnessModel(stated));
        DepthInference model;
        ASSERT_EQ(model.load(file.path, false), "");
        EXPECT_EQ(model.inputSide(), side);
        EXPECT_EQ(model.provider(), "CPUExecutionProvider");
        EXPECT_THAT(model.identity(), testing::StartsWith(file.path.string() + "|"));
    }
}

TEST(DepthInference, GivesTheModelsOwnValuesAtThePicturesSize) {
    const ModelFile file(brightnessModel(6));
    DepthInference model;
    ASSERT_EQ(model.load(file.path, false), "");

    // As large as the model's input: every pixel comes out as it went in.
    std::vector<std::uint8_t> picture;
    // Values run from 0 to 214 in steps of two, so every channel of every pixel differs and a
    // swapped row, column or colour would show.
    for (int i = 0; i < 36 * 3; ++i) picture.push_back(static_cast<std::uint8_t>(i * 2));
    const Field exact = model.infer(picture, 6, 6);
    ASSERT_TRUE(exact.hasSize(6, 6));
    for (std::size_t i = 0; i < 36; ++i) {
        EXPECT_NEAR(exact.values[i], brightness(picture[i * 3], picture[i * 3 + 1], picture[i * 3 + 2]), 1e-5);
    }

    // None of the grey around it is left.
    const Field wide = model.infer(flat(6 * 3, {255, 255, 255}), 6, 3);
    ASSERT_TRUE(wide.hasSize(6, 3));
    // The picture fills only three of the square's six rows. Any grey border left in the result
    // would pull values below those of white.
    EXPECT_THAT(wide.values, Each(FloatNear(brightness(255, 255, 255), 1e-5f)));

    // A width of 0 ends in an empty field before any pixel is read.
    EXPECT_TRUE(model.infer({}, 0, 4).empty());
}

TEST(Letterbox, LeavesTheOddPixelBelowAndToTheRight) {
    for (const auto& [width, height, left, top] :
         {std::array{300, 200, 0, 50}, std::array{301, 200, 0, 50}, std::array{200, 301, 50, 0}}) {
        // For 301 by 200 there are 101 spare rows: 50 go above the picture and 51 below.
        const Letterbox box(width, height);
        EXPECT_EQ(box.left, left);
        EXPECT_EQ(box.top, top);
    }
}

TEST(DepthInference, SaysWhyItFails) {
    std::string error;
    EXPECT_TRUE(DepthInference().infer(flat(4, {1, 2, 3}), 2, 2, &error).empty());
    EXPECT_EQ(error, "no model loaded");

    EXPECT_NE(DepthInference().load("/nowhere/model.onnx", false), "");
    const ModelFile noModel("no model at all");
    EXPECT_NE(DepthInference().load(noModel.path, false), "");

    struct Case {
        const char* operation;
        std::vector<OnnxMessage> attributes;
    };
    // Not a number; a single value without rows and columns.
    for (const Case& c : {Case{"Log", {}}, Case{"ReduceMean", {onnxInt("keepdims", 0)}}}) {
        // Both models load and fail only when run. Black normalises to values below zero, such as
        // -2.1 for red, whose logarithm is NaN; the mean without kept dimensions has no shape to
        // take rows and columns from.
        const ModelFile file(onnxModel(4, {onnxNode(c.operation, {"picture"}, "depth", c.attributes)}));
        DepthInference model;
        ASSERT_EQ(model.load(file.path, false), "");
        error.clear();
        EXPECT_TRUE(model.infer(flat(4, {0, 0, 0}), 2, 2, &error).empty());
        EXPECT_NE(error, "");
    }
}

TEST(DepthInference, RunsOnTheProcessorWithoutAGpu) {
    const ModelFile file(brightnessModel(4));
    DepthInference model;
    testing::internal::CaptureStderr();
    // Falling back still counts as success, and the reason goes to stderr only. The test expects a
    // machine on which the DirectML session can't be opened.
    ASSERT_EQ(model.load(file.path, true), "");
    EXPECT_THAT(
        testing::internal::GetCapturedStderr(),
        testing::AllOf(testing::StartsWith("[Depth] DirectML unavailable ("), testing::EndsWith("); using CPU\n")));
    EXPECT_EQ(model.provider(), "CPUExecutionProvider");
}

TEST(DepthInference, SeesTransparentPicturesBeforeGreyAndRemembersThem) {
    const ModelFile file(brightnessModel(4));
    DepthInference first, second;
    ASSERT_EQ(first.load(file.path, false), "");
    ASSERT_EQ(second.load(file.path, false), "");
    DepthCache::instance().clear();

    const std::vector<std::uint8_t> clear = flat(8, {255, 0, 0, 0}), half = flat(8, {255, 255, 255, 128});
    // With alpha 0 the red must not show, only the grey of 128.
    EXPECT_THAT(first.inferCached(clear, 4, 2).values, Each(FloatNear(brightness(128, 128, 128), 1e-5f)));
    // White at alpha 128 over grey gives 192.
    EXPECT_THAT(first.inferCached(half, 4, 2).values, Each(FloatNear(brightness(192, 192, 192), 1e-5f)));

    const auto estimate = first.estimateCached(clear, 4, 2);
    // Both objects loaded the same file, so their keys agree and the very same estimate comes
    // back.
    EXPECT_EQ(second.estimateCached(clear, 4, 2), estimate);
    // The same bytes in another shape are another picture.
    EXPECT_NE(second.estimateCached(clear, 2, 4), estimate);
    DepthCache::instance().clear();
    // The old estimate is still held here, so a new one can't come to lie at its address.
    EXPECT_NE(second.estimateCached(clear, 4, 2), estimate);
}

TEST(DepthCache, ForgetsWhatWasNotUsedLongest) {
    DepthCache cache;
    const auto estimate = std::make_shared<const DepthEstimate>(Field(1, 1), 1, 1);
    for (std::uint64_t key = 0; key < DepthCache::kMostEntries; ++key) cache.insert(key, estimate);
    // This lookup also moves key 0 to the front, which leaves key 1 as the one unused longest.
    EXPECT_TRUE(cache.find(0));
    // One entry more than kMostEntries, so key 1 is dropped.
    cache.insert(1000, estimate);
    EXPECT_TRUE(cache.find(0));
    EXPECT_FALSE(cache.find(1));
    EXPECT_TRUE(cache.find(2));

    const auto other = std::make_shared<const DepthEstimate>(Field(1, 1), 1, 1);
    // Key 2 is already known, so this insert changes nothing.
    cache.insert(2, other);
    EXPECT_EQ(cache.find(2), estimate);
}

}  // namespace

}  // namespace Vantor::Depth
