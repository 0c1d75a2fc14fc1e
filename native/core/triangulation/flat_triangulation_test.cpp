/*
 * Checks both functions on a square with sides of length 2, whose corners and diagonals give
 * results that can be worked out by hand. The triangulation tests count indices rather than
 * compare rows, so they do not depend on the order of the triangles. The binding tests write their
 * triangles out themselves and need no triangulation.
 */
#include "native/core/triangulation/flat_triangulation.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>

namespace Vantor::Core {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::IsEmpty;

const std::vector<float> kSquare{0, 0, 2, 0, 2, 2, 0, 2};
const std::vector<std::int32_t> kSides{0, 1, 1, 2, 2, 3, 3, 0};

TEST(TriangulateConstrained, AddsTheCrossingBehindTheGivenPoints) {
    // Two triangles of three indices.
    EXPECT_EQ(triangulateConstrained(kSquare, kSides).triangles.size(), 6u);

    std::vector<std::int32_t> crossed = kSides;
    // The diagonals cross at (1, 1), which becomes point 4 behind the corners 0 to 3. Four
    // triangles meet there, so index 4 turns up four times among the 12.
    crossed.insert(crossed.end(), {0, 2, 1, 3});
    const FlatTriangulation result = triangulateConstrained(kSquare, crossed);
    EXPECT_THAT(result.points, ElementsAre(0, 0, 2, 0, 2, 2, 0, 2, 1, 1));
    EXPECT_EQ(result.triangles.size(), 12u);
    EXPECT_EQ(std::count(result.triangles.begin(), result.triangles.end(), 4), 4);
}

TEST(TriangulateConstrained, GivesNothingWhereItFails) {
    // The last point repeats the first. In the next list, 4 is one past the last index of the
    // square.
    const std::vector<float> doubled{0, 0, 2, 0, 2, 2, 0, 0};
    const std::vector<std::int32_t> astray{0, 1, 1, 4};
    for (const FlatTriangulation& result :
         {triangulateConstrained(kSquare, {}), triangulateConstrained({}, {}), triangulateConstrained(doubled, kSides),
          triangulateConstrained(kSquare, astray), triangulateConstrained(std::span(kSquare).first(4), kSides)}) {
        EXPECT_THAT(result.triangles, IsEmpty());
        EXPECT_THAT(result.points, IsEmpty());
    }
}

TEST(BindPointsToTriangles, TakesTheFirstTriangleThatHoldsThePoint) {
    // The 7 at the end starts a row that is never completed and must be ignored.
    const std::vector<std::int32_t> triangles{0, 1, 2, 0, 2, 3, 7};
    // In turn: inside triangle 0, on the shared diagonal, inside triangle 1, outside the square,
    // and on corner 3. The second fits both triangles and goes to the lower row; the fourth gets
    // no binding, which is why query 3 is absent below.
    const std::vector<float> queries{1.5f, 0.5f, 1, 1, 0.5f, 1, 2.1f, 1, 0, 2};
    const auto bindings = bindPointsToTriangles(kSquare, triangles, queries);

    const std::array<double, 3> weights[] = {{0.25, 0.5, 0.25}, {0.5, 0, 0.5}, {0.5, 0.25, 0.25}, {0, 0, 1}};
    const std::int32_t query[] = {0, 1, 2, 4}, triangle[] = {0, 0, 1, 1};
    ASSERT_EQ(bindings.size(), 4u);
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(bindings[i].query, query[i]);
        EXPECT_EQ(bindings[i].triangle, triangle[i]);
        EXPECT_THAT(bindings[i].vertices, ElementsAreArray(&triangles[3 * triangle[i]], 3));
        EXPECT_EQ(bindings[i].weights, weights[i]);
    }
}

TEST(BindPointsToTriangles, LetsAFlatTriangleTakeEveryPoint) {
    const std::vector<std::int32_t> triangles{0, 1, 9, 0, 0, 1, 0, 1, 2};  // the first names no point
    const std::vector<float> queries{50, 50};
    // Row 1 uses point 0 twice and so has no area. It takes the point although that lies far
    // outside the square, and keeps number 1 although row 0 was skipped.
    const auto bindings = bindPointsToTriangles(kSquare, triangles, queries);
    ASSERT_EQ(bindings.size(), 1u);
    EXPECT_EQ(bindings[0].triangle, 1);
    for (const double weight : bindings[0].weights) EXPECT_DOUBLE_EQ(weight, 1.0 / 3);
}

}  // namespace
}  // namespace Vantor::Core
