/*
 * Calls step() with chosen seconds instead of waiting for frames, and reads the light back from a
 * real StageService. The fixture's fields stand in for keys, typing, aiming and speed, and each
 * check builds on where the one before left the light.
 */
#include "app/stage/lights/light_nudger.h"

#include <set>

#include <QTemporaryDir>
#include <gtest/gtest.h>

#include "app/stage/service/stage_service.h"

namespace quillo {
namespace {

struct Nudge : testing::Test {
    Nudge() { qputenv("APPDATA", folder.path().toUtf8()); }

    // Replaces the held keys, and expects the step to report that something still moves.
    StageLight after(std::set<AppAction> keys, double seconds) {
        held = std::move(keys);
        EXPECT_TRUE(nudger.step(seconds));
        return lightOf(stage.lighting(), stage.selectedLight());
    }

    QTemporaryDir folder;
    StageService stage{nullptr, {}};
    std::set<AppAction> held;
    bool isAiming = false;
    bool isTyping = false;
    int speed = 100;
    // Declared last, because its callbacks read the fields above, at each step anew.
    LightNudger nudger{stage,
                       {.isHeld = [this](AppAction action) { return held.contains(action); },
                        .isTyping = [this] { return isTyping; },
                        .isAiming = [this] { return isAiming; },
                        .speed = [this] { return speed; }}};
};

TEST_F(Nudge, movesTheLightAsLongAsKeysAreHeld) {
    const double x = lightOf(stage.lighting(), LightRole::key).x;
    EXPECT_DOUBLE_EQ(after({AppAction::lightMoveRight}, 1).x, x + 1.2);
    speed = 50;
    EXPECT_DOUBLE_EQ(after({AppAction::lightMoveLeft}, 1).x, x + 0.6);
    speed = 100;
    const StageLight diagonal = after({AppAction::lightMoveLeft, AppAction::lightMoveDown}, 0.5);
    // Half a second covers 0.6, of which each axis gets 0.6 / √2, about 0.42.
    EXPECT_NEAR(diagonal.x, x + 0.6 - 0.6 / std::sqrt(2), 1e-9);
    held.clear();
    EXPECT_FALSE(nudger.step(1));
    held = {AppAction::lightMoveLeft};
    isTyping = true;
    EXPECT_FALSE(nudger.step(1));
}

TEST_F(Nudge, turnsItWithShift) {
    stage.selectLight(LightRole::rim);
    StageLight rim = lightOf(stage.lighting(), LightRole::rim);
    rim.yaw = 179;
    stage.setLight(LightRole::rim, rim);
    isAiming = true;
    // 2/90 of a second at 90 degrees a second is 2 degrees: 179 goes to 181 and wraps to -179.
    const StageLight turned = after({AppAction::lightMoveLeft}, 2.0 / 90);
    EXPECT_NEAR(turned.yaw, -179, 1e-9);
    EXPECT_EQ(turned.x, rim.x);

    rim.pointLight = rim.aimLock = true;
    stage.setLight(LightRole::rim, rim);
    nudger.setAim({1, 0});
    // The way of 3 would lead far past the edge, so the focus stops at 1.
    EXPECT_EQ(after({}, 5).focusX, 1);
    // A pad's push lasts until it is set back, so it is released before the keys are tried.
    nudger.setAim({});
    isAiming = false;
    EXPECT_EQ(after({AppAction::lightMoveOut}, 9).lightZ, -0.15);  // it stays behind the art
}

}  // namespace
}  // namespace quillo
