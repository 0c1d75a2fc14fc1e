#pragma once

#include <QColor>
#include <QPainter>

#include "app/base/kit_enums.h"
#include "app/settings/theme/theme_tokens.h"

namespace quillo {

/// A triangle that points somewhere.
struct ArrowTrianglePainter {
    KArrowDirection direction = KArrowDirection::up;
    QColor color = {};
    bool filled = false;
    double width = 1.5;  // of its line

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const ArrowTrianglePainter&) const = default;
};

/// A frame with round corners at its left and none at its right.
struct BracketBorderPainter {
    QColor color = {};
    double width = 1;
    double radius = 8;
    bool full = true;     // the top and bottom edges run to the right end
    bool closed = false;  // with `full`: the right edge is there too

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const BracketBorderPainter&) const = default;
};

}  // namespace quillo
