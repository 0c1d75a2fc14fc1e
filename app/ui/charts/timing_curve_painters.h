#pragma once

#include <optional>
#include <vector>

#include <QColor>
#include <QPainter>

#include "app/animation/model/clips/timing_curve.h"
#include "app/base/rig_enums.h"
#include "app/settings/theme/theme_tokens.h"

namespace quillo {

/// Shares of the width; below 0 there is none.
inline constexpr double kNoPlayhead = -1;

/// The colours of a transition's channels.
QColor colorOf(TransitionChannel channel, const ThemeTokens& theme);

/// The timing curve of a clip, with its inner stops.
struct TimingCurveEditorPainter {
    TimingCurve curve = {};
    QColor color = {};
    double playhead = kNoPlayhead;

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const TimingCurveEditorPainter&) const = default;
};

/// The curves of a transition with the places where its switches flip. The channel at work stands out.
struct ChannelCurveGraphPainter {
    TimingCurve cage = {};
    std::optional<TimingCurve> opacity = {};
    TransitionChannel active = TransitionChannel::cage;
    std::optional<double> visSwitch = {};  // how much of the way is gone by then; half without it
    std::optional<double> blendSwitch = {};
    std::optional<double> clipSwitch = {};
    double playhead = kNoPlayhead;

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const ChannelCurveGraphPainter&) const = default;
};

/// A line of marks along the time: ticks that stand closer where a curve is steeper, and the keys.
struct KeyLane {
    QColor color = {};
    double alpha = 1;
    std::optional<TimingCurve> ticks = {};
    std::vector<double> keys = {};  // shares of the width

    bool operator==(const KeyLane&) const = default;
};
void paintKeyLane(QPainter& painter, const QRectF& rect, const KeyLane& lane, const ThemeTokens& theme);
/// The keys of a curve: its stops but the first and last.
std::vector<double> innerStops(const TimingCurve& curve);

/// One lane, 18 high.
struct KeyStripPainter {
    KeyLane lane = {};
    double playhead = kNoPlayhead;

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const KeyStripPainter&) const = default;
};

/// The two curves of a transition as lanes of 18 each, and below them the switches; 44 high.
struct TransitionStripPainter {
    struct Marker {
        TransitionChannel channel = TransitionChannel::visSwitch;
        double at = 0.5;  // share of the width
        bool operator==(const Marker&) const = default;
    };
    TimingCurve cage = {};
    std::optional<TimingCurve> opacity = {};
    TransitionChannel active = TransitionChannel::cage;
    std::vector<Marker> markers = {};
    double playhead = kNoPlayhead;

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const TransitionStripPainter&) const = default;
};
inline constexpr double kLaneHeight = 18;
inline constexpr double kTransitionStripHeight = 44;

/// A course drawn as one line, such as the thumbnail of an easing.
struct PolylineGraphPainter {
    std::vector<QPointF> points = {};  // 0 to 1, y upwards
    QColor color = {};                 // the theme's secondary text without it
    double width = 1.5;

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const PolylineGraphPainter&) const = default;
};

}  // namespace quillo
