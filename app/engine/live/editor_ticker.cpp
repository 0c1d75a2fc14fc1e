#include "app/engine/live/editor_ticker.h"

#include <algorithm>
#include <utility>

#include "app/base/guarded.h"
#include "app/engine/context/live_rig_port.h"

namespace quillo {

namespace {

using Milliseconds = std::chrono::duration<double, std::milli>;

constexpr double kLongestStepMs = 100;

}  // namespace

EditorTicker::EditorTicker(LiveRigPort& rig)
    : rig_(rig), ticker_([this](std::chrono::microseconds elapsed) { tick(elapsed); }) {}

void EditorTicker::start() {
    if (ticker_.running() || steps_.empty()) return;
    lastTick_ = {};
    ticker_.start();
}

void EditorTicker::tick(std::chrono::microseconds elapsed) {
    const Milliseconds step = elapsed - std::exchange(lastTick_, elapsed);
    const Beat beat{std::clamp(step.count(), 0.0, kLongestStepMs), Milliseconds(elapsed).count()};
    bool moves = false;
    for (std::size_t i = 0; i < steps_.size(); ++i) runGuarded("EditorTicker", [&] { moves |= steps_[i](beat); });
    if (moves) runGuarded("EditorTicker", [&] { rig_.requestFrame(); });
}

}  // namespace quillo
