/*
 * Writes model files in memory, damaged or whole, and checks what parseBlob makes of them. Most
 * cases start from document(), the smallest file that is accepted, and append records or raw
 * chunks to it; the bytes then go through parsed(), which expects success, or refusal(), which
 * expects failure and returns the message. Messages are compared word for word, so a change of
 * wording in the parser shows up here. Older file versions are made by giving the writer a version
 * number.
 */
#include "native/core/reader/parse_blob.h"

#include <cmath>
#include <functional>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "native/core/reader/model_file_testing.h"
#include "native/core/reader/sample_rig_testing.h"

namespace Vantor::Core {
namespace {

using Bytes = std::vector<std::uint8_t>;

// A success must also leave the error text empty. The expectations do not stop the test, so after
// a failure the caller still gets whatever was read.
ModelData parsed(const Bytes& file) {
    ModelData model;
    std::string error;
    EXPECT_TRUE(parseBlob(file.data(), file.size(), model, error)) << error;
    EXPECT_EQ(error, "");
    return model;
}

std::string refusal(const Bytes& file) {
    ModelData model;
    std::string error;
    EXPECT_FALSE(parseBlob(file.data(), file.size(), model, error));
    return error;
}

// A file without a DOC chunk is refused, so every file that should pass starts with one. The
// writer's add returns a reference to the temporary, and the move takes its bytes over instead of
// copying them.
ModelFileWriter document() { return std::move(ModelFileWriter().add(DocRecord{10, 20})); }

TEST(ParseBlob, keepsEverythingThatAFileHolds) {
    const Bytes file = modelFile(sampleRig());
    const ModelData model = parsed(file);
    // Writing the parsed model again must give the same bytes, which covers each value that the
    // writer puts out. The single values below catch what a round trip cannot, such as two fields
    // that writer and reader swap in the same way.
    EXPECT_EQ(modelFile(model), file);

    const LayerRecord& face = *findLayerById(model, 2);
    EXPECT_EQ(face.name, "face");
    EXPECT_EQ(face.vertexCount(), 9);
    EXPECT_EQ(face.cageNodeCount(), 4);
    EXPECT_EQ(face.depthPixels.size(), 16u);
    EXPECT_EQ(findLayerById(model, 6)->atlasIndex, 0);
    EXPECT_TRUE(findLayerById(model, 6)->atlasHasDepth);
    EXPECT_EQ(model.kernel.samples.at(1).deltas, shift(0, -2));
    EXPECT_THAT(model.parameters.at(0).samplePositions, testing::ElementsAre(0, 0, 1, 0));
    EXPECT_EQ(model.clips.at(0).keys.at(1).lanes.at(0).visible, ClipKeyRecord::kUnchanged);
}

TEST(ParseBlob, aSecondParseStartsAfresh) {
    ModelData model = sampleRig();
    std::string error;
    const Bytes file = document().bytes;
    ASSERT_TRUE(parseBlob(file.data(), file.size(), model, error));
    EXPECT_EQ(model.width, 10);
    EXPECT_EQ(model.height, 20);
    EXPECT_TRUE(model.layers.empty());
    EXPECT_FALSE(model.hasKernel);
    EXPECT_EQ(model.kernel.localPointsPerRegion, 40u);
}

TEST(ParseBlob, skipsWhatItDoesNotKnow) {
    ModelFileWriter file = document();
    // Tags are compared in all four bytes: neither "base" nor "DOC" with a zero at its end is a
    // known one. The explicit length 4 keeps the zeros, which would otherwise end the string. The
    // second DOC shows that reading goes on behind the unknown chunks and that the later size
    // replaces the first, 30 instead of 10.
    file.chunk("NEWS", {1, 2, 3}).chunk("base", {}).chunk({"\0\0\0\0", 4}, {9}).chunk({"DOC\0", 4}, {});
    file.add(DocRecord{30, 40});
    const ModelData model = parsed(file.bytes);
    EXPECT_EQ(model.width, 30);
}

TEST(ParseBlob, bytesAfterARecordAreIgnored) {
    PayloadWriter payload;
    payload.i32(3);
    payload.points({0, 1});
    // One byte more than the record needs: the chunk's size, not the end of the record, decides
    // where the next chunk begins.
    payload.u8(77);
    const ModelData model = parsed(document().chunk("BASE", payload.bytes).bytes);
    EXPECT_EQ(model.bases.at(0).layer, 3);
    EXPECT_THAT(model.bases.at(0).deltas, testing::ElementsAre(0, 1));
}

TEST(ParseBlob, refusesBrokenFrames) {
    const Bytes good = document().bytes;
    Bytes magic = good, version0 = good, version6 = good, trailing = good, cut = good;
    // Byte 6 belongs to the magic, and the version follows in bytes 8 to 11, lowest byte first.
    // Clearing byte 8 therefore gives version 0, and four times 255 gives 4294967295. With 11
    // bytes the version is incomplete, hence "too short".
    magic[6] = 1;
    version0[8] = 0;
    version6[8] = version6[9] = version6[10] = version6[11] = 255;
    trailing.resize(good.size() + 7);
    cut.pop_back();

    EXPECT_EQ(refusal({}), "not a runtime blob (too short)");
    EXPECT_EQ(refusal(Bytes(good.begin(), good.begin() + 11)), "not a runtime blob (too short)");
    EXPECT_EQ(refusal(magic), "not a runtime blob (bad magic)");
    EXPECT_EQ(refusal(version0), "runtime blob version 0 is not supported");
    EXPECT_EQ(refusal(version6), "runtime blob version 4294967295 is not supported");
    EXPECT_EQ(refusal(cut), "chunk DOC  runs past the end");
    EXPECT_EQ(refusal(trailing), "trailing bytes after the last chunk");
    EXPECT_EQ(refusal(ModelFileWriter().chunk("DOC ", {}).bytes), "chunk DOC  is malformed");
    EXPECT_EQ(refusal(ModelFileWriter().add(BaseRecord{}).bytes), "runtime blob has no DOC chunk");
}

TEST(ParseBlob, refusesLayersThatCannotBeDrawn) {
    const float nan = std::nanf(""), infinity = INFINITY;
    const struct {
        std::function<void(LayerRecord&)> damage;
        std::string message;
    } cases[] = {
        {[](auto& layer) { layer.h = -1; }, "chunk LAYR is malformed"},
        {[&](auto& layer) { layer.opacity = nan; }, "chunk LAYR is malformed"},
        {[&](auto& layer) { layer.ty = infinity; }, "chunk LAYR is malformed"},
        {[](auto& layer) { layer.scaleY = 0; }, "chunk LAYR is malformed"},
        {[](auto& layer) { layer.uvs.clear(), layer.indices.clear(), layer.texture.clear(); },
         "chunk LAYR is malformed"},
        {[](auto& layer) { layer.texW = 20000, layer.texH = 10; },
         "layer -3: picture is 20000x10, larger than a host can draw (16384 per side)"},
        {[](auto& layer) { layer.basis.pop_back(); }, "layer -3: basis size does not match its cage and mesh"},
        {[](auto& layer) { layer.indices.push_back(9); }, "layer -3: index out of range"},
        {[](auto& layer) { layer.indices.push_back(-1); }, "layer -3: index out of range"},
    };
    // Each case damages a fresh layer with 9 vertices and 4 cage nodes, so a message has one
    // cause. Its basis holds 4 × 9 = 36 weights and fails with 35; its indices run from 0 to 8, so
    // 9 is the first one outside.
    for (const auto& [damage, message] : cases) {
        LayerRecord layer = squareLayer(-3, "square", 0, 0, 4);
        damage(layer);
        EXPECT_EQ(refusal(document().add(layer).bytes), message);
    }

    // Values that look odd but are accepted: a layer without any mesh, negative positions,
    // rotation and opacity, a mesh without a basis, and 25 indices, which is no multiple of three.
    LayerRecord plain;
    plain.x = plain.y = -5;
    plain.rotation = plain.opacity = -1;
    LayerRecord noBasis = squareLayer(1, "", 0, 0, 4);
    noBasis.basis.clear();
    noBasis.indices.push_back(0);
    EXPECT_EQ(parsed(document().add(plain).add(noBasis).bytes).layers.size(), 2u);
}

TEST(ParseBlob, picturesMustHoldTheirPixels) {
    const Bytes pixel(4, 1);
    const auto depth = [](std::uint32_t w, std::uint32_t h, Bytes pixels) {
        return document().add(DepthRecord{1, w, h, std::move(pixels)}).bytes;
    };
    EXPECT_EQ(refusal(depth(1, 1, Bytes(5))), "chunk DPTH is malformed");
    // 2^31 × 2^31 × 4 is 0 in 64 bits.
    EXPECT_EQ(refusal(depth(1u << 31, 1u << 31, {})), "chunk DPTH is malformed");
    parsed(depth(1, 1, pixel));

    // An atlas may come without depth, but if it has some, that must fill the same size: 1 × 1 × 4
    // = 4 bytes, not 3.
    EXPECT_EQ(refusal(document().add({{1, 1, pixel, Bytes(3)}}, {}).bytes), "chunk ATLS is malformed");
    EXPECT_EQ(refusal(document().add({{1u << 31, 1u << 31, {}, {}}}, {}).bytes), "chunk ATLS is malformed");
    // The second number of a placement is the atlas. With a single atlas only 0 exists, so 1 is
    // refused.
    EXPECT_EQ(refusal(document().add({{1, 1, pixel, {}}}, {{1, 1}}).bytes), "chunk ATLS is malformed");
    EXPECT_EQ(refusal(document().add({{16385, 1, Bytes(4 * 16385), {}}}, {}).bytes),
              "an atlas is 16385x1, larger than a host can draw (16384 per side)");
    // The limit of 16384 itself is allowed, and a picture with a side of 0 needs no bytes, as 4 ×
    // 16384 × 0 is 0.
    parsed(document().add({{0, 0, {}, {}}, {16384, 0, {}, {}}}, {}).bytes);

    LayerRecord reduced;  // its atlas has fewer pixels than the picture had
    reduced.id = 7;
    reduced.texW = reduced.texH = 2;
    parsed(document().add(reduced).add({{1, 1, pixel, {}}}, {{7, 0}}).bytes);
}

TEST(ParseBlob, picturesReachTheLayersBeforeThem) {
    LayerRecord layer;
    layer.id = 7;
    const Bytes pixel(4, 1);
    ModelFileWriter file = document();
    // Two layers share the id 7. The depth picture goes to the first of them alone, while a
    // placement in an atlas reaches both. Records for the unknown id 8 are passed over without an
    // error.
    file.add(layer).add(layer);
    file.add(DepthRecord{7, 1, 1, pixel}).add(DepthRecord{8, 1, 1, pixel});
    file.add({{1, 1, pixel, {}}}, {{7, 0, 0, 0, 1, 1, true}});
    // Atlases are numbered across chunks: the one here is number 1, after number 0 from the chunk
    // before. Of the placements for layer 7 the last one counts, so both layers end with atlas 1
    // and a width of 0.5. The layer added afterwards keeps -1, no atlas.
    file.add({{1, 1, pixel, pixel}}, {{7, 0, 0, 0, 1, 1, true}, {7, 1, 0, 0, 0.5f, 1, true}, {8, 0}});
    file.add(layer);

    const ModelData model = parsed(file.bytes);
    EXPECT_EQ(model.layers[0].depthPixels, pixel);
    EXPECT_TRUE(model.layers[1].depthPixels.empty());
    for (int i : {0, 1}) {
        EXPECT_EQ(model.layers[i].atlasIndex, 1);
        EXPECT_EQ(model.layers[i].atlasRect[2], 0.5f);
        EXPECT_TRUE(model.layers[i].atlasHasDepth);
    }
    EXPECT_EQ(model.layers[2].atlasIndex, -1);
}

TEST(ParseBlob, aVersion1ClipMovesItsOwnLayer) {
    ClipRecord clip{"id", "name", 4, false, {}, {}};
    ClipKeyRecord key;
    key.deltas = {1, 2};
    key.opacity = 0.5f;
    key.visible = 1;
    clip.keys = {key, key};

    // In version 1 the values stand in the key itself and apply to the clip's layer, here 4.
    // Reading moves them into a single lane for that layer and leaves the key's own deltas empty.
    const ModelData model = parsed(ModelFileWriter(1).add(DocRecord{}).add(clip).bytes);
    for (const ClipKeyRecord& read : model.clips.at(0).keys) {
        EXPECT_TRUE(read.deltas.empty());
        ASSERT_EQ(read.lanes.size(), 1u);
        EXPECT_EQ(read.lanes[0].layer, 4);
        EXPECT_THAT(read.lanes[0].deltas, testing::ElementsAre(1, 2));
        EXPECT_EQ(read.lanes[0].opacity, 0.5f);
        EXPECT_EQ(read.lanes[0].visible, 1);
        EXPECT_EQ(read.lanes[0].blend, ClipKeyRecord::kUnchanged);
    }
}

TEST(ParseBlob, oldPhysicsKeepsItsNodesAndDropsItsSettings) {
    PhysicsRecord old = sampleRig().physics.at(0);
    old.enabled = false;
    old.gravity = old.mass = old.speed = old.bend = old.settle = old.drag = 9;
    old.substeps = 2;
    for (PhysicsNodeRecord& node : old.nodes) node.mass = node.speed = 3;

    for (std::uint32_t version : {1, 2, 3, 4}) {
        SCOPED_TRACE(version);
        const ModelData model = parsed(ModelFileWriter(version).add(DocRecord{}).add(old).bytes);
        PhysicsRecord expected = sampleRig().physics.at(0);
        expected.enabled = false;
        // Compared as written bytes, because node values without a setting of their own are NaN,
        // and NaN does not equal itself. The payload lacks the fields that only old versions have,
        // so gravity, drag and speed are checked one by one.
        EXPECT_EQ(physicsPayload(model.physics.at(0)), physicsPayload(expected));
        EXPECT_EQ(model.physics[0].gravity, 0);
        EXPECT_EQ(model.physics[0].drag, 0);
        // The upgrade replaces the nodes' tuning but leaves their other fields alone, so the old
        // speed is still there.
        EXPECT_EQ(model.physics[0].nodes.at(1).speed, 3);
    }

    old.settle = 0.25f;
    const PhysicsRecord current = parsed(document().add(old).bytes).physics.at(0);
    EXPECT_EQ(current.substeps, 2);
    EXPECT_EQ(current.settle, 0.25f);
    EXPECT_EQ(current.nodes[0].mass, 3);
}

TEST(ParseBlob, theLastKernelCounts) {
    KernelRecord second;
    second.source = "other";
    // The second kernel replaces the first as a whole. Nothing of the first one's samples, fit or
    // region names may remain, though the second brings none.
    const ModelData model = parsed(document().add(sampleRig().kernel).add(second).bytes);
    EXPECT_TRUE(model.hasKernel);
    EXPECT_EQ(model.kernel.source, "other");
    EXPECT_TRUE(model.kernel.samples.empty());
    EXPECT_TRUE(model.kernel.fit.empty());
    EXPECT_TRUE(model.kernel.regionNames.empty());
}

TEST(ParseBlob, refusesKernelSizesThatNothingBacks) {
    KernelRecord regions = sampleRig().kernel;
    regions.regionCount = 0x7fffffff;
    EXPECT_EQ(refusal(document().add(regions).bytes),
              "kernel fit has more regions than its nodes, names and fit describe");

    KernelRecord layout = sampleRig().kernel;
    // Three entries of 4294967295 ask for 12884901885 values per sample, while each sample holds
    // 8. A sum in 32 bits would wrap to 4294967293.
    layout.layout.assign(3, {2, 0xffffffff});
    EXPECT_EQ(refusal(document().add(layout).bytes), "chunk KERN is malformed");

    // Without samples neither size is ever used.
    layout.samples.clear();
    layout.regionCount = 0x7fffffff;
    parsed(document().add(layout).bytes);
}

}  // namespace
}  // namespace Vantor::Core
