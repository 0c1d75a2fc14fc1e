/*
 * Holds the writer of runtime model files against the engine's own code. sampleChunks and
 * sampleModel describe one document twice, once as records and once as the engine's structures,
 * and the bytes made from both must agree chunk by chunk. A field added to a record therefore
 * needs a value in both. The other tests pin the bytes and the hash of a tiny file, what the hash
 * leaves out, the messages for records that don't fit, and the result of the background task.
 */
#include "app/files/runtime/runtime_blob.h"

#include <QCoreApplication>
#include <QCoroTask>
#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/files/runtime/runtime_blob_writer.h"
#include "native/core/reader/model_file_testing.h"
#include "native/core/reader/parse_blob.h"

using namespace quillo;
using testing::ThrowsMessage;

namespace {

// Every kind of record, with values that differ from each other wherever they could be mixed up.
std::vector<RuntimeChunk> sampleChunks() {
    LayerChunk face;
    face.id = 7;
    face.kind = RuntimeLayerKind::unified;
    face.name = QStringLiteral("顔");
    face.w = 30;
    face.h = 40;
    // In the order of the fields: x, y, scale, scaleY, rotation, opacity, visible, blend, tx, ty
    // and the clip targets, as sampleModel spells them out.
    face.look = {-10, 20, 1.5, 0.1, 0.25, 0.5, false, LayerBlendMode::colorBurn, 3, -4, {11, 12}};
    face.parents = {13};
    face.members = {14, 15};
    face.rest = {1, 2, 3, 4, 5, 6};
    face.uvs = {0.1f, 0.2f, 0.3f, 0.4f, 0.5f, 0.6f};
    face.indices = {2, 0, 1};
    face.texW = 1;
    face.texH = 2;
    face.texture = QByteArray("abcdefgh");
    face.cageRest = {7, 8, 9, 10};
    // Three vertices times two cage nodes: rest has six numbers and cageRest four, two to a point.
    face.basis = {1, 0.5f, 0.25f, 0, 0.5f, 0.75f};
    face.nodeRegion = {2, -1};
    LayerChunk nose;
    // Stays at its defaults but for the id, so the defaults of LayerChunk and LayerRecord have to
    // agree too.
    nose.id = 8;

    PhysicsChunk hair;
    hair.layer = 7;
    hair.enabled = false;
    hair.substeps = 4;
    hair.tuning = {1, 2, 3, 4, 5, 6, 7, 8};
    hair.settle = 9;
    PhysicsChunk::Node pinned;
    pinned.rest = {1, 2};
    pinned.fixed = true;
    pinned.tuning.mass = 11;
    // The tuning fields not set here keep their defaults, which have to match those of
    // PhysicsNodeRecord.
    pinned.tuning.bendDamping = 18;
    pinned.links = {1};
    pinned.anchors = {{{7, 1}, 0.5}};
    pinned.bindOffset = {3, 4};
    pinned.bound = {{8, 2}};
    pinned.owner = {7, 0};
    // The second node is all defaults: empty lists, and an owner of -1, -1.
    hair.nodes = {pinned, {}};

    // The hash test reaches into this list by position: 1 is the face, 5 the base, 9 the
    // expression, 10 the parameter, and the hair is last. A record put in between shifts them. The
    // order also has to be the one in which modelFile writes the chunks.
    return {
        DocChunk{640, 480},
        face,
        nose,
        DepthChunk{7, 2, 1, "ABCDEFGH"},
        AtlasChunk{{{1, 1, "rgba", "xyz1"}}, {{8, 0, 0.1, 0.2, 0.3, 0.4, true}}},
        BaseChunk{7, {{1, 2}, {3, 4}}},
        TransformChunk{8, 7, {1, 2, 3, 4}, {0, -1}, {1, 2, 3, 4, 5, 6}},
        MembersChunk{7, 14, {1, 2, 0}, {0.2f, 0.3f, 0.5f}},
        PoseChunk{7, {{{0.1, 0.2}, 0.3, {{1, 2}}, {{9, {{5, 6}}}, {8, {{3, 4}}}}, {{8, 0.5}}, {{8, true}}, {{8, LayerBlendMode::screen}}}}},
        ExpressionChunk{"smile", "Smile", {{7, {{1, 2}, {3, 4}}}}, {{7, 0.5}}, {{8, true}}, {{9, LayerBlendMode::add}}, {{7, {8, 9}}},
                        {{0, 0}, {1, 1}}, {{0, 1}}, 0.1, 0.2, 0.3, {{"b", {{1, 2}}}, {"a", {}}}, {{"c", {{3, 4}}}}},
        ParameterChunk{"jaw", "Jaw", -1, 150, {{"smile", {0.25, 0.75}}}},
        ClipChunk{"nod", "Nod", 7, true, {{0, 1}},
                  {{40, AnimEasing::doubleHit, {{8, {}}, {7, {{{1, 2}}, 0.5, false, LayerBlendMode::overlay}}}}}},
        KernelChunk{"arkit", {"open", "wide"}, 1, {{7, 2}}, {0, -1}, 3, {{1, {4, 5}}}, {{"S", "smile", {1, 2, 3}, {4, 5}, {6, 7}}},
                    {8, 9}, true, {{2, "Brow"}}},
        EyePoseChunk{7, {{{0.1, 0.2}, {0.3, 0.4}, {{1, 2}}}}},
        hair,
    };
}

// What the engine's reader has to find in them.
Vantor::Core::ModelData sampleModel() {
    using namespace Vantor::Core;
    // Stands for an opacity that a lane leaves alone. A NaN doesn't equal itself, so records that
    // hold one can be compared by their bytes but not by their values.
    constexpr float kUnset = std::numeric_limits<float>::quiet_NaN();
    const auto bytes = [](const char* text) { return std::vector<std::uint8_t>(text, text + strlen(text)); };
    ModelData model;
    model.width = 640;
    model.height = 480;

    LayerRecord face;
    face.id = 7;
    face.kind = LayerRecord::kUnifiedKind;
    face.name = "顔";
    face.x = -10, face.y = 20, face.w = 30, face.h = 40;
    face.scale = 1.5f, face.scaleY = 0.1f, face.rotation = 0.25f, face.opacity = 0.5f;
    face.visible = false;
    // The number in the file for LayerBlendMode::colorBurn.
    face.blend = 8;
    face.tx = 3, face.ty = -4;
    face.clipTargets = {11, 12}, face.parents = {13}, face.members = {14, 15};
    face.rest = {1, 2, 3, 4, 5, 6}, face.uvs = {0.1f, 0.2f, 0.3f, 0.4f, 0.5f, 0.6f}, face.indices = {2, 0, 1};
    face.texW = 1, face.texH = 2, face.texture = bytes("abcdefgh");
    face.cageRest = {7, 8, 9, 10}, face.basis = {1, 0.5f, 0.25f, 0, 0.5f, 0.75f}, face.nodeRegion = {2, -1};
    // The depth picture is a chunk of its own in the file; the reader adds it to the layer with
    // the same id.
    face.depthW = 2, face.depthH = 1, face.depthPixels = bytes("ABCDEFGH");
    LayerRecord nose;
    nose.id = 8;
    // These three fields come from the atlas chunk, which names layer 8 and its rectangle.
    nose.atlasIndex = 0;
    nose.atlasRect = {0.1f, 0.2f, 0.3f, 0.4f};
    nose.atlasHasDepth = true;
    model.layers = {face, nose};
    model.atlases = {{1, 1, bytes("rgba"), bytes("xyz1")}};

    // Points lose their pairing here: {1, 2}, {3, 4} become four numbers in a row.
    model.bases = {{7, {1, 2, 3, 4}}};
    model.transportPairs = {{8, 7, {1, 2, 3, 4}, {0, -1}, {1, 2, 3, 4, 5, 6}}};
    model.memberBindings = {{7, 14, {1, 2, 0}, {0.2f, 0.3f, 0.5f}}};
    // The sample gives the lists of layers 9 and 8 in that order, but they are expected as 8, 9,
    // since a map sorts them by key.
    model.poseSets = {{7, {{0.1f, 0.2f, 0.3f, {1, 2}, {{8, {3, 4}}, {9, {5, 6}}}, {{8, 0.5f}}, {{8, 1}}, {{8, 2}}}}}};
    model.eyeSets = {{7, {{0.1f, 0.2f, 0.3f, 0.4f, {1, 2}}}}};
    // Sorted by key again: "b" before "a" in the sample, "a" before "b" here.
    model.expressions = {{"smile", "Smile", {{7, {1, 2, 3, 4}}}, {{7, 0.5f}}, {{8, 1}}, {{9, 3}}, {{7, {8, 9}}}, {0, 0, 1, 1}, {0, 1},
                          0.1f, 0.2f, 0.3f, {{"a", {}}, {"b", {1, 2}}}, {{"c", {3, 4}}}}};
    model.parameters = {{"jaw", "Jaw", -1, 150, {{false, "smile", 0.25f, 0.75f, {}}}, {}}};
    ClipKeyRecord key;
    key.timeMs = 40;
    key.easing = 8;
    // Lane 7 sets everything: opacity 0.5, 0 for hidden and 4 for overlay. Lane 8 is empty in the
    // sample and has to come out with the marks for unchanged instead of zeros, which would hide
    // the layer.
    key.lanes = {{7, {1, 2}, 0.5f, 0, 4}, {8, {}, kUnset, ClipKeyRecord::kUnchanged, ClipKeyRecord::kUnchanged}};
    model.clips = {{"nod", "Nod", 7, true, {0, 1}, {key}}};
    model.hasKernel = true;
    model.kernel = {"arkit", {"open", "wide"}, 1, {{7, 2}}, {0, -1}, 3, 40, {{1, {4, 5}}}, {{"S", "smile", {1, 2, 3}, {4, 5}, {6, 7}}},
                    {8, 9}, true, {{2, "Brow"}}};

    PhysicsRecord hair;
    hair.layer = 7;
    hair.enabled = false;
    hair.substeps = 4;
    // Tells which field each of the numbers 1 to 8 in the sample's body tuning belongs to.
    hair.mass = 1, hair.frequency = 2, hair.damping = 3, hair.sag = 4;
    hair.linkFrequency = 5, hair.linkDamping = 6, hair.bendFrequency = 7, hair.bendDamping = 8, hair.settle = 9;
    PhysicsNodeRecord pinned;
    pinned.rx = 1, pinned.ry = 2, pinned.fixed = true, pinned.mass = 11, pinned.bendDamping = 18;
    pinned.links = {1}, pinned.anchors = {{7, 1, 0.5f}}, pinned.bx = 3, pinned.by = 4, pinned.bound = {{8, 2}};
    pinned.ownerLayer = 7, pinned.ownerCp = 0;
    hair.nodes = {pinned, {}};
    model.physics = {hair};
    return model;
}

QByteArray fileOf(const Vantor::Core::ModelData& model) {
    const std::vector<std::uint8_t> bytes = Vantor::Core::modelFile(model);
    // The vector ends with this function, so the array is made with a copy of its bytes.
    return {reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size())};
}

