/*
 * Checks meshes small enough to work out by hand, and guessed wires mostly by their number. The
 * known topology and the guessed wires outlive a test, so the counts of points used here matter: a
 * count that was guessed once returns the same wires for the rest of the run.
 */
#include <random>

#include <gmock/gmock.h>

#include "app/base/json.h"
#include "app/tracker/face/face_mesh.h"

using namespace quillo;
using testing::ElementsAre;
using testing::SizeIs;

namespace {

using Points = std::vector<TrackerFrame::Point>;

TEST(FaceTopology, HasEdgesAndRims) {
    const FaceTopology one(parseJson(R"({"vertexCount":3,"triangleIndices":[2,0,1]})"));
    EXPECT_THAT(one.edges(), ElementsAre(FaceEdge{0, 2}, FaceEdge{0, 1}, FaceEdge{1, 2}));
    EXPECT_THAT(one.boundaryLoops(), ElementsAre(SizeIs(3)));
    // Four triangles have twelve sides, and each edge is shared by two of them, which leaves six
    // edges and no rim.
    const FaceTopology closed(parseJson(R"({"vertexCount":4,"triangleIndices":[0,1,2,0,2,3,0,3,1,1,3,2]})"));
    EXPECT_THAT(closed.edges(), SizeIs(6));
    EXPECT_TRUE(closed.boundaryLoops().empty());
    for (const char* wrong :
         {"{}", R"({"vertexCount":2,"triangleIndices":[0,1,2]})", R"({"vertexCount":3,"triangleIndices":[0,1,-1]})"})
        EXPECT_THROW(FaceTopology(parseJson(wrong)), JsonError) << wrong;
}

/// A sheet of 9 × 9 squares with three of them missing, two of which lie side by side near its top.
TEST(FaceTopology, KnowsTheEyes) {
    constexpr int kSide = 10;
    Points points;
    Json triangles = Json::array();
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x) {
            points.push_back({double(x), double(y), 0});
            // The square at x, y has the corners at, at + 1, at + 10 and at + 11: for 2, 7 these
            // are 72, 73, 82 and 83. y grows upwards, so the hole at y = 2 is the lowest and no
            // eye.
            const bool isHole = (y == 7 && (x == 2 || x == 6)) || (y == 2 && x == 4);
            if (x + 1 == kSide || y + 1 == kSide || isHole) continue;
            const int at = y * kSide + x;
            for (const int corner : {at, at + 1, at + kSide, at + 1, at + kSide + 1, at + kSide})
                triangles.push_back(corner);
        }
    setFaceTopology(FaceTopology({{"vertexCount", points.size()}, {"triangleIndices", triangles}}));
    const EyeLoops* eyes = eyeLoops(points);
    ASSERT_TRUE(eyes);
    EXPECT_THAT(eyes->left, testing::UnorderedElementsAre(72, 73, 82, 83));
    EXPECT_THAT(eyes->right, testing::UnorderedElementsAre(76, 77, 86, 87));
    EXPECT_EQ(eyeLoops(std::span(points).first(9)), nullptr);
    setFaceTopology(std::nullopt);
    EXPECT_EQ(eyeLoops(points), nullptr);
}

TEST(FaceWires, AreGuessedOnceForAsManyPoints) {
    EXPECT_TRUE(faceWires(Points{{0, 0, 0}, {1, 0, 0}}).empty());
    EXPECT_THAT(faceWires(Points{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}), SizeIs(3));
    std::mt19937 random(1);
    Points points;
    for (int i = 0; i < 1220; ++i) points.push_back({double(random()), double(random()), 0});
    const std::vector<FaceEdge>& wires = faceWires(points);
    // Three edges a point, less those across eyes and mouth.
    EXPECT_GT(wires.size(), 2800u);
    EXPECT_LT(wires.size(), 3600u);
    // These points all coincide and would give no wires of their own, so the same address shows
    // that the cache answered.
    EXPECT_EQ(&faceWires(Points(1220)), &wires);
    EXPECT_TRUE(faceWires(Points(50, {1, 1, 1})).empty()) << "all in one place";
}

}  // namespace
