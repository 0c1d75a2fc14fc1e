#pragma once

#include <optional>

#include <QDateTime>

#include "app/ui/kit/container.h"

namespace quillo {

/// How long ago something was, in whole minutes, hours or days.
QString relativeAgeText(const QDateTime& time, const QDateTime& now = QDateTime::currentDateTime());

/// How smoothly, and when, the expressions were last fitted. It takes no room until they were.
class TrainerFitLabel final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        bool hasFit = false;
        QString smoothing = {};  // as the trainer words it
        std::optional<QDateTime> fitTime = {};
    };

    explicit TrainerFitLabel(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Grouping}; }

protected:
    void paint(QPainter&) override {}
};

}  // namespace quillo
