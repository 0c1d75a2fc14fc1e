/*
 * Runs a model's frames on the calling thread or on a worker that is kept from one frame to the
 * next. `begin` sets `busy_` and wakes the worker, which steps the model without holding the lock,
 * then stores the time and any failure and clears `busy_`. `collect` waits for that and publishes
 * on the caller's thread. `busy_` thus decides which thread may touch the model.
 */
#include "native/core/capi/frame_runner.h"

#include <chrono>
#include <exception>
#include <utility>

#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

class Stopwatch {
public:
    float ms() const {
        return std::chrono::duration<float, std::milli>(std::chrono::steady_clock::now() - start_).count();
    }

private:
    std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

// A lack of memory may have been the failure, so keeping its text can fail too.
std::string keep(const char* reason) noexcept {
    try {
        return reason;
    } catch (const std::exception&) {
        return "out of memory";
    }
}

}  // namespace

FrameRunner::~FrameRunner() {
    {
        const std::lock_guard lock(mutex_);
        quit_ = true;
    }
    changed_.notify_all();
    if (thread_.joinable()) thread_.join();
}

void FrameRunner::run(float dt) {
    const Stopwatch watch;
    model_.update(dt);
    const float ms = watch.ms();
    const std::lock_guard lock(mutex_);
    lastFrameMs_ = ms;
}

void FrameRunner::begin(float dt) {
    {
        const std::lock_guard lock(mutex_);
        if (!thread_.joinable()) thread_ = std::thread([this] { runUntilQuit(); });
        pendingDt_ = dt;
        busy_ = true;
        pending_ = true;
    }
    changed_.notify_all();
}

void FrameRunner::waitIdle() {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return !busy_; });
}

std::string FrameRunner::collect() {
    waitIdle();
    // Read without the lock, because the worker never touches `pending_`.
    if (!pending_) return {};
    pending_ = false;
    model_.publish();
    const std::lock_guard lock(mutex_);
    return std::exchange(frameError_, {});
}

float FrameRunner::lastFrameMs() const {
    const std::lock_guard lock(mutex_);
    return lastFrameMs_;
}

void FrameRunner::runUntilQuit() {
    std::unique_lock lock(mutex_);
    for (;;) {
        changed_.wait(lock, [this] { return busy_ || quit_; });
        // `busy_` is looked at before quitting, so a frame begun just before the destructor still
        // runs.
        if (!busy_) return;
        const float dt = pendingDt_;
        lock.unlock();

        const Stopwatch watch;
        std::string failure;
        // An exception that left the thread's function would end the program, so it is kept as
        // text for `collect`.
        try {
            model_.step(dt);
        } catch (const std::exception& exception) {
            failure = keep(exception.what());
        } catch (...) {
            failure = "unknown error";
        }
        const float ms = watch.ms();

        lock.lock();
        busy_ = false;
        lastFrameMs_ = ms;
        frameError_ = std::move(failure);
        changed_.notify_all();
    }
}

}  // namespace Vantor::Core
