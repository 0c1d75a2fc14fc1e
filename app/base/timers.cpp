/*
 * Both classes hold a QTimer whose timeout runs the action, wrapped by guarded(). Their methods
 * just start, stop or query it, so the action runs from the event loop, except in flush(), which
 * emits the signal itself.
 */
#include "app/base/timers.h"

#include <QTimer>

#include "app/base/guarded.h"

namespace quillo {

namespace {

QTimer* makeTimer(QByteArray what, std::function<void()> action) {
    auto* timer = new QTimer;
    QObject::connect(timer, &QTimer::timeout, timer, guarded(std::move(what), std::move(action)));
    return timer;
}

// The action may destroy the owner while it runs, hence no plain delete.
void release(QTimer* timer) {
    // Deletion waits for the event loop; a timeout before then would run the action after its
    // owner is gone.
    timer->stop();
    timer->deleteLater();
}

}  // namespace

Debouncer::Debouncer(QByteArray what, std::chrono::milliseconds wait, std::function<void()> action)
    : timer_(makeTimer(std::move(what), std::move(action))) {
    timer_->setSingleShot(true);
    timer_->setInterval(wait);
}

Debouncer::~Debouncer() {
    release(timer_);
}

void Debouncer::request() {
    // Starting a running QTimer restarts its wait, so requests in quick succession lead to one
    // run.
    timer_->start();
}

void Debouncer::cancel() {
    timer_->stop();
}

void Debouncer::flush() {
    if (!pending()) return;
    // Stopped first, so that a request() made by the action itself stays pending.
    timer_->stop();
    QMetaObject::invokeMethod(timer_, "timeout", Qt::DirectConnection);
}

bool Debouncer::pending() const {
    return timer_->isActive();
}

IntervalTimer::IntervalTimer(QByteArray what, std::function<void()> action)
    : timer_(makeTimer(std::move(what), std::move(action))) {}

IntervalTimer::~IntervalTimer() {
    release(timer_);
}

void IntervalTimer::start(std::chrono::milliseconds interval) {
    timer_->start(interval);
}

void IntervalTimer::stop() {
    timer_->stop();
}

bool IntervalTimer::running() const {
    return timer_->isActive();
}

}  // namespace quillo
