/*
 * Runs the added steps on each beat of a frame ticker and asks the rig for one frame if any of
 * them moved it. The ticker runs only between start() and stop(), and only while a step is needed;
 * tick() stops it otherwise, and wake() sets it going again.
 */
#include "app/engine/live/editor_ticker.h"

#include <algorithm>
#include <utility>

#include "app/base/guarded.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"

namespace quillo {

namespace {

using Milliseconds = std::chrono::duration<double, std::milli>;

constexpr double kLongestStepMs = 100;

}  // namespace

EditorTicker::EditorTicker(LiveRigPort& rig)
    : rig_(rig), ticker_([this](std::chrono::microseconds elapsed) { tick(elapsed); }) {}

EditorTicker::EditorTicker(EditorContext& session) : EditorTicker(session.liveRig) {}

void EditorTicker::add(Step step, std::function<bool()> isNeeded) {
    steps_.push_back({std::move(step), std::move(isNeeded)});
    wake();
}

void EditorTicker::start() {
    isStarted_ = true;
    wake();
}

void EditorTicker::stop() {
    isStarted_ = false;
    ticker_.stop();
}

bool EditorTicker::isNeeded() const {
    return std::any_of(steps_.begin(), steps_.end(), [](const Part& step) { return step.isNeeded(); });
}

void EditorTicker::wake() {
    if (!isStarted_ || ticker_.running() || !isNeeded()) return;
    // The ticker counts anew from its start, so the old time would give a wrong first step.
    lastTick_ = {};
    ticker_.start();
}

void EditorTicker::tick(std::chrono::microseconds elapsed) {
    const Milliseconds step = elapsed - std::exchange(lastTick_, elapsed);
    // After a stall from 16 to 516 ms the step is 100, while elapsedMs is 516.
    const Beat beat{std::clamp(step.count(), 0.0, kLongestStepMs), Milliseconds(elapsed).count()};
    bool moves = false;
    for (std::size_t i = 0; i < steps_.size(); ++i) runGuarded("EditorTicker", [&] { moves |= steps_[i].run(beat); });
    if (moves) runGuarded("EditorTicker", [&] { rig_.requestFrame(); });
    // Asked after the steps, so the beat that finishes the last one still gets its frame.
    if (!isNeeded()) ticker_.stop();
}

}  // namespace quillo
