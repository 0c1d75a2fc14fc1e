/*
 * Checks how a model is built from a file, by changing a small sample rig, writing it out as bytes
 * and loading these into a new model. Some changes must be refused with an exact reason, others
 * passed over without a word, and excessive sizes must not lead to huge allocations. Further tests
 * read back the lists a loaded model offers: draw order, regions, what clips move and the order of
 * evaluation. The last test needs no model and checks the arithmetic of layer placements.
 */
#include <gmock/gmock.h>

#include <functional>

#include "native/core/reader/model_file_testing.h"
#include "native/core/reader/sample_rig_testing.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::IsEmpty;

// Why the rig is refused as a file; empty when it is accepted.
std::string load(const ModelData& rig, RuntimeModel& model) {
    // Goes through the bytes of a real file, so writer and reader take part in each test. It also
    // checks that an error text is present exactly when the load is refused.
    std::string error;
    const std::vector<std::uint8_t> file = modelFile(rig);
    const bool accepted = model.load(file, error);
    EXPECT_EQ(accepted, error.empty());
    return error;
}

// Each case spoils one relation between records, and the whole error text is compared, so a
// refusal for some other reason fails the test.
TEST(RuntimeModelBuild, RefusesRecordsThatDoNotFitEachOther) {
    struct Case {
        std::function<void(ModelData&)> damage;
        const char* reason;
    };
    const Case cases[] = {
        {[](ModelData& rig) { rig.transportPairs[0].parent = 99; },
         "transport pair names a layer the file does not carry"},
        {[](ModelData& rig) {
             // The three lists still agree with each other on 8 vertices, with 2, 1 and 3 entries
             // apiece, so that the comparison with the child's mesh is what refuses them.
             TransportPairRecord& pair = rig.transportPairs[0];
             pair.bindPose.resize(16), pair.tri.resize(8), pair.w3.resize(24);
         },
         "transport pair 3->2 does not match the child's mesh"},
        {[](ModelData& rig) { rig.transportPairs[0].tri[4] = 8; },
         "transport pair 3->2 names parent triangle 8 of 8"},
        {[](ModelData& rig) { rig.memberBindings[0].unified = 99; },
         "member binding names a layer the file does not carry"},
        {[](ModelData& rig) { rig.memberBindings[0].tri3.resize(24), rig.memberBindings[0].w3.resize(24); },
         "member binding 5/6 does not match the member's mesh"},
        {[](ModelData& rig) { rig.poseSets[0].layer = 99; }, "pose keyframes name a layer the file does not carry"},
        {[](ModelData& rig) { rig.eyeSets[0].layer = 99; }, "eye keyframes name a layer the file does not carry"},
        {[](ModelData& rig) {
             rig.kernel.layout[0].floatCount = 9;
             for (KernelSampleRecord& sample : rig.kernel.samples) sample.deltas.push_back(0);
         },
         "kernel sample 'Smile' does not match the fit's layout"},
        {[](ModelData& rig) { rig.kernel.nodeRegion[3] = 2; }, "kernel region partition does not match its samples"},
        {[](ModelData& rig) { rig.kernel.fit.pop_back(); }, "kernel fit does not match its samples and partition"},
    };
    for (const Case& damaged : cases) {
        // A new rig and model for each case keep one damage from hiding another.
        ModelData rig = sampleRig();
        damaged.damage(rig);
        RuntimeModel model;
        EXPECT_EQ(load(rig, model), damaged.reason);
    }
}

