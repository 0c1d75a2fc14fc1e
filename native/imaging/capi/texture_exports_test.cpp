/*
 * Publishes frames through the exported calls and receives them again as another program would.
 * Each test works in a runtime folder of its own, so the list of senders holds just what the test
 * started. A frame goes through a begin that lends memory, a fill and an end that sends it, and
 * stopping takes the sender off the list.
 */
#include <algorithm>
#include <chrono>
#include <fstream>
#include <thread>

#include <gmock/gmock.h>

#include "native/rigbridge.h"
#include "platform/texture/runtime_folder_testing.h"
#include "platform/texture/texture_receiver.h"

namespace quillo::platform {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(TextureExports, PublishFramesBetweenStartAndStop) {
    const OwnRuntimeFolder folder;
    // Stopping without a start is allowed, and frame calls then answer null and 0.
    Spout_Stop();
    EXPECT_FALSE(Spout_BeginFrame(1, 1));
    EXPECT_EQ(Spout_EndFrame(), 0);
    // Null and an empty name both fall back to the default name. Running the cycle three times
    // also shows that a stopped sender can be started again.
    for (const char* name : {static_cast<const char*>(nullptr), "", "stage"}) {
        ASSERT_EQ(Spout_Start(name), 1);
        EXPECT_EQ(Spout_Start("another"), 1);
        EXPECT_EQ(Spout_IsRunning(), 1);
        EXPECT_THAT(textureSenders(), ElementsAre(name && *name ? name : "vantor"));

        // Sizes of zero, below zero and beyond any memory are refused, and a good frame can still
        // begin afterwards.
        for (const auto& [width, height] : {std::pair(0, 1), {1, 0}, {-1, -1}, {INT32_MAX, INT32_MAX}})
            EXPECT_FALSE(Spout_BeginFrame(width, height));
        std::uint8_t* pixels = Spout_BeginFrame(2, 1);
        ASSERT_TRUE(pixels);
        // No second frame can begin while one is open.
        EXPECT_FALSE(Spout_BeginFrame(1, 1));
        // 2 by 1 pixels of 4 bytes make 8.
        std::fill_n(pixels, 8, std::uint8_t{5});
        EXPECT_EQ(Spout_EndFrame(), 1);
        // The frame was closed by the first end, so there is nothing left to send.
        EXPECT_EQ(Spout_EndFrame(), 0);

        TextureReceiver receiver(textureSenders().at(0));
        TextureFrame frame;
        while (!receiver.receive(frame)) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        EXPECT_THAT(frame.rgba, ElementsAre(5, 5, 5, 5, 5, 5, 5, 5));
        EXPECT_EQ(frame.width, 2);

        Spout_Stop();
        EXPECT_EQ(Spout_IsRunning(), 0);
        EXPECT_FALSE(Spout_BeginFrame(1, 1));
        EXPECT_THAT(textureSenders(), IsEmpty());
    }
}

TEST(TextureExports, AStartThatFailsLeavesNothingBehindAndSaysWhy) {
    const OwnRuntimeFolder folder;
    std::filesystem::create_directory(folder.path / "vantor");
    // A plain file sits where the start needs the path for itself, which makes it fail. Once the
    // file is removed, the same start works in the same process.
    std::ofstream(folder.path / "vantor/textures") << "in the way";
    EXPECT_EQ(Spout_Start("stage"), 0);
    EXPECT_EQ(Spout_IsRunning(), 0);
    std::string line;
    std::getline(std::ifstream(folder.path / "vantor/vantor_spout.log"), line);
    EXPECT_THAT(line, testing::StartsWith("[Spout] cannot send as stage: "));
    std::filesystem::remove(folder.path / "vantor/textures");
    EXPECT_EQ(Spout_Start("stage"), 1);
    Spout_Stop();
}

}  // namespace

}  // namespace quillo::platform
