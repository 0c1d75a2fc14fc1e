#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include <QColor>
#include <QPainter>

#include "app/settings/theme/theme_tokens.h"

namespace quillo {

/// Frames of points that move together. Shared, since a clip has many; a new clip is a new list.
using PointFrames = std::vector<std::vector<QPointF>>;

/// How the cage of a clip moves around its anchor: the frame now, and a trail of those before it.
struct MotionTrailChartPainter {
    std::shared_ptr<const PointFrames> frames = {};
    std::vector<std::pair<int, int>> edges = {};  // indices of points
    std::vector<int> marked = {};                 // the first is the anchor, point 0 without it
    double playhead = 0;                          // 0 to 1
    QColor edgeColor = {};
    QColor pointColor = {};

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const MotionTrailChartPainter&) const = default;
};

/// What physics makes of a test signal: the signal grey, its answer in colour. Without samples it shows the
/// empty grid.
struct ResponseChartPainter {
    std::vector<double> input = {};
    std::vector<double> output = {};
    QColor color = {};

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const ResponseChartPainter&) const = default;
};

/// The triangles of a layer's mesh, and a line at the distance that a setting means.
struct MeshPreviewPainter {
    std::shared_ptr<const std::vector<float>> vertices = {};  // x, y pairs
    std::shared_ptr<const std::vector<std::uint16_t>> triangles = {};
    double scale = 1;    // from the mesh to pixels
    double marker = 0;   // in the mesh's units; 0 has no line
    QColor color = {};   // the theme's wireframe without it
    double width = 0.4;  // of an edge, in pixels

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const MeshPreviewPainter&) const = default;
};

/// Each edge of the triangles once, as pairs of vertex indices, the larger first.
std::vector<std::pair<int, int>> meshEdges(std::span<const std::uint16_t> triangles);

}  // namespace quillo
