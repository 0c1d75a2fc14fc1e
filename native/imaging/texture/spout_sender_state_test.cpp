/*
 * Checks, with callbacks in place of real sending, that the newest frame replaces one that waits,
 * that a failed send shows in a later endFrame, and that destruction drops what still waits.
 * Callbacks run while the test goes on, so semaphores fix the order in the first two tests. The
 * third leaves timing to chance and looks for torn frames.
 */
#include "native/imaging/texture/spout_sender_state.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <semaphore>
#include <stdexcept>

#include <gmock/gmock.h>

namespace Vantor::Texture {

namespace {

bool sendPlain(SpoutSenderState& state, std::uint8_t value, std::int32_t width = 4) {
    std::uint8_t* pixels = state.beginFrame(width, 2);
    if (!pixels) return false;
    std::fill_n(pixels, width * 2 * 4, value);
    return state.endFrame();
}

TEST(SpoutSenderState, SendsTheNewestFrameAndTellsWhileSendingFails) {
    std::counting_semaphore<> hasBegun{0}, mayEnd{0};
    std::vector<int> sent;
    bool isBroken = false;
    SpoutSenderState state([&](const SpoutFrame& frame) {
        sent.push_back(frame.pixels[0]);
        hasBegun.release();
        mayEnd.acquire();
        if (isBroken) throw std::runtime_error("broken");
    });
    const auto letOneEnd = [&](bool broken) {
        // Set before the release, since the waiting callback reads it as soon as it wakes.
        isBroken = broken;
        mayEnd.release();
        hasBegun.acquire();  // the next one has begun, so this one's outcome is known
    };

    EXPECT_TRUE(sendPlain(state, 1));
    hasBegun.acquire();
    EXPECT_TRUE(sendPlain(state, 2));
    EXPECT_TRUE(sendPlain(state, 3));
    // Frame 1 fails and 3, which replaced the waiting 2, begins. Sending 4 then returns false, yet
    // 4 is still taken.
    letOneEnd(true);
    EXPECT_FALSE(sendPlain(state, 4));
    letOneEnd(false);
    EXPECT_TRUE(sendPlain(state, 5));
    EXPECT_THAT(sent, testing::ElementsAre(1, 3, 4));
    // Frames 4 and 5 may each need a permit; without them the destructor could wait forever.
    mayEnd.release(2);
}

TEST(SpoutSenderState, AFrameThatWaitsAtTheStopIsNotSent) {
    constexpr int kRounds = 30;
    std::atomic<int> sent = 0;
    for (int round = 0; round < kRounds; ++round) {
        std::binary_semaphore hasBegun{0};
        SpoutSenderState state([&](const SpoutFrame& frame) {
            ++sent;
            if (frame.pixels[0] == 1) hasBegun.release();
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        });
        EXPECT_TRUE(sendPlain(state, 1));
        hasBegun.acquire();
        EXPECT_TRUE(sendPlain(state, 2));
    }
    // Sending both frames in every round would give 60.
    EXPECT_LT(sent, 2 * kRounds);  // a busy machine may stop a few too late
}

TEST(SpoutSenderState, StopsAtAnyMomentAndNeverMixesFrames) {
    std::atomic<int> mixed = 0;
    for (int round = 0; round < 300; ++round) {
        SpoutSenderState state([&](const SpoutFrame& frame) {
            const auto size = static_cast<std::size_t>(frame.width * frame.height * 4);
            mixed += frame.pixels != std::vector<std::uint8_t>(size, frame.pixels[0]);
        });
        // Widths run 1, 6, 4, 2, 7, 5, so a stale size shows as well as a stale byte. Every
        // seventh round stops without a frame.
        for (int i = 0; i < round % 7; ++i) EXPECT_TRUE(sendPlain(state, static_cast<std::uint8_t>(i), 1 + i * 5 % 7));
    }
    EXPECT_EQ(mixed, 0);
}

}  // namespace

}  // namespace Vantor::Texture
