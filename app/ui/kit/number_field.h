#pragma once

#include "app/ui/kit/number_format.h"
#include "app/ui/kit/value_control.h"
#include "app/ui/view/live.h"

class QLineEdit;

namespace quillo {

/// A number that is dragged sideways, turned with the wheel or typed: a tap on it, or Tab, begins typing.
class KNumberField final : public KValueControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};  // its name for assistive technology
        Live<double> value = {};
        double min = 0;
        double max = 1;
        double step = 0;  // of a drag, per 4 pixels; Shift takes a tenth, Ctrl ten; 0: 0.1, or 1 without decimals
        NumberFormat format = {};  // what is told is rounded like what is shown
        bool plain = false;        // a value at the end of a row: no frame until it is typed into
        Qt::Alignment align = Qt::AlignLeft;
        QString tooltip = {};
        Callback<void()> onChangeStart = {};
        Callback<void(double)> onChanged = {};
        Callback<void()> onChangeEnd = {};
    };

    explicit KNumberField(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {30, sizeHint().height()}; }

    QLineEdit* edit() const { return edit_; }

protected:
    void paint(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

    double shownValue() const override { return value_.get(); }
    double minimum() const override { return props_.min; }
    double maximum() const override { return props_.max; }
    double stepFor(Qt::KeyboardModifiers modifiers) const override;
    double chosen(double value) const override { return KValueControl::chosen(props_.format.rounded(value)); }

private:
    void showValue();
    void applyTheme();
    void type(Qt::FocusReason reason);
    void submit();
    void stopTyping();
    bool keyTyped(QKeyEvent& event);

    Props props_;
    LiveValue<double> value_{[this] {
        showValue();
        refreshValue();
    }};
    QLineEdit* edit_;
    bool typing_ = false;
    bool byKeyboard_ = false;  // typing began with Tab, so the keyboard stays here after it

    std::optional<double> dragX_;  // up to here the drag has become steps
    double travelled_ = 0;
};

}  // namespace quillo
