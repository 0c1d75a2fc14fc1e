#pragma once

#include <chrono>
#include <functional>

#include "app/base/task.h"

namespace quillo {

/// Lets the main window close only after one shutdown step, which gets a bounded time.
class WindowCloseGuard {
public:
    using ShutdownStep = std::function<Task<>()>;

    /// `shutdownStep` may be empty; `destroyWindow` closes the window for good.
    WindowCloseGuard(ShutdownStep shutdownStep, std::function<void()> destroyWindow,
                     std::chrono::milliseconds timeout = std::chrono::seconds(4));

    /// The answer to the user's wish to close the window; only the first one counts.
    Task<> onCloseRequested();

private:
    ShutdownStep shutdownStep_;
    std::function<void()> destroyWindow_;
    std::chrono::milliseconds timeout_;
    bool closing_ = false;
};

}  // namespace quillo
