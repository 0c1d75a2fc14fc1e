/*
 * Turns keys, wheel notches and typed numbers into changes that reach the panel as start, values,
 * end. A change is open exactly while before_ holds a value: change() opens it, and endChange() or
 * takeBack() closes it. Steps also arm a timer that closes it after a pause. A callback may delete
 * the control, so a QPointer is tested after a call whenever members are still needed.
 */
#include "app/ui/kit/value_control.h"

#include <QKeyEvent>
#include <QPointer>

namespace quillo {

namespace {

constexpr int kPauseAfterSteps = 500;  // ms

/// Steps of an arrow or page key; none for others.
std::optional<int> stepsOfKey(int key) {
    switch (key) {
        case Qt::Key_Up:
        case Qt::Key_Right: return 1;
        case Qt::Key_Down:
        case Qt::Key_Left: return -1;
        case Qt::Key_PageUp: return 10;
        case Qt::Key_PageDown: return -10;
        default: return std::nullopt;
    }
}

bool isStepKey(const QKeyEvent& event) {
    return !(event.modifiers() & ~(Qt::ShiftModifier | Qt::ControlModifier | Qt::KeypadModifier)) &&
           (stepsOfKey(event.key()) || event.key() == Qt::Key_Home || event.key() == Qt::Key_End);
}

bool isAnswerKey(int key) { return key == Qt::Key_Escape || key == Qt::Key_Return || key == Qt::Key_Enter; }

}  // namespace

// With 5 shown, change(5) tells nothing, change(6) tells start and 6, and a second change(6)
// nothing, even if the panel still shows 5.
void KValueControl::change(double value) {
    if (value == this->value()) return;
    const QPointer<KValueControl> alive(this);
    if (!before_) {
        before_ = shownValue();
        calls_.start();
        if (!alive) return;
    }
    latest_ = value;
    calls_.changed(value);
}

void KValueControl::step(double value) {
    const QPointer<KValueControl> alive(this);
    change(value);
    // A step that opened nothing, such as one past the limit, needs no timer; each further step
    // restarts the pause.
    if (alive && before_) pause_.start(kPauseAfterSteps, this);
}

void KValueControl::endChange() {
    pause_.stop();
    if (!before_) return;
    // Reset first: if end() leads back here, say by hiding the control, the change is not ended
    // twice.
    before_.reset();
    calls_.end();
}

bool KValueControl::takeBack() {
    if (!before_) return false;
    const QPointer<KValueControl> alive(this);
    const double before = *before_;
    if (latest_ != before) calls_.changed(before);
    if (alive) endChange();
    return true;
}

void KValueControl::chooseNumber(double value) {
    const QPointer<KValueControl> alive(this);
    change(chosen(value));
    if (alive) endChange();
}

bool KValueControl::event(QEvent* event) {
    wheel_.watch(*event);
    if (event->type() == QEvent::ShortcutOverride) {  // these keys are ours before they are anybody's shortcut
        const auto& key = static_cast<QKeyEvent&>(*event);
        // Escape and Return are claimed only while a change is open, so a dialog can use them
        // otherwise.
        if (isStepKey(key) || (isChanging() && isAnswerKey(key.key()))) event->accept();
    }
    return KControl::event(event);
}

void KValueControl::keyPressEvent(QKeyEvent* event) {
    const int key = event->key();
    if (isStepKey(*event)) {
        if (key == Qt::Key_Home || key == Qt::Key_End) return step(key == Qt::Key_Home ? minimum() : maximum());
        return step(chosen(value() + *stepsOfKey(key) * stepFor(event->modifiers())));
    }
    if (!isChanging() || !isAnswerKey(key)) return KControl::keyPressEvent(event);
    if (key == Qt::Key_Escape) takeBack();
    else endChange();
}

void KValueControl::wheelEvent(QWheelEvent* event) {
    const auto notches = wheel_.take(*event);
    // Ignored, the event goes on to a parent that can scroll.
    if (!notches) return event->ignore();
    event->accept();
    if (*notches != 0) step(chosen(value() - *notches * stepFor(event->modifiers())));
}

void KValueControl::focusOutEvent(QFocusEvent* event) {
    const QPointer<KValueControl> alive(this);
    // A change made by change() alone runs no timer and outlasts the loss of focus; hiding or
    // disabling the control ends that one too.
    if (pause_.isActive()) endChange();
    if (alive) KControl::focusOutEvent(event);
}

void KValueControl::hideEvent(QHideEvent* event) {
    const QPointer<KValueControl> alive(this);
    endChange();
    if (alive) KControl::hideEvent(event);
}

void KValueControl::changeEvent(QEvent* event) {
    const QPointer<KValueControl> alive(this);
    if (event->type() == QEvent::EnabledChange && !isEnabled()) endChange();
    if (alive) KControl::changeEvent(event);
}

void KValueControl::timerEvent(QTimerEvent* event) {
    if (event->timerId() == pause_.timerId()) endChange();
    else KControl::timerEvent(event);
}

}  // namespace quillo