// Each chunk of a file in hexadecimal, so that a failure names the one that differs.
std::vector<std::string> chunksIn(const QByteArray& file) {
    // The header: eight bytes of signature and four of version.
    std::vector<std::string> chunks = {file.left(12).toHex().toStdString()};
    for (qsizetype at = 12; at < file.size();) {
        quint32 length;
        // Copied out because the length can lie at an address that isn't aligned for a quint32.
        memcpy(&length, file.data() + at + 4, 4);
        chunks.push_back(file.mid(at, 4).toStdString() + ' ' + file.mid(at + 8, length).toHex().toStdString());
        // Past tag, length and payload. A single DOC chunk with 12 bytes of payload starts at 12
        // and ends at 12 + 8 + 12 = 32, the end of its file.
        at += 8 + length;
    }
    return chunks;
}

TEST(RuntimeBlob, EngineReadsEveryFieldOfEveryChunk) {
    const QByteArray file = writeRuntimeBlob(sampleChunks());
    // Shows that both sides write alike, but not yet that the engine can read it.
    EXPECT_EQ(chunksIn(file), chunksIn(fileOf(sampleModel())));

    Vantor::Core::ModelData read;
    std::string error;
    ASSERT_TRUE(Vantor::Core::parseBlob(reinterpret_cast<const std::uint8_t*>(file.data()), quint64(file.size()), read, error)) << error;
    // Written again from what was read, so a field that the parser drops or mixes up shows as a
    // different chunk.
    EXPECT_EQ(chunksIn(fileOf(read)), chunksIn(file));
}

