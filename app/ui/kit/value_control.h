#pragma once

#include <QBasicTimer>

#include "app/ui/kit/control.h"
#include "app/ui/kit/wheel_steps.h"

namespace quillo {

/// What a control tells its panel while somebody changes a number by hand. All values between one start
/// and its end are one change, and so one step to undo: a drag, a burst of the wheel or of arrow keys, a
/// typed number. Escape takes an open change back: the old value comes once more, then the end. A press
/// that changes nothing tells nothing.
struct ChangeCalls {
    Callback<void()> start = {};
    Callback<void(double)> changed = {};
    Callback<void()> end = {};
};

/// How far this drag has gone before it counts as one, in logical pixels.
inline constexpr double kDragThreshold = 3;

/// The base of controls that change one number.
class KValueControl : public KControl {
    Q_OBJECT

public:
    using KControl::KControl;
    ~KValueControl() override = default;

    void chooseNumber(double value) override;

protected:
    void setCalls(ChangeCalls calls) { calls_ = std::move(calls); }
    /// What the panel shows now.
    virtual double shownValue() const = 0;
    virtual double minimum() const = 0;
    virtual double maximum() const = 0;
    /// How far one arrow key or one notch of the wheel goes.
    virtual double stepFor(Qt::KeyboardModifiers modifiers) const = 0;
    /// The nearest value that can be chosen.
    virtual double chosen(double value) const { return std::max(minimum(), std::min(value, maximum())); }

    /// The value to go on from: the last one told, which the panel may not show yet.
    double value() const { return before_ ? latest_ : shownValue(); }
    bool isChanging() const { return before_.has_value(); }
    /// Tells a value, and the start of the change with the first that differs.
    void change(double value);
    /// The same for one of several steps: the change ends by itself after a pause.
    void step(double value);
    void endChange();
    /// False when there was nothing to take back.
    bool takeBack();

    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void changeEvent(QEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    ChangeCalls calls_;
    std::optional<double> before_;
    double latest_ = 0;
    QBasicTimer pause_;
    WheelSteps wheel_;
};

}  // namespace quillo
