/*
 * Covers the path of a clip from its key arrays to what it shows: easing and timing curves, the
 * sampler's search and blending, and the fade envelope. Small helpers build keys with mirrored x
 * and y, so a mix-up of the two shows in the expected pairs. One test also counts allocations
 * while sampling.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <limits>

#include "native/core/clip/clip_envelope.h"
#include "native/core/clip/clip_key_arrays.h"
#include "native/core/clip/clip_sampler.h"
#include "native/core/clip/easing.h"
#include "native/core/testing/allocation_count_testing.h"

namespace Vantor::Core {
namespace {

using testing::ElementsAre;

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

// A key whose nodes all stand at (x, -x).
ClipSamplerKey key(float time, float x, std::int32_t easing = kEaseLinear, int nodes = 1) {
    // The looks stay empty, so tests that need them set them afterwards.
    ClipSamplerKey made{time, easing, {}, {}};
    for (int i = 0; i < nodes; ++i) made.deltas.insert(made.deltas.end(), {x, -x});
    return made;
}

ClipSampler clip(std::vector<ClipSamplerKey> keys) {
    ClipSampler made;
    made.setKeys(std::move(keys));
    return made;
}

std::vector<float> sampled(const ClipSampler& clip, float time, std::int32_t capacity = 8) {
    // Filled with NaN, which equals nothing: a point that is counted but was not written fails the
    // comparison.
    std::vector<float> out(2 * capacity, kNaN);
    out.resize(2 * clip.sample(time, out.data(), capacity));
    return out;
}

TEST(Easing, valuesAlongEachCurve) {
    struct Case {
        std::int32_t easing;
        float t, value;
    };
    const Case cases[] = {
        {kEaseLinear, 0.3f, 0.3f},
        {kEaseIn, 0.3f, 0.09f},
        {kEaseOut, 0.3f, 0.51f},
        {kEaseInOut, 0.25f, 0.125f},
        {kEaseInOut, 0.75f, 0.875f},
        {kEaseHold, 1, 0},
        {kEaseExpIn, 0, 0},
        {kEaseExpIn, 0.5f, 31 / 1023.0f},
        {kEaseExpOut, 0.5f, 0.96969697f},
        {kEaseExpOut, 1, 1},
        {kEaseOvershoot, 0, 0},
        {kEaseOvershoot, 0.58f, 1.100004f},
        {kEaseDoubleHit, 0.25f, 0.875f},
        {kEaseDoubleHit, 1 / 3.0f, 1},
        {kEaseDoubleHit, 0.5f, 0.5f},
        {kEaseDoubleHit, 2 / 3.0f, 0},
        {kEaseDoubleHit, 1, 1},
        {9, 0.3f, 0.3f},
        {-1, 1.5f, 1.5f},
    };
    // The last two cases use numbers that name no easing and expect the input back, even beyond 1.
    for (const auto& [easing, t, value] : cases)
        EXPECT_NEAR(easingValue(easing, t), value, 3e-7) << "easing " << easing << " at " << t;
    // Exact, not just near, so that a key is reached without a jump at the end of the curve.
    EXPECT_EQ(easingValue(kEaseExpOut, 1), 1);
}

TEST(UnitCurve, straightLinesBetweenItsPoints) {
    // Four points, two of them at 0.4. There the first one's 1 is returned, and the way on starts
    // from 0.5: at 0.6, halfway to (0.8, 0.9), the value is 0.7. Outside the points the end values
    // hold.
    const float points[] = {0.2f, 0, 0.4f, 1, 0.4f, 0.5f, 0.8f, 0.9f};
    const UnitCurve curve(points, 4);
    EXPECT_EQ(curve.valueAt(0.1f), 0);
    EXPECT_NEAR(curve.valueAt(0.3f), 0.5f, 1e-6);
    EXPECT_EQ(curve.valueAt(0.4f), 1);
    EXPECT_NEAR(curve.valueAt(0.6f), 0.7f, 1e-6);
    EXPECT_EQ(curve.valueAt(7), 0.9f);
    // A curve without points gives its input back, limited at the lower end to 0.
    EXPECT_EQ(UnitCurve().valueAt(-1), 0);
    EXPECT_EQ(UnitCurve().valueAt(0.25f), 0.25f);
}

TEST(ClipSampler, keysInAnyOrderAndHeldBeyondBothEnds) {
    const ClipSampler walk = clip({key(300, 30), key(100, 10), key(200, 0, kEaseHold)});
    EXPECT_EQ(walk.durationMs(), 300);
    EXPECT_THAT(sampled(walk, -50), ElementsAre(10, -10));
    // A quarter of the way from 10 at 100 ms to 0 at 200 ms is 7.5.
    EXPECT_THAT(sampled(walk, 125), ElementsAre(7.5f, -7.5f));
    EXPECT_THAT(sampled(walk, 200), ElementsAre(0, 0));
    // The key at 200 holds, so its 0 stays until the moment the next key is reached.
    EXPECT_THAT(sampled(walk, 299.9f), ElementsAre(0, 0));
    EXPECT_THAT(sampled(walk, 300), ElementsAre(30, -30));
    EXPECT_THAT(sampled(walk, 900), ElementsAre(30, -30));
    EXPECT_EQ(walk.progressAt(150), 0.5f);
    // Past the end the progress is the index of the last of three keys, with no fraction.
    EXPECT_EQ(walk.progressAt(900), 2);
}

TEST(ClipSampler, ofKeysAtOneTimeTheLastCountsFromThenOn) {
    const ClipSampler jump = clip({key(0, 0), key(100, 10), key(100, 50), key(100, 90), key(200, 100)});
    // Before the jump the way leads to the first key at 100, so halfway is 5. From 100 on the last
    // one counts, and 150 lies between 90 and 100.
    EXPECT_THAT(sampled(jump, 50), ElementsAre(5, -5));
    EXPECT_THAT(sampled(jump, 100), ElementsAre(90, -90));
    EXPECT_THAT(sampled(jump, 150), ElementsAre(95, -95));
    EXPECT_EQ(jump.progressAt(100), 3);

    const ClipSampler jumpAtTheEnd = clip({key(0, 0), key(100, 10), key(100, 50)});
    EXPECT_THAT(sampled(jumpAtTheEnd, 100), ElementsAre(50, -50));
}

TEST(ClipSampler, theShorterListAndTheCapacityCutTheOutput) {
    const ClipSampler uneven = clip({key(0, 0, kEaseLinear, 5), key(100, 10, kEaseLinear, 3)});
    // At the first key nothing is blended, so all five nodes come out as ten floats. Between the
    // keys only the three nodes that both have can be given.
    EXPECT_EQ(sampled(uneven, 0).size(), 10u);
    EXPECT_THAT(sampled(uneven, 50), ElementsAre(5, -5, 5, -5, 5, -5));
    EXPECT_EQ(sampled(uneven, 50, 2).size(), 4u);
    EXPECT_EQ(uneven.sample(50, nullptr, 5), 0);
}

TEST(ClipSampler, overshootGoesBeyondTheNextKey) {
    const ClipSampler bounce = clip({key(0, 0, kEaseOvershoot), key(100, 10)});
    // The easing gives about 1.1 at 0.58, so the value passes the next key's 10 and reaches 11.
    EXPECT_NEAR(sampled(bounce, 58)[0], 11, 0.01);
    EXPECT_NEAR(bounce.progressAt(58), 1.1f, 0.001);
}

TEST(ClipSampler, timingWarpsTheClipsTime) {
    ClipSampler warped = clip({key(0, 0), key(1000, 100)});
    // The first half of the time stays at 0 and the second half plays everything: 750 ms is 0.75
    // of the clip, which the curve turns into 0.5, so the value is 50.
    const float late[] = {0, 0, 0.5f, 0, 1, 1};
    warped.setTiming({late, 3});
    EXPECT_THAT(sampled(warped, 500), ElementsAre(0, 0));
    EXPECT_THAT(sampled(warped, 750), ElementsAre(50, -50));
    EXPECT_EQ(warped.progressAt(5000), 1);

    // A single point gives 0.5 at any time, so the clip stands still at 500 ms.
    const float frozen[] = {0.5f, 0.5f};
    warped.setTiming({frozen, 1});
    for (float time : {-100.0f, 0.0f, 900.0f}) EXPECT_THAT(sampled(warped, time), ElementsAre(50, -50));
}

TEST(ClipSampler, onlyOpacityIsBlendedBetweenKeys) {
    ClipSamplerKey first = key(0, 0), second = key(100, 0), third = key(200, 0);
    first.appearance = {1.0f, true, 3};
    second.appearance = {0.5f, false, {}};
    third.appearance = {{}, true, 7};
    const ClipSampler fade = clip({first, second, third});
    EXPECT_EQ(fade.sampleAppearance(50), (ClipAppearanceSample{0.75f, true, 3}));
    EXPECT_EQ(fade.sampleAppearance(100), (ClipAppearanceSample{0.5f, false, {}}));
    // The third key has no opacity, so the second key's 0.5 stays as it is on the way there.
    // Visibility and blend mode are those of the key last reached.
    EXPECT_EQ(fade.sampleAppearance(150), (ClipAppearanceSample{0.5f, false, {}}));
    EXPECT_EQ(fade.sampleAppearance(200), (ClipAppearanceSample{{}, true, 7}));
    EXPECT_EQ(ClipSampler().sampleAppearance(0), ClipAppearanceSample());
}

TEST(ClipSampler, movedNodesAreMeasuredFromTheFirstKey) {
    ClipSamplerKey first = key(0, 5, kEaseLinear, 4), second = first, third = key(200, 5, kEaseLinear, 2);
    second.time = 100;
    EXPECT_EQ(clip({first, second}).movedNodes(nullptr, 0), 0);

    // Index 7 is y of node 3. A shift of 0.001 is 1e-6 when squared, above the limit of 1e-8, so
    // it counts as moved although the third key has no such node.
    second.deltas[7] += 0.001f;
    third.deltas[0] += 1;
    const ClipSampler moving = clip({first, second, third});
    std::int32_t nodes[] = {-1, -1};
    EXPECT_EQ(moving.movedNodes(nodes, 2), 2);
    EXPECT_THAT(nodes, ElementsAre(0, 3));
    nodes[1] = -1;
    // The return value is still the full count, so a caller can tell that its list was too short.
    // The second entry must not be written.
    EXPECT_EQ(moving.movedNodes(nodes, 1), 2);
    EXPECT_EQ(nodes[1], -1);
}

TEST(ClipSampler, survivesTimesThatAreNoNumbers) {
    // Sorted, the times are 0, 100, NaN, NaN. At 500 the segment starts at 100 and has no usable
    // end, so the 20 stays.
    const ClipSampler odd = clip({key(kNaN, 90), key(0, 10), key(kNaN, 50), key(100, 20)});
    EXPECT_THAT(sampled(odd, 50), ElementsAre(15, -15));
    EXPECT_THAT(sampled(odd, 500), ElementsAre(20, -20));
    EXPECT_THAT(sampled(odd, kNaN), ElementsAre(10, -10));
}

TEST(ClipSampler, allocatesNothingPerFrame) {
    if (!kCountsAllocations) GTEST_SKIP() << "the sanitizers count allocations themselves";
    const ClipSampler walk = clip({key(0, 0, kEaseOvershoot, 60), key(100, 10, kEaseIn, 60), key(200, 0, 0, 60)});
    float out[120];
    const long before = allocationCount;
    // Shows that the counter works at all; otherwise the equality at the end would prove nothing.
    EXPECT_GT(before, 0);
    // Runs on to 240 ms, past the last key at 200, so blending and holding are both covered.
    for (float time = 0; time < 250; time += 10) {
        walk.sample(time, out, 60);
        walk.sampleAppearance(time);
    }
    EXPECT_EQ(allocationCount, before);
}

TEST(ClipKeyArrays, eachKeyTakesItsOwnNodes) {
    const float times[] = {0, 100}, deltas[] = {1, 2, 3, 4, 5, 6}, opacities[] = {kNaN, 0.5f};
    // The count of -1 stands for no nodes, so the second key starts at the first delta. A
    // visibility of 2 is as good as 1, and -1 leaves the part out.
    const std::int32_t easings[] = {0, 0}, counts[] = {-1, 3}, visibles[] = {-1, 2}, blends[] = {4, -1};
    ClipSampler read;
    ASSERT_TRUE(setClipKeys(read, 2, times, easings, counts, deltas, opacities, visibles, blends));
    EXPECT_TRUE(sampled(read, 0).empty());
    EXPECT_THAT(sampled(read, 100), ElementsAre(1, 2, 3, 4, 5, 6));
    EXPECT_EQ(read.sampleAppearance(0), (ClipAppearanceSample{{}, {}, 4}));
    EXPECT_EQ(read.sampleAppearance(100), (ClipAppearanceSample{0.5f, true, {}}));

    EXPECT_FALSE(setClipKeys(read, 2, nullptr, easings, counts, deltas, {}, {}, {}));
    EXPECT_FALSE(setClipKeys(read, -1, times, easings, counts, deltas, {}, {}, {}));
    // The two refused calls have left the earlier keys alone. With a count of 0 the arrays may be
    // null, and the clip is emptied.
    EXPECT_EQ(read.durationMs(), 100);
    EXPECT_TRUE(setClipKeys(read, 0, {}, {}, {}, {}, {}, {}, {}));
    EXPECT_TRUE(read.empty());
}

TEST(ClipEnvelope, fadesAtBothEnds) {
    struct Case {
        float time, duration, fadeIn, fadeOut;
        bool loop;
        float weight;
    };
    // At 590 of 600 both fades together fill the clip, so there is no fade-out and the weight is
    // 1. At 900 of 1000 with a fade-out of 400, 100 / 400 leaves 0.25.
    const Case cases[] = {
        {150, 1000, 300, 300, false, 0.5f}, {500, 1000, 300, 300, false, 1},   {850, 1000, 300, 300, false, 0.5f},
        {850, 1000, 300, 300, true, 1},     {590, 600, 300, 300, false, 1},    {0, 1000, 0, 0, false, 1},
        {0, 1000, 0, 400, false, 1},        {900, 1000, 0, 400, false, 0.25f}, {1000, 1000, 100, 400, false, 0},
    };
    // One time serves as playhead and as time since the start, as in a clip's first pass.
    for (const auto& [time, duration, fadeIn, fadeOut, loop, weight] : cases)
        EXPECT_FLOAT_EQ(clipEnvelopeInOut(time, time, duration, fadeIn, fadeOut, loop), weight) << "at " << time;
    EXPECT_FLOAT_EQ(clipEnvelope(50, 1050, 1000, 100, false), 1);  // the fade-in counts from the start, not per pass
}

}  // namespace
}  // namespace Vantor::Core