TEST(RuntimeBlob, FileOfAnEmptyDocument) {
    const QByteArray file = writeRuntimeBlob({DocChunk{1, 2}});
    // The header with version 5, then the tag, a length of 12, and the numbers 1, 2 and 0 in 32
    // bits each, low byte first.
    EXPECT_EQ(file.toHex(), "51494c525400000005000000" "444f43200c000000" "010000000200000000000000");
    // A fixed value, so a change to the header, to this chunk or to the hashing itself shows here.
    EXPECT_EQ(quint64(runtimeStructureHash({DocChunk{1, 2}})), 0x5f4e534c30a3cf85u);
}

TEST(RuntimeBlob, HashIgnoresWhatALoadedModelTakesDirectly) {
    const std::vector<RuntimeChunk> before = sampleChunks();
    std::vector<RuntimeChunk> after = before;
    // This and the next two lines each change one thing that the hash leaves out: the look, the
    // base deltas and the physics nodes.
    std::get<LayerChunk>(after[1]).look = {1, 2, 3, 4, 5, 6, true, LayerBlendMode::add, 7, 8, {}};
    std::get<BaseChunk>(after[5]).deltas.clear();
    std::get<PhysicsChunk>(after.back()).nodes.pop_back();
    EXPECT_EQ(runtimeStructureHash(before), runtimeStructureHash(after));
    // Makes sure that the changes do reach the file; without it, equal hashes could mean that
    // nothing had changed.
    EXPECT_NE(writeRuntimeBlob(before), writeRuntimeBlob(after));

    // The width is outside the look, so it counts.
    std::get<LayerChunk>(after[1]).w++;
    EXPECT_NE(runtimeStructureHash(before), runtimeStructureHash(after));
    // Back to the start, so that the swap is the one difference left.
    after = before;
    std::swap(after[9], after[10]);
    EXPECT_NE(runtimeStructureHash(before), runtimeStructureHash(after));
}

