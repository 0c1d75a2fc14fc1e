/*
 * Runs the sample rig's frames directly and in the background and compares the vertices that come
 * out. Begun frames show only after they are collected, by Core_UpdateEnd or by a later call that
 * needs them. The remaining tests cover refused times and frames that run out of memory. Each test
 * unloads the models it has loaded.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <limits>
#include <string>

#include "native/core/reader/model_file_testing.h"
#include "native/core/reader/sample_rig_testing.h"
#include "native/core/testing/full_memory_testing.h"
#include "native/rigbridge.h"

namespace Vantor::Core {
namespace {

CoreModel* loadSampleRig() {
    const std::vector<std::uint8_t> file = modelFile(sampleRig());
    return Core_LoadFromMemory(file.data(), file.size(), nullptr);
}

// Joins the x, y values of all layers in index order, so that two models can be compared in one
// go.
std::vector<float> allVertices(CoreModel* model) {
    std::vector<float> all;
    for (std::int32_t i = 0; i < Core_LayerCount(model); ++i) {
        std::int32_t count = 0;
        const float* const points = Core_LayerVertices(model, Core_LayerId(model, i), &count);
        all.insert(all.end(), points, points + 2 * count);
    }
    return all;
}

TEST(Updating, InTheBackgroundGivesTheSameFrames) {
    CoreModel *const direct = loadSampleRig(), *const background = loadSampleRig();
    const std::vector<float> rest = allVertices(direct);
    for (CoreModel* model : {direct, background}) {
        Core_SetParameter(model, "mouth", 0.8f, 1);
        Core_PlayClip(model, "nod", 1, 50, 0, 1, nullptr, 0);
        Core_SetHeadDirection(model, 0.5f, 0, 0.1f);
    }
    for (int frame = 0; frame < 50; ++frame) {
        // Uneven steps: every third frame is 0.03 s, the others a sixtieth.
        const float dt = frame % 3 == 0 ? 0.03f : 1.0f / 60;
        ASSERT_EQ(Core_Update(direct, dt), kCoreOk);
        ASSERT_EQ(Core_UpdateBegin(background, dt), kCoreOk);
        // Most frames are collected by the next call that needs it.
        if (frame % 4 != 3) continue;
        ASSERT_EQ(Core_UpdateEnd(background, nullptr), kCoreOk);
        ASSERT_EQ(allVertices(background), allVertices(direct)) << frame;
    }
    // Guards the comparison above, which would also hold if neither model had moved.
    EXPECT_NE(allVertices(direct), rest);
    Core_Unload(direct);
    Core_Unload(background);
}

TEST(Updating, ShowsAFrameOnlyOnceItIsCollected) {
    CoreModel* const model = loadSampleRig();
    const std::vector<float> before = allVertices(model);
    Core_SetExpression(model, "smile", 1, nullptr, 0);
    Core_UpdateBegin(model, 0.01f);
    // The frame may already be computed by now, but reading must still give the old positions.
    EXPECT_EQ(allVertices(model), before);
    float ms = -1;
    EXPECT_EQ(Core_UpdateEnd(model, &ms), kCoreOk);
    EXPECT_GT(ms, 0);
    EXPECT_NE(allVertices(model), before);
    Core_UpdateBegin(model, 0.01f);
    Core_Unload(model);  // in the middle of a frame
}

TEST(Updating, RefusesTimesThatAreNone) {
    CoreModel* const model = loadSampleRig();
    for (float dt : {-0.001f, std::numeric_limits<float>::quiet_NaN()}) {
        EXPECT_EQ(Core_Update(model, dt), kCoreBadArgument);
        EXPECT_EQ(Core_UpdateBegin(model, dt), kCoreBadArgument);
        EXPECT_STREQ(Core_LastError(model), "vantor_core: bad argument: dt must be a non-negative number");
    }
    // Zero is a valid time, unlike the smallest step below it.
    EXPECT_EQ(Core_Update(model, 0), kCoreOk);
    EXPECT_EQ(Core_Update(nullptr, 0), kCoreNullModel);
    EXPECT_STREQ(Core_LastError(nullptr), "vantor_core: invalid model handle (null or unloaded)");
    float ms = -1;
    EXPECT_EQ(Core_UpdateEnd(nullptr, &ms), kCoreNullModel);
    EXPECT_EQ(ms, 0);
    Core_Unload(model);
}

TEST(Updating, ReportsAFailedFrameOnce) {
    CoreModel* const model = loadSampleRig();
    Core_UpdateBegin(model, 0.01f);
    Core_UpdateEnd(model, nullptr);
    const auto driveSomethingNew = [model] { Core_PlayClip(model, "nod", 1, 0, 0, 1, nullptr, 0); };

    driveSomethingNew();
    memoryIsFull = true;
    Core_UpdateBegin(model, 0.01f);
    // Without this wait the background frame might allocate only after the flag is cleared, and
    // would then succeed.
    Core_LayerCount(model);  // waits for the frame
    memoryIsFull = false;
    // Reports the earlier frame's failure and begins the next frame, which is why the following
    // Core_UpdateEnd succeeds.
    EXPECT_EQ(Core_UpdateBegin(model, 0.01f), kCoreFailed);
    EXPECT_STREQ(Core_LastError(model), "vantor_core: a frame's update failed: std::bad_alloc");
    EXPECT_EQ(Core_UpdateEnd(model, nullptr), kCoreOk);
    Core_Unload(model);

    CoreModel* const direct = loadSampleRig();
    Core_PlayClip(direct, "nod", 1, 0, 0, 1, nullptr, 0);
    memoryIsFull = true;
    // The status is kept and the flag cleared before anything is checked, because a failing check
    // needs memory for its message.
    const std::int32_t status = Core_Update(direct, 0.01f);
    memoryIsFull = false;
    EXPECT_EQ(status, kCoreFailed);
    EXPECT_EQ(Core_Update(direct, 0.01f), kCoreOk);
    Core_Unload(direct);
}

}  // namespace
}  // namespace Vantor::Core
