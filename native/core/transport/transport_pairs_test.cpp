/*
 * Checks where TransportPairs puts a child's vertices when its parent moves, and which input it
 * refuses or passes over. The tests upload a pair, a parent frame and the child's own points, then
 * read the carried points through carry(), which takes the same ids throughout. The first one
 * compares a grid with positions worked out by hand for several affine motions. The others use
 * SmallPair, whose numbers are small enough to follow on paper. They cover the smoothing of
 * unbound vertices, the revision rules, damaged indices, flat parents, barycentric sums and
 * releasing.
 */
#include "native/core/transport/transport_pairs.h"

#include <gmock/gmock.h>

#include <cmath>

#include "native/core/transport/carried_grid_testing.h"

namespace Vantor::Core {
namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

constexpr std::int32_t kChild = 7;
// A negative id also exercises keyOf(), which casts both ids to 32 unsigned bits so that the
// parent's sign can't spill into the child's half of the key.
constexpr std::int32_t kParent = -3;  // ids are any numbers
const Placement kDocument;

// Copies the points out, because transport() hands back memory that holds only until the next call
// for the same two. A null result becomes an empty vector.
std::vector<float> carry(TransportPairs& pairs, const Placement& child = kDocument,
                         const Placement& parent = kDocument) {
    const float* points = pairs.transport(kChild, kParent, child.data(), parent.data());
    if (!points) return {};
    return {points, points + 2 * pairs.pairVertexCount(kChild, kParent)};
}

TEST(TransportPairs, ChildFollowsEveryAffineMotionOfItsParent) {
    const Affine2 motions[] = {
        {},
        {{}, {30, -20}},
        {{0.8f, -0.6f, 0.6f, 0.8f}, {5, 100}},   // turned
        {{1.5f, 0.25f, 0, 0.5f}, {-40, 7}},      // stretched and sheared
        {{-1, 0, 0, 1}, {200, 0}},               // mirrored
    };
    const Placement childPlacement{0.5f, 0, 20, 0, 0.5f, 10};
    const Placement parentPlacement{2, 0, -30, 0, 2, 5};
    for (const bool bound : {true, false}) {
        for (const Affine2& motion : motions) {
            CarriedGrid rig(childPlacement, parentPlacement);
            // With -1 for all vertices no triangle can carry them, so the child has to follow the
            // motion of the parent as a whole. The expected points are the same either way.
            if (!bound) rig.parentTriangle.assign(rig.parentTriangle.size(), -1);
            // A new object for each case: the revision is 1 every time, so a reused one would keep
            // the positions of the motion before.
            TransportPairs pairs;
            rig.uploadTo(pairs, kChild, kParent);
            pairs.setParentFrame(kParent, rig.parent.points.data(), rig.parent.indices.data(),
                                 rig.parent.indices.size(), rig.parent.points.size() / 2,
                                 moved(rig.parent.points, motion).data(), 1);
            // The child has moved by its own doing too; that offset turns with the parent.
            const std::vector<float> own = moved(rig.child.points, {{}, {3, -4}});
            pairs.setChildExpression(kChild, own.data(), own.size() / 2, 1);

            // The own position goes to the document, into the parent's space, through the motion
            // and back. For (3, -4) and the motion by (30, -20): (21.5, 8) in the document,
            // (25.75, 1.5) in the parent, moved to (55.75, -18.5), (81.5, -32) in the document,
            // and (123, -84) for the child.
            std::vector<float> expected;
            for (std::size_t i = 0; i < own.size() / 2; ++i) {
                const Vector2 inDocument = Affine2::from(childPlacement.data())(pointAt(own.data(), i));
                const Vector2 inParent = {(inDocument.x + 30) / 2, (inDocument.y - 5) / 2};
                const Vector2 carried = Affine2::from(parentPlacement.data())(motion(inParent));
                expected.push_back((carried.x - 20) * 2);
                expected.push_back((carried.y - 10) * 2);
            }
            EXPECT_THAT(carry(pairs, childPlacement, parentPlacement), Pointwise(FloatNear(2e-3f), expected))
                << (bound ? "bound, " : "not bound, ") << motion.linear.xx;
        }
    }
}

// A square parent of two triangles, and a child of one triangle, of which only the first corner is bound.
struct SmallPair {
    std::vector<float> parent{0, 0, 10, 0, 10, 10, 0, 10};
    std::vector<std::int32_t> parentTriangles{0, 1, 2, 0, 2, 3};
    std::vector<float> child{8, 2, 18, 2, 8, 12};
    std::vector<std::int32_t> childTriangles{0, 1, 2};
    std::vector<std::int32_t> parentTriangle{0, -1, -1};
    // These place the first vertex in triangle 0: 0.2 * (0, 0) + 0.6 * (10, 0) + 0.2 * (10, 10) =
    // (8, 2), its bind position.
    std::vector<float> weights{0.2f, 0.6f, 0.2f, 0, 0, 0, 0, 0, 0};

