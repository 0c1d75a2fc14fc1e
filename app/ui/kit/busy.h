#pragma once

#include "app/ui/kit/control.h"
#include "app/ui/kit/icon.h"
#include "app/ui/view/live.h"

namespace quillo {

/// Paints the turning circle of something under way, and lets its control repaint while it is shown.
void paintBusy(QPainter& painter, const QRectF& rect, double stroke, const QColor& color, QWidget* control);

/// Something is under way: a small circle, or a large one in a card.
class KBusyIndicator final : public KControl {
    Q_OBJECT

public:
    struct Props {
        bool large = false;
        QString label = {};  // for assistive technology

        bool operator==(const Props&) const = default;
    };

    using KControl::KControl;
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Animation, .label = props_.label}; }
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;

private:
    Props props_;
};

/// There is nothing here yet, and why.
class KEmptyState final : public KControl {
    Q_OBJECT

public:
    struct Props {
        Icon icon = {};
        QString message = {};

        bool operator==(const Props&) const = default;
    };

    explicit KEmptyState(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::StaticText, .label = props_.message}; }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {sizeHint().width() / 3, 0}; }
    int heightForWidth(int width) const override;

protected:
    void paint(QPainter& painter) override;

private:
    Props props_;
};

/// How far something has come.
class KProgressStrip final : public KControl {
    Q_OBJECT

public:
    struct Props {
        Live<double> fraction = {};  // of the whole; what lies outside 0 to 1 is cut
        QColor color = {};
        QString label = {};
    };

    explicit KProgressStrip(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;

private:
    double filled() const { return std::clamp(fraction_.get(), 0.0, 1.0); }

    LiveValue<double> fraction_{[this] { refresh(); }};
    QColor color_;
    QString label_;
};

}  // namespace quillo
