/*
 * Builds small cages by hand and checks which curves come out of them, where these have corners,
 * and that bending a cage keeps its loops. Most checks go through sampled, which finds the outline
 * and samples it at the same positions; the last test samples an outline at moved points instead.
 * Expected sizes and indices rest on 20 samples for each edge, so a change to that number has to
 * be made here too.
 */
#include "app/rig/ffd/cage_loops.h"

#include <gmock/gmock.h>

#include "app/rig/model/cage.h"

namespace quillo {

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

Cage cageOf(std::vector<QPointF> points, std::vector<CageEdge> edges, std::set<int> breakpoints = {}) {
    return Cage("cage", 1, std::move(points), std::move(edges), std::move(breakpoints), {});
}

CageLoops sampled(const Cage& cage) {
    CageLoops loops;
    CageOutline(cage).sample(cage.controlPoints(), loops);
    return loops;
}

// The index counts points, and each point takes two floats.
QPointF pointOf(const CageLoops& loops, int index) { return {loops.points[2 * index], loops.points[2 * index + 1]}; }

const std::vector<QPointF> kSquare{{0, 0}, {10, 0}, {10, 10}, {0, 10}};
const std::vector<CageEdge> kSquareEdges{{0, 1}, {1, 2}, {2, 3}, {3, 0}};

}  // namespace

TEST(CageLoops, FollowTheShapeOfTheCage) {
    struct Case {
        const char* name;
        Cage cage;
        std::vector<int> sizes, closed;
    };
    // A closed curve has 20 points for each edge, an open one a point more at its end: 80 for a
    // square, 41 for two edges in a row. The tail and the line into the square both have to come
    // out as chains of their own and leave the square at 80.
    const Case cases[] = {
        {"a square", cageOf(kSquare, kSquareEdges), {80}, {1}},
        {"a square drawn the other way round", cageOf({{0, 0}, {0, 10}, {10, 10}, {10, 0}}, kSquareEdges), {80}, {1}},
        {"three points in a row", cageOf({{0, 0}, {5, 0}, {9, 3}}, {{0, 1}, {1, 2}}), {41}, {0}},
        {"two squares side by side",
         cageOf({{0, 0}, {10, 0}, {10, 10}, {0, 10}, {20, 0}, {20, 10}},
                {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {1, 4}, {4, 5}, {5, 2}}),
         {80, 80},
         {1, 1}},
        {"a square with a tail",
         cageOf({{0, 0}, {10, 0}, {10, 10}, {0, 10}, {20, 20}, {30, 20}},
                {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {2, 4}, {4, 5}}),
         {80, 41},
         {1, 0}},
        {"a square with a line into it",
         cageOf({{0, 0}, {10, 0}, {10, 10}, {0, 10}, {7, 6}, {4, 5}},
                {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {2, 4}, {4, 5}}),
         {80, 41},
         {1, 0}},
        {"no edges", cageOf(kSquare, {}), {}, {}},
        {"only broken edges", cageOf(kSquare, {{0, 0}, {1}, {2, 9}, {-1, 3}}), {}, {}},
        {"one point", cageOf({{0, 0}}, {}), {}, {}},
    };
    for (const Case& c : cases) {
        const CageLoops loops = sampled(c.cage);
        EXPECT_EQ(loops.sizes, c.sizes) << c.name;
        EXPECT_EQ(loops.closed, c.closed) << c.name;
        std::size_t points = 0;
        for (const int size : c.sizes) points += std::size_t(size);
        EXPECT_EQ(loops.points.size(), 2 * points) << c.name;
    }
}

TEST(CageLoops, HaveCornersWhereTheyShould) {
    // Without corners the curve leaves the square; beside a corner it follows the edge.
    const auto bulge = [](const CageLoops& loops, int edge, int sample) {
        // How far a sample lies outside the square: above 0 beyond it, 0 on its outline and below
        // 0 inside.
        const QPointF point = pointOf(loops, 20 * edge + sample);
        return std::max({-point.x(), -point.y(), point.x() - 10, point.y() - 10});
    };
    const Cage round = cageOf(kSquare, kSquareEdges);
    ASSERT_THAT(CageOutline(round).loops(), ElementsAre(ElementsAre(0, 1, 2, 3)));
    // The middle of the right edge. The curve there reaches x = (9 * 10 + 9 * 10) / 16 = 11.25,
    // which is 1.25 outside.
    EXPECT_GT(bulge(sampled(round), 1, 10), 1);

    const CageLoops cornered = sampled(cageOf(kSquare, kSquareEdges, {0, 1, 2, 3}));
    // The sample number runs on past 20, so counting from edge 0 covers all four edges.
    for (int sample = 0; sample < 80; ++sample) EXPECT_NEAR(bulge(cornered, 0, sample), 0, 1e-5) << sample;

    // The edge between two faces is the same line in both.
    const CageLoops pair = sampled(cageOf({{0, 0}, {10, 0}, {10, 10}, {0, 10}, {20, 0}, {20, 10}},
                                          {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {1, 4}, {4, 5}, {5, 2}}));
    int onSharedEdge = 0;
    for (int i = 0; i < 160; ++i) onSharedEdge += pointOf(pair, i).x() == 10;
    // Each loop has the 20 samples of the shared edge on x = 10, and the end of that edge, which
    // is the first sample of the next one.
    EXPECT_EQ(onSharedEdge, 2 * 21);
}

// A small cage whose point is moved far turns inside out; its loops must stay the ones that it has at rest.
TEST(CageLoops, KeepTheirPointsWhenTheCageIsBent) {
    const Cage cage = cageOf(kSquare, kSquareEdges);
    const CageOutline outline(cage);
    std::vector<QPointF> bent = cage.controlPoints();
    // Point 0 goes to (100, 0). The order 0, 1, 2, 3 now has a signed area of -400 where it had
    // 100 at rest, so loops looked for at these positions would not be the same.
    bent[0].rx() += 100;
    CageLoops loops;
    outline.sample(bent, loops);
    EXPECT_THAT(loops.sizes, ElementsAre(80));
    // Each edge starts exactly on its control point, so every twentieth sample must be one of the
    // bent points.
    for (int point = 0; point < 4; ++point) EXPECT_EQ(pointOf(loops, 20 * point), bent[point]) << point;
}

}  // namespace quillo