// Records that are well formed but lead nowhere must not fail the load.
TEST(RuntimeModelBuild, PassesOverWhatFitsNoLayer) {
    ModelData rig = sampleRig();
    rig.transportPairs[0].tri.assign(9, -1);
    // Two floats are one node. PoseState leaves out a keyframe whose deltas do not have the
    // layer's length and keeps the others.
    rig.poseSets[0].keyframes[1].deltas.pop_back(), rig.poseSets[0].keyframes[1].deltas.pop_back();
    rig.eyeSets.push_back({4, {{0, 0, 0, 0, {1, 2}}}});
    // applyStoredBases skips a base of the wrong length.
    rig.bases.push_back({1, {1, 2}});
    // Layer 99 does not exist, so buildClipStates finds no layer for this lane and goes on.
    rig.clips[0].keys[0].lanes.push_back({99, shift(1, 1)});
    rig.physics.push_back(rig.physics[0]);
    rig.physics.back().layer = 99;
    RuntimeModel model;
    EXPECT_EQ(load(rig, model), "");
    EXPECT_EQ(model.physicsBody(99), nullptr);
}

// A file can ask for far more memory than it has bytes.
TEST(RuntimeModelBuild, TakesNoMemoryThatTheFileDoesNotBack) {
    ModelData rig = sampleRig();
    rig.kernel.samples.clear();
    rig.kernel.fit.clear();
    // If these counts were believed, the output alone would take about 34 GB: 8,589,934,590 floats
    // of 4 bytes. With no samples checkKernel allocates nothing for them.
    rig.kernel.layout = {{2, 0xffffffff}, {3, 0xffffffff}};
    rig.kernel.regionCount = 0xffffffff;
    RuntimeModel model;
    EXPECT_EQ(load(rig, model), "");
    // The id is made from the source and counts, even without samples.
    EXPECT_EQ(model.kernelSchemaId(), "tracker-2/2");

    rig = sampleRig();
    // A single key names the lanes, yet every layer gets all 5,000 keys, which makes 25 million.
    // The limit of 2^30 bytes leaves 214,748 per key, or about 42 per layer, less than one key
    // takes.
    rig.clips[0].keys.assign(5'000, {});
    for (LayerId layer = 0; layer < 5'000; ++layer) rig.clips[0].keys[0].lanes.push_back({layer, {}});
    RuntimeModel greedy;
    std::string error;
    EXPECT_THROW(greedy.load(modelFile(rig), error), std::length_error);
}

TEST(RuntimeModelBuild, ListsLayersAndRegions) {
    ModelData rig = sampleRig();
    rig.layers[3].texture.clear();
    rig.layers[4].kind = 3;
    // No node lies in region 7; its name alone must put it on the list, behind the regions 0 and 1
    // of the nodes.
    rig.kernel.regionNames.push_back({7, "Tail"});
    RuntimeModel model;
    ASSERT_EQ(load(rig, model), "");
    EXPECT_THAT(model.drawOrder(), ElementsAre(1, 2, 3, 6));  // 4 has no picture, 5 is of no kind that is drawn
    EXPECT_THAT(model.poseLayerIds(), ElementsAre(1));
    EXPECT_THAT(model.regionIds(), ElementsAre(0, 1, 7));
    EXPECT_THAT(model.regionName(7), "Tail");
}

TEST(RuntimeModelBuild, ClipsKnowTheRegionsThatTheyMove) {
    ModelData rig = sampleRig();
    ClipRecord lower = rig.clips[0], beyondRegions = rig.clips[0], looksOnly = rig.clips[0];
    // Floats 4 and 5 belong to node 2, so only that node moves, and the clip reports its region 1
    // alone.
    lower.keys[1].lanes[0].deltas = {0, 0, 0, 0, 1, 0, 0, 0};
    // Layer 1 moves here without lying in a region, which must empty the list for the whole clip
    // although the first lane has regions.
    beyondRegions.keys[1].lanes.push_back({1, shift(1, 0)});
    // With no deltas the lane moves no node, so there are no regions to report, even though the
    // clip can still change looks.
    looksOnly.keys[1].lanes[0].deltas.clear();
    // The copies land at 1, 2 and 3; clip 0 stays the unchanged one.
    rig.clips.insert(rig.clips.end(), {lower, beyondRegions, looksOnly});
    RuntimeModel model;
    ASSERT_EQ(load(rig, model), "");
    EXPECT_THAT(model.clipRegions(0), ElementsAre(0, 1));
    EXPECT_THAT(model.clipRegions(1), ElementsAre(1));
    EXPECT_THAT(model.clipRegions(2), IsEmpty());
    EXPECT_THAT(model.clipRegions(3), IsEmpty());
}

TEST(RuntimeModelBuild, EvaluatesWhatOthersDependOnFirst) {
    struct Case {
        std::vector<std::pair<LayerId, LayerId>> rides;    // child, parent
        std::vector<std::pair<LayerId, LayerId>> members;  // unified, member
        std::vector<LayerId> order;                        // of the layers 1 to 4
    };
    // The expected orders can be traced as repeated sweeps in file order that take a layer once
    // the one it waits for has been taken. With 1 on 2 and 2 on 3, the first sweep takes 3 and 4,
    // the second 2, the third 1. Layers that wait for each other come last, in file order.
    const Case cases[] = {
        {{}, {}, {1, 2, 3, 4}},
        {{{1, 2}, {2, 3}}, {}, {3, 4, 2, 1}},
        {{{1, 3}, {2, 1}}, {}, {3, 4, 1, 2}},
        {{{1, 2}, {2, 1}}, {}, {3, 4, 1, 2}},          // each waits for the other
        {{}, {{4, 2}, {3, 2}}, {1, 3, 4, 2}},          // the first unified layer in file order is the owner
        {{{3, 1}}, {{4, 3}}, {1, 2, 3, 4}},            // a member that rides on a parent has no owner
    };
    for (const Case& dependent : cases) {
        ModelData rig;
        for (LayerId id = 1; id <= 4; ++id) rig.layers.push_back(squareLayer(id, "", 0, 0, 8));
        // Ids run from 1 to 4 in file order, so layer id sits at index id - 1 below.
        for (auto [child, parent] : dependent.rides)
            rig.transportPairs.push_back(transportPair(rig.layers[child - 1], rig.layers[parent - 1]));
        for (auto [unified, member] : dependent.members)
            rig.memberBindings.push_back(memberBinding(rig.layers[unified - 1], rig.layers[member - 1]));
        RuntimeModel model;
        ASSERT_EQ(load(rig, model), "");
        EXPECT_THAT(model.evaluationOrder(), ElementsAreArray(dependent.order));
    }
}

TEST(LayerPlacement, TurnsStretchesAndMovesThePicture) {
    LayerRecord record;
    record.x = 10, record.y = 20, record.w = 40, record.h = 10, record.texW = 20, record.texH = 10;
    record.scale = 3, record.scaleY = 2, record.rotation = 1.5707963f, record.tx = 0.5f;
    const Placement placement = layerPlacement(record);
    // Two rows of three. Across, the stretch is 3 * 40 / 20 = 6; down, it is 2 * 10 / 10 = 2, so
    // scaleY replaces scale there. The quarter turn puts 6 and -2 off the diagonal, and x moves to
    // 10 + 0.5.
    EXPECT_THAT(placement, testing::Pointwise(testing::FloatNear(1e-5f), {0.f, -2.f, 10.5f, 6.f, 0.f, 20.f}));
    EXPECT_THAT(composePlacements(placement, invertPlacement(placement)),
                testing::Pointwise(testing::FloatNear(1e-5f), kIdentityPlacement));

    // The stretch by width over texture width falls away and the bare scale of 3 remains.
    record.texW = 0;  // no texture to stretch
    EXPECT_NEAR(layerPlacement(record)[3], 3, 1e-5f);
    // A scale of zero flattens the picture, so no inverse exists; the result must be zeros and not
    // infinities.
    record.scale = 0;
    EXPECT_THAT(invertPlacement(layerPlacement(record)), testing::Each(0));
}

}  // namespace
}  // namespace Vantor::Core
