#pragma once

#include <optional>

#include "app/ui/kit/container.h"

namespace quillo {

/// The bar over a dock that has a window of its own: moves the window, and brings the dock back.
class PopOutTitle final : public KContainer {
public:
    struct Props {
        QString title = {};
        Callback<void()> onDrag = {};
        Callback<void()> onDockBack = {};
    };

    explicit PopOutTitle(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::TitleBar, .label = title_}; }
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;

private:
    QString title_;
    std::optional<QPointF> pressedAt_;
    Callback<void()> onDrag_;
};

}  // namespace quillo
