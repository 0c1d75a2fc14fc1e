#pragma once

#include <optional>

#include <QPainterPath>

#include "app/ui/kit/control.h"
#include "app/ui/view/live.h"

namespace quillo {

/// A shape inside a square of the given side. Which function it is tells one mark from another.
using MarkShape = QPainterPath (*)(double side);

/// A shape that is lit while something holds.
class KPaintedMark final : public KControl {
    Q_OBJECT

public:
    struct Props {
        MarkShape shape = nullptr;
        double side = 14;
        QColor color = {};
        bool active = false;
        QString tooltip = {};  // also its name

        bool operator==(const Props&) const = default;
    };

    explicit KPaintedMark(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override { return {qRound(props_.side), qRound(props_.side)}; }

protected:
    void paint(QPainter& painter) override;

private:
    Props props_;
};

/// A small dial whose hand points up at 0 and turns to either side up to -1 and 1. Without a value it
/// has no hand.
class KDialMark final : public KControl {
    Q_OBJECT

public:
    struct Props {
        Live<std::optional<double>> value = {};
        QString tooltip = {};  // also its name
    };

    explicit KDialMark(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;

private:
    LiveValue<std::optional<double>> value_{[this] { refresh(); }};
};

/// A drawn sign, for what no icon tells.
class KGlyph final : public KControl {
    Q_OBJECT

public:
    struct Props {
        MarkShape shape = nullptr;

        bool operator==(const Props&) const = default;
    };

    explicit KGlyph(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Graphic}; }
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;

private:
    Props props_;
};

}  // namespace quillo
