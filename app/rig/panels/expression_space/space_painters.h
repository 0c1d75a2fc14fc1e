#pragma once

#include <optional>
#include <vector>

#include <QPainter>
#include <QPixmap>
#include <QPolygonF>

#include "app/settings/theme/theme_tokens.h"

namespace quillo {

/// Expressions as points, with the ways between them. Places are in pixels.
struct ExpressionSpacePainter {
    struct Point {
        QPointF at{};
        QString label{};
        double radius = 5;
        double share = 0;  // of the blend, 0 to 1: lit by as much
        bool isHovered = false;

        bool operator==(const Point&) const = default;
    };
    struct Way {
        QPolygonF line{};
        double strength = 0;  // 0 to 1, counted from the threshold
        double width = 1;
        QString label{};

        bool operator==(const Way&) const = default;
    };
    /// Beside the point under the pointer.
    struct Card {
        QPointF at{};
        QPixmap picture{};
        QString title{};

        bool operator==(const Card& other) const {
            return at == other.at && picture.cacheKey() == other.picture.cacheKey() && title == other.title;
        }
    };
    std::vector<Way> ways = {};
    std::vector<Point> points = {};
    std::optional<QPointF> cursor = {};
    std::optional<Card> card = {};

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const ExpressionSpacePainter&) const = default;
};

}  // namespace quillo
