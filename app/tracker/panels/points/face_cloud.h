#pragma once

#include <optional>
#include <span>

#include <QMatrix4x4>
#include <QPainter>

#include "app/settings/theme/theme_tokens.h"
#include "app/tracker/face/face_mesh.h"

namespace quillo {

/// Points in warm colours, the nearer the brighter. The wires join some of them.
void paintFaceCloud(QPainter& painter, std::span<const QPointF> places, std::span<const double> depths,
                    std::span<const FaceEdge> wires, double pointSize);

// Paintings of a frame: see app/ui/kit/painting.h. They compare frames by identity.

/// A face as a thumbnail, filling its room.
struct FramePointsPainting {
    TrackerFramePtr frame{};

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    friend bool operator==(const FramePointsPainting&, const FramePointsPainting&) = default;
};

/// The same where there is hardly any room: a mask with open eyes and mouth.
struct FaceMaskPainting {
    TrackerFramePtr frame{};

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    friend bool operator==(const FaceMaskPainting&, const FaceMaskPainting&) = default;
};

/// A face in space.
struct PointCloudPainting {
    static constexpr double kPixelsPerMetre = 1200;  // at zoom 1

    TrackerFramePtr frame{};
    TrackerFrame::Transform head = TrackerFrame::kIdentity;  // where it is turned; its place doesn't count
    QMatrix4x4 view{};
    double zoom = 1;
    QPointF pan{};
    std::optional<QPointF> gaze{};

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    friend bool operator==(const PointCloudPainting&, const PointCloudPainting&) = default;
};

}  // namespace quillo
