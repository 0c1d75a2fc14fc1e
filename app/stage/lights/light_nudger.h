#pragma once

#include <functional>

#include <QPointF>

#include "app/base/app_action.h"
#include "platform/ticker/frame_ticker.h"

namespace quillo {

class StageService;

/// Whether the action's key moves, pushes or turns the selected light while it is held.
bool isLightAction(AppAction action);

/// Moves, pushes and turns the selected light for as long as its keys are held or its pads are pushed.
class LightNudger {
public:
    struct Inputs {
        std::function<bool(AppAction)> isHeld;
        std::function<bool()> isTyping;  // keys are letters then
        std::function<bool()> isAiming;  // the keys turn the light instead of moving it
        std::function<int()> speed;      // percent
    };
    LightNudger(StageService& stage, Inputs inputs);

    /// A key of the lights went down. Nothing when it runs already.
    void start();
    bool isRunning() const { return ticker_.running(); }

    // What the pads say, each axis from -1 to 1; y grows downwards.
    void setMove(QPointF push);
    void setAim(QPointF push);
    void setDepth(double push);  // positive comes out towards the viewer

    /// One frame. False when nothing moves the light any more.
    bool step(double seconds);

private:
    void tick(std::chrono::microseconds elapsed);
    bool isAnyHeld() const;

    StageService& stage_;
    const Inputs with_;
    QPointF move_;
    QPointF aim_;
    double depth_ = 0;
    platform::FrameTicker ticker_;
    std::chrono::microseconds lastTick_{};
};

}  // namespace quillo
