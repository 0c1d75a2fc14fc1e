#pragma once

#include <functional>

#include "app/base/app_action.h"
#include "platform/ticker/frame_ticker.h"

namespace quillo {

class Viewport;

/// Moves the view for as long as one of its keys is held.
class ViewKeyTicker {
public:
    /// `view` gives null when there is none to move.
    ViewKeyTicker(std::function<bool(AppAction)> isHeld, std::function<Viewport*()> view);

    /// Nothing when it runs already.
    void start();
    bool running() const { return ticker_.running(); }

    /// One frame.
    void step(double seconds);

private:
    void tick(std::chrono::microseconds elapsed);

    const std::function<bool(AppAction)> isHeld_;
    const std::function<Viewport*()> view_;
    platform::FrameTicker ticker_;
    std::chrono::microseconds lastTick_{};
};

}  // namespace quillo
