/*
 * Binds small grids to loops, moves the loops and compares the solved vertices with places that
 * follow from plain geometry. The tests of MultiLoopSetup call precompute first, since solve works
 * from what it bound, and some look only at the classes it gave. Grid vertices stand 10 apart and
 * are numbered row by row, so with 6 cells a side vertex 21 starts row 3 and rests at (0, 30).
 * `mapped` moves loops and expected places alike, and `farthestFrom` reduces a mesh to its worst
 * error.
 */
#include "native/core/ffd/multi_loop_setup.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <numeric>
#include <string>
#include <vector>

#include "native/core/ffd/grid_mesh_testing.h"
#include "native/rigbridge.h"

namespace Vantor::Core {
namespace {

using Sizes = std::vector<std::int32_t>;

// Reads two floats a step, so `points` must hold whole (x, y) pairs.
std::vector<float> mapped(const std::vector<float>& points, const std::function<Point(Point)>& map) {
    std::vector<float> result;
    for (std::size_t i = 0; i < points.size(); i += 2) {
        const Point to = map({points[i], points[i + 1]});
        result.push_back(static_cast<float>(to.x));
        result.push_back(static_cast<float>(to.y));
    }
    return result;
}

// One letter a vertex, row by row: A follows a loop, P is pinned, '.' is free.
std::string classes(const MultiLoopSetup& setup) {
    std::string text;
    for (const VertexClass each : setup.vertexClasses()) {
        text += each == VertexClass::Anchor ? 'A' : each == VertexClass::Pinned ? 'P' : '.';
    }
    return text;
}

// Runs over `points` alone: `expected` needs at least as many pairs, and further ones are ignored.
double farthestFrom(const std::vector<Point>& points, const std::vector<float>& expected) {
    double farthest = 0;
    for (std::size_t v = 0; v < points.size(); ++v) {
        farthest = std::max(farthest, length(points[v] - Point{expected[2 * v], expected[2 * v + 1]}));
    }
    return farthest;
}

TEST(LoopGeometry, MeanValueWeightsGiveThePoint) {
    // With the notch the polygon isn't convex. The points below lie in its body, in both arms
    // beside the notch, outside, on an edge and on a corner.
    const std::vector<Point> polygon{{0, 0}, {10, 0}, {10, 10}, {5, 4}, {0, 10}};  // with a notch
    for (const Point p : {Point{5, 2}, {1, 7}, {9, 8}, {20, -3}, {5, 0}, {10, 10}}) {
        const auto weights = meanValueWeights(p, polygon);
        Point sum;
        for (std::size_t i = 0; i < polygon.size(); ++i) sum = sum + weights[i] * polygon[i];
        EXPECT_NEAR(length(sum - p), 0, 1e-9) << p.x << ", " << p.y;
        EXPECT_NEAR(std::accumulate(weights.begin(), weights.end(), 0.0), 1, 1e-9);
    }
    // Corners and edges are compared exactly: a corner takes the whole weight, and (2.5, 0), a
    // quarter along the first edge, gets 0.75 and 0.25 from that edge's ends alone. Two samples
    // enclose nothing and yield zeros.
    EXPECT_EQ(meanValueWeights({10, 10}, polygon), (std::vector<double>{0, 0, 1, 0, 0}));
    EXPECT_EQ(meanValueWeights({2.5, 0}, polygon), (std::vector<double>{0.75, 0.25, 0, 0, 0}));
    EXPECT_EQ(meanValueWeights({1, 1}, std::span(polygon).first(2)), (std::vector<double>{0, 0}));
}

TEST(MultiLoopSetup, ClassifiesVerticesByTheirWayToTheLoop) {
    const GridMesh grid(6);
    // The square runs midway between the outermost vertices and the next ring, so the rim lies
    // outside it and is pinned.
    const std::vector<float> square{5, 5, 55, 5, 55, 55, 5, 55};
    const Sizes sizes{4};
    MultiLoopSetup setup;
    ASSERT_TRUE(setup.precompute(grid.view(), {square, sizes, {}}, 0));
    EXPECT_EQ(classes(setup),
              "PPPPPPP"
              "PAAAAAP"
              "PA...AP"
              "PA...AP"
              "PA...AP"
              "PAAAAAP"
              "PPPPPPP");
    // One edge deeper, the ring at 20 and 40 follows too, which leaves only the middle vertex
    // free. The 21 letters from 14 on are rows 2 to 4.
    ASSERT_TRUE(setup.precompute(grid.view(), {square, sizes, {}}, 1));
    EXPECT_EQ(classes(setup).substr(14, 21), "PAAAAAPPAA.AAPPAAAAAP");

    std::vector<float> field;
    EXPECT_TRUE(setup.readField(kFfdFieldVertexClass, {}, field));
    // The field has its own numbers, not those of VertexClass: 0 for pinned, 1 for anchor and 2
    // for free. Row 3 reads PAA.AAP and so gives 0 1 1 2 1 1 0.
    EXPECT_EQ(std::vector(field.begin() + 21, field.begin() + 28), (std::vector<float>{0, 1, 1, 2, 1, 1, 0}));
    // An unknown kind must also empty the field that the call before filled.
    EXPECT_FALSE(setup.readField(1, {}, field));
    EXPECT_TRUE(field.empty());
}

// An open chain through the middle row and a loop around everything.
TEST(MultiLoopSetup, AnOpenChainOwnsWhatItSharesWithALoop) {
    const GridMesh grid(6);
    // The loop's four samples take floats 0 to 7 and the chain's two take 8 to 11, so 9 and 11 are
    // the heights of the chain's ends.
    const std::vector<float> loops{-5, -5, 65, -5, 65, 65, -5, 65, 0, 30, 60, 30};
    const Sizes sizes{4, 2};
    const Sizes closed{1, 0};
    MultiLoopSetup setup;
    ASSERT_TRUE(setup.precompute(grid.view(), {loops, sizes, closed}, 0));
    // Lifting the chain alone lifts its ends too, which lie on the loop's rim.
    std::vector<float> lifted = loops;
    lifted[9] = lifted[11] = 20;
    const auto points = setup.solve(lifted, sizes);
    // Vertices 21 and 27 are the ends of the middle row, within reach of both loops; they must go
    // with the chain. Vertex 7, at the left of row 1, belongs to the loop, which hasn't moved.
    EXPECT_NEAR(points[21].y, 20, 1e-6);
    EXPECT_NEAR(points[27].y, 20, 1e-6);
    EXPECT_NEAR(points[7].y, 10, 1e-6) << "the loop's";
}

TEST(MultiLoopSetup, WithoutClosedLoopsTheMeshIsHeldAtItsBoundary) {
    const GridMesh grid(6);
    const std::vector<float> chain{20, 30, 40, 30};
    const Sizes sizes{2};
    const Sizes open{0};
    MultiLoopSetup setup;
    ASSERT_TRUE(setup.precompute(grid.view(), {chain, sizes, open}, 0));
    EXPECT_EQ(classes(setup),
              "PPPPPPP"
              "P.....P"
              "P.AAA.P"
              "PAAAAAP"
              "P.AAA.P"
              "P.....P"
              "PPPPPPP");
    EXPECT_LT(farthestFrom(setup.solve(chain, sizes), grid.points), 1e-9);

    // A quarter turn about the chain's middle takes the vertices on it along.
    const std::vector<float> turned{30, 20, 30, 40};
    const auto points = setup.solve(turned, sizes);
    // Vertex 23 rests at (20, 30), on the chain's start, and goes where that start goes.
    EXPECT_NEAR(length(points[23] - Point{30, 20}), 0, 1e-6);
    EXPECT_NEAR(length(points[17] - Point{40, 30}), 0, 1e-6) << "10 above the middle, now 10 beside it";
}

TEST(MultiLoopSetup, FollowsEveryAffineMotionOfItsLoop) {
    const GridMesh grid(12);
    // The grid's corners are about 85 from the centre, inside the radius of 100, so no vertex is
    // outside and held back.
    const auto loop = circle(60, 60, 100, 40);
    const Sizes sizes{40};
    // Stretches, shears and shifts at once, so a setup that could only shift or turn the mesh
    // would fail.
    const auto motion = [](Point p) { return Point{1.2 * p.x - 0.3 * p.y + 7, 0.4 * p.x + 0.9 * p.y - 11}; };
    MultiLoopSetup setup;
    ASSERT_TRUE(setup.precompute(grid.view(), {loop, sizes, {}}, 1));
    EXPECT_LT(farthestFrom(setup.solve(loop, sizes), grid.points), 1e-9);
    EXPECT_LT(farthestFrom(setup.solve(mapped(loop, motion), sizes), mapped(grid.points, motion)), 1e-3);
}

// Meshes from drawings hold slivers, repeated corners and vertices that no triangle uses.
TEST(MultiLoopSetup, LeavesOutWhatHasNoShape) {
    GridMesh grid(12);
    const auto count = static_cast<std::int32_t>(grid.points.size() / 2);
    // Two loose vertices, (61, 64) and (65, 60.00001). The first is in no triangle, the second
    // only in a sliver.
    for (const float value : {61.0f, 64.0f, 65.0f, 60.00001f}) grid.points.push_back(value);
    // In threes: three vertices in one line, a repeated corner, a sliver 0.00001 high, an index
    // past the end, a negative index, and one number left over that makes no triangle.
    const std::int32_t flat[] = {80, 81, 82, 80, 80, 81, 83, 84, count + 1, 80, 81, count + 5, -1, 3, 4, 81};
    grid.indices.insert(grid.indices.end(), std::begin(flat), std::end(flat));
    const auto loop = circle(60, 60, 100, 40);
    const Sizes sizes{40};
    MultiLoopSetup setup;
    ASSERT_TRUE(setup.precompute(grid.view(), {loop, sizes, {}}, 1));
    const auto shift = [](Point p) { return p + Point{5, -3}; };
    auto expected = mapped(grid.points, shift);
    auto points = setup.solve(mapped(loop, shift), sizes);
    points.resize(count);  // the two loose vertices may stay or follow
    EXPECT_LT(farthestFrom(points, expected), 1e-3);
}

TEST(MultiLoopSetup, StaysAtRestWhenTheLoopsMakeNoSense) {
    const GridMesh grid(4);
    const auto loop = circle(20, 20, 15, 8);
    // `negative` adds up to the 8 samples that there are, so comparing the sum alone wouldn't
    // catch it.
    const Sizes good{8}, tooMany{9}, negative{9, -1}, none{}, two{2};
    const std::vector<float> twoPoints{0, 0, 40, 40};
    MultiLoopSetup setup;
    const LoopSet bad[] = {{loop, tooMany, {}}, {loop, negative, {}}, {loop, none, {}}, {twoPoints, two, {}}};
    for (const LoopSet& loops : bad) {
        EXPECT_FALSE(setup.precompute(grid.view(), loops, 1));
        // After a refused setup, solve still returns the mesh at rest, not an empty list.
        EXPECT_LT(farthestFrom(setup.solve(loop, good), grid.points), 1e-9);
    }
    // Points without triangles can't be bound, and without points there is nothing to return
    // either.
    EXPECT_FALSE(setup.precompute({grid.points, {}}, {loop, good, {}}, 1));
    EXPECT_FALSE(setup.precompute({}, {loop, good, {}}, 1));
    EXPECT_TRUE(setup.solve(loop, good).empty());
}

TEST(MultiLoopSetup, ALoopThatLostItsSamplesStaysAtRest) {
    const GridMesh grid(12);
    std::vector<float> loops = circle(30, 60, 25, 12);
    const auto second = circle(90, 60, 25, 12);
    loops.insert(loops.end(), second.begin(), second.end());
    const Sizes sizes{12, 12};
    MultiLoopSetup setup;
    ASSERT_TRUE(setup.precompute(grid.view(), {loops, sizes, {}}, 1));
    const auto moved = mapped(loops, [](Point p) { return p + Point{0, 4}; });
    // The vertices at the two circles' centres, (30, 60) and (90, 60).
    const std::size_t inFirst = 6 * 13 + 3, inSecond = 6 * 13 + 9;

    testing::internal::CaptureStdout();
    // 24 floats are the 12 samples of the first circle; the second is missing altogether.
    const auto points = setup.solve(std::span(moved).first(24), Sizes{12});
    EXPECT_THAT(testing::internal::GetCapturedStdout(),
                testing::HasSubstr("ENTRY COUNT MISMATCH -- setup saw 2 entries, this solve call has 1."));
    EXPECT_NEAR(points[inFirst].y, 64, 1e-3);
    EXPECT_NEAR(points[inSecond].y, 60, 1e-3);

    // Sizes that promise more samples than there are.
    const auto cut = setup.solve(std::span(moved).first(40), sizes);
    EXPECT_NEAR(cut[inFirst].y, 64, 1e-3);
    EXPECT_NEAR(cut[inSecond].y, 60, 1e-3);
}

}  // namespace
}  // namespace Vantor::Core
