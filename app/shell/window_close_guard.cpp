/*
 * Lets a shutdown step race against a timer and destroys the window however the race ends. The
 * task and the timer share one Race, whose first finish() settles it; a failure or timeout comes
 * back as an exception, is logged, and closing goes on.
 */
#include "app/shell/window_close_guard.h"

#include <exception>
#include <memory>
#include <stdexcept>

#include <QCoroFuture>
#include <QPromise>
#include <QTimer>

#include "app/base/guarded.h"

namespace quillo {

namespace {

// What ends first, the task or its time, decides.
struct Race {
    QPromise<void> promise;
    std::exception_ptr error;
    bool over = false;

    void finish(std::exception_ptr how) {
        if (over) return;
        over = true;
        // Stored before the promise finishes, because finishing wakes the waiter, which reads it.
        // Null means success.
        error = std::move(how);
        promise.finish();
    }
};

Task<> runInRace(Task<> task, std::shared_ptr<Race> race) {
    try {
        co_await task;
        race->finish(nullptr);
    } catch (...) {
        race->finish(std::current_exception());
    }
}

// Waits no longer than the timeout; a task that is late goes on unheard.
Task<> waitAtMost(std::chrono::milliseconds timeout, Task<> task) {
    const auto race = std::make_shared<Race>();
    race->promise.start();
    const QFuture<void> done = race->promise.future();
    // The timer shares ownership, so the Race still exists when it fires after the task has ended.
    QTimer::singleShot(timeout, [race, timeout] {
        const std::string text = "timed out after " + std::to_string(timeout.count()) + " ms";
        race->finish(std::make_exception_ptr(std::runtime_error(text)));
    });
    spawn(runInRace(std::move(task), race), "WindowCloseGuard");
    co_await done;
    if (race->error) std::rethrow_exception(race->error);
}

}  // namespace

WindowCloseGuard::WindowCloseGuard(ShutdownStep shutdownStep, std::function<void()> destroyWindow,
                                   std::chrono::milliseconds timeout)
    : shutdownStep_(std::move(shutdownStep)), destroyWindow_(std::move(destroyWindow)), timeout_(timeout) {}

Task<> WindowCloseGuard::onCloseRequested() {
    if (closing_) co_return;
    // Set before the first suspension, so a second request during the wait returns at once.
    closing_ = true;
    try {
        if (shutdownStep_) co_await waitAtMost(timeout_, shutdownStep_());
    } catch (...) {
        logCurrentError("WindowCloseGuard");
    }
    destroyWindow_();
}

}  // namespace quillo
