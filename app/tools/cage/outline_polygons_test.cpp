/*
 * Checks the polygon helpers on shapes small enough to work out by hand: offsetting, even
 * resampling, sampling a painter path, joining outlines, following a mesh's edge and finding the
 * widest usable spacing. One square of side 100 serves several tests, so its perimeter of 400
 * explains many of the expected numbers.
 */
#include "app/tools/cage/outline_polygons.h"

#include <cmath>
#include <numbers>

#include <QPainterPath>
#include <gmock/gmock.h>

namespace quillo {
namespace {

const Polygon kSquare{{0, 0}, {100, 0}, {100, 100}, {0, 100}};

TEST(OutlinePolygons, MoveOutwardsWhicheverWayTheyRun) {
    const Polygon reversed(kSquare.rbegin(), kSquare.rend());
    const auto boundsOf = [](const Polygon& polygon) { return QPolygonF(QList<QPointF>(polygon.begin(), polygon.end())).boundingRect(); };
    for (const Polygon& square : {kSquare, reversed}) {
        const QRectF larger = boundsOf(offsetPolygon(square, 10)), smaller = boundsOf(offsetPolygon(square, -10));
        EXPECT_NEAR(larger.left(), -10, 1e-9);
        EXPECT_NEAR(larger.width(), 120, 1e-9);
        EXPECT_NEAR(smaller.width(), 80, 1e-9);
    }
    // The spike is so narrow that an unlimited mitre would reach about 5000 out for an offset of
    // 5. The tip may go no further than 4 offsets, 20, plus a little for rounding.
    const QPointF tip = offsetPolygon({{0, 0}, {1000, 1}, {0, 2}}, 5)[1];
    EXPECT_LE(std::hypot(tip.x() - 1000, tip.y() - 1), 20.001);
}

TEST(OutlinePolygons, AreSampledEvenly) {
    EXPECT_EQ(resampleClosedPolygon(kSquare, 50), (Polygon{{0, 0}, {50, 0}, {100, 0}, {100, 50}, {100, 100}, {50, 100}, {0, 100}, {0, 50}}));
    // Spacing 0.1 would ask for 4000 points around a perimeter of 400, and 1000 for less than one.
    // The results stay at 400 and at 3, the fewest that enclose anything.
    EXPECT_EQ(resampleClosedPolygon(kSquare, 0.1).size(), 400u);
    EXPECT_EQ(resampleClosedPolygon(kSquare, 1000).size(), 3u);

    QPainterPath path;
    path.addRect(0, 0, 1, 0.2);
    path.addRect(0, 0, 30, 30);
    path.addRect(5, 5, 10, 10);
    const auto polygons = samplePathPolygons(path);
    ASSERT_EQ(polygons.size(), 2u) << "one is too small";
    // A perimeter of 120 in 40 points is one point every 3 units.
    EXPECT_EQ(largestPolygon(polygons).size(), 40u);
    EXPECT_EQ(polygonAround(polygons), largestPolygon(polygons)) << "the other one is a hole";
    const Polygon speck{{400, 0}, {401, 0}, {401, 1}}, other{{200, 0}, {300, 0}, {300, 100}, {200, 100}};
    EXPECT_EQ(polygonAround({kSquare, speck, other}), (Polygon{{0, 0}, {300, 0}, {300, 100}, {0, 100}}));
    // The second triangle names vertices 9 and -1, which don't exist, and the last index has no
    // partners, so just the first triangle is left, shifted by (1, 1).
    EXPECT_EQ(meshBoundaryPolygons(std::vector{0, 1, 2, 9, -1, 0, 1}, std::vector<float>{0, 0, 4, 0, 4, 4}, {1, 1}),
              (std::vector<Polygon>{{{1, 1}, {5, 1}, {5, 5}}}));
}

TEST(OutlinePolygons, GetAsFewCornersAsStillRunAroundThem) {
    Polygon round, star;
    for (int i = 0; i < 400; ++i) {
        const double angle = i * std::numbers::pi / 200;
        const QPointF out(std::cos(angle), std::sin(angle));
        round.push_back(100 * out);
        star.push_back((100 + 30 * std::cos(7 * angle)) * out);
    }
    EXPECT_GT(widestSpacingAround(round, 3, 4), 40);
    EXPECT_LT(widestSpacingAround(star, 3, 4), 30);
    EXPECT_GE(widestSpacingAround(star, 0, 4), 4);
}

}  // namespace
}  // namespace quillo
