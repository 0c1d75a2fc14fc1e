#pragma once

#include <QElapsedTimer>

#include "app/ui/kit/control.h"

namespace quillo {

/// Milliseconds that a frame may take, for 60 of them a second.
inline constexpr double kFrameBudget = 16.7;

/// Good, close to the budget, or beyond it.
QColor loadColor(double ms, const ThemeColors& colors);
/// "4.2"; "NaN" for what is no number.
QString oneDecimal(double ms);

/// A figure of the status bar, which opens a card about it.
class StatusFigure final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString text = {};
        QString widest = {};               // keeps the room for this text
        QColor color = {};                 // the muted text's without it
        std::optional<double> share = {};  // of a small gauge behind the text
        bool open = false;
        QString tooltip = {};
        Callback<void()> onTap = {};

        bool operator==(const Props&) const = default;
    };

    explicit StatusFigure(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }

private:
    double gaugeShare();

    Props props_;
    double from_ = 0;  // the gauge moves from here
    QElapsedTimer clock_;
};

}  // namespace quillo
