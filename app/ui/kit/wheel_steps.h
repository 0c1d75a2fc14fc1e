#pragma once

#include <QElapsedTimer>
#include <QWheelEvent>

namespace quillo {

/// Counts the notches of the wheel for a control that changes its value by them. A list that scrolls
/// past under a resting pointer scrolls on: the wheel counts once the pointer has moved on the control.
class WheelSteps {
public:
    /// Has to see each event of the control.
    void watch(const QEvent& event);
    /// Down is positive. None when the wheel isn't meant for the control; zero for part of a notch.
    std::optional<int> take(const QWheelEvent& event);

private:
    bool pointed_ = false;
    int rest_ = 0;
    QElapsedTimer passed_;
};

}  // namespace quillo
