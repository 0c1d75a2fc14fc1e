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
    EXPECT_EQ(notices, 0);
    timings.record("sync", 10);
    timings.record("sync", 10);
    QTest::qWait(10);
    EXPECT_EQ(notices, 1);
}

}  // namespace
}  // namespace quillo
