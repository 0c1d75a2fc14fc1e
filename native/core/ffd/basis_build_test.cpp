/*
 * Checks the basis built from a round cage on a grid mesh. The first test compares evaluating the
 * basis with solving the moved loop directly; the second breaks one input at a time and expects a
 * refusal, then shows that loops may bind nothing and still be accepted. Both start from the same
 * small cage, whose samples are its control points.
 */
#include "native/core/ffd/basis_build.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

#include "native/core/ffd/grid_mesh_testing.h"

namespace Vantor::Core {
namespace {

constexpr int kControls = 10;
constexpr float kStep = 100;

// Every sample of the loop is a control point of its own.
struct Cage {
    GridMesh grid{10};
    std::vector<float> loop = circle(50, 50, 40, kControls);
    std::vector<std::int32_t> sizes{kControls};
    std::vector<float> probes;

    Cage() {
        for (int control = 0; control < kControls; ++control) {
            const std::size_t start = probes.size();
            probes.insert(probes.end(), loop.begin(), loop.end());
            // Moves x alone, as the builder expects; the other samples of this probe stay at rest.
            probes[start + 2 * control] += kStep;
        }
    }
    bool build(FfdBasisBuildResult& result, float step = kStep) const {
        return buildFfdBasis(grid.view(), {loop, sizes, {}}, 1, probes, kControls, step, result);
    }
};

TEST(BasisBuild, TheBasisMovesTheMeshAsTheLoopsDo) {
    const Cage cage;
    FfdBasisBuildResult build;
    ASSERT_TRUE(cage.build(build));
    ASSERT_EQ(build.basis.controlCount(), kControls);

    std::vector<float> displacements, moved = cage.loop;
    for (int i = 0; i < 2 * kControls; ++i) {
        // Runs through -3 to 3 over and over, so x and y of a point differ and a mix-up of the
        // axes would show.
        displacements.push_back(static_cast<float>(i % 7) - 3);
        moved[i] += displacements[i];
    }
    // The direct solution is the yardstick; the basis should match it since the displacements act
    // linearly.
    const auto expected = build.setup.solve(moved, cage.sizes);
    const float* points = build.basis.evaluateSerial(displacements.data(), kControls);
    ASSERT_TRUE(points);
    for (std::size_t v = 0; v < expected.size(); ++v) {
        EXPECT_NEAR(points[2 * v], expected[v].x, 1e-3);
        EXPECT_NEAR(points[2 * v + 1], expected[v].y, 1e-3);
    }
    EXPECT_EQ(build.basis.weights()[0], 0) << "a vertex outside the loop";
}

TEST(BasisBuild, RefusesDataThatDoesNotFit) {
    const Cage good;
    FfdBasisBuildResult build;
    EXPECT_FALSE(good.build(build, 0));
    // NaN compares unequal to 0, so it takes the check for a finite step to refuse it.
    EXPECT_FALSE(good.build(build, std::numeric_limits<float>::quiet_NaN()));
    Cage cage;
    cage.sizes = {kControls - 1};
    EXPECT_FALSE(cage.build(build));
    // Adds up to the right 10 samples, so the negative size itself has to be noticed.
    cage.sizes = {kControls + 1, -1};
    EXPECT_FALSE(cage.build(build));
    cage = good;
    // Two indices make no triangle.
    cage.grid.indices.resize(2);
    EXPECT_FALSE(cage.build(build));
    cage = good;
    cage.probes.pop_back();
    EXPECT_FALSE(cage.build(build));

    // Loops that bind nothing build a basis that moves nothing.
    cage = good;
    // Five loops of two samples still add up to 10, so the sizes are accepted.
    cage.sizes = {2, 2, 2, 2, 2};
    ASSERT_TRUE(cage.build(build));
    for (const float weight : build.basis.weights()) ASSERT_EQ(weight, 0);
}

}  // namespace
}  // namespace Vantor::Core
