/*
 * Checks triangulateOutlines on drawings built from closed loops, mostly random ones with fixed
 * seeds. The filled area is compared with one computed without triangles, while the mesh itself is
 * checked through a map from directed edges to triangle corners, on which the Delaunay check
 * builds. Small hand-made cases then pin down which areas count as filled and which input is
 * refused.
 */
#include "native/core/triangulation/constrained_delaunay.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <random>
#include <set>

namespace Vantor::Core {
namespace {

using Outlines = std::vector<VertexPair>;

struct Drawing {
    std::vector<PlanePoint> points;
    Outlines edges;

    // Takes the index of the first new point before inserting, so loops can be added one after
    // another. A box added after 8 points gets the edges 8-9, 9-10, 10-11 and 11-8, the remainder
    // closing the loop.
    void addLoop(const std::vector<PlanePoint>& loop) {
        const auto first = std::int32_t(points.size()), count = std::int32_t(loop.size());
        points.insert(points.end(), loop.begin(), loop.end());
        for (std::int32_t i = 0; i < count; ++i) edges.push_back({first + i, first + (i + 1) % count});
    }

    void addBox(double left, double top, double right, double bottom) {
        addLoop({{left, top}, {right, top}, {right, bottom}, {left, bottom}});
    }
};

// Sums signed areas, so a clockwise triangle would lower the result instead of passing unnoticed.
double area(const Triangulation& result) {
    double twice = 0;
    for (const auto& [a, b, c] : result.triangles)
        twice += orientation(result.points[a], result.points[b], result.points[c]);
    return twice / 2;
}

// What a pen would fill by the even-odd rule, found without triangles: between neighbouring corners
// and crossings, the filled height changes evenly, so its middle times the width is exact.
double evenOddArea(const Drawing& drawing) {
    // Needs at least one edge, since the loop over the stops looks one past the first of them.
    std::vector<std::pair<PlanePoint, PlanePoint>> lines;
    std::set<double> stops;
    for (const auto& [from, to] : drawing.edges) lines.push_back({drawing.points[from], drawing.points[to]});
    for (const auto& [a, b] : lines) {
        stops.insert({a.x, b.x});
        for (const auto& [c, d] : lines) {
            const double slope = (b.x - a.x) * (d.y - c.y) - (b.y - a.y) * (d.x - c.x);
            // Parallel lines, a line with itself included, have no single crossing; where they
            // overlap, their corners are stops already.
            if (slope == 0) continue;
            // The crossing's place along a-b, from 0 to 1: for (0,0)-(4,4) and (0,4)-(4,0) it is
            // -16 / -32 = 0.5, a stop at x = 2. Whether it also lies within c-d is not checked, as
            // a surplus stop merely splits a strip in two.
            const double part = ((c.x - a.x) * (d.y - c.y) - (c.y - a.y) * (d.x - c.x)) / slope;
            if (part > 0 && part < 1) stops.insert(a.x + part * (b.x - a.x));
        }
    }
    double sum = 0;
    for (auto stop = stops.begin(); std::next(stop) != stops.end(); ++stop) {
        const double middle = (*stop + *std::next(stop)) / 2;
        std::vector<double> heights;
        // Upright lines never have their ends on different sides of the middle, so the division is
        // never by zero. A closed loop crosses the middle an even number of times, so the heights
        // pair up.
        for (const auto& [a, b] : lines)
            if ((a.x < middle) != (b.x < middle)) heights.push_back(a.y + (middle - a.x) / (b.x - a.x) * (b.y - a.y));
        std::sort(heights.begin(), heights.end());
        // Heights 0, 1, 3, 4 fill 0 to 1 and 3 to 4 and leave the gap between them empty.
        for (std::size_t i = 0; i + 1 < heights.size(); i += 2)
            sum += (heights[i + 1] - heights[i]) * (*std::next(stop) - *stop);
    }
    return sum;
}

// Maps each directed edge to the third corner of its triangle: {0, 1, 2} enters 0-1 with 2, 1-2
// with 0 and 2-0 with 1. As all triangles turn the same way, neighbours hold their common edge in
// opposite directions, and a repeated key means overlapping triangles.
std::map<VertexPair, std::int32_t> apexByEdge(const Triangulation& result) {
    std::map<VertexPair, std::int32_t> apexes;
    for (const auto& [a, b, c] : result.triangles) {
        EXPECT_GT(orientation(result.points[a], result.points[b], result.points[c]), 0);
        for (const auto& [from, to, apex] : {VertexTriple{a, b, c}, {b, c, a}, {c, a, b}})
            EXPECT_TRUE(apexes.insert({{from, to}, apex}).second) << "two triangles on one side of an edge";
    }
    return apexes;
}

// Every edge is a constraint, or neither neighbour's far corner lies in the other's circle.
void expectDelaunay(const Triangulation& result, const Outlines& constraints) {
    const auto apexes = apexByEdge(result);
    std::set<VertexPair> fixed;
    // Both directions, because the remaining triangle may lie on either side of a constraint.
    // Pieces of a split constraint are not in this set, so the drawing must have no crossings and
    // no points on its edges.
    for (const auto& [from, to] : constraints) fixed.insert({{from, to}, {to, from}});
    for (const auto& [edge, apex] : apexes) {
        const auto& [from, to] = edge;
        const auto across = apexes.find({to, from});
        if (across == apexes.end()) {
            EXPECT_TRUE(fixed.contains(edge)) << "a border that is no constraint";
        } else if (!fixed.contains(edge)) {
            const auto& at = result.points;
            // Zero passes: four corners on one circle allow either diagonal. The reversed edge
            // gets its own turn, which tests the other neighbour's circle.
            EXPECT_LE(insideCircle(at[from], at[to], at[apex], at[across->second]), 0);
        }
    }
}

Drawing starsInStars(std::mt19937& random, int rings) {
    Drawing drawing;
    std::uniform_real_distribution<double> share(0, 1);
    for (int ring = rings; ring > 0; --ring) {
        std::vector<PlanePoint> loop;
        const int corners = 5 + int(share(random) * 40);
        for (int i = 0; i < corners; ++i) {
            // Before scaling, the radius lies between ring - 0.8 and ring. Scaled by 2 to the
            // power of ring, ring 1 spans 0.4 to 2 and ring 2 spans 4.8 to 8, which leaves room
            // for the chords that cut inside a band.
            const double angle = 2 * std::numbers::pi * i / corners, radius = ring - 0.8 * share(random);
            loop.push_back({radius * std::cos(angle), radius * std::sin(angle)});
        }
        // Chords of neighbouring rings could cross; keep each ring's band to itself.
        for (PlanePoint& point : loop) point = {point.x * std::pow(2, ring), point.y * std::pow(2, ring)};
        drawing.addLoop(loop);
    }
    return drawing;
}

TEST(TriangulateOutlines, KeepsNestedOutlinesAndFillsEveryOtherRing) {
    std::mt19937 random(7);
    for (int round = 0; round < 100; ++round) {
        Drawing drawing = starsInStars(random, 1 + round % 5);
        // Ring 5 reaches out to 160, so some of these points fall outside all outlines and must
        // end up in no triangle.
        std::uniform_real_distribution<double> anywhere(-200, 200);
        for (int i = 0; i < 200; ++i) drawing.points.push_back({anywhere(random), anywhere(random)});

        const Triangulation result = triangulateOutlines(drawing.points, drawing.edges);
        // Nothing crosses here, so no point may be added.
        ASSERT_EQ(result.points, drawing.points);
        const auto apexes = apexByEdge(result);
        for (const auto& [from, to] : drawing.edges)
            ASSERT_NE(apexes.contains({from, to}), apexes.contains({to, from})) << "an outline has one filled side";
        expectDelaunay(result, drawing.edges);
        ASSERT_NEAR(area(result), evenOddArea(drawing), 1e-6);
    }
}

TEST(TriangulateOutlines, LeadsCrossingOutlinesThroughCommonPoints) {
    std::mt19937 random(11);
    for (int round = 0; round < 300; ++round) {
        // Few places for many corners: outlines run through points, over each other and meet in threes.
        const int places = round % 3 == 0 ? 1 << 20 : 3 + round % 10;
        std::uniform_int_distribution<int> place(0, places);
        // A set, because two corners in one place would be refused. Even the smallest grid has 4
        // by 4 places for at most 14 corners, so the loop ends.
        std::set<std::pair<int, int>> corners;
        while (corners.size() < std::size_t(3 + round % 12)) corners.insert({place(random), place(random)});
        std::vector<PlanePoint> loop;
        for (const auto& [x, y] : corners) loop.push_back({double(x), double(y)});
        std::shuffle(loop.begin(), loop.end(), random);
        Drawing drawing;
        drawing.addLoop(loop);

        const Triangulation result = triangulateOutlines(drawing.points, drawing.edges);
        // Called for the expectations inside it; the map is not needed.
        apexByEdge(result);
        // Compares only the front, since points added at crossings follow the given ones.
        ASSERT_TRUE(std::equal(loop.begin(), loop.end(), result.points.begin()));
        // The tolerance grows with the area of the drawing. Multiplying from the left keeps the
        // product a double, where the square of 1 << 20 would overflow an int.
        ASSERT_NEAR(area(result), evenOddArea(drawing), 1e-9 * places * places) << "round " << round;
    }
}

TEST(TriangulateOutlines, DecidesTiesExactly) {
    // Everything on a grid lies on common lines and circles; far from the origin, estimates fail too.
    Drawing drawing;
    // Doubles this large lie about 4e-9 apart, so the steps of 0.1 get rounded and points miss
    // their common lines by tiny amounts.
    const double offset = 3e7;
    drawing.addBox(offset, offset, offset + 4, offset + 4);
    for (int i = 1; i < 40; ++i)
        for (int j = 1; j < 40; ++j) drawing.points.push_back({offset + i * 0.1, offset + j * 0.1});
    const Triangulation result = triangulateOutlines(drawing.points, drawing.edges);
    expectDelaunay(result, drawing.edges);
    EXPECT_NEAR(area(result), 16, 1e-9);
    // The empty box takes 2 triangles and each point inside adds 2 more: 39 * 39 = 1521 points
    // make 3044. A point left out would show here.
    EXPECT_EQ(result.triangles.size(), 2 * (drawing.points.size() - 4) + 2);
}

TEST(TriangulateOutlines, CountsOutlinesNotLooseEnds) {
    struct Case {
        const char* name;
        Outlines edges;
        double filled;
    };
    // A square of side 4 around one of side 2.
    const std::vector<PlanePoint> points{{0, 0}, {4, 0}, {4, 4}, {0, 4}, {1, 1}, {3, 1}, {3, 3}, {1, 3}};
    const Outlines outer{{0, 1}, {1, 2}, {2, 3}, {3, 0}}, inner{{4, 5}, {5, 6}, {6, 7}, {7, 4}};
    const auto joined = [](Outlines all, const Outlines& more) {
        all.insert(all.end(), more.begin(), more.end());
        return all;
    };
    // The inner square counts by how often it is enclosed: drawn twice, it lies in 1 + 2 = 3 loops
    // and stays filled; drawn three times, in 4, and becomes a hole of area 4.
    const Case cases[] = {
        {"no constraint", {}, 0},
        {"an open outline", {{0, 1}, {1, 2}, {2, 3}}, 0},
        {"a hole", joined(outer, inner), 12},
        {"a loose edge inside", joined(outer, {{4, 6}}), 16},
        {"a chord", joined(outer, {{0, 2}}), 16},
        {"a point as an edge", joined(outer, {{1, 1}}), 16},
        {"the hole drawn twice", joined(outer, joined(inner, inner)), 16},
        {"the hole drawn three times", joined(outer, joined(inner, joined(inner, inner))), 12},
    };
    for (const Case& one : cases) EXPECT_EQ(area(triangulateOutlines(points, one.edges)), one.filled) << one.name;
}

TEST(TriangulateOutlines, RefusesWhatHasNoTriangulation) {
    const Outlines edges{{0, 1}, {1, 2}, {2, 0}};
    const double nan = std::nan("");
    // In turn: a repeated point that no edge uses, all points in one place, a coordinate that is
    // no number, and an edge to index 2 with only two points.
    for (const std::vector<PlanePoint>& points : std::vector<std::vector<PlanePoint>>{
             {{0, 0}, {1, 0}, {0, 1}, {1, 0}}, {{2, 2}, {2, 2}, {2, 2}}, {{0, 0}, {1, nan}, {0, 1}}, {{0, 0}, {1, 1}}})
        EXPECT_THROW(triangulateOutlines(points, edges), TriangulationError);
    // Points on one line are valid input, though they enclose nothing: the result is empty and
    // nothing is thrown.
    const std::vector<PlanePoint> line{{0, 0}, {1, 1}, {2, 2}};
    EXPECT_TRUE(triangulateOutlines(line, edges).triangles.empty());
}

}  // namespace
}  // namespace Vantor::Core
