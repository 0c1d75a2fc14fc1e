/*
 * Turns held keys and pushed pads into a steady movement of the selected light. start() and the
 * pad setters set the ticker going, tick() works out the seconds since the last frame, and step()
 * adds keys and pads together, changes a copy of the light and hands it to the stage service. The
 * ticker stops by itself once step() finds nothing held or pushed.
 */
#include "app/stage/lights/light_nudger.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "app/base/guarded.h"
#include "app/stage/service/stage_service.h"

namespace quillo {

namespace {

// A second's way at full speed.
constexpr double kMove = 1.2;  // half stages
constexpr double kPush = 0.8;  // stage widths
constexpr double kYaw = 90;    // degrees
constexpr double kPitch = 60;
constexpr double kFocus = 0.6;  // shares of the stage
constexpr double kFirstStep = 1.0 / 60;  // so that the shortest tap moves it too

using enum AppAction;
constexpr AppAction kLightActions[] = {lightMoveUp, lightMoveDown, lightMoveLeft, lightMoveRight, lightMoveOut,
                                       lightMoveIn, lightAimUp,    lightAimDown,  lightAimLeft,   lightAimRight};

// Takes off one turn at most, so 181 becomes -179. That is enough while a frame turns by less than
// a full circle.
double wrapped(double degrees) { return degrees > 180 ? degrees - 360 : degrees < -180 ? degrees + 360 : degrees; }

}  // namespace

bool isLightAction(AppAction action) { return std::ranges::find(kLightActions, action) != std::end(kLightActions); }

LightNudger::LightNudger(StageService& stage, Inputs inputs)
    : stage_(stage), with_(std::move(inputs)), ticker_([this](std::chrono::microseconds elapsed) {
          runGuarded("LightNudger", [&] { tick(elapsed); });
      }) {}

void LightNudger::start() {
    if (isRunning()) return;
    // Zero marks the first tick of a run, for which tick() uses kFirstStep instead of a measured
    // time. Later ticks use the difference, so 16 ms followed by 33 ms gives a step of 17 ms.
    lastTick_ = {};
    ticker_.start();
}

void LightNudger::setMove(QPointF push) {
    move_ = push;
    start();
}

void LightNudger::setAim(QPointF push) {
    aim_ = push;
    start();
}

void LightNudger::setDepth(double push) {
    depth_ = push;
    start();
}

void LightNudger::tick(std::chrono::microseconds elapsed) {
    const std::chrono::duration<double> since = elapsed - lastTick_;
    const bool isFirst = std::exchange(lastTick_, elapsed).count() == 0;
    if (!step(isFirst ? kFirstStep : since.count())) ticker_.stop();
}

bool LightNudger::isAnyHeld() const { return std::ranges::any_of(kLightActions, with_.isHeld); }

bool LightNudger::step(double seconds) {
    const bool hasKeys = !with_.isTyping() && isAnyHeld();
    if (!hasKeys && move_.isNull() && aim_.isNull() && depth_ == 0) return false;
    // Without a positive time nothing moves, but the answer is still true, as something is held
    // and the ticker has to go on.
    if (!(seconds > 0)) return true;

    // Two keys for the same direction count once, and opposite ones cancel out.
    const auto held = [&](AppAction one, AppAction other) {
        return double(hasKeys && (with_.isHeld(one) || with_.isHeld(other)));
    };
    QPointF keys(held(lightMoveRight, lightAimRight) - held(lightMoveLeft, lightAimLeft),
                 held(lightMoveDown, lightAimDown) - held(lightMoveUp, lightAimUp));
    if (keys.x() != 0 && keys.y() != 0) keys /= std::numbers::sqrt2;  // as fast as straight on
    const double keyDepth = held(lightMoveOut, lightMoveOut) - held(lightMoveIn, lightMoveIn);
    const bool aims = with_.isAiming();
    // The keys serve either the move or the aim, while each pad keeps its own task. The depth keys
    // do nothing while aiming.
    const QPointF move = aims ? move_ : move_ + keys;
    const QPointF aim = aims ? aim_ + keys : aim_;
    const double depth = aims ? depth_ : depth_ + keyDepth;

    // At 50 percent, half a second gives 0.25, which moves a fully pushed light by 0.3 half
    // stages.
    const double way = with_.speed() / 100.0 * seconds;
    const LightRole role = stage_.selectedLight();
    StageLight light = lightOf(stage_.lighting(), role);
    light.x += move.x() * kMove * way;
    light.y += move.y() * kMove * way;
    light.lightZ += depth * kPush * way;
    if (light.pointLight && light.aimLock) {
        light.focusX = std::clamp(light.focusX + aim.x() * kFocus * way, 0.0, 1.0);
        light.focusY = std::clamp(light.focusY + aim.y() * kFocus * way, 0.0, 1.0);
    } else if (!aim.isNull()) {
        // Yaw and pitch tell where the light comes from, so a push to the right lowers the yaw and
        // the beam swings right.
        light.yaw = wrapped(light.yaw - aim.x() * kYaw * way);
        light.pitch = std::clamp(light.pitch + aim.y() * kPitch * way, -89.0, 89.0);
    }
    stage_.setLight(role, light);
    return true;
}

}  // namespace quillo
