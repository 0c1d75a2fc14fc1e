/*
 * Drives sample rigs through the C calls and checks the returned status, the error text and where
 * the vertices end up. Vertices are compared after a `Core_Update`, because a driver call alone
 * doesn't move them. Rig data is changed first and then loaded, so a test that needs other
 * settings edits its `ModelData` before it makes a `LoadedRig`. The `KernelDrive` fixture adds
 * tracked faces, taken from the same data that the rig is loaded from.
 */
#include <gmock/gmock.h>

#include <functional>
#include <limits>
#include <string>

#include "native/core/capi/sample_rig_testing.h"

namespace Vantor::Core {
namespace {

using testing::ElementsAre;

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

TEST(DriveCalls, RefuseWhatMakesNoSense) {
    const LoadedRig rig;
    const float two[] = {0, 0}, six[6] = {};
    // Statuses are given as the numbers 2, 5 and 6, so renumbering the constants breaks this test.
    // `reason` is the whole text after the "vantor_core: " prefix, not a part of it.
    struct Case {
        std::int32_t status;
        const char* reason;
        std::function<std::int32_t(CoreModel*)> call;
    };
    // Some cases have two things wrong, which fixes the order of the checks: NaN for the unknown
    // parameter "x" must be reported as a bad argument. The weights case with -1 regions and -2
    // samples has a product of 2, so only a test of the signs can refuse it.
    const Case cases[] = {
        {2, "bad argument: NaN value", [](auto m) { return Core_SetParameter(m, "x", kNaN, 0); }},
        {5, "unknown parameter", [](auto m) { return Core_SetParameter(m, "x", 1, 0); }},
        {2, "bad argument: NaN direction", [](auto m) { return Core_SetParameterDirection(m, "mouth", 0, kNaN); }},
        {2, "bad argument", [](auto m) { return Core_SetExpression(m, "smile", kNaN, nullptr, 0); }},
        {2, "bad argument", [](auto m) { return Core_SetExpression(m, "smile", 1, nullptr, 1); }},
        {2, "bad argument", [](auto m) { return Core_SetExpression(m, "smile", 1, nullptr, -1); }},
        {5, "unknown expression", [](auto m) { return Core_SetExpression(m, "x", 1, nullptr, 0); }},
        {5, "unknown expression", [](auto m) { return Core_SetExpressionWhole(m, nullptr, 1); }},
        {2, "bad argument", [](auto m) { return Core_PlayClip(m, "nod", 1, 0, kNaN, 0, nullptr, 0); }},
        {5, "unknown clip", [](auto m) { return Core_PlayClip(m, "x", 1, 0, 0, 0, nullptr, 0); }},
        {5, "unknown clip", [](auto m) { return Core_StopClip(m, "x"); }},
        {5, "unknown clip", [](auto m) { return Core_SeekClip(m, "x", 0); }},
        {2, "bad argument: NaN gaze", [](auto m) { return Core_SetGaze(m, kNaN, 0); }},
        {2, "bad argument: NaN direction", [](auto m) { return Core_SetHeadDirection(m, 0, 0, kNaN); }},
        {5, "no pose keyframes on that layer", [](auto m) { return Core_SetPoseDirection(m, kFace, 0, 0, 0); }},
        {2, "bad argument: NaN strength", [](auto m) { return Core_SetPhysicsStrength(m, -1, kNaN); }},
        {5, "no physics cage on that layer", [](auto m) { return Core_SetPhysicsStrength(m, kFace, 1); }},
        {2, "bad argument: NaN wind", [](auto m) { return Core_SetPhysicsWind(m, 0, kNaN); }},
        {2, "bad argument", [&](auto m) { return Core_PushKernelSample(m, "x", two, -1, six, 6); }},
        {2, "bad argument", [&](auto m) { return Core_PushKernelSample(m, "x", two, 2, nullptr, 6); }},
        {2, "bad argument", [&](auto m) { return Core_PushKernelWeights(m, "x", two, 2, six, -1, -2); }},
        {6, "kernel schema mismatch: the fit is tracker-2/2, the sample is (null)",
         [&](auto m) { return Core_PushKernelSample(m, nullptr, two, 2, six, 6); }},
        {6, "kernel schema mismatch: the fit takes 2 features, the sample has 0",
         [&](auto m) { return Core_PushKernelSample(m, "tracker-2/2", nullptr, 0, six, 6); }},
        {6, "kernel schema mismatch: the fit takes 2 cloud points, the sample has 1",
         [&](auto m) { return Core_PushKernelSample(m, "tracker-2/2", two, 2, six, 5); }},
        {6, "kernel schema mismatch: the fit blends 2 samples over 2 regions, the weights are 2 over 0",
         [&](auto m) { return Core_PushKernelWeights(m, "tracker-2/2", two, 2, nullptr, 0, 2); }},
    };
    for (const auto& [status, reason, call] : cases) {
        EXPECT_EQ(call(rig), status) << reason;
        // Read right after the call, since the next refusal replaces the text.
        EXPECT_EQ(Core_LastError(rig), "vantor_core: " + std::string(reason));
        // The null model must win over whatever else is wrong with the arguments.
        EXPECT_EQ(call(nullptr), kCoreNullModel) << reason;
    }
    // After all the refusals, a frame of no length must match a freshly loaded rig exactly: a
    // refused call leaves nothing behind.
    Core_Update(rig, 0);
    EXPECT_EQ(rig.vertices(kFace), LoadedRig().vertices(kFace));

    ModelData plain = sampleRig();
    plain.hasKernel = false;
    plain.kernel = {};
    plain.physics.clear();
    const LoadedRig withoutKernel(plain);
    // Having no fit is a different status from not matching one, and it is found even with an
    // empty schema id and empty lists.
    EXPECT_EQ(Core_PushKernelSample(withoutKernel, "", nullptr, 0, nullptr, 0), kCoreKernelRefused);
    EXPECT_STREQ(Core_LastError(withoutKernel), "vantor_core: the file carries no kernel fit");
    // There are no cages left in this rig, yet -1 is still accepted.
    EXPECT_EQ(Core_SetPhysicsStrength(withoutKernel, -1, 1), kCoreOk);
}

// Each call reaches the driver that it names, with its values in their places.
TEST(DriveCalls, MoveTheRig) {
    struct Case {
        const char* name;
        std::int32_t layer;
        std::vector<float> shift;
        std::function<std::int32_t(CoreModel*)> call;
    };
    // A list with region 0 alone. It leaves the face's full shift of -2 in place, so the face
    // follows that region.
    const std::int32_t upper[] = {0};
    // Full "smile" moves the face by -2, so 0.5 gives -1. Full "nod" gives 2; faded in over 1000
    // ms, it has reached half after the 0.5 s frame and gives 1. The parameter case adds two
    // statuses, and as success is 0, a refusal of either call shows in the sum.
    const Case cases[] = {
        {"parameter",
         kFace,
         {0, -2},
         [](auto m) { return Core_SetParameterDirection(m, "mouth", 1, 0) + Core_SetParameter(m, "mouth", 1, 0); }},
        {"expression", kFace, {0, -1}, [](auto m) { return Core_SetExpression(m, "smile", 0.5f, nullptr, 0); }},
        {"expression in a region", kFace, {0, -2}, [&](auto m) { return Core_SetExpression(m, "smile", 1, upper, 1); }},
        {"whole expression", kFace, {0, -2}, [](auto m) { return Core_SetExpressionWhole(m, "smile", 1); }},
        {"whole expression, elsewhere", kHair, {0, 0}, [](auto m) { return Core_SetExpressionWhole(m, "smile", 1); }},
        {"clip", kFace, {0, 2}, [](auto m) { return Core_PlayClip(m, "nod", 1, 0, 0, 1, nullptr, 0); }},
        {"clip, faded in by half",
         kFace,
         {0, 1},
         [](auto m) { return Core_PlayClip(m, "nod", 1, 1000, 0, 1, nullptr, 0); }},
        {"gaze", kFace, {0.5f, 0}, [](auto m) { return Core_SetGaze(m, 1, 0); }},
        {"head", kHead, {2, 0}, [](auto m) { return Core_SetHeadDirection(m, 1, 0, 0); }},
        {"pose of one layer", kHead, {2, 0}, [](auto m) { return Core_SetPoseDirection(m, kHead, 1, 0, 0); }},
    };
    for (const auto& [name, layer, shift, call] : cases) {
        ModelData data = sampleRig();
        // Without cages nothing sways during the 0.5 s frame, so the shift comes from the driver
        // alone. A new rig for each case keeps earlier drivers out.
        data.physics.clear();
        const LoadedRig rig(data);
        EXPECT_EQ(call(rig), kCoreOk) << name;
        Core_Update(rig, 0.5f);
        EXPECT_THAT(rig.shift(layer), testing::Pointwise(testing::FloatNear(1e-3f), shift)) << name;
        // The reset must also end a looping clip, or the next frame would move the layer again.
        // The comparison with a new rig is exact.
        EXPECT_EQ(Core_ResetToRest(rig), kCoreOk);
        Core_Update(rig, 0.5f);
        EXPECT_EQ(rig.vertices(layer), LoadedRig(data).vertices(layer)) << name;
    }
}

TEST(DriveCalls, ParametersEaseWhenAsked) {
    ModelData data = sampleRig();
    data.parameters[0].easeMs = 100;
    const LoadedRig rig(data);
    // An eased value stays where it was until a frame runs. A frame of 0.1 s, as long as `easeMs`,
    // then covers half the way, from 0 to 0.5.
    Core_SetParameter(rig, "mouth", 1, 1);
    EXPECT_EQ(Core_GetParameter(rig, "mouth"), 0);
    Core_Update(rig, 0.1f);
    EXPECT_FLOAT_EQ(Core_GetParameter(rig, "mouth"), 0.5f);
    // Without easing the value is there before any update, even though the earlier move was only
    // half done.
    Core_SetParameter(rig, "mouth", 0.25f, 0);
    EXPECT_EQ(Core_GetParameter(rig, "mouth"), 0.25f);
}

TEST(DriveCalls, ClipsTellWhereTheyAre) {
    const LoadedRig rig;
    // -1 means that the clip isn't playing, which keeps it apart from a playhead at 0.
    EXPECT_EQ(Core_ClipPlayheadMs(rig, "nod"), -1);
    Core_PlayClip(rig, "nod", 1, 0, 200, 1, nullptr, 0);
    // Updates take seconds and playheads are in milliseconds: 0.25 becomes 250.
    Core_Update(rig, 0.25f);
    EXPECT_EQ(Core_ClipIsPlaying(rig, "nod"), 1);
    EXPECT_FLOAT_EQ(Core_ClipPlayheadMs(rig, "nod"), 250);
    Core_SeekClip(rig, "nod", 100);
    EXPECT_FLOAT_EQ(Core_ClipPlayheadMs(rig, "nod"), 100);
    Core_StopClip(rig, "nod");
    // The fade-out lasts 200 ms. After 100 ms the clip is still playing; another 150 ms make 250,
    // so it has ended and its playhead is -1 again.
    Core_Update(rig, 0.1f);
    EXPECT_EQ(Core_ClipIsPlaying(rig, "nod"), 1);
    Core_Update(rig, 0.15f);
    EXPECT_EQ(Core_ClipIsPlaying(rig, "nod"), 0);
    EXPECT_EQ(Core_ClipPlayheadMs(rig, "nod"), -1);
}

TEST(DriveCalls, WindAndStrengthReachTheHair) {
    const ModelData data = swingingRig();
    const LoadedRig calm(data), windy(data), weak(data), off(data);
    Core_SetPhysicsWind(windy, 3000, 0);
    Core_SetPhysicsWind(weak, 3000, 0);
    Core_SetPhysicsStrength(weak, kHair, 0.5f);
    Core_SetPhysicsWind(off, 3000, 0);
    Core_SetPhysicsEnabled(off, 0);
    // The list type is written out so that the rigs turn into their handles; a bare list would
    // deduce `LoadedRig` elements. 30 frames at 1/60 make half a second for each rig.
    for (CoreModel* const model : std::initializer_list<CoreModel*>{calm, windy, weak, off})
        for (int frame = 0; frame < 30; ++frame) Core_Update(model, 1.0f / 60);
    // Vertices are x, y pairs, so index 2 * 6 is the x of vertex 6.
    const auto tip = [](const LoadedRig& rig) { return rig.vertices(kHair)[2 * 6]; };
    EXPECT_GT(tip(windy), tip(calm) + 1);
    // A strength of 0.5 halves the swing under the same wind, and with physics off that wind moves
    // nothing.
    EXPECT_NEAR(tip(weak), tip(windy) / 2, 1e-3f);
    EXPECT_EQ(tip(off), 0);
}

// --- Tracked faces --------------------------------------------------------------------------------

struct KernelDrive : testing::Test {
    // Not const, so that a test can change it before it loads the rig.
    ModelData data = sampleRig();
    const char* schema = "tracker-2/2";

