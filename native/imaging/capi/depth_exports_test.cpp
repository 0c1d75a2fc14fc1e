/*
 * Drives the exported depth calls through their whole life cycle with a small model that the
 * fixture writes to disk and loads. A bake takes pictures as raw pointers, runs while the test
 * polls its state, and is then asked for its ranges and pictures before it is freed. The tests
 * also pin down how handles behave: models and bakes draw their numbers from one shared sequence,
 * and calls that are refused return 0 without using a number up.
 */
#include <gmock/gmock.h>

#include <chrono>
#include <thread>

#include "native/imaging/inference/onnx_model_testing.h"
#include "native/rigbridge.h"

namespace Vantor::Depth {

namespace {

using testing::Each;
using testing::StrEq;

constexpr std::int32_t kSide = 64;

// An RGBA picture of kSide by kSide that starts out fully transparent. Painted pixels are opaque,
// so alpha tells the layer's shape and grey its brightness.
struct Picture {
    Picture() : rgba(kSide * kSide * 4) {}
    // Paints a rectangle; the last two lie outside.
    Picture& paint(std::int32_t left, std::int32_t top, std::int32_t right, std::int32_t bottom, std::uint8_t grey) {
        for (std::int32_t y = top; y < bottom; ++y) {
            for (std::int32_t x = left; x < right; ++x) {
                for (int c = 0; c < 4; ++c)
                    rgba[static_cast<std::size_t>((y * kSide + x) * 4 + c)] = c < 3 ? grey : 255;
            }
        }
        // Returning the picture lets calls be chained; a later rectangle overwrites an earlier
        // one.
        return *this;
    }
    std::vector<std::uint8_t> rgba;
};

// Starts a bake with the tuning values that DepthBakeParams has as defaults, in the order of its
// fields but without the median, slope and blur settings. The height stays kSide; the width can be
// changed so that a test can pass a bad one. Each list's length goes along as a count, so an empty
// list is passed as 0 and its pointer must not be read.
std::uint64_t start(std::uint64_t model, const std::vector<Picture>& layers, const std::vector<Picture>& composites,
                    const std::vector<std::int32_t>& visibility, std::int32_t width = kSide) {
    std::vector<const std::uint8_t*> layerPointers, compositePointers;
    for (const Picture& layer : layers) layerPointers.push_back(layer.rgba.data());
    for (const Picture& composite : composites) compositePointers.push_back(composite.rgba.data());
    return DepthBake_Start(model, width, kSide, static_cast<std::int32_t>(layers.size()), layerPointers.data(),
                           static_cast<std::int32_t>(composites.size()), compositePointers.data(), visibility.data(), 4,
                           4, 240, 12, 8, 3.0f, 0.12f, 0.95f);
}

// Polls until the bake leaves the running state and returns where it ended: done, failed or
// unknown. There is no time limit.
std::int32_t finish(std::uint64_t bake) {
    while (DepthBake_State(bake) == kBakeRunning) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return DepthBake_State(bake);
}

class DepthExports : public testing::Test {
protected:
    // Must be declared before model_: members are initialised in this order, and the load needs
    // the path of a file that exists.
    const ModelFile file_{brightnessModel(kSide)};
    const std::uint64_t model_ = DepthModel_Load(file_.path.c_str(), 0);
};

TEST_F(DepthExports, TellAboutModels) {
    EXPECT_NE(model_, 0u);
    EXPECT_THAT(DepthModel_LastError(), StrEq(""));
    EXPECT_THAT(DepthModel_Provider(model_), StrEq("CPUExecutionProvider"));
    EXPECT_EQ(DepthModel_InputSide(model_), kSide);

    // A load that fails gives 0 and leaves a message. The next good load gets the number right
    // after model_, so the failure used none, and it empties the message again.
    EXPECT_EQ(DepthModel_Load("/nowhere/model.onnx", 0), 0u);
    EXPECT_THAT(DepthModel_LastError(), testing::Not(StrEq("")));
    const std::uint64_t again = DepthModel_Load(file_.path.c_str(), 0);
    EXPECT_EQ(again, model_ + 1);
    EXPECT_THAT(DepthModel_LastError(), StrEq(""));

    DepthModel_Destroy(model_);
    DepthModel_Destroy(0);
    // A destroyed handle and 0 are answered alike, with an empty provider and a side of 0, while
    // the second model loaded from the same file keeps working.
    for (const std::uint64_t unknown : {model_, std::uint64_t{0}}) {
        EXPECT_THAT(DepthModel_Provider(unknown), StrEq(""));
        EXPECT_EQ(DepthModel_InputSide(unknown), 0);
    }
    EXPECT_EQ(DepthModel_InputSide(again), kSide);
}

// A bright square over the left half of a dark one: brighter is nearer.
TEST_F(DepthExports, BakeLayersThatOverlap) {
    const std::vector<Picture> layers{Picture().paint(8, 8, 56, 56, 60), Picture().paint(8, 8, 32, 56, 220), Picture()};
    const std::vector<Picture> composites{Picture().paint(8, 8, 56, 56, 60).paint(8, 8, 32, 56, 220)};
    const std::uint64_t bake = start(model_, layers, composites, {1, 1, 1});
    // The model goes away while the bake may still be running. The bake has to finish regardless,
    // so a caller need not keep the model until then.
    DepthModel_Destroy(model_);
    ASSERT_EQ(finish(bake), kBakeDone);

    EXPECT_THAT(DepthBake_Stage(bake), StrEq("done"));
    std::int32_t done = 0, total = 0;
    DepthBake_Progress(bake, &done, &total);
    // Three layers and one composite make four steps.
    EXPECT_EQ(done, 4);
    EXPECT_EQ(total, 4);

    float low = 0, high = 0, darkLow = 0, darkHigh = 0, brightLow = 0;
    DepthBake_Range(bake, &low, &high);
    DepthBake_LayerRange(bake, 0, &darkLow, &darkHigh);
    // Either end of a range may be left out by passing null.
    DepthBake_LayerRange(bake, 1, &brightLow, nullptr);
    // The dark layer is the farthest thing in the picture, so the range of the whole bake begins
    // where its own does. The two layers' ranges must not overlap.
    EXPECT_NEAR(low, darkLow, 1e-4);
    EXPECT_LT(darkHigh, brightLow);
    EXPECT_GT(high, darkHigh);

    Picture dark, bright, empty, composite;
    ASSERT_EQ(DepthBake_LayerRgba(bake, 0, dark.rgba.data()), 1);
    ASSERT_EQ(DepthBake_LayerRgba(bake, 1, bright.rgba.data()), 1);
    ASSERT_EQ(DepthBake_LayerRgba(bake, 2, empty.rgba.data()), 1);
    ASSERT_EQ(DepthBake_CompositeRgba(bake, 0, composite.rgba.data()), 1);
    // Reads the alpha byte, which carries the depth, from row 32. For x = 16 that is byte (32 * 64
    // + 16) * 4 + 3 = 8259. Column 16 lies in both squares, column 48 in the dark one alone.
    const auto depthAt = [](const Picture& picture, std::int32_t x) {
        return picture.rgba[static_cast<std::size_t>((32 * kSide + x) * 4 + 3)];
    };
    EXPECT_LT(depthAt(dark, 16), 10);  // also where the other layer hides it
    EXPECT_LT(depthAt(dark, 48), 10);
    EXPECT_GT(depthAt(bright, 16), 245);
    EXPECT_GT(depthAt(composite, 16), 245);
    EXPECT_LT(depthAt(composite, 48), 10);

    // A layer without any painted pixels has the range 0 to 0, and its picture shows normals that
    // point straight at the viewer: 0 is stored as 127 and 1 as 255.
    DepthBake_LayerRange(bake, 2, &low, &high);
    EXPECT_EQ(low, 0);
    EXPECT_EQ(high, 0);
    for (std::size_t i = 0; i < empty.rgba.size(); i += 4) {
        ASSERT_THAT((std::vector(empty.rgba.begin() + i, empty.rgba.begin() + i + 3)),
                    testing::ElementsAre(127, 127, 255));
    }

    Picture untouched;
    // Valid layers are 0 to 2 and the only composite is 0. An index outside gives 0 and leaves the
    // caller's buffer as it was.
    for (const std::int32_t beyond : {-1, 3}) EXPECT_EQ(DepthBake_LayerRgba(bake, beyond, untouched.rgba.data()), 0);
    EXPECT_EQ(DepthBake_CompositeRgba(bake, 1, untouched.rgba.data()), 0);
    EXPECT_THAT(untouched.rgba, Each(0));
    DepthBake_Free(bake);
    // Freeing a second time does no harm, and the handle then counts as unknown.
    DepthBake_Free(bake);
    EXPECT_EQ(DepthBake_State(bake), kBakeUnknown);
    EXPECT_THAT(DepthBake_Stage(bake), StrEq(""));
}

// Four equal bakes are started before any is waited for. Freeing two of them, possibly in the
// middle of their work, must not disturb the others.
TEST_F(DepthExports, BakeSideBySideAndStopWhatIsFreed) {
    const std::vector<Picture> layers(8, Picture().paint(8, 8, 56, 56, 60)), composites{layers[0]};
    std::vector<std::uint64_t> bakes;
    for (int i = 0; i < 4; ++i) bakes.push_back(start(model_, layers, composites, std::vector<std::int32_t>(8, 1)));
    for (const std::size_t freed : {0u, 2u}) {
        DepthBake_Free(bakes[freed]);
        EXPECT_EQ(DepthBake_State(bakes[freed]), kBakeUnknown);
    }
    std::vector<Picture> results(2);
    for (const std::size_t kept : {1u, 3u}) {
        EXPECT_EQ(finish(bakes[kept]), kBakeDone);
        // Layer 7 is the last of eight. Dividing by 2 puts bake 1 into result 0 and bake 3 into
        // result 1.
        EXPECT_EQ(DepthBake_LayerRgba(bakes[kept], 7, results[kept / 2].rgba.data()), 1);
        DepthBake_Free(bakes[kept]);
    }
    // Equal input gives equal bytes, even when bakes run next to each other.
    EXPECT_EQ(results[0].rgba, results[1].rgba);
}

TEST_F(DepthExports, SayWhyABakeFails) {
    // A composite without any layer is accepted at the start and fails later, so the reason is
    // found in the stage text and not in a handle of 0.
    const std::uint64_t bake = start(model_, {}, {Picture()}, {});
    EXPECT_EQ(bake, model_ + 1);
    ASSERT_EQ(finish(bake), kBakeFailed);
    EXPECT_THAT(DepthBake_Stage(bake),
                StrEq("No layer had any pixels, so there is nothing to set the depth range from."));
    // The -1 values show that the call writes both ends even for a failed bake, which reports the
    // range 0 to 1.
    float low = -1, high = -1;
    DepthBake_Range(bake, &low, &high);
    EXPECT_EQ(low, 0);
    EXPECT_EQ(high, 1);
    Picture untouched;
    EXPECT_EQ(DepthBake_CompositeRgba(bake, 0, untouched.rgba.data()), 0);

    // Averages the whole picture and drops the dimensions, so this model yields a single number
    // where a depth map is needed. It takes a handle of its own when loaded.
    const ModelFile useless(onnxModel(4, {onnxNode("ReduceMean", {"picture"}, "depth", {onnxInt("keepdims", 0)})}));
    const std::uint64_t failing = start(DepthModel_Load(useless.path.c_str(), 0), {Picture()}, {Picture()}, {1});
    ASSERT_EQ(finish(failing), kBakeFailed);
    EXPECT_THAT(DepthBake_Stage(failing), testing::StartsWith("composite inference failed: "));

    // Model 0, no composites and a width of 0 are refused at once. The good start after them gets
    // the number next to the failing bake's, so none of the three used one.
    EXPECT_EQ(start(0, {}, {Picture()}, {}), 0u);
    EXPECT_EQ(start(model_, {}, {}, {}), 0u);
    EXPECT_EQ(start(model_, {}, {Picture()}, {}, 0), 0u);
    EXPECT_EQ(start(model_, {}, {Picture()}, {}), failing + 1);
}

}  // namespace

}  // namespace Vantor::Depth
