/*
 * Exercises the model through its public calls, mostly with one cage node whose place is a known
 * function of the direction, so that a blended value can be held against a formula. modelOf builds
 * such a model and cageAt reads it; meshModel puts a square mesh on top of modelOf and meshAt
 * reads that. The tests cover the plate, the band, the fade between them, refused input, mesh
 * blending and allocations.
 */
#include "native/core/pose/pose_model.h"

#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <vector>

#include "native/core/testing/allocation_count_testing.h"

namespace Vantor::Core {
namespace {

using testing::ElementsAre;
using testing::FloatNear;

using Points = std::vector<std::array<float, 2>>;

// Spread well off one line, so the default rule finds a basis; the mesh tests rely on that.
const Points kCorners = {{0, 0}, {1, 0}, {0, 1}, {-1, -0.5f}, {0.3f, -1}};

// One cage node whose place at a keyframe is a function of the direction.
template <class Place>
PoseModel modelOf(const Points& directions, Place place, OnOneLine rule = OnOneLine::mean) {
    std::vector<float> values;
    for (const auto& [x, y] : directions) {
        // Called once for each keyframe and in order, which lets a mutable lambda number the
        // keyframes.
        const std::array<float, 2> at = place(x, y);
        values.insert(values.end(), at.begin(), at.end());
    }
    PoseModel model;
    // The pairs lie back to back, so a pointer to the first reaches them all.
    EXPECT_TRUE(model.setKeyframes(directions[0].data(), values.data(), int(directions.size()), 1, rule));
    return model;
}

std::array<float, 2> cageAt(const PoseModel& model, float x, float y) {
    std::array<float, 2> out{};
    EXPECT_TRUE(model.blendCage(x, y, out.data()));
    return out;
}

TEST(PoseModel, keyframesThatFollowALineOrPlaneAreFollowedEverywhere) {
    const auto plane = [](float x, float y) { return std::array{2 * x + 3 * y, 5 - x}; };
    const PoseModel model = modelOf(kCorners, plane);
    ASSERT_TRUE(model.hasBasis());
    // The terms 1, x and y reproduce a plane even far outside, as at (4, -9). The last direction
    // is near the keyframe at (0, 0) but beyond the reach of exactHit, so it is blended too.
    for (const auto& [x, y] : Points{{0.5f, 0.5f}, {-0.7f, 0.2f}, {4, -9}, {0.001f, 0.002f}}) {
        EXPECT_NEAR(cageAt(model, x, y)[0], plane(x, y)[0], 1e-5);
        EXPECT_NEAR(cageAt(model, x, y)[1], plane(x, y)[1], 1e-5);
    }
}

TEST(PoseModel, passesThroughItsKeyframes) {
    // The values are (0, 0), (10, 1), (40, 2), (90, 3) and (160, 4). Two keyframes share (1, 0),
    // and the first of them has to answer there.
    const PoseModel model = modelOf({{0, 0}, {1, 0}, {1, 0}, {0, 1}, {-1, -1}},
                                    [i = 0.0f](float, float) mutable { return std::array{10 * i * i, i++}; });
    // A hit needs a squared distance below 1e-6: 0.0005 gives 2.5e-7, while 0.002 gives 4e-6.
    EXPECT_EQ(model.exactHit(1.0005f, 0), 1);
    EXPECT_EQ(model.exactHit(1.002f, 0), -1);
    EXPECT_THAT(cageAt(model, 1.0005f, 0), ElementsAre(10, 1));
    EXPECT_NEAR(cageAt(model, 0, 0.9985f)[0], 90, 0.5);  // no step beside the keyframe
}

TEST(PoseModel, keyframesOnOneLineBlendAsTheirMean) {
    const auto bump = [](float x, float) { return std::array{x > 0.2f && x < 0.9f ? 90.0f : 0.0f, 3.0f}; };
    const PoseModel model = modelOf({{-1, 0}, {0.5f, 0}, {1, 0}}, bump);
    EXPECT_FALSE(model.hasBasis());
    // Only the keyframe at 0.5 has 90, so the mean of three is 30, wherever the direction is.
    EXPECT_THAT(cageAt(model, 0.2f, 0.8f), ElementsAre(30, 3));
    EXPECT_THAT(cageAt(modelOf({{0.5f, 0}}, bump), -3, 2), ElementsAre(90, 3));
    // Two keyframes always lie on one line, so without following it they give their mean.
    EXPECT_THAT(cageAt(modelOf({{0.5f, 0}, {0, 1}}, bump), -3, 2), ElementsAre(45, 3));

    Points roundedOffTheLine;
    for (float x : {-0.44f, 0.45f, 0.44f, 0.32f}) roundedOffTheLine.push_back({x, x * 0.89f + 0.13f});
    // Rounding to float leaves these slightly off their line, so the smallest pivot is tiny but
    // need not be 0; the limit on pivots has to turn them down.
    EXPECT_FALSE(modelOf(roundedOffTheLine, bump).hasBasis());
}

TEST(PoseModel, followsKeyframesOnOneLineSmoothly) {
    const auto mirrored = [](float x, float y) { return std::array{4 * (x + y), 1.0f}; };
    const auto square = [](float x, float) { return std::array{x * x, 0.0f}; };
    // Each line passes through (0, 0) and its own first point, so multiples of that point walk
    // along it.
    for (const Points& line : {Points{{-1, 0}, {1, 0}}, {{0.5f, 0.5f}, {-0.5f, -0.5f}, {0, 0}}, {{0, 1}, {0, 0.95f}, {0, -1}}}) {
        const PoseModel model = modelOf(line, mirrored, OnOneLine::follow);
        ASSERT_TRUE(model.hasBasis());
        for (float at = -1; at <= 1; at += 0.01f) {
            const float x = at * line[0][0], y = at * line[0][1];
            EXPECT_NEAR(cageAt(model, x, y)[0], 4 * (x + y), 1e-3);
            // Adds (-y, x), a step at right angles to the line, which leaves the nearest point of
            // the band the same.
            EXPECT_NEAR(cageAt(model, x - y, y + x)[0], 4 * (x + y), 1e-3) << "beside the line";
        }
        // Beyond the end the shape stays that of the end keyframe instead of growing on.
        EXPECT_NEAR(cageAt(model, 3 * line[0][0], 3 * line[0][1])[0], 4 * (line[0][0] + line[0][1]), 1e-3);
    }
    const PoseModel curve = modelOf({{-1, 0}, {-0.5f, 0}, {0, 0}, {0.5f, 0}, {1, 0}}, square, OnOneLine::follow);
    // Straight pieces between keyframes 0.5 apart would miss x * x by up to 0.0625, so 0.03 asks
    // for a curve.
    for (float x = -1; x <= 1; x += 0.01f) EXPECT_NEAR(cageAt(curve, x, 0)[0], x * x, 0.03);
    // The band is about 0.015 broad, below the 0.05 where the plate begins to take part, so a
    // direction above or below the middle keyframe still gets its shape.
    const PoseModel byMouse = modelOf({{-0.5f, 0.02f}, {0, 0}, {0.5f, 0.01f}}, square, OnOneLine::follow);
    for (const float pitch : {-0.5f, 0.0f, 0.5f}) EXPECT_NEAR(cageAt(byMouse, 0, pitch)[0], 0, 0.02);
    const PoseModel twice = modelOf({{0.5f, 0}, {0.5f, 0}}, [i = 0.0f](float, float) mutable { return std::array{i++, 0.0f}; },
                                    OnOneLine::follow);
    // A band of length 0 keeps the first keyframe alone; the mean would be 0.5.
    EXPECT_EQ(cageAt(twice, 0, 0)[0], 0);
}

TEST(PoseModel, aKeyframeMovedByAHairMovesTheShapeByAHair) {
    constexpr float kHair = 0.001f;
    using Way = Points (*)(float);
    // Each way takes a distance from 0 up to 0.4. Here both ends rise together, so the band widens
    // until the plate takes over.
    const Way leaveTheLine = [](float way) { return Points{{-0.5f, way}, {0, 0}, {0.5f, way}}; };
    const Way leavesTheLine = [](float way) { return Points{{-0.5f, 0}, {0, 0}, {0.5f, way}}; };
    // The fourth keyframe slides past the third, 0.02 beside it when `way` is 0.2.
    const Way passesAnother = [](float way) { return Points{{-0.5f, 0}, {0, 0}, {0.5f, 0}, {0.7f - way, 0.02f}}; };
    // The fourth keyframe circles the third at 0.06, through almost a full turn of 6 radians.
    const Way roundsAnother = [](float way) {
        return Points{{-0.5f, 0}, {0, 0}, {0.5f, 0}, {0.5f + 0.06f * std::cos(15 * way), 0.06f * std::sin(15 * way)}};
    };
    for (const Way way : {leaveTheLine, leavesTheLine, passesAnother, roundsAnother}) {
        const auto modelAt = [&](float at) {
            // Made anew for each model, so that its index starts at 0 and keyframes keep their
            // values while they move.
            const auto shape = [i = 0](float, float) mutable {
                return std::array{std::array{60.0f, 0.0f, 70.0f, 90.0f}[i++], 0.0f};
            };
            return modelOf(way(at), shape, OnOneLine::follow);
        };
        PoseModel before = modelAt(0);
        float largest = 0;
        for (float at = kHair; at < 0.4f; at += kHair) {
            PoseModel now = modelAt(at);
            for (float x = -0.97f; x < 1; x += 0.1f)
                for (float y = -0.97f; y < 1; y += 0.1f)
                    largest = std::max(largest, std::abs(cageAt(now, x, y)[0] - cageAt(before, x, y)[0]));
            before = std::move(now);
        }
        // The keyframe values span 0 to 90, so a jump from one rule to the other would stand out
        // against 6.
        EXPECT_LT(largest, 6);
    }
    // Those that lie well apart never notice.
    const auto bump = [](float x, float y) { return std::array{x * y, x * x}; };
    const PoseModel plate = modelOf(kCorners, bump), followed = modelOf(kCorners, bump, OnOneLine::follow);
    // Equal to the last bit: at this breadth the plate's share is exactly 1 and the band's spline
    // is left out.
    EXPECT_EQ(cageAt(followed, 0.4f, -0.6f), cageAt(plate, 0.4f, -0.6f));
}

TEST(PoseModel, refusesWhatIsMissing) {
    PoseModel model;
    float out[2];
    EXPECT_FALSE(model.blendCage(0, 0, out));
    const float one[2] = {};
    const std::int32_t triangle[3] = {};
    EXPECT_FALSE(model.setKeyframes(one, nullptr, 1, 1));
    EXPECT_FALSE(model.setKeyframes(one, one, 0, 1));
    EXPECT_TRUE(model.setKeyframes(one, one, 1, 1));
    // One keyframe is enough for a cage, but it can't settle the three terms of a plane, so there
    // is no basis for a mesh.
    EXPECT_FALSE(model.setMeshFields(one, 1, triangle, 1, one));
    EXPECT_FALSE(model.blendMesh(0, 0, out));
    EXPECT_EQ(model.exactHit(0, 0), 0);
    // A refused call still empties the model, so the keyframe found above is gone afterwards.
    EXPECT_FALSE(model.setKeyframes(one, one, 1, -1));
    EXPECT_EQ(model.exactHit(0, 0), -1);
}

// --- Meshes --------------------------------------------------------------------------------

const std::vector<float> kSquare = {0, 0, 10, 0, 10, 10, 0, 10};
// Both triangles start at corner 0, so that corner is the one they measure from and only the
// others are predicted.
const std::vector<std::int32_t> kTriangles = {0, 1, 2, 0, 2, 3};

// The square turned by `turn` of the direction (radians) and moved along with it.
template <class Turn>
PoseModel meshModel(const Points& directions, Turn turn) {
    PoseModel model = modelOf(directions, [](float x, float y) { return std::array{x, y}; });
    std::vector<float> meshes;
    for (const auto& [x, y] : directions) {
        const float angle = turn(x, y);
        for (std::size_t i = 0; i < kSquare.size(); i += 2) {
            // Turned about the first corner, which lies at (0, 0), then moved by 5 x and 7 y.
            meshes.push_back(std::cos(angle) * kSquare[i] - std::sin(angle) * kSquare[i + 1] + 5 * x);
            meshes.push_back(std::sin(angle) * kSquare[i] + std::cos(angle) * kSquare[i + 1] + 7 * y);
        }
    }
    EXPECT_TRUE(model.setMeshFields(kSquare.data(), 4, kTriangles.data(), 2, meshes.data()));
    return model;
}

std::vector<float> meshAt(const PoseModel& model, float x, float y) {
    std::vector<float> out(2 * model.vertexCount());
    EXPECT_TRUE(model.blendMesh(x, y, out.data()));
    return out;
}

TEST(PoseModel, aMeshThatOnlyMovesIsMoved) {
    const PoseModel model = meshModel(kCorners, [](float, float) { return 0.0f; });
    const std::vector<float> moved = meshAt(model, 0.4f, -0.3f);
    // At (0.4, -0.3) the move is 5 * 0.4 = 2 and 7 * -0.3 = -2.1; being linear in the direction,
    // it is met between keyframes too.
    for (std::size_t i = 0; i < moved.size(); ++i) EXPECT_NEAR(moved[i], kSquare[i] + (i % 2 ? -2.1f : 2), 1e-4);
}

TEST(PoseModel, aMeshThatTurnsKeepsMoreOfItsSizeOnTheWay) {
    const Points directions = {{-1, 0}, {1, 0}, {0, 1}, {0, -1}};
    // The outer two turn by -1.2 and 1.2 and the others not at all; by symmetry each counts a
    // quarter at (0, 0).
    const PoseModel model = meshModel(directions, [](float x, float) { return 1.2f * x; });
    const std::vector<float> mesh = meshAt(model, 0, 0);
    // Halfway between a turn to the left and one to the right, plain blending shortens an edge of 10 to about 6.8.
    const float edge = std::hypot(mesh[2] - mesh[0], mesh[3] - mesh[1]);
    const double plain = 10 * (2 * std::cos(1.2) + 2) / 4;
    // The triangles' blended rotation is 0 with no stretch, so they predict the full 10. Vertices
    // take half of that and half of the plain blend: about (6.8 + 10) / 2 = 8.4.
    EXPECT_NEAR(edge, (plain + 10) / 2, 0.01);
    EXPECT_NEAR(mesh[0], 0, 1e-4);  // never predicted by another corner
}

TEST(PoseModel, newKeyframesDropTheMesh) {
    PoseModel model = meshModel(kCorners, [](float, float) { return 0.0f; });
    EXPECT_TRUE(model.hasMeshChannels());
    // Vertex 4 is past the end and -1 is before the start, so the first two triangles are skipped
    // and the third is kept.
    const std::int32_t wild[] = {0, 1, 4, -1, 0, 2, 0, 1, 2};
    std::vector<float> meshes(8 * kCorners.size(), 1);
    EXPECT_TRUE(model.setMeshFields(kSquare.data(), 4, wild, 3, meshes.data()));
    EXPECT_EQ(meshAt(model, 0.1f, 0.2f).size(), 8u);
    // Refusing also drops the mesh that was there, since it is reset before the arguments are
    // checked.
    EXPECT_FALSE(model.setMeshFields(kSquare.data(), 0, wild, 3, meshes.data()));
    EXPECT_FALSE(model.hasMeshChannels());
    // Gives the model a mesh again, so that setKeyframes has one to drop.
    model = meshModel(kCorners, [](float, float) { return 0.0f; });
    const std::vector<float> cages(2 * kCorners.size());
    EXPECT_TRUE(model.setKeyframes(kCorners[0].data(), cages.data(), int(kCorners.size()), 1));
    EXPECT_FALSE(model.hasMeshChannels());
}

TEST(PoseModel, allocatesNothingPerFrame) {
    if (!kCountsAllocations) GTEST_SKIP() << "the sanitizers count allocations themselves";
    const PoseModel model = meshModel(kCorners, [](float x, float) { return x; });
    float out[8];
    long before = 0;
    for (int frame = 0; frame < 50; ++frame) {
        // The first frame may allocate, as it grows the buffers that the thread keeps; counting
        // starts after it.
        if (frame == 1) before = allocationCount;
        model.blendMesh(0.01f * frame, 0.1f, out);
        model.blendCage(0.01f * frame, 0.1f, out);
    }
    // Building the model has allocated, so a counter that stayed at 0 would show here instead of
    // passing the next check.
    EXPECT_GT(before, 0);
    EXPECT_EQ(allocationCount, before);
}

}  // namespace
}  // namespace Vantor::Core