    // Each expression of the sample rig has one tracked face.
    std::int32_t push(CoreModel* model, int sample) const {
        // Pushing a sample's own features and cloud asks the fit for a face that it already knows.
        // Six floats are two cloud points.
        const KernelSampleRecord& face = data.kernel.samples[sample];
        return Core_PushKernelSample(model, schema, face.features.data(), 2, face.cloud.data(), 6);
    }
    static CoreLayerAppearance looks(CoreModel* model, std::int32_t layer) {
        CoreLayerAppearance looks;
        Core_LayerAppearance(model, layer, &looks);
        return looks;
    }
};

TEST_F(KernelDrive, BringsBackThePoseOfASample) {
    const LoadedRig rig(data);
    // -7 is no possible count, so a count that was never written would show.
    std::int32_t samples = -7, regions = -7;
    EXPECT_EQ(Core_KernelLastWeights(rig, &samples, &regions), nullptr);
    ASSERT_EQ(push(rig, 1), kCoreOk);
    Core_Update(rig, 0);
    const float* const weights = Core_KernelLastWeights(rig, &samples, &regions);
    ASSERT_NE(weights, nullptr);
    EXPECT_EQ(samples, 2);
    EXPECT_EQ(regions, 2);
    // Weights come in one row per region: entries 0 and 1 are region 0, entries 2 and 3 region 1.
    // Sample 1 is the smile, which moves the face by -2 at full weight, so the shift is -2 times
    // entry 1.
    EXPECT_GT(weights[1], 0.5f);
    EXPECT_FLOAT_EQ(weights[2] + weights[3], 1);
    EXPECT_FLOAT_EQ(rig.shift(kFace)[1], -2 * weights[1]);

    // Region 0 gives sample 1 a weight of 0.25, and -2 * 0.25 is -0.5. The full weight in region 1
    // must not reach the face.
    const float given[] = {0.75f, 0.25f, 0, 1}, features[] = {0, 1};
    ASSERT_EQ(Core_PushKernelWeights(rig, schema, features, 2, given, 2, 2), kCoreOk);
    Core_Update(rig, 0);
    EXPECT_FLOAT_EQ(rig.shift(kFace)[1], -0.5f);
    // Both counts may be null when only the weights are wanted.
    const float* const kept = Core_KernelLastWeights(rig, nullptr, nullptr);
    ASSERT_NE(kept, nullptr);
    EXPECT_THAT(std::vector(kept, kept + 4), testing::ElementsAreArray(given));

    // The sample is cleared before a frame has used it, so the next frame must show the face at
    // rest.
    EXPECT_EQ(push(rig, 0) + Core_ClearKernelSample(rig), kCoreOk);
    Core_Update(rig, 0);
    EXPECT_THAT(rig.shift(kFace), ElementsAre(0, 0));
    EXPECT_EQ(looks(rig, kNose).visible, 1);
    EXPECT_EQ(Core_KernelLastWeights(rig, &samples, &regions), nullptr);
    EXPECT_EQ(samples, 0);
}

TEST_F(KernelDrive, LeavesTheEyesTheirGaze) {
    data.eyeSets[0].keyframes[0].deltas = shift(0, 3);  // how they are drawn counts once
    data.eyeSets[0].keyframes[1].deltas = shift(8, 3);
    const LoadedRig rig(data);
    // Both regions give sample 1 full weight, which accounts for the -2 in y.
    const float given[] = {0, 1, 0, 1}, features[] = {0, 1};
    Core_SetHeadDirection(rig, 0, 0, 0);
    // The two eye keyframes differ by 8 in x, so a gaze of 0.5 gives 4. The 3 in y that they have
    // in common must not be added to the -2.
    for (const float gaze : {1.0f, 0.5f, 0.0f}) {
        Core_SetGaze(rig, gaze, 0);
        ASSERT_EQ(Core_PushKernelWeights(rig, schema, features, 2, given, 2, 2), kCoreOk);
        Core_Update(rig, 0);
        EXPECT_THAT(rig.shift(kFace), ElementsAre(8 * gaze, -2));
    }
    // No new sample is pushed here: the last tracked face stays at -2 while the eyes follow the
    // new gaze to 8.
    Core_SetGaze(rig, 1, 0);  // between two tracked faces
    Core_Update(rig, 0);
    EXPECT_THAT(rig.shift(kFace), ElementsAre(8, -2));
}

// With transitions a look stays until another expression has come far enough to change it; clip targets wait for a
// threshold of their own.
TEST_F(KernelDrive, LooksSwitchAsTheFitSays) {
    struct Case {
        bool transitions;
        float clipThreshold;
        std::int32_t clipTargets;
    };
    // Sample 1 gets more than half the weight, which passes a threshold of 0.5 but not one of 2.
    // Without transitions there are no clip targets even at 0.5.
    for (const auto& [transitions, clipThreshold, clipTargets] :
         {Case{true, 0.5f, 1}, {true, 2, 0}, {false, 0.5f, 0}}) {
        data.kernel.transitions = transitions;
        data.expressions[1].clipThreshold = clipThreshold;
        const LoadedRig rig(data);
        push(rig, 1);
        Core_Update(rig, 0);
        EXPECT_EQ(looks(rig, kNose).visible, 0);
        EXPECT_EQ(looks(rig, kFace).blend, kBlendMultiply);
        std::int32_t count = 0;
        Core_LayerClipTargets(rig, kFace, &count);
        EXPECT_EQ(count, clipTargets);
        // The nose stays hidden in all three cases, though sample 0 is now the one pushed.
        push(rig, 0);
        Core_Update(rig, 0);
        EXPECT_EQ(looks(rig, kNose).visible, 0);
    }
}

TEST(KernelDriveWeights, WorkWithoutAModel) {
    const float points[] = {0, 0, 1, 0};
    float weights[] = {7, 7};
    // The point asked for is the second key itself, so it gets the whole weight. The 7s show that
    // both entries are written.
    EXPECT_EQ(Core_KeySampleWeights(points, 2, 1, 0, weights), 2);
    EXPECT_THAT(weights, ElementsAre(0, 1));
    // At the first key of both lists, that key must lead, but it needn't take all the weight.
    EXPECT_EQ(Core_EyePoseWeights(points, points, 2, 0, 0, 0, 0, weights), 2);
    EXPECT_FLOAT_EQ(weights[0] + weights[1], 1);
    EXPECT_GT(weights[0], 0.5f);
    EXPECT_EQ(Core_EyePoseWeights(points, points, 2, 0, 0, 0, 0, nullptr), 0);
}

}  // namespace
}  // namespace Vantor::Core
