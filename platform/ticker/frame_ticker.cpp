#include "platform/ticker/frame_ticker.h"

#include <QGuiApplication>
#include <QScreen>

namespace quillo::platform {

namespace {

// Screens without a beat of their own, such as virtual ones, tell 0 or nonsense.
std::chrono::nanoseconds framePeriod() {
    const bool hasScreens = qobject_cast<QGuiApplication*>(QCoreApplication::instance());
    const QScreen* const screen = hasScreens ? QGuiApplication::primaryScreen() : nullptr;
    const double rate = screen ? screen->refreshRate() : 0;
    return std::chrono::nanoseconds(qint64(1e9 / (rate >= 24 && rate <= 500 ? rate : 60)));
}

}  // namespace

FrameTicker::FrameTicker(Tick tick) : tick_(std::move(tick)) {
    timer_.setTimerType(Qt::PreciseTimer);
    timer_.setSingleShot(true);
    QObject::connect(&timer_, &QTimer::timeout, &timer_, [this] { fire(); });
}

void FrameTicker::start() {
    period_ = framePeriod();
    watch_.start();
    awaitNextFrame();
}

void FrameTicker::fire() {
    awaitNextFrame();
    tick_(std::chrono::microseconds(watch_.nsecsElapsed() / 1000));
}

// The timer counts whole milliseconds, hence not a plain interval.
void FrameTicker::awaitNextFrame() {
    const auto now = std::chrono::nanoseconds(watch_.nsecsElapsed());
    const auto next = (now / period_ + 1) * period_;
    timer_.start(std::chrono::ceil<std::chrono::milliseconds>(next - now));
}

}  // namespace quillo::platform
