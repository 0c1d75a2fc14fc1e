/*
 * Checks the smoothing, the limit on notices, and the sums and ranking, with real waits that let
 * the event loop run.
 */
#include "app/engine/context/frame_timings.h"

#include <gtest/gtest.h>

#include <QTest>

namespace quillo {
namespace {

TEST(FrameTimings, SmoothsAndTellsAtMostTwiceASecond) {
    FrameTimings timings;
    int notices = 0;
    const Subscription subscription = timings.listen([&] { ++notices; });
    timings.record("sync", 10);
    timings.record("sync", 20);
    timings.recordLayerCost("paint", 3, 2);
    EXPECT_DOUBLE_EQ(*timings.stages().get("sync"), 11.5);
    EXPECT_DOUBLE_EQ(*timings.layers().get(3)->get("paint"), 2);
    QTest::qWait(510);
    // The interval starts at construction, so the three records fell within it, and its end alone
    // raises no notice.
    EXPECT_EQ(notices, 0);
    timings.record("sync", 10);
    // Falls into the interval that the record before it has just begun, so no second notice is
    // queued.
    timings.record("sync", 10);
    QTest::qWait(10);
    EXPECT_EQ(notices, 1);
}

TEST(FrameTimings, TellsWhatIsHeaviest) {
    FrameTimings timings;
    for (int layer = 1; layer <= 9; ++layer) timings.recordLayerCost("solve", layer, layer);
    timings.recordLayerCost("paint", 2, 20);
    timings.record("paint", 3);
    // The solve costs 1 to 9 sum up to 45.
    EXPECT_DOUBLE_EQ(timings.totalMs(), 45 + 20 + 3);
    const auto heaviest = timings.heaviestLayers(2);
    ASSERT_EQ(heaviest.size(), 2u);
    EXPECT_EQ(heaviest[0].layer, 2);
    EXPECT_DOUBLE_EQ(heaviest[0].ms, 22);
    EXPECT_EQ(heaviest[1].layer, 9);
    // 20 from layer 2 and 3 from the stage.
    EXPECT_DOUBLE_EQ(*timings.totals().get("paint"), 23);

    int notices = 0;
    const Subscription subscription = timings.listen([&] { ++notices; });
    timings.forgetLayer(2);
    timings.forgetLayer(2);
    // The second call finds no such layer and stays silent.
    EXPECT_EQ(notices, 1);
    EXPECT_EQ(timings.heaviestLayers(1)[0].layer, 9);
}

}  // namespace
}  // namespace quillo
