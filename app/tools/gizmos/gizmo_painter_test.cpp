/*
 * Paints handles into small transparent images and reads the pixels back: handles keep their size
 * at every zoom, shrink in a crowd, and the painter gets its state back afterwards.
 */
#include "app/tools/gizmos/gizmo_painter.h"

#include <QImage>
#include <gmock/gmock.h>

namespace quillo {

namespace {

/// How wide the painted part of the row through the middle is.
int widthPainted(const QImage& image) {
    // Counts pixels at least half opaque, so that the soft rim doesn't blur the width.
    int count = 0;
    for (int x = 0; x < image.width(); ++x) count += qAlpha(image.pixel(x, image.height() / 2)) > 127;
    return count;
}

TEST(GizmoPainter, HandlesAreAsLargeAtEveryZoom) {
    std::vector<int> widths;
    for (const double zoom : {0.5, 1.0, 4.0}) {
        QImage image(80, 80, QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::transparent);
        QPainter painter(&image);
        painter.setWorldTransform(QTransform::fromScale(zoom, zoom));
        // Dividing by the zoom puts the handle on pixel 40, 40 each time, in the row that is
        // measured.
        GizmoPainter(painter).roundHandle(QPointF(40, 40) / zoom);
        widths.push_back(widthPainted(image));
    }
    EXPECT_GT(widths[0], 8);
    EXPECT_THAT(widths, testing::Each(widths[0]));
}

TEST(GizmoPainter, HandlesOfCrowdedPointsLeaveTheDrawingInSight) {
    const std::vector<QPointF> line = [] {
        std::vector<QPointF> points;
        // 40 by 40 places, 6 pixels apart, fill the image. Their number stays below the 2000 from
        // which some are left out.
        for (int i = 0; i < 1600; ++i) points.emplace_back(i % 40 * 6 + 3, i / 40 * 6 + 3);
        return points;
    }();
    QImage image(240, 240, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    GizmoPainter gizmos(painter);
    gizmos.makeRoom(line);
    gizmos.roundHandles(line, {});
    for (int x = 0; x < 240; x += 6) {
        // Row 123 is 20 * 6 + 3, through the centres of handles; the pixel at `x`, 126 lies in the
        // gap between four of them.
        EXPECT_GT(qAlpha(image.pixel(x + 3, 123)), 127) << x;  // every point is there
        EXPECT_LT(qAlpha(image.pixel(x, 126)), 64) << x;
    }
}

TEST(GizmoPainter, LeavesThePainterAsItWas) {
    QImage image(20, 20, QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&image);
    painter.setWorldTransform(QTransform::fromScale(3, 3));
    painter.setOpacity(0.8);
    {
        GizmoPainter gizmos(painter);
        // Declared after `gizmos` and so destroyed before it: the opacity is put back first, then
        // the painter's saved state.
        const auto faint = gizmos.faint(0.5);
        EXPECT_NEAR(painter.opacity(), 0.4, 0.01);
        gizmos.roundHandle({2, 2});
    }
    EXPECT_EQ(painter.worldTransform(), QTransform::fromScale(3, 3));
    EXPECT_NEAR(painter.opacity(), 0.8, 0.01);
}

}  // namespace

}  // namespace quillo
