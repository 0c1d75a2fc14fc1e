/*
 * Declares a small indicator control that keeps a copy of its props and repaints itself when they
 * or its live lit state change.
 */
#pragma once

#include "app/base/rig_enums.h"
#include "app/ui/kit/control.h"
#include "app/ui/view/live.h"

namespace quillo {

/// A direction of a key package, lit while the package leads there.
class DirectionLamp final : public KControl {
    Q_OBJECT

public:
    struct Props {
        DirectionSlot slot = DirectionSlot::centre;
        QString label = {};
        QColor color = {};
        Live<bool> lit = {};
    };

    explicit DirectionLamp(QWidget* parent = nullptr) : KControl(parent) {}
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;

private:
    DirectionSlot slot_ = DirectionSlot::centre;
    QString label_;
    QColor color_;
    // The callback refreshes the lamp when its live source changes, so it can light up or go dark
    // without new props from the panel that built it.
    LiveValue<bool> lit_{[this] { refresh(); }};
};

}  // namespace quillo
