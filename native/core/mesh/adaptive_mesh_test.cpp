/*
 * Runs the mesher over small drawn pictures and checks what can be worked out by hand: the number
 * of border loops, the covered area, where vertices lie and what is logged. A predicate becomes a
 * Picture, and Generated meshes it while capturing standard output, so a test can look at mesh and
 * log together. Two further tests pin down the random numbers and the contour tracing, which need
 * no picture.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <set>

#include "native/core/mesh/contours.h"
#include "native/core/mesh/layer_mesh.h"
#include "native/core/mesh/spaced_point_sampler.h"

namespace Vantor::Core {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

// Only alpha is written, and it sits right at the limit of isOpaquePixel(): 21 is the faintest
// value that counts as visible, 20 the strongest that does not. The predicate is asked at pixel
// centres, so pixel 0 is tested at 0.5.
struct Picture {
    std::int32_t width, height;
    std::vector<std::uint8_t> pixels;

    Picture(std::int32_t width, std::int32_t height, const std::function<bool(double x, double y)>& isVisible)
        : width(width), height(height), pixels(std::size_t(4 * width * height)) {
        for (std::int32_t y = 0; y < height; ++y)
            for (std::int32_t x = 0; x < width; ++x)
                pixels[std::size_t(4 * (y * width + x) + 3)] = isVisible(x + 0.5, y + 0.5) ? 21 : 20;
    }
};

struct Generated {
    LayerMesh mesh;
    std::string log;

    Generated(const Picture& picture, const AdaptiveMeshOptions& options) {
        testing::internal::CaptureStdout();
        mesh.setupAdaptiveMesh({picture.pixels.data(), picture.width, picture.height}, options);
        log = testing::internal::GetCapturedStdout();
    }

    // Separators stand between loops and not after the last, so one -1 means two loops; an empty
    // array has to be told apart from a single loop.
    std::size_t loops() const {
        const auto boundary = mesh.boundaryIndices();
        return boundary.empty() ? 0 : 1 + std::size_t(std::count(boundary.begin(), boundary.end(), -1));
    }

    PlanePoint vertex(std::int32_t index) const {
        return {mesh.positions()[2 * std::size_t(index)], mesh.positions()[2 * std::size_t(index) + 1]};
    }

    // The sum is signed: a triangle wound the other way would be subtracted, so a matching area
    // also speaks for a uniform winding.
    double area() const {
        double twice = 0;
        for (std::size_t i = 0; i < mesh.triangles().size(); i += 3)
            twice += orientation(vertex(mesh.triangles()[i]), vertex(mesh.triangles()[i + 1]),
                                 vertex(mesh.triangles()[i + 2]));
        return twice / 2;
    }
};

bool isInRing(double x, double y) {
    const double distance = std::hypot(x - 100, y - 100);
    return distance < 90 && distance > 40;
}

TEST(AdaptiveMesh, FollowsARingInsideAndOutside) {
    const Picture ring(200, 200, isInRing);
    for (const bool followEdge : {false, true}) {
        const Generated made(ring, {6, 5, 20, followEdge});
        const auto& mesh = made.mesh;
        EXPECT_EQ(made.loops(), 2u);
        // The padding of 5 moves both borders away from the visible ring: the outer radius grows
        // from 90 to 95, the hole shrinks from 40 to 35. That makes an area of about 24504.
        EXPECT_NEAR(made.area(), std::numbers::pi * (95 * 95 - 35 * 35), 1000);
        EXPECT_TRUE(std::ranges::equal(mesh.positions(), mesh.textureCoordinates()));

        const std::set<std::int32_t> used(mesh.triangles().begin(), mesh.triangles().end());
        // No vertex is left without a triangle, and with the next check the indices run from 0
        // without gaps.
        EXPECT_EQ(used.size(), mesh.positions().size() / 2);
        EXPECT_EQ(*used.rbegin() + 1, std::int32_t(used.size()));
        int onOutline = 0;
        for (const std::int32_t index : used) {
            const double distance = std::hypot(made.vertex(index).x - 100, made.vertex(index).y - 100);
            EXPECT_TRUE(distance > 33 && distance < 97);
            onOutline += std::abs(distance - 90) < 1.5;
        }
        // The outline at radius 90 is about 565 long, room for some 94 vertices at a spacing of 6.
        // Without followEdge a few may still fall there by chance, hence a threshold instead of
        // zero.
        EXPECT_EQ(onOutline > 50, followEdge);
        for (const std::int32_t index : mesh.boundaryIndices()) {
            if (index < 0) continue;
            const double distance = std::hypot(made.vertex(index).x - 100, made.vertex(index).y - 100);
            EXPECT_LT(std::min(std::abs(distance - 95), std::abs(distance - 35)), 1.5);
        }
        EXPECT_THAT(made.log, HasSubstr("adaptive mesh: " + std::to_string(used.size()) + " raw pts -> "));
        EXPECT_THAT(made.log, HasSubstr("Boundary sample: 0 1 2 3 4 \n"));
    }
}

TEST(AdaptiveMesh, JoinsClosePartsAndClosesNarrowHoles) {
    // Two upright bars with an empty strip of width `gap` around x = 50. With a padding of 5 on
    // both sides, a gap of 20 leaves 10 pixels open, while a gap of 6 is covered. The hole of
    // radius 4 below closes for the same reason.
    const auto bars = [](double gap) {
        return [gap](double x, double y) { return y > 10 && y < 90 && std::abs(x - 50) > gap / 2 && x > 10 && x < 90; };
    };
    struct Case {
        const char* name;
        Picture picture;
        std::size_t loops;
    };
    const Case cases[] = {
        {"everything visible", Picture(60, 40, [](double, double) { return true; }), 1},
        {"parts far apart", Picture(100, 100, bars(20)), 2},
        {"parts close together", Picture(100, 100, bars(6)), 1},
        {"a narrow hole", Picture(100, 100, [](double x, double y) { return std::hypot(x - 50, y - 50) > 4; }), 1},
    };
    for (const Case& one : cases) EXPECT_EQ(Generated(one.picture, {5, 5, 10, false}).loops(), one.loops) << one.name;
}

TEST(AdaptiveMesh, LeavesTheMeshAloneWhereNothingCanBeLaid) {
    LayerMesh mesh;
    // One cell has four corners, hence the 8 numbers that must still be there after the three
    // calls.
    mesh.setupGrid(10, 10, 0, 1, 1);
    const Picture empty(50, 50, [](double, double) { return false; });
    const Picture dot(50, 50, [](double x, double y) { return x == 25.5 && y == 25.5; });
    testing::internal::CaptureStdout();
    mesh.setupAdaptiveMesh({empty.pixels.data(), 50, 50}, {5, 5, 10, false});
    // The single pixel has an outline much shorter than the spacing of 30, so no contour can be
    // resampled from it.
    mesh.setupAdaptiveMesh({dot.pixels.data(), 50, 50}, {30, 1, 30, false});
    mesh.setupAdaptiveMesh({nullptr, 50, 50}, {5, 5, 10, false});
    EXPECT_THAT(testing::internal::GetCapturedStdout(), IsEmpty());
    EXPECT_EQ(mesh.positions().size(), 8u);
}

TEST(AdaptiveMesh, GivesTheSameMeshForTheSamePicture) {
    const Picture ring(200, 200, isInRing);
    const auto same = [&](const AdaptiveMeshOptions& a, const AdaptiveMeshOptions& b) {
        const Generated one(ring, a), other(ring, b);
        return std::ranges::equal(one.mesh.positions(), other.mesh.positions()) &&
               std::ranges::equal(one.mesh.triangles(), other.mesh.triangles()) &&
               std::ranges::equal(one.mesh.boundaryIndices(), other.mesh.boundaryIndices());
    };
    EXPECT_TRUE(same({6, 5, 20, false}, {6, 5, 20, false}));
    // A minimum spacing below 1 must act like 1, and in the next check a maximum below the minimum
    // must act like the minimum. The last check shows that the maximum matters once it is larger.
    EXPECT_TRUE(same({0.3f, 5, 20, false}, {1, 5, 20, false}));
    EXPECT_TRUE(same({6, 5, 2, false}, {6, 5, 6, false}));
    EXPECT_FALSE(same({6, 5, 20, false}, {6, 5, 6, false}));
}

TEST(UniformSource, GivesTheSameNumbersEverywhere) {
    UniformSource random(42);
    // Hexadecimal literals give the exact bits, so a difference in the last place fails too. The
    // second draw is the fraction 0.183 stretched over -2 to 2, about -1.266.
    EXPECT_EQ(random.between(0, 1), 0x1.97d47b66bfc3bp-1);
    EXPECT_EQ(random.between(-2, 2), -2 + 4 * 0x1.77aca8779b100p-3);
}

TEST(TraceIsoContours, JoinsOppositeCornersWhenTheMiddleLiesBelow) {
    for (const float middle : {-3.0f, -0.5f}) {
        FloatGrid grid(4, 4, 1);
        // The two low points are opposite corners of the middle cell, whose other corners are 1.
        // With -3 the mean is -1 and one loop surrounds both; with -0.5 it is 0.25 and each gets
        // its own.
        grid.at(1, 1) = grid.at(2, 2) = middle;
        EXPECT_EQ(traceIsoContours(grid, 0).size(), middle < -1 ? 1u : 2u);
    }
}

}  // namespace
}  // namespace Vantor::Core
