#pragma once

#include "app/ui/kit/number_format.h"
#include "app/ui/kit/value_control.h"
#include "app/ui/view/live.h"

namespace quillo {

/// A small dial with its label and value. It is turned by dragging up and down, with the wheel and with
/// the arrow keys.
class KKnob final : public KValueControl {
    Q_OBJECT

public:
    struct Props {
        QColor accent = {};
        QString label = {};
        Live<double> value = {};
        double min = 0;
        double max = 1;
        NumberFormat format = {.decimals = 1};
        QString tooltip = {};
        Callback<void()> onChangeStart = {};
        Callback<void(double)> onChanged = {};
        Callback<void()> onChangeEnd = {};
    };

    explicit KKnob(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

    double shownValue() const override { return value_.get(); }
    double minimum() const override { return props_.min; }
    double maximum() const override { return props_.max; }
    double stepFor(Qt::KeyboardModifiers modifiers) const override;

private:
    Props props_;
    LiveValue<double> value_{[this] { refreshValue(); }};
    std::optional<double> pressY_;
    double pressed_ = 0;  // the value when it was pressed
};

}  // namespace quillo
