#pragma once

// What charts in panels have in common, and the painters that the kit's own pads need. The charts
// themselves stand in app/ui/charts.

#include <vector>

#include <QPainter>
#include <QString>

#include "app/settings/theme/theme_tokens.h"

namespace quillo {

/// The pens of one theme. Made where it is needed and never kept.
struct ChartStyle {
    explicit ChartStyle(const ThemeTokens& tokens) : theme(tokens) {}

    QColor background() const { return theme.colors.bgSurface; }
    QPen minorGrid() const;
    QPen majorGrid() const;
    QPen zeroLine() const;
    QPen reference() const;  // of a series that is only compared with
    QPen gridDots() const;
    QPen series(const QColor& color) const;  // of what the artist changes

    const ThemeTokens& theme;
};

/// A square mark for a point that lies at `at`.
void paintChartPoint(QPainter& painter, const QPointF& at, double side, const QColor& color);

/// The ground of a plot of two values, with the names of its axes in the corners they lead to. A value of
/// the left band means "off".
struct PlotBackgroundPainter {
    double band = 0;        // its share of the width
    QString right = {};     // at the bottom right
    QString top = {};       // at the top left, after the band
    QString bandText = {};  // upright in the band

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const PlotBackgroundPainter&) const = default;
};

/// Named points on a chart, each a square with its name below, or above where there is no room.
struct ChartPointMarkersPainter {
    struct Point {
        QString label;
        QPointF at;  // 0 to 1, y upwards
        bool operator==(const Point&) const = default;
    };
    std::vector<Point> points = {};
    int selected = -1;
    QColor color = {};

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const ChartPointMarkersPainter&) const = default;
};

}  // namespace quillo
