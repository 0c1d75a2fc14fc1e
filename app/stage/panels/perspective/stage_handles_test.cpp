/*
 * Checks the 14 pixel reach of the handles on both sides of its edge, and the projection and axis
 * drags for a camera straight in front.
 */
#include "app/stage/panels/perspective/stage_handles.h"

#include <gtest/gtest.h>

namespace quillo {
namespace {

TEST(StageHandles, areTakenWithinReach) {
    const StageDragTarget tip{.mode = StageDragMode::lightAxis, .axis = WorldAxis::x};
    const StageDragTarget ring{.mode = StageDragMode::yaw};
    StageHitGeometry geometry;
    geometry.points = {{{100, 100}, tip}};
    geometry.lines = {{{{100, 100}, {130, 100}}, ring}};
    geometry.lights = {{{50, 50}, LightRole::rim}};
    // 13.9 pixels from the tip, which is also a point of the ring; the tip is looked at first and
    // wins.
    EXPECT_EQ(hitTestStageHandles(geometry, {86.1, 100}), tip);
    EXPECT_EQ(hitTestStageHandles(geometry, {86, 100}), StageDragTarget());
    // 20 pixels from the tip, but 10 from the ring's point at 130.
    EXPECT_EQ(hitTestStageHandles(geometry, {120, 100}), ring);
    EXPECT_EQ(nearestLightHandle(geometry, {50, 63}), LightRole::rim);
    EXPECT_EQ(nearestLightHandle(geometry, {50, 64}), std::nullopt);
}

TEST(StageCamera, followsAxesOnTheScreen) {
    const StageProjection front{.aspect = 0.5, .view = {400, 200}, .scale = 640};
    EXPECT_EQ(front.project({0.5f, 0.25f, 0}), QPointF(200, 100));
    EXPECT_EQ(front.project({1, 0.25f, 0}), QPointF(300, 100));
    // One unit of x spans 640 / 3.2 = 200 pixels, so 20 pixels make 0.1.
    EXPECT_NEAR(projectDragOntoAxis(front, {0.5f, 0.25f, 0}, {1, 0, 0}, {20, 7}), 0.1, 1e-6);
    EXPECT_EQ(projectDragOntoAxis(front, {0.5f, 0.25f, 0}, {0, 0, 1}, {20, 7}), 0);  // it leads into the screen
}

}  // namespace
}  // namespace quillo
