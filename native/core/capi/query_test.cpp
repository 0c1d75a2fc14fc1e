/*
 * Exercises the query calls of the C interface on rigs that LoadedRig writes to bytes and loads
 * again. The first tests compare the answers with the ModelData that went into the file, then with
 * what a nearly empty layer gives. Others go through the refusals, where a call hands back a
 * fallback value and leaves a reason in Core_LastError. The last two change the rig and call
 * Core_Update before they read, since looks and hits are those of the latest frame.
 */
#include <gmock/gmock.h>

#include <functional>
#include <string>

#include "native/core/capi/sample_rig_testing.h"

namespace Vantor::Core {
namespace {

using testing::ElementsAre;

// Copies a returned array so that it can be compared with a vector. `count` is in single values,
// so callers pass twice the count for x, y points. A null list with count 0 gives an empty vector.
template <class Value>
std::vector<Value> copy(const Value* list, std::int32_t count) {
    return {list, list + count};
}

TEST(ModelQueries, ReadTheFile) {
    // The source data stays at hand beside the loaded rig, so arrays can be compared whole instead
    // of by a few sample values.
    const ModelData data = sampleRig();
    const LoadedRig rig(data);
    // No query here is expected to answer -7, so an output that was left alone shows up in the
    // comparisons below.
    std::int32_t a = -7, b = -7;
    Core_DocumentSize(rig, &a, &b);
    EXPECT_EQ(a, 64);
    EXPECT_EQ(b, 64);

    const LayerRecord& face = data.layers[1];
    // The following lines ask by index or by id, so a wrong count or order ends the test here
    // instead of giving a row of misleading failures.
    ASSERT_EQ(Core_LayerCount(rig), 6);
    ASSERT_EQ(Core_LayerId(rig, 1), kFace);
    EXPECT_STREQ(Core_LayerName(rig, kFace), "face");
    Core_LayerDocumentSize(rig, kNose, &a, &b);
    EXPECT_EQ(a, 4);
    EXPECT_EQ(b, 4);
    // Asked before the count is looked at.
    const float* points = Core_LayerRestVertices(rig, kFace, &a);
    // The count is in points of two floats, hence the doubling. Indices further down are counted
    // singly.
    EXPECT_EQ(copy(points, 2 * a), face.rest);
    points = Core_LayerUvs(rig, kFace, &a);
    EXPECT_EQ(copy(points, 2 * a), face.uvs);
    points = Core_LayerCageRest(rig, kFace, &a);
    EXPECT_EQ(copy(points, 2 * a), face.cageRest);
    const std::int32_t* indices = Core_LayerIndices(rig, kFace, &a);
    EXPECT_EQ(copy(indices, a), face.indices);
    points = Core_LayerBasis(rig, kFace, &a, &b);
    EXPECT_EQ(a, 4);
    EXPECT_EQ(b, 9);
    // The two outputs are the sides of one flat table: 4 times 9 makes 36 floats to compare.
    EXPECT_EQ(copy(points, a * b), face.basis);
    const std::uint8_t* pixels = Core_LayerTexturePixels(rig, kFace, &a);
    EXPECT_EQ(copy(pixels, a), face.texture);
    Core_LayerTextureSize(rig, kFace, &a, &b);
    EXPECT_EQ(a, 8);
    EXPECT_EQ(b, 8);

    pixels = Core_LayerDepthPixels(rig, kFace, &a);
    EXPECT_EQ(copy(pixels, a), face.depthPixels);
    EXPECT_EQ(Core_LayerHasDepth(rig, kFace), 1);
    EXPECT_EQ(Core_LayerHasDepth(rig, kNose), 0);
    EXPECT_EQ(Core_LayerHasDepth(rig, kIris), 1);
    // The iris lies in the first atlas, while -1 says that the face is in none.
    EXPECT_EQ(Core_LayerAtlasIndex(rig, kIris), 0);
    EXPECT_EQ(Core_LayerAtlasIndex(rig, kFace), -1);
    float rect[4];
    Core_LayerAtlasRect(rig, kIris, rect);
    // The rectangle is in fractions of the picture: the iris takes half of the atlas each way, and
    // the face, being in no atlas, has the whole of its own texture.
    EXPECT_THAT(rect, ElementsAre(0, 0, 0.5f, 0.5f));
    Core_LayerAtlasRect(rig, kFace, rect);
    EXPECT_THAT(rect, ElementsAre(0, 0, 1, 1));
    ASSERT_EQ(Core_AtlasCount(rig), 1);
    Core_AtlasSize(rig, 0, &a, &b);
    EXPECT_EQ(a, 8);
    EXPECT_EQ(b, 8);
    pixels = Core_AtlasPixels(rig, 0, &a);
    EXPECT_EQ(copy(pixels, a), data.atlases[0].color);
    pixels = Core_AtlasDepthPixels(rig, 0, &a);
    EXPECT_EQ(copy(pixels, a), data.atlases[0].depth);
    ASSERT_EQ(Core_PoseLayerCount(rig), 1);
    EXPECT_EQ(Core_PoseLayerId(rig, 0), kHead);

    ASSERT_EQ(Core_ExpressionCount(rig), 2);
    EXPECT_STREQ(Core_ExpressionId(rig, 1), "smile");
    // Lists are walked by index, but details are asked for by id: "smile" is the id and "Smile"
    // the name shown for it.
    EXPECT_STREQ(Core_ExpressionName(rig, "smile"), "Smile");
    ASSERT_EQ(Core_ParameterCount(rig), 1);
    EXPECT_STREQ(Core_ParameterId(rig, 0), "mouth");
    EXPECT_STREQ(Core_ParameterName(rig, "mouth"), "Mouth");
    // Here -1 is a regular answer, for a parameter that has no region. The last error must still
    // be empty at the end of the test.
    EXPECT_EQ(Core_ParameterRegion(rig, "mouth"), -1);
    EXPECT_EQ(Core_ParameterSampleCount(rig, "mouth"), 2);
    points = Core_ParameterSamplePositions(rig, "mouth", &a);
    // Two samples come back as four floats, (0, 0) and (1, 0).
    EXPECT_THAT(copy(points, 2 * a), ElementsAre(0, 0, 1, 0));
    ASSERT_EQ(Core_ClipCount(rig), 1);
    EXPECT_STREQ(Core_ClipId(rig, 0), "nod");
    EXPECT_STREQ(Core_ClipName(rig, "nod"), "Nod");
    EXPECT_EQ(Core_ClipLayer(rig, "nod"), kFace);
    EXPECT_EQ(Core_ClipLoops(rig, "nod"), 1);
    EXPECT_EQ(Core_ClipDurationMs(rig, "nod"), 1000);
    indices = Core_ClipRegions(rig, "nod", &a);
    EXPECT_THAT(copy(indices, a), ElementsAre(0, 1));

    ASSERT_EQ(Core_RegionCount(rig), 2);
    EXPECT_EQ(Core_RegionId(rig, 1), 1);
    EXPECT_STREQ(Core_RegionName(rig, 1), "Jaw");
    EXPECT_STREQ(Core_KernelSchemaId(rig), "tracker-2/2");
    ASSERT_EQ(Core_KernelFeatureCount(rig), 2);
    EXPECT_STREQ(Core_KernelFeatureName(rig, 0), "jawOpen");
    EXPECT_EQ(Core_KernelCloudPointCount(rig), 2);

    indices = Core_DrawOrder(rig, &a);
    // The order is given as layer ids, not as indices, so it starts at 1.
    EXPECT_THAT(copy(indices, a), ElementsAre(1, 2, 3, 4, 5, 6));
    // None of the calls above may have left a reason behind, not even those that answered -1 or 0.
    EXPECT_STREQ(Core_LastError(rig), "");
}

// Everything that can be absent, in one layer.
TEST(ModelQueries, NothingIsNoFailure) {
    ModelData data;
    data.width = data.height = 1;
    // Only the id is set, so the layer has no mesh, cage or clip targets to hand out.
    LayerRecord bare;
    bare.id = 3;
    data.layers = {bare};
    const LoadedRig rig(data);
    std::int32_t a = -7, b = -7;
    EXPECT_EQ(Core_LayerRestVertices(rig, 3, &a), nullptr);
    // A null array comes with a count of 0, so a loop over it ends at once.
    EXPECT_EQ(a, 0);
    EXPECT_EQ(Core_LayerBasis(rig, 3, &a, &b), nullptr);
    EXPECT_EQ(Core_LayerCageDeltas(rig, 3, &a), nullptr);
    // Even an id that names no layer counts as "no deltas" for this call, as the empty error
    // further down confirms.
    EXPECT_EQ(Core_LayerCageDeltas(rig, 99, &a), nullptr);
    EXPECT_EQ(Core_LayerClipTargets(rig, 3, &a), nullptr);
    float rect[] = {9, 9, 9, 9};
    Core_LayerAtlasRect(rig, 3, rect);
    // The nines must be overwritten: a layer with nothing to draw gets an empty rectangle, not the
    // full one that the face got.
    EXPECT_THAT(rect, ElementsAre(0, 0, 0, 0));
    EXPECT_EQ(Core_DrawOrder(rig, &a), nullptr);
    EXPECT_EQ(Core_KernelSchemaId(rig), nullptr);
    EXPECT_EQ(Core_KernelLastWeights(rig, &a, &b), nullptr);
    EXPECT_STREQ(Core_LastError(rig), "");

    // Unlike the rest positions, the moved vertices of a layer without a mesh are refused with a
    // reason. This comes after the check for an empty error because it sets one.
    EXPECT_EQ(Core_LayerVertices(rig, 3, &a), nullptr);
    EXPECT_STREQ(Core_LastError(rig), "vantor_core: unknown layer or no mesh");
}

// Who draws a mesh takes its triangles and its vertices from different calls: they must be of one layer.
TEST(ModelQueries, MeshesOfAnIdThatIsThereTwiceAreNotMixed) {
    ModelData data;
    data.width = data.height = 8;
    LayerRecord smaller;
    // Three points and one triangle, so the indices are 0 to 2. The square before it has the
    // larger mesh.
    smaller.rest = smaller.uvs = {0, 0, 1, 0, 0, 1};
    smaller.indices = {0, 1, 2};
    data.layers = {squareLayer(0, "", 0, 0, 8), smaller};
    const LoadedRig rig(data);
    std::int32_t indices = 0, moved = 0;
    Core_LayerVertices(rig, 0, &moved);
    const std::int32_t* const corners = Core_LayerIndices(rig, 0, &indices);
    // Each corner must lie below the vertex count. Had the vertices come from the triangle,
    // `moved` would be 3 and a square's corner numbered 3 would fail here.
    EXPECT_THAT(std::vector(corners, corners + indices), testing::Each(testing::Lt(moved)));
}

TEST(ModelQueries, TellWhatTheyDoNotKnow) {
    const LoadedRig rig;
    // The cases below capture these by reference, so the loop can reset `out` and each case can
    // look at what its call wrote.
    std::int32_t out = -7, ids[] = {-7, -7};
    float affine[6];
    CoreLayerAppearance looks;
    // One refused call. `reason` is the message without its common prefix; `failed` makes the call
    // and tells whether the fallback value came back.
    struct Case {
        const char* reason;
        std::function<bool(CoreModel*)> failed;
    };
    // Indices are tried just past the end as well as below zero: the rig has 6 layers, so 6 is the
    // first that is refused. Ids are matched by case, so "Smile" is unknown although "smile"
    // exists.
    const Case cases[] = {
        {"layer index out of range", [](auto m) { return Core_LayerId(m, -1) == -1; }},
        {"layer index out of range", [](auto m) { return Core_LayerId(m, 6) == -1; }},
        {"pose layer index out of range", [](auto m) { return Core_PoseLayerId(m, 1) == -1; }},
        {"region index out of range", [](auto m) { return Core_RegionId(m, 2) == -1; }},
        {"expression index out of range", [](auto m) { return !Core_ExpressionId(m, 2); }},
        {"parameter index out of range", [](auto m) { return !Core_ParameterId(m, 1); }},
        {"clip index out of range", [](auto m) { return !Core_ClipId(m, 1); }},
        {"feature index out of range", [](auto m) { return !Core_KernelFeatureName(m, 2); }},
        {"atlas index out of range", [&](auto m) { return !Core_AtlasPixels(m, 1, &out) && out == 0; }},
        {"atlas index out of range", [&](auto m) { return !Core_AtlasDepthPixels(m, -1, &out) && out == 0; }},
        {"atlas index out of range", [&](auto m) { return Core_AtlasSize(m, 1, &out, nullptr), out == 0; }},
        {"unknown region", [](auto m) { return !Core_RegionName(m, 7); }},
        {"unknown expression", [](auto m) { return !Core_ExpressionName(m, "Smile"); }},
        {"unknown parameter", [](auto m) { return !Core_ParameterName(m, nullptr); }},
        {"unknown parameter", [](auto m) { return Core_ParameterRegion(m, "") == -1; }},
        {"unknown parameter", [&](auto m) { return !Core_ParameterSamplePositions(m, "x", &out) && out == 0; }},
        {"unknown parameter", [](auto m) { return Core_GetParameter(m, "x") == 0; }},
        {"unknown clip", [](auto m) { return Core_ClipLayer(m, "x") == -1; }},
        {"unknown clip", [](auto m) { return Core_ClipPlayheadMs(m, "x") == -1; }},
        {"unknown clip", [&](auto m) { return !Core_ClipRegions(m, "x", &out) && out == 0; }},
        {"unknown layer", [](auto m) { return !Core_LayerName(m, 99); }},
        {"unknown layer", [&](auto m) { return !Core_LayerRestVertices(m, 99, &out) && out == 0; }},
        {"unknown layer", [](auto m) { return Core_LayerAtlasIndex(m, 99) == -1; }},
        {"unknown layer", [&](auto m) { return !Core_LayerClipTargets(m, 99, &out) && out == 0; }},
        {"unknown layer", [&](auto m) { return Core_LayerTransform(m, 99, affine), affine[0] == 1 && affine[2] == 0; }},
        {"unknown layer or no mesh", [&](auto m) { return !Core_LayerVertices(m, 99, &out) && out == 0; }},
    };
    for (const auto& [reason, failed] : cases) {
        // Reset before each call, since several cases demand that a refused call sets the count to
        // 0. A zero left by the case before would hide a missing write.
        out = -7;
        EXPECT_TRUE(failed(rig)) << reason;
        EXPECT_EQ(Core_LastError(rig), "vantor_core: " + std::string(reason));
        out = -7;
        // The same call without a model must give the same fallback, but the reason is then the
        // handle, whatever else was wrong. It is read with a null model as there is no model to
        // keep it.
        EXPECT_TRUE(failed(nullptr)) << reason;
        EXPECT_STREQ(Core_LastError(nullptr), "vantor_core: invalid model handle (null or unloaded)");
    }
    EXPECT_EQ(Core_HitTest(nullptr, 0, 0, &ids[0], &ids[1]), 0);
    // A hit test without a model still writes both outputs, so stale ids are not taken for a hit.
    EXPECT_THAT(ids, ElementsAre(-1, -1));

    Core_LayerTransform(rig, kFace, nullptr);
    EXPECT_STREQ(Core_LastError(rig), "vantor_core: bad argument");
    EXPECT_EQ(Core_LayerAppearance(nullptr, kFace, &looks), kCoreNullModel);
    EXPECT_EQ(Core_LayerAppearance(rig, kFace, nullptr), kCoreBadArgument);
    // Set to a value that no answer has, to show that a refused call clears the struct instead of
    // leaving old looks in it.
    looks.opacity = 7;
    EXPECT_EQ(Core_LayerAppearance(rig, 99, &looks), kCoreUnknownName);
    EXPECT_EQ(looks.opacity, 0);
}

TEST(FrameQueries, TellHowALayerLooks) {
    const LoadedRig rig;
    Core_SetExpression(rig, "smile", 1, nullptr, 0);
    Core_SetHeadDirection(rig, 0.5f, 0, 0);
    // The expression and the head direction are only requests until a frame has been computed.
    Core_Update(rig, 0.01f);
    CoreLayerAppearance looks;
    ASSERT_EQ(Core_LayerAppearance(rig, kFace, &looks), kCoreOk);
    EXPECT_EQ(looks.opacity, 0.75f);
    EXPECT_EQ(looks.visible, 1);
    EXPECT_EQ(looks.blend, kBlendMultiply);
    EXPECT_EQ(looks.x, 8);
    EXPECT_EQ(looks.poseContextSet, 0);
    std::int32_t count = 0;
    const std::int32_t* list = Core_LayerClipTargets(rig, kFace, &count);
    EXPECT_THAT(copy(list, count), ElementsAre(kHead));
    list = Core_LayersChanged(rig, &count);
    // The face must be listed along with the head and the nose, but other layers may be there too.
    EXPECT_THAT(copy(list, count), testing::IsSupersetOf({kHead, kFace, kNose}));
    // Two floats are read whatever `count` says, so it does not matter that the call and the copy
    // stand in one expression. Only y of the first cage node is pinned down, at -2.
    EXPECT_THAT(copy(Core_LayerCageDeltas(rig, kFace, &count), 2), ElementsAre(testing::_, -2));
    Core_LayerAppearance(rig, kNose, &looks);
    EXPECT_EQ(looks.visible, 0);

    Core_Update(rig, 0.01f);
    // With nothing new asked for, the second frame changes no layer, and the list is null rather
    // than the one from before.
    EXPECT_EQ(Core_LayersChanged(rig, &count), nullptr);
}

TEST(HitTest, FindsTheTopmostLayerThatIsSeen) {
    const LoadedRig rig;
    // A point and what should be found there. A layer of -1 means that nothing is hit; a region of
    // -1, that the hit has none.
    struct Case {
        float x, y;
        std::int32_t layer, region;
    };
    const auto expectHits = [&](std::initializer_list<Case> cases) {
        for (const Case& hit : cases) {
            std::int32_t layer = -7, region = -7;
            // The return value must agree with the outputs: 1 with a layer, 0 with -1. The point
            // is printed because many cases share these lines.
            EXPECT_EQ(Core_HitTest(rig, hit.x, hit.y, &layer, &region), hit.layer >= 0) << hit.x << ", " << hit.y;
            EXPECT_EQ(layer, hit.layer) << hit.x << ", " << hit.y;
            EXPECT_EQ(region, hit.region) << hit.x << ", " << hit.y;
        }
    };
    // The face has two regions, told apart by where the point lies. At (12, 12) the nose is in
    // front of it. An edge still counts, so (40, 16) hits the eyes and (41, 16) does not, and a
    // NaN coordinate hits nothing.
    expectHits({{9, 10, kFace, 0},
                {15, 15, kFace, 1},
                {12, 12, kNose, -1},  // where four triangles meet
                {10, 4, kHair, -1},
                {36, 12, kIris, -1},
                {40, 16, kEyes, -1},  // its corner
                {41, 16, -1, -1},
                {std::numeric_limits<float>::quiet_NaN(), 9, -1, -1}});

    // Follows what moves, and looks through what is hidden or scaled to nothing.
    const PointList far = shift(20, 0);
    Live_SetCageOverride(rig, kFace, far.data(), 4);
    Live_SetAuthoredAppearance(rig, kIris, 1, 0, 0, nullptr, 0);
    Live_SetLayerTransform(rig, kHair, 8, 0, 0, 0, 0, 0, 0);
    // No time passes, yet the frame is needed for the new cage and looks to take effect.
    Core_Update(rig, 0);
    // The face has gone 20 to the right, so (29, 9) now meets what was at (9, 9), and its old
    // place is empty. With the iris hidden, (36, 12) falls through to the eyes.
    expectHits({{9, 15, -1, -1}, {29, 9, kFace, 0}, {36, 12, kEyes, -1}, {10, 4, -1, -1}});
}

}  // namespace
}  // namespace Vantor::Core
