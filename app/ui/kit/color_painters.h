#pragma once

// Painters of a colour picker's areas, for `Painting`.

#include <QColor>
#include <QPainter>

#include "app/settings/theme/theme_tokens.h"

namespace quillo {

/// Saturation to the right, brightness upwards, with the chosen colour's place.
struct SatValSquarePainter {
    double hue = 0;  // degrees
    double saturation = 0;
    double value = 0;

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const SatValSquarePainter&) const = default;
};

/// All hues from left to right.
struct HueStripPainter {
    double hue = 0;  // degrees

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const HueStripPainter&) const = default;
};

/// Four quarters in two colours.
struct CheckerTilePainter {
    QColor ground = {};
    QColor other = {};  // of the top left and bottom right quarter

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const CheckerTilePainter&) const = default;
};

/// The ground on which transparency shows.
struct CheckerboardPainter {
    double cell = 14;

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const CheckerboardPainter&) const = default;
};

}  // namespace quillo