TEST(RuntimeBlob, RefusesRecordsThatDontFitTheLayout) {
    LayerChunk layer;
    // Changes a copy, so no case inherits the damage of another.
    const auto layerWith = [&](auto change) {
        LayerChunk changed = layer;
        change(changed);
        return changed;
    };
    // The cases below need three features for the three names and 2 + 4 = 6 deltas for the two
    // layers.
    const auto kernelWith = [](KernelChunk::Sample sample) {
        return KernelChunk{"", {"a", "b", "c"}, 1, {{1, 2}, {2, 4}}, {}, 0, {}, {std::move(sample)}, {}, false, {}};
    };
    // The checks stop at the first misfit, so each record is right up to the field it is about.
    // For TRAN.w3 a bindPose of two values makes one point; one tri fits that, and then w3 needs
    // three values but has one.
    const std::pair<RuntimeChunk, std::string> cases[] = {
        {layerWith([](LayerChunk& l) { l.rest.resize(7); }), "LAYR.rest: 7 values, not a multiple of 2"},
        {layerWith([](LayerChunk& l) { l.rest.resize(8), l.uvs.resize(6); }), "LAYR.uvs: 6 values, the layout needs 8"},
        {layerWith([](LayerChunk& l) { l.cageRest.resize(3); }), "LAYR.cageRest: 3 values, not a multiple of 2"},
        {layerWith([](LayerChunk& l) { l.cageRest.resize(4); }), "LAYR.nodeRegion: 0 values, the layout needs 2"},
        {TransformChunk{1, 2, {1, 2, 3, 4, 5}, {}, {}}, "TRAN.bindPose: 5 values, not a multiple of 2"},
        {TransformChunk{1, 2, {1, 2, 3, 4}, {0}, {}}, "TRAN.tri: 1 values, the layout needs 2"},
        {TransformChunk{1, 2, {1, 2}, {0}, {1}}, "TRAN.w3: 1 values, the layout needs 3"},
        {MembersChunk{1, 2, {1, 2, 3, 4, 5, 6, 7}, {}}, "MEMB.tri3: 7 values, not a multiple of 3"},
        {MembersChunk{1, 2, {1, 2, 3}, {}}, "MEMB.w3: 0 values, the layout needs 3"},
        {kernelWith({"", "", {1, 2}, {}, {}}), "KERN.samples.cloud: 2 values, the layout needs 3"},
        {kernelWith({"", "", {1, 2, 3}, {1, 2}, {}}), "KERN.samples.features: 2 values, the layout needs 3"},
        {kernelWith({"", "", {1, 2, 3}, {1, 2, 3}, {1}}), "KERN.samples.deltas: 1 values, the layout needs 6"},
    };
    for (const auto& [chunk, message] : cases) {
        EXPECT_THAT([&] { writeRuntimeBlob({chunk}); }, ThrowsMessage<RuntimeBlobError>(message));
        // The hash encodes these records in the same way and so has to fail with the same words.
        EXPECT_THAT([&] { runtimeStructureHash({chunk}); }, ThrowsMessage<RuntimeBlobError>(message));
    }
}

TEST(RuntimeBlob, RefusesAChunkWhoseLengthDoesNotFit) {
    const char nothing = 0;  // never read: the size alone is refused
    // With 16 bytes ahead of it in the payload, the picture brings the sum to 0xFFFFFFFF + 1, one
    // more than the length field can tell. fromRawData copies nothing, so no 4 GB are needed.
    const DepthChunk huge{1, 1, 1, QByteArray::fromRawData(&nothing, 0xFFFFFFFF - 15)};
    EXPECT_THAT([&] { writeRuntimeBlob({DocChunk{}, huge}); },
                ThrowsMessage<RuntimeBlobError>("DPTH: more than 4294967295 bytes, the layout allows no more"));
}

TEST(RuntimeBlob, BackgroundGivesTheSame) {
    const std::vector<RuntimeChunk> chunks = sampleChunks();
    const RuntimeBlob blob = valueOf(buildRuntimeBlob(chunks));
    EXPECT_EQ(blob.bytes, writeRuntimeBlob(chunks));
    EXPECT_EQ(blob.structureHash, runtimeStructureHash(chunks));

    // The hash comes first in buildNow and skips the base, so it is the transform that fails
    // there. The message has to come through the task unchanged.
    EXPECT_EQ(failureOf(buildRuntimeBlob({BaseChunk{}, TransformChunk{1, 2, {1}, {}, {}}})),
              "TRAN.bindPose: 1 values, not a multiple of 2");
}

}  // namespace
