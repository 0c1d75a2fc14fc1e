/*
 * Tests the timing curve by itself and then the changes that clips make to it. Clips are built
 * from key times alone, mostly at simple shares of the duration, so expected positions can be
 * worked out by hand. The linear shape shows where stops are put, and t * t shows which stretch of
 * the clip is bent.
 */
#include "app/animation/model/clips/clip_timing.h"

#include <gmock/gmock.h>

namespace quillo {
namespace {

using testing::DoubleEq;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

const std::vector<QPointF> kLinear = easingPreviewPoints([](double t) { return t; });
const std::vector<QPointF> kEaseIn = easingPreviewPoints([](double t) { return t * t; });

AnimationClip clipWithKeysAt(std::initializer_list<double> times) {
    AnimationClip clip;
    for (const double t : times) clip.keys.push_back({.t = t});
    return clip;
}

std::vector<double> timesOf(const AnimationClip& clip) {
    std::vector<double> times;
    for (const ClipKey& key : clip.keys) times.push_back(key.t);
    return times;
}

TEST(TimingCurve, goes_both_ways) {
    const TimingCurve straight;
    // Outside 0 to 1 both directions stop at the ends.
    EXPECT_EQ(straight.valueAt(-1), 0);
    EXPECT_EQ(straight.valueAt(0.3), 0.3);
    EXPECT_EQ(straight.valueAt(7), 1);
    EXPECT_EQ(straight.positionOf(0.3), 0.3);
    EXPECT_EQ(straight.positionOf(1.5), 1);

    const TimingCurve hold{{{0, 0}, {0.25, 0.5}, {0.75, 0.5}, {1, 1}}};
    // 0.125 and 0.875 lie halfway along the two slopes, 0.5 on the flat part between them.
    const struct { double x, y; } cases[] = {{0.125, 0.25}, {0.5, 0.5}, {0.875, 0.75}};
    for (const auto [x, y] : cases) EXPECT_DOUBLE_EQ(hold.valueAt(x), y) << x;
    // The value 0.5 lasts from 0.25 to 0.75, and the earliest position counts.
    EXPECT_DOUBLE_EQ(hold.positionOf(0.5), 0.25);
    EXPECT_DOUBLE_EQ(hold.positionOf(0.75), 0.875);
    // The exact place is 0.251 / 2 = 0.1255, between the steps 0.125 and 0.13.
    EXPECT_DOUBLE_EQ(hold.inverse(0.251), 0.13);  // the next 1/200

    // A curve without stops acts as the straight one.
    const TimingCurve empty{{}};
    EXPECT_EQ(empty.valueAt(0.4), 0.4);
    EXPECT_EQ(empty.positionOf(2), 1);
}

TEST(TimingCurve, finds_positions_of_equal_progress) {
    EXPECT_THAT(TimingCurve().arcLengthTable(4), ElementsAre(0, 0.25, 0.5, 0.75, 1));
    // Rises from 0 to 1 at a single position, so the quarters of progress all lie there, and the
    // later stop gives the value.
    const TimingCurve jump{{{0, 0}, {0.5, 0}, {0.5, 1}, {1, 1}}};
    EXPECT_EQ(jump.valueAt(0.5), 1);
    EXPECT_THAT(jump.arcLengthTable(4),
                ElementsAre(0, DoubleNear(0.5, 0.002), DoubleNear(0.5, 0.002), DoubleNear(0.5, 0.002), 1));
    EXPECT_THAT(TimingCurve().arcLengthTable(1), ElementsAre(0, 1));
    // Without progress there is nothing to divide, and only the two ends are left.
    EXPECT_THAT((TimingCurve{{{0, 0.5}, {1, 0.5}}}).arcLengthTable(9), ElementsAre(0, 1));
}

TEST(ClipTiming, easing_presets_shape_the_chosen_segments) {
    AnimationClip clip = clipWithKeysAt({0, 100, 200, 300, 400});
    applyEasingPreset(clip, kLinear, {});
    // No segment is chosen, so the nine points of the shape span the whole clip.
    ASSERT_THAT(clip.timing->stops, SizeIs(9));
    for (const QPointF stop : clip.timing->stops) EXPECT_DOUBLE_EQ(stop.x(), stop.y());

    clip.timing.reset();
    applyEasingPreset(clip, kEaseIn, {1, 4, -1});  // 4 leads nowhere
    // The ends of the curve, the borders of segment 1, and seven points within it.
    EXPECT_THAT(clip.timing->stops, SizeIs(2 + 2 + 7));
    // Halfway through the segment from 0.25 to 0.5, where t * t has covered a quarter of the way.
    EXPECT_DOUBLE_EQ(clip.timing->valueAt(0.375), 0.25 + 0.25 * 0.25);
    EXPECT_DOUBLE_EQ(clip.timing->valueAt(0.7), 0.7);

    clip.timing.reset();
    applyEasingPreset(clip, kEaseIn, {0, 1, 3});
    // One range from 0 to 0.5: at its middle a quarter of 0.5 is reached. Eased one by one, the
    // segments would give 0.25 here.
    EXPECT_DOUBLE_EQ(clip.timing->valueAt(0.25), 0.5 * 0.25);  // 0 and 1 are eased as one
    // Segment 2 wasn't chosen and stays straight.
    EXPECT_DOUBLE_EQ(clip.timing->valueAt(0.625), 0.625);
    EXPECT_DOUBLE_EQ(clip.timing->valueAt(0.875), 0.75 + 0.25 * 0.25);
}

TEST(ClipTiming, mirrors_keys_easings_and_curve) {
    AnimationClip clip = clipWithKeysAt({0, 400, 1000});
    clip.keys[0].easing = AnimEasing::easeIn;
    clip.keys[1].easing = AnimEasing::hold;
    clip.keys[1].deltas.set(3, {{1, 2}});
    clip.timing = TimingCurve{{{0, 0}, {0.5, 0.8}, {1, 1}}};
    ASSERT_TRUE(mirrorClip(clip));

    // The way back puts the key of 400 at 2 * 1000 - 400 = 1600.
    EXPECT_THAT(timesOf(clip), ElementsAre(0, 400, 1000, 1600, 2000));
    // Each easing belongs to the way to the next key, so on the way back it moves to the key at
    // the other end: hold to the old last key, easeIn, reversed, to the copy of key 1.
    EXPECT_EQ(clip.keys[2].easing, AnimEasing::hold);
    EXPECT_EQ(clip.keys[3].easing, AnimEasing::easeOut);
    EXPECT_EQ(clip.keys[3].deltas, clip.keys[1].deltas);
    EXPECT_NE(clip.keys[3].id, clip.keys[1].id);
    const std::vector<QPointF> expected{{0, 0}, {0.25, 0.4}, {0.5, 0.5}, {0.75, 0.6}, {1, 1}};
    EXPECT_EQ(clip.timing->stops, expected);

    AnimationClip single = clipWithKeysAt({0});
    EXPECT_FALSE(mirrorClip(single));
}

TEST(ClipTiming, a_key_is_reached_where_its_mark_was_dragged) {
    AnimationClip clip = clipWithKeysAt({0, 250, 500, 1000});
    EXPECT_FALSE(beginKeyRetime(clip, 0));
    EXPECT_FALSE(beginKeyRetime(clip, 3));
    // A refused drag must not leave a curve behind.
    EXPECT_FALSE(clip.timing);

    const auto first = beginKeyRetime(clip, 1);
    ASSERT_TRUE(first);
    EXPECT_TRUE(moveKeyRetime(clip, *first, 0.75));
    EXPECT_DOUBLE_EQ(keyTimelinePosition(clip, 1), 0.75);
    EXPECT_EQ(clip.keys[1].t, 250);

    const auto second = beginKeyRetime(clip, 2);
    ASSERT_TRUE(second);
    EXPECT_TRUE(moveKeyRetime(clip, *second, 0));
    // The stop of key 1 is at 0.75, and a gap of 0.01 has to remain.
    EXPECT_DOUBLE_EQ(keyTimelinePosition(clip, 2), 0.76);
    EXPECT_EQ(beginKeyRetime(clip, 2)->stop, second->stop);  // takes up the same stop

    // Dragged to 1, but held at 0.75 by the stop at 0.76.
    EXPECT_TRUE(moveKeyRetime(clip, *beginKeyRetime(clip, 1), 1));
    // Stop 3 is the end of the curve by now.
    EXPECT_FALSE(moveKeyRetime(clip, {.stop = 3, .y = 1}, 0.5));
    // Between 0.75 and 0.76 the two gaps leave no place for the stop.
    clip.timing->stops[1].setX(0.755);
    clip.timing->stops[0].setX(0.75);
    EXPECT_FALSE(moveKeyRetime(clip, *beginKeyRetime(clip, 1), 0.5));  // no room
}

TEST(ClipTiming, stretches_to_a_new_duration) {
    // 50 ms is raised to the shortest duration, and 100 seconds below is cut to the longest.
    EXPECT_EQ(stretchedDuration(1000, 0.05), 100);
    EXPECT_EQ(stretchedDuration(1000, 100), 60'000);
    AnimationClip clip = clipWithKeysAt({0, 300, 700});
    EXPECT_TRUE(setClipDuration(clip, 1400));
    EXPECT_THAT(timesOf(clip), ElementsAre(0, DoubleEq(600), 1400));
    EXPECT_FALSE(setClipDuration(clip, 0));
    AnimationClip empty;
    EXPECT_FALSE(setClipDuration(empty, 500));
    // Segment 0 doesn't exist without keys, so the whole curve is shaped.
    applyEasingPreset(empty, kLinear, {0});
    EXPECT_THAT(empty.timing->stops, SizeIs(9));
    EXPECT_THAT(empty.keys, IsEmpty());
}

}  // namespace
}  // namespace quillo
