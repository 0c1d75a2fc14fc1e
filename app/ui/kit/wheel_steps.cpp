#include "app/ui/kit/wheel_steps.h"

namespace quillo {

void WheelSteps::watch(const QEvent& event) {
    switch (event.type()) {
        case QEvent::HoverEnter:
        case QEvent::HoverLeave: pointed_ = false; break;
        case QEvent::HoverMove:
        case QEvent::MouseButtonPress: pointed_ = true; break;
        default: break;
    }
}

std::optional<int> WheelSteps::take(const QWheelEvent& event) {
    constexpr int pause = 250;  // ms after which the wheel starts anew
    const bool passing = passed_.isValid() && passed_.elapsed() < pause;
    if (!pointed_ || passing) {
        passed_.start();
        return std::nullopt;
    }
    const QPoint turned = event.angleDelta();
    rest_ -= turned.y() != 0 ? turned.y() : turned.x();  // Alt and Shift turn it sideways on some systems
    const int notches = rest_ / QWheelEvent::DefaultDeltasPerStep;
    rest_ -= notches * QWheelEvent::DefaultDeltasPerStep;
    return notches;
}

}  // namespace quillo