    bool upload(TransportPairs& pairs) const {
        return pairs.uploadPair(kChild, kParent, child.data(), 3, parentTriangle.data(), weights.data(),
                                childTriangles.data(), childTriangles.size());
    }
    // The rest points stay as they are and only the current ones shift, so the parent's motion is
    // exactly `by`.
    bool moveParent(TransportPairs& pairs, Vector2 by, std::int32_t revision) const {
        return pairs.setParentFrame(kParent, parent.data(), parentTriangles.data(), parentTriangles.size(), 4,
                                    moved(parent, {{}, by}).data(), revision);
    }
    bool setChild(TransportPairs& pairs) const { return pairs.setChildExpression(kChild, child.data(), 3, 0); }
};

// The bound vertex takes the whole shift of (10, 4), from (8, 2) to (18, 6). The other two are
// anchored to it through their triangle and take half, (5, 2): (18, 2) goes to (23, 4) and (8, 12)
// to (13, 14).
TEST(TransportPairs, NeighboursOfACarriedVertexComeHalfWay) {
    const SmallPair small;
    TransportPairs pairs;
    ASSERT_TRUE(small.upload(pairs) && small.moveParent(pairs, {10, 4}, 0) && small.setChild(pairs));
    EXPECT_THAT(carry(pairs), Pointwise(FloatNear(1e-5f), {18.f, 6.f, 23.f, 4.f, 13.f, 14.f}));
}

TEST(TransportPairs, ReadsPositionsOnlyWithANewRevisionOrSize) {
    const SmallPair small;
    TransportPairs pairs;
    small.upload(pairs);
    small.setChild(pairs);
    const auto firstX = [&] { return carry(pairs).at(0); };

    small.moveParent(pairs, {10, 0}, 5);
    EXPECT_FLOAT_EQ(firstX(), 18);
    // Revision 5 again, so the shift of 50 is not read and x stays 8 + 10.
    small.moveParent(pairs, {50, 0}, 5);
    EXPECT_FLOAT_EQ(firstX(), 18);
    small.moveParent(pairs, {50, 0}, 6);
    EXPECT_FLOAT_EQ(firstX(), 58);

    SmallPair remeshed = small;
    // Fewer indices force a new read although the revision is still 6. Triangle 0, which holds the
    // bound vertex, remains, so x is 8 + 20.
    remeshed.parentTriangles.resize(3);
    remeshed.moveParent(pairs, {20, 0}, 6);
    EXPECT_FLOAT_EQ(firstX(), 28);
}

TEST(TransportPairs, CarriesNothingUntilAllIsThere) {
    const SmallPair small;
    TransportPairs pairs;
    EXPECT_TRUE(carry(pairs).empty());
    small.upload(pairs);
    EXPECT_TRUE(carry(pairs).empty());
    small.moveParent(pairs, {}, 0);
    EXPECT_TRUE(carry(pairs).empty());
    pairs.setChildExpression(kChild, small.child.data(), 2, 0);
    EXPECT_TRUE(carry(pairs).empty()) << "two points for three vertices";
    small.setChild(pairs);
    EXPECT_FALSE(carry(pairs).empty());
    // The determinant is 1 * 4 - 2 * 2 = 0, so there is no way back from the document to the
    // child's space.
    EXPECT_TRUE(carry(pairs, {1, 2, 0, 2, 4, 0}).empty()) << "a child squeezed to a line";
    EXPECT_EQ(pairs.transport(kChild, kParent, nullptr, kDocument.data()), nullptr);

    EXPECT_FALSE(pairs.uploadPair(kChild, kParent, small.child.data(), 0, small.parentTriangle.data(),
                                  small.weights.data(), small.childTriangles.data(), 3));
    EXPECT_FALSE(pairs.uploadPair(kChild, kParent, nullptr, 3, small.parentTriangle.data(), small.weights.data(),
                                  small.childTriangles.data(), 3));
    EXPECT_FALSE(pairs.setChildExpression(kChild, small.child.data(), 0, 0));
    EXPECT_FALSE(pairs.setParentFrame(kParent, small.parent.data(), small.parentTriangles.data(), 6, 0,
                                      small.parent.data(), 1));
}

TEST(TransportPairs, PassesOverTrianglesOutsideTheMeshes) {
    SmallPair damaged;
    // Of four parent vertices the first triangle names number 4 and the second -2; the last index
    // is left over. Only triangle 2 is usable, and no child vertex refers to it.
    damaged.parentTriangles = {0, 1, 4, 0, -2, 3, 0, 2, 3, 1};
    damaged.childTriangles = {0, 1, 3, 0, 1, 1 << 30, 2};
    damaged.parentTriangle = {0, 1, 1 << 30};
    TransportPairs pairs;
    ASSERT_TRUE(damaged.upload(pairs) && damaged.moveParent(pairs, {10, 4}, 0) && damaged.setChild(pairs));
    // The parent moved by (10, 4), yet the child must stay exactly in place.
    EXPECT_EQ(carry(pairs), damaged.child);

    const float identity[] = {1, 0, 0, 1};
    std::vector<float> points(6, 0.0f);
    EXPECT_TRUE(pairs.addBarycentric(kChild, kParent, damaged.parent.data(), 4, identity, points.data(), 3));
    EXPECT_THAT(points, testing::Each(0.0f));
}

TEST(TransportPairs, AChildOfAFlatParentStaysWhereItIs) {
    SmallPair flat;
    // All four points lie on y = x + 3, so no triangle has an area to derive a motion from.
    flat.parent = {0, 3, 10, 13, 20, 23, 30, 33};
    flat.parentTriangle = {-1, -1, -1};
    TransportPairs pairs;
    ASSERT_TRUE(flat.upload(pairs) && flat.moveParent(pairs, {10, 4}, 0) && flat.setChild(pairs));
    EXPECT_EQ(carry(pairs), flat.child);
}

TEST(TransportPairs, AddsWhatTheParentPointsGiveToEachBoundVertex) {
    const SmallPair small;
    TransportPairs pairs;
    small.upload(pairs);
    small.moveParent(pairs, {}, 0);
    const std::vector<float> displacements{10, 0, 0, 5, 0, 10, 99, 99};
    const float quarterTurn[] = {0, -1, 1, 0};
    std::vector<float> points{100, 100, 1, 1, 1, 1};
    EXPECT_TRUE(pairs.addBarycentric(kChild, kParent, displacements.data(), 4, quarterTurn, points.data(), 3));
    // The corners give 0.2 * (10, 0) + 0.6 * (0, 5) + 0.2 * (0, 10) = (2, 5), which the matrix,
    // read row by row, turns into (-5, 2). The unbound vertices keep their values.
    EXPECT_THAT(points, ElementsAre(95, 102, 1, 1, 1, 1));
    // Both counts must match what was uploaded: four parent points and three child vertices.
    EXPECT_FALSE(pairs.addBarycentric(kChild, kParent, displacements.data(), 3, quarterTurn, points.data(), 3));
    EXPECT_FALSE(pairs.addBarycentric(kChild, kParent, displacements.data(), 4, quarterTurn, points.data(), 2));
}

TEST(TransportPairs, ReleasedChildrenLeaveTheirParentsBehind) {
    const SmallPair small;
    TransportPairs pairs;
    small.upload(pairs);
    small.setChild(pairs);
    small.moveParent(pairs, {10, 0}, 0);
    pairs.uploadPair(kChild, kParent + 1, small.child.data(), 3, small.parentTriangle.data(), small.weights.data(),
                     small.childTriangles.data(), 3);
    // Here the released id is the parent, so this pair has to survive.
    pairs.uploadPair(kParent, kChild, small.child.data(), 3, small.parentTriangle.data(), small.weights.data(),
                     small.childTriangles.data(), 3);

    pairs.releaseChild(kChild);
    EXPECT_EQ(pairs.pairVertexCount(kChild, kParent), 0);
    EXPECT_EQ(pairs.pairVertexCount(kChild, kParent + 1), 0);
    EXPECT_EQ(pairs.pairVertexCount(kParent, kChild), 3);

    small.upload(pairs);
    small.setChild(pairs);
    // The parent is not set again after the release, so 8 + 10 can only come from the frame kept.
    EXPECT_FLOAT_EQ(carry(pairs).at(0), 18) << "the parent's frame is still there";
    pairs.clear();
    small.upload(pairs);
    small.setChild(pairs);
    EXPECT_TRUE(carry(pairs).empty());
}

}  // namespace
}  // namespace Vantor::Core
