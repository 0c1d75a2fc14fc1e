#pragma once

// Painters of round controls. All are plain records for `Painting`.

#include <QColor>
#include <QPainter>

#include "app/settings/theme/theme_tokens.h"

namespace quillo {

/// A knob of 270 degrees; its arc runs from the top, where the middle value lies.
struct KnobPainter {
    double value = 0;  // 0 to 1
    QColor accent = {};
    bool active = false;

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const KnobPainter&) const = default;
};

/// An arc's needle between -1 (left) and 1 (right) from straight up; without a value only the circle.
struct DirectionGaugePainter {
    std::optional<double> value = {};
    double width = 2;
    QColor color = {};  // the theme's secondary text without it

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const DirectionGaugePainter&) const = default;
};

/// A stick that springs back to the middle.
struct StickPainter {
    QPointF offset = {};  // within the unit circle
    bool active = false;

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const StickPainter&) const = default;
};

/// The same with one axis, up and down.
struct AxisStickPainter {
    double offset = 0;  // -1 to 1, down is positive like everywhere on the screen
    bool active = false;

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const AxisStickPainter&) const = default;
};

/// The radius of a stick's knob, and how far its centre goes from the middle of a pad this long.
double stickKnobRadius(const ThemeTokens& theme);
double stickTravel(const ThemeTokens& theme, double length);

}  // namespace quillo
