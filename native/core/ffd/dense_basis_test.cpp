/*
 * Checks the dense basis against sums and fits that can be worked out by hand or by a plain loop.
 * Evaluation is compared serially, over the pool and by accumulation. The fitting tests start from
 * known displacements or targets, solve for the control points and compare, and also cover the
 * order of calls: a fit needs `prepareFit` after each `assign`, and a sample system only serves
 * the generation it was built against. The batch test ends the file with one list that mixes a
 * valid basis with entries to be passed over.
 */
#include "native/core/ffd/dense_basis.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <vector>

#include "native/core/pool/worker_pool.h"

namespace Vantor::Core {
namespace {

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

std::vector<float> randomFloats(std::size_t count, unsigned seed) {
    std::mt19937 random(seed);
    std::uniform_real_distribution<float> value(-1, 1);
    std::vector<float> values(count);
    for (float& each : values) each = value(random);
    return values;
}

// Three vertices in a row; point 0 moves the first two, point 1 the second, nothing the last.
DenseBasis smallBasis() {
    const float rest[] = {0, 0, 10, 0, 20, 0};
    // One column after another: the first three weights belong to point 0, the next three to point
    // 1. Moving point 0 by (2, 0) and point 1 by (0, 4) takes the middle vertex from (10, 0) to
    // (11, 2).
    const float weights[] = {1, 0.5f, 0, 0, 0.5f, 0};
    DenseBasis basis;
    EXPECT_TRUE(basis.assign(rest, 3, weights, 2));
    return basis;
}

TEST(DenseBasis, MovesEveryVertexByItsWeights) {
    struct Case {
        int vertices, controls;
    };
    // The sizes run from a single vertex to both sides of 8192, with control counts such as 8, 9
    // and 17, so that work done in blocks meets leftovers too.
    const Case cases[] = {{1, 1}, {7, 3}, {1025, 8}, {1500, 13}, {8191, 5}, {8192, 9}, {9001, 17}};
    for (const auto& [vertices, controls] : cases) {
        const auto rest = randomFloats(2 * vertices, 1);
        const auto weights = randomFloats(std::size_t(vertices) * controls, 2);
        auto displacements = randomFloats(2 * controls, 3);
        displacements[0] = displacements[1] = 0;  // a point at rest
        std::vector<float> expected = rest;
        // The results are compared for exact equality, so the order matters: start from rest, then
        // add the control points one by one in rising order. Summing in another order could round
        // differently and fail.
        for (int c = 0; c < controls; ++c) {
            for (int v = 0; v < vertices; ++v) {
                expected[2 * v] += displacements[2 * c] * weights[c * vertices + v];
                expected[2 * v + 1] += displacements[2 * c + 1] * weights[c * vertices + v];
            }
        }
        DenseBasis basis;
        ASSERT_TRUE(basis.assign(rest.data(), vertices, weights.data(), controls));

        const float* serial = basis.evaluateSerial(displacements.data(), controls);
        ASSERT_TRUE(serial);
        // Compared before the next call, because the returned points are only valid until the next
        // evaluation.
        EXPECT_EQ(std::vector(serial, serial + 2 * vertices), expected) << vertices;
        const float* pooled = basis.evaluateWithPool(displacements.data(), controls, workerPool());
        ASSERT_TRUE(pooled);
        EXPECT_EQ(std::vector(pooled, pooled + 2 * vertices), expected) << vertices;
        // `accumulate` adds to what is already there, so starting from rest gives the moved
        // positions.
        std::vector<float> added = rest;
        EXPECT_TRUE(basis.accumulate(displacements.data(), controls, added.data()));
        EXPECT_EQ(added, expected) << vertices;
    }
}

TEST(DenseBasis, ShowsANaNWhereItBelongs) {
    DenseBasis basis = smallBasis();
    const float displacements[] = {0, 0, kNaN, 0};
    const float* points = basis.evaluateSerial(displacements, 2);
    // Index 2 is the x of the middle vertex, which point 1 moves by half. Its y gets only zeros
    // and must stay 0, so the two coordinates may not mix, and a NaN may not be passed over like a
    // point at rest.
    EXPECT_TRUE(std::isnan(points[2]));
    EXPECT_EQ(points[3], 0);
}

TEST(DenseBasis, RefusesWhatDoesNotFit) {
    DenseBasis empty;
    const float some[] = {1, 2, 3, 4};
    // A count of 0 does match the control count of an empty basis, yet there are no points to
    // return.
    EXPECT_FALSE(empty.evaluateSerial(some, 0));
    EXPECT_FALSE(empty.evaluateWithPool(some, 0, workerPool()));
    EXPECT_FALSE(empty.prepareFit(1));

    DenseBasis basis = smallBasis();
    EXPECT_FALSE(basis.evaluateSerial(some, 1));
    EXPECT_FALSE(basis.evaluateSerial(nullptr, 2));
    EXPECT_FALSE(basis.accumulate(some, 2, nullptr));
    EXPECT_FALSE(basis.assign(some, 0, some, 1));
    EXPECT_FALSE(basis.assign(some, 1, nullptr, 1));
    EXPECT_TRUE(basis.evaluateSerial(some, 2));  // the basis it had is still there
}

TEST(DenseBasis, FitFindsTheDisplacementsBehindThePositions) {
    const auto rest = randomFloats(2 * 300, 4);
    const auto weights = randomFloats(300 * 12, 5);
    const auto displacements = randomFloats(2 * 12, 6);
    DenseBasis basis;
    ASSERT_TRUE(basis.assign(rest.data(), 300, weights.data(), 12));
    std::vector<float> fitted(24);
    const float* moved = basis.evaluateSerial(displacements.data(), 12);
    // A copy, since the targets have to outlive the buffer that the evaluation returned.
    const std::vector targets(moved, moved + 600);
    EXPECT_FALSE(basis.fitTargets(targets.data(), fitted.data(), 12, nullptr)) << "not prepared";

    const std::int32_t before = basis.generation();
    ASSERT_TRUE(basis.prepareFit(1e-6f));
    EXPECT_GT(basis.generation(), before);
    FfdFitStats stats;
    ASSERT_TRUE(basis.fitTargets(targets.data(), fitted.data(), 12, &stats));
    // The targets came from real displacements and 300 vertices determine 12 control points, so
    // the fit must find the same ones. The tolerance leaves room for float rounding and the slight
    // pull of the regularisation.
    for (int i = 0; i < 24; ++i) EXPECT_NEAR(fitted[i], displacements[i], 1e-4);
    EXPECT_LT(stats.maxError, 1e-4);
    EXPECT_EQ(stats.uninfluencedCount, 0);
    EXPECT_EQ(stats.maxUninfluenced, 0);

    // Even the same data assigned again drops the preparation.
    ASSERT_TRUE(basis.assign(rest.data(), 300, weights.data(), 12));
    EXPECT_FALSE(basis.fitTargets(targets.data(), fitted.data(), 12, nullptr)) << "assigned again";
}

TEST(DenseBasis, FitTellsWhatTheCageCannotReach) {
    DenseBasis basis = smallBasis();
    // No regularisation is needed: the normal matrix is [1.25, 0.25; 0.25, 0.25], whose
    // determinant 0.25 is above zero.
    ASSERT_TRUE(basis.prepareFit(0));
    // The first two vertices can go anywhere, the last nowhere.
    const float targets[] = {2, 0, 10, 6, 20 + 3, 4};
    float displacements[4];
    FfdFitStats stats;
    ASSERT_TRUE(basis.fitTargets(targets, displacements, 2, &stats));
    EXPECT_NEAR(displacements[0], 2, 1e-5);
    // The middle vertex should move by (0, 6), half of each point's displacement. With point 0 at
    // (2, 0), point 1 has to go to (-2, 12).
    EXPECT_NEAR(displacements[3], 12, 1e-5);
    // The last vertex misses its target by (3, 4), a distance of 5. That counts in
    // `maxUninfluenced` and not in the error of the fit.
    EXPECT_NEAR(stats.rmsError, 0, 1e-5);
    EXPECT_EQ(stats.uninfluencedCount, 1);
    EXPECT_FLOAT_EQ(stats.maxUninfluenced, 5);
}

TEST(DenseBasis, FitNeedsEveryPointToMatterOrARegularisation) {
    const float rest[] = {0, 0, 10, 0};
    const float idle[] = {1, 1, 0, 0};
    const float broken[] = {1, 1, kNaN, 0};
    DenseBasis basis;
    ASSERT_TRUE(basis.assign(rest, 2, idle, 2));
    // Point 1 has only zero weights, so its row of the normal matrix is zero and nothing
    // determines its displacement.
    EXPECT_FALSE(basis.prepareFit(0));
    EXPECT_TRUE(basis.prepareFit(0.1f));
    ASSERT_TRUE(basis.assign(rest, 2, broken, 2));
    // `assign` accepts a NaN weight; it is the preparation that refuses it, and a regularisation
    // doesn't help.
    EXPECT_FALSE(basis.prepareFit(0.1f));
}

TEST(DenseBasis, FitsSamplesInsideTriangles) {
    DenseBasis basis = smallBasis();
    // Halfway between the first two vertices, then on the second; the last names a missing vertex.
    const std::int32_t vertices[] = {0, 1, 2, 1, 1, 1, 0, 1, 3};
    const float weights[] = {0.5f, 0.5f, 0, 1, 0, 0, 1, 1, 1};
    const float wanted[] = {4, -2, 6, 8};  // displacements of the two control points
    // The first sample follows point 0 by 0.5 * 1 + 0.5 * 0.5 = 0.75 and point 1 by 0.5 * 0.5 =
    // 0.25. The second follows both by 0.5, which gives (5, 3). The 1000s would pull the result
    // far off if the last sample were counted.
    const float targets[] = {0.75f * 4 + 0.25f * 6, 0.75f * -2 + 0.25f * 8, 5, 3, 1000, 1000};
    float fitted[4];
    ASSERT_TRUE(basis.fitSamples(vertices, weights, targets, 3, 0, fitted));
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(fitted[i], wanted[i], 1e-4);

    EXPECT_FALSE(basis.fitSamples(vertices + 6, weights, targets, 1, 1, fitted)) << "no sample in the mesh";
    EXPECT_FALSE(basis.fitSamples(vertices, weights, targets, 1, 0, fitted)) << "one sample for two points";
    EXPECT_FALSE(basis.fitSamples(vertices, weights, nullptr, 3, 0, fitted));

    SampleFitSystem system;
    ASSERT_TRUE(basis.buildSampleSystem(vertices, weights, 3, 0.5f, system));
    EXPECT_TRUE(basis.solveSampleSystem(system, targets, fitted));
    ASSERT_TRUE(basis.prepareFit(1));
    // The weights haven't changed, but `prepareFit` moves the generation on, and that alone makes
    // the system stale.
    EXPECT_FALSE(basis.solveSampleSystem(system, targets, fitted)) << "built for an earlier generation";
}

TEST(DenseBasis, ManySamplesAreFittedLikeFew) {
    constexpr int kVertices = 700, kControls = 9;
    std::vector<float> rest(2 * kVertices), weights(kVertices * kControls);
    for (int c = 0; c < kControls; ++c)
        for (int v = 0; v < kVertices; ++v)  // neighbours do almost the same
            weights[c * kVertices + v] = std::exp(-std::pow(v / 80.0f - c, 2.0f) / 8);
    DenseBasis basis;
    ASSERT_TRUE(basis.assign(rest.data(), kVertices, weights.data(), kControls));
    std::vector<std::int32_t> vertices;
    std::vector<float> shares, targets;
    for (int s = 0; s < kVertices; ++s) {
        // The last sample wraps round to vertex 0. Sample 5 names vertex -1 and is left out,
        // although its weight there is 0.
        vertices.insert(vertices.end(), {s, (s + 1) % kVertices, s == 5 ? -1 : 0});
        shares.insert(shares.end(), {0.7f, s % 3 ? 0.3f : 0, 0});
        targets.insert(targets.end(), {std::sin(s / 50.0f), s / 100.0f});
    }
    for (const float regularisation : {0.5f, 1e-6f}) {
        float fitted[2 * kControls], expected[2 * kControls];
        ASSERT_TRUE(
            basis.fitSamples(vertices.data(), shares.data(), targets.data(), kVertices, regularisation, fitted));
        SampleFitSystem system;
        ASSERT_TRUE(basis.buildSampleSystem(vertices.data(), shares.data(), kVertices, regularisation, system));
        ASSERT_TRUE(basis.solveSampleSystem(system, targets.data(), expected));
        // Fitting in one call and building then solving must agree, though not bit for bit, as
        // nearly equal columns magnify rounding when the regularisation is small.
        for (int i = 0; i < 2 * kControls; ++i) EXPECT_NEAR(fitted[i], expected[i], 1e-3) << regularisation;
    }
}

TEST(DenseBasis, ABatchPassesOverWhatItCannotEvaluate) {
    DenseBasis first = smallBasis(), second = smallBasis(), third = smallBasis();
    // The move empties `third`, whose control count must then come out as 0 without touching its
    // weights, which are gone.
    DenseBasis moved = std::move(third);
    EXPECT_EQ(third.controlCount(), 0);
    // After the first: a gap, a repeat, a basis moved away, no room for the vertices, too little of both, a repeat.
    DenseBasis* const bases[] = {&first, nullptr, &first, &third, &second, &moved, &second};
    const float displacements[] = {2, 0, 0, 4, 2, 0, 0, 4, 2, 0, 0, 4, 2, 0};
    // Both lists count floats, and entry i spans from its offset to the next. The first basis gets
    // 4 displacement floats and 6 vertex floats, just what 2 control points and 3 vertices need;
    // `second` gets 4 and 0, `moved` 2 and 2.
    const std::int32_t from[] = {0, 4, 4, 8, 8, 12, 14, 14};
    const std::int32_t to[] = {0, 6, 6, 12, 12, 14, 20, 20};
    std::vector<float> vertices(20, -1);
    std::int32_t status[7];
    EXPECT_EQ(evaluateBatch(bases, displacements, from, vertices.data(), to, status, workerPool()), 1);
    EXPECT_EQ(std::vector(status, status + 7), (std::vector<std::int32_t>{1, 0, 0, 0, 0, 0, 0}));
    // The -1 after the first six floats shows that the repeat of `first`, whose places would have
    // fitted, wrote nothing there.
    EXPECT_EQ(std::vector(vertices.begin(), vertices.begin() + 7), (std::vector<float>{2, 0, 11, 2, 20, 0, -1}));
}

}  // namespace
}  // namespace Vantor::Core
