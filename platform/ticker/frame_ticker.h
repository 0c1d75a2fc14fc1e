#pragma once

#include <chrono>
#include <functional>

#include <QElapsedTimer>
#include <QTimer>

namespace quillo::platform {

/// Calls back for every frame that the screen shows. One that comes too late is left out.
class FrameTicker {
public:
    /// `elapsed` since start(). The callback must not throw, and may stop the ticker but not destroy it.
    using Tick = std::function<void(std::chrono::microseconds elapsed)>;
    explicit FrameTicker(Tick tick);

    /// The time begins at zero again.
    void start();
    void stop() { timer_.stop(); }
    bool running() const { return timer_.isActive(); }

private:
    void fire();
    void awaitNextFrame();

    const Tick tick_;
    QTimer timer_;
    QElapsedTimer watch_;
    std::chrono::nanoseconds period_{};
};

}  // namespace quillo::platform
