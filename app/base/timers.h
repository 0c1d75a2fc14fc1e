#pragma once

#include <chrono>
#include <functional>
#include <memory>

#include <QByteArray>

class QTimer;

namespace quillo {

/// Runs an action once, when `wait` has passed since the last request. What is pending when the
/// debouncer is destroyed does not run. Failures are logged under `what`.
class Debouncer {
public:
    Debouncer(QByteArray what, std::chrono::milliseconds wait, std::function<void()> action);
    ~Debouncer();
    Debouncer(const Debouncer&) = delete;
    Debouncer& operator=(const Debouncer&) = delete;

    void request();
    void cancel();
    /// Runs the action at once when one is pending.
    void flush();
    bool pending() const;

private:
    QTimer* timer_;
};

/// Runs an action at a steady interval from start() until stop() or the end of the object.
class IntervalTimer {
public:
    IntervalTimer(QByteArray what, std::function<void()> action);
    ~IntervalTimer();
    IntervalTimer(const IntervalTimer&) = delete;
    IntervalTimer& operator=(const IntervalTimer&) = delete;

    /// Begins anew when it runs already.
    void start(std::chrono::milliseconds interval);
    void stop();
    bool running() const;

private:
    QTimer* timer_;
};

}  // namespace quillo
