#pragma once

#include <optional>
#include <vector>

#include <QColor>
#include <QPainter>

#include "app/settings/theme/theme_tokens.h"

namespace quillo {

// Square pads of two angles. Places lie between -1 and 1, y downwards.

QPointF padPointToUnit(const QPointF& at, double side);
QPointF padPointFromUnit(const QPointF& unit, double side);

/// Head directions: the pose keyframes with their roll, and the head now.
struct PoseDirectionPadPainter {
    struct Keyframe {
        QPointF at;
        double roll = 0;           // radians, clockwise
        bool highlighted = false;  // asks for attention
        bool selected = false;
        bool operator==(const Keyframe&) const = default;
    };
    std::vector<Keyframe> keyframes = {};
    std::optional<QPointF> current = {};
    QColor accent = {};

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const PoseDirectionPadPainter&) const = default;
};

/// Gazes: the eye keyframes, of which those of the present head direction are clear, and the gaze now.
struct EyeKeyPadPainter {
    struct Keyframe {
        QPointF at;
        bool isOfThisHead = true;
        bool selected = false;
        bool operator==(const Keyframe&) const = default;
    };
    std::vector<Keyframe> keyframes = {};
    std::optional<QPointF> current = {};
    QColor accent = {};

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const EyeKeyPadPainter&) const = default;
};

/// A target with the area that counts as reached, and where the live value is.
struct TargetPadPainter {
    QPointF target = {};
    std::optional<double> radius = {};  // 1 is half the pad
    std::optional<QPointF> live = {};
    QColor accent = {};

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const TargetPadPainter&) const = default;
};

}  // namespace quillo
