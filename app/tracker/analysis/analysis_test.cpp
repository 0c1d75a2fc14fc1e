/*
 * Checks the profile of a take, the service that keeps such profiles, and the search for looks
 * that come back. The takes are made in memory by `takeOf`, from a function that gives the blend
 * shapes of each frame. Expected values follow from the weights and limits in the code under test.
 */
#include <QTest>
#include <gmock/gmock.h>

#include "app/tracker/analysis/clip_profile_service.h"
#include "app/tracker/analysis/cluster_frames.h"
#include "app/tracker/analysis/take_states.h"

using namespace quillo;

namespace {

using Shapes = OrderedMap<QString, double>;

// Times begin at 1000 ms, so a result that counts from zero would show.
std::shared_ptr<const FrameIndex> takeOf(int frames, qint64 interval, const std::function<Shapes(int)>& look) {
    FrameFileWriter file;
    for (int i = 0; i < frames; ++i) file.append({.time = 1000 + i * interval, .blendShapes = look(i)});
    return std::make_shared<const FrameIndex>(file.finish());
}

TEST(ClipProfile, TellsMotionAndMood) {
    const auto take = takeOf(4, 20, [](int i) -> Shapes {
        if (i == 0)
            return {{"mouthSmileLeft", 1}, {"mouthSmileRight", 1}, {"cheekSquintLeft", 1}, {"cheekSquintRight", 1}};
        // Sadness scores 0.3 / 3.6 = 0.08, which is under the limit of 0.18. The motion is 1, as
        // the smile goes from 1 to 0.
        if (i == 1) return {{"mouthFrownLeft", 0.3}};
        // Sadness scores 1.2 / 3.6 = 0.33, ahead of disgust with 0.72 / 4.2 = 0.17. The right side
        // moves most, by 0.5.
        return {{"mouthFrownLeft", 0.7}, {"mouthFrownRight", 0.5}};
    });
    const std::vector<ClipProfile::Step> steps = clipProfileOf(*take).steps;
    ASSERT_EQ(steps.size(), 4u);
    EXPECT_EQ(steps[0].motion, 0);
    EXPECT_EQ(steps[0].mood, EmotionId::joy);
    EXPECT_NEAR(steps[0].strength, 1, 1e-4);
    EXPECT_NEAR(steps[1].motion, 1, 1e-4);
    EXPECT_EQ(steps[1].mood, EmotionId::neutral) << "too weak";
    EXPECT_EQ(steps[1].strength, 0);
    EXPECT_NEAR(steps[2].motion, 0.5, 1e-4);
    EXPECT_EQ(steps[2].mood, EmotionId::sadness);
    EXPECT_EQ(steps[3].motion, 0);
    EXPECT_EQ(clipProfileOf(*takeOf(2500, 1, [](int) { return Shapes{}; })).steps.size(), 1000u);
}

TEST(ClipProfileService, MakesEachProfileOnce) {
    ClipProfileService service;
    int told = 0;
    const Subscription listener = service.listen([&] { ++told; });
    EXPECT_EQ(service.profileFor(nullptr), nullptr);
    const auto take = takeOf(10, 20, [](int) { return Shapes{}; });
    const auto alike = takeOf(10, 20, [](int) -> Shapes { return {{"mouthSmileLeft", 1}, {"mouthSmileRight", 1}}; });
    EXPECT_EQ(service.profileFor(take), nullptr);
    EXPECT_EQ(service.profileFor(take), nullptr);
    service.profileFor(alike);
    // Three questions about two takes make two profiles. Waiting runs the event loop, which lets
    // the work report back.
    ASSERT_TRUE(QTest::qWaitFor([&] { return told == 2; }));
    EXPECT_EQ(service.profileFor(take)->steps[0].mood, EmotionId::neutral);
    EXPECT_EQ(service.profileFor(alike)->steps[0].mood, EmotionId::joy) << "takes of the same length are told apart";
}

TEST(TakeStates, FindsTheLooksThatComeBack) {
    // Rest, smile, rest, surprise: two seconds each, three times over, with a tremble.
    const auto take = takeOf(24 * 60, 50 / 3, [](int i) -> Shapes {
        // Looks 0 and 2 are both rest, so rest has half of the time and six segments.
        const int look = i / 120 % 4;
        const double tremble = (i % 7) * 0.002;
        return {{"smile", (look == 1 ? 0.9 : 0) + tremble}, {"jawOpen", (look == 3 ? 0.8 : 0) + tremble}};
    });
    const std::vector<TakeState> states = takeStatesOf(*take);
    ASSERT_EQ(states.size(), 3u);
    EXPECT_NEAR(states[0].share, 0.5, 0.02);
    EXPECT_TRUE(states[0].isBase);
    EXPECT_EQ(states[0].segments.size(), 6u);
    for (const std::size_t i : {1, 2}) {
        EXPECT_NEAR(states[i].share, 0.25, 0.02);
        EXPECT_FALSE(states[i].isBase);
        ASSERT_EQ(states[i].segments.size(), 3u);
        // Samples lie 160 ms apart, 12 to a look: 11 * 160 + 150 = 1910 ms.
        EXPECT_NEAR(double(states[i].segments[0].durationMs), 2000, 160);
        EXPECT_EQ(states[i].segments[0].startMs, take->timeOf(states[i].segments[0].frame));
    }
}

TEST(TakeStates, NeedsEnoughToGoBy) {
    const auto smile = [](int) -> Shapes { return {{"smile", 1}}; };
    EXPECT_TRUE(takeStatesOf(*takeOf(7, 200, smile)).empty());
    // Sampling at least 150 ms apart takes every third frame, which makes 7 samples where 8 are
    // needed.
    EXPECT_TRUE(takeStatesOf(*takeOf(20, 50, smile)).empty()) << "one second";
    EXPECT_TRUE(takeStatesOf(*takeOf(100, 200, [](int) { return Shapes{}; })).empty());
    // All samples are alike, so they gather in one cluster and the empty ones are dropped.
    const std::vector<TakeState> still = takeStatesOf(*takeOf(100, 200, smile));
    ASSERT_EQ(still.size(), 1u);
    EXPECT_EQ(still[0].share, 1);
    EXPECT_TRUE(still[0].isBase);
    EXPECT_TRUE(takeStatesOf(*takeOf(0, 1, smile)).empty());
}

}  // namespace
