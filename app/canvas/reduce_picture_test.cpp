/*
 * Compares reducePicture() with averages worked out pixel by pixel, for each level that is done in
 * one pass, and then checks a level that takes two passes on a plain white picture.
 */
#include "app/canvas/reduce_picture.h"

#include <gmock/gmock.h>

#include <QColor>

namespace quillo {
namespace {

TEST(ReducePicture, AveragesSquaresAndWhatTheEdgeLeavesOfThem) {
    QImage picture(200, 70, QImage::Format_RGBA8888);
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) picture.setPixelColor(x, y, QColor(x, y, (x * 7 + y * 3) % 256, 255));
    }
    for (const int level : {1, 2, 3, 4}) {
        const int side = 1 << level;
        const QImage reduced = reducePicture(picture, level);
        ASSERT_EQ(reduced.size(), QSize((200 + side - 1) / side, (70 + side - 1) / side));
        // Two squares inside and the last one, which the edge may cut: at level 4 it covers only 8
        // x 6 of the 200 x 70 pixels.
        for (const QPoint pixel : {QPoint(0, 0), QPoint(5, 2), QPoint(reduced.width() - 1, reduced.height() - 1)}) {
            int count = 0;
            double total[3] = {};
            for (int y = pixel.y() * side; y < std::min((pixel.y() + 1) * side, 70); ++y) {
                for (int x = pixel.x() * side; x < std::min((pixel.x() + 1) * side, 200); ++x, ++count) {
                    const QColor color = picture.pixelColor(x, y);
                    total[0] += color.red(), total[1] += color.green(), total[2] += color.blue();
                }
            }
            const QColor color = reduced.pixelColor(pixel);
            // Rounding to nearest is off by 0.5 at most; the rest allows for floating point.
            EXPECT_NEAR(color.red(), total[0] / count, 0.51) << level;
            EXPECT_NEAR(color.green(), total[1] / count, 0.51) << level;
            EXPECT_NEAR(color.blue(), total[2] / count, 0.51) << level;
            EXPECT_EQ(color.alpha(), 255) << level;
        }
    }
    QImage white(300, 100, QImage::Format_RGBA8888);
    white.fill(Qt::white);
    const QImage small = reducePicture(white, 6);
    // 300 / 64 and 100 / 64, rounded up. The far corner is white only if the missing pixels aren't
    // counted as black.
    EXPECT_EQ(small.size(), QSize(5, 2));
    EXPECT_EQ(small.pixelColor(4, 1), QColor(Qt::white));
}

}  // namespace
}  // namespace quillo
