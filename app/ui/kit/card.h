#pragma once

#include <optional>

#include "app/base/kit_enums.h"
#include "app/ui/kit/container.h"

namespace quillo {

/// A box around a piece of a panel.
class KCard final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        View title = {};
        KCardVariant variant = KCardVariant::standalone;
        std::optional<Padding> padding = {};  // around the child
        std::optional<Padding> margin = {};   // around the card
        bool clip = false;                    // cuts the child at the round corners
        View child = {};
    };

    using KContainer::KContainer;
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Grouping}; }

protected:
    void paint(QPainter& painter) override;

private:
    KCardVariant variant_ = KCardVariant::standalone;
    QMargins margin_;
};

/// A clipped card whose child reaches its edges.
View plainCard(const ThemeTokens& theme, View child);

}  // namespace quillo
