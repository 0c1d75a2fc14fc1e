/*
 * Checks member bindings on a small square whose results can be worked out by hand. `Square`
 * uploads one binding of four member vertices and evaluates it through a fixed affine.
 * `SiblingFit` adds a basis with one control point per corner, so that each fit comes down to a
 * division. Outputs are filled with -1 beforehand, which shows what a call left untouched.
 */
#include "native/core/members/member_bindings.h"

#include <gmock/gmock.h>

#include <cmath>

namespace Vantor::Core {
namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

constexpr std::int32_t kUnified = 5;
constexpr std::int32_t kMember = 7;
constexpr float kIdentity[] = {1, 0, 0, 1};

// A square of two triangles stands for a member of four vertices, one of them in no triangle.
struct Square {
    std::vector<float> unified{0, 0, 10, 0, 10, 10, 0, 10};
    std::vector<std::int32_t> triangles{0, 1, 2, 0, 2, 3, -1, -1, -1, 2, 3, 0};
    // The member's vertices thus lie at (5, 0), half way along the lower edge, at (5, 10), half
    // way along the upper one, nowhere, and at (10, 10), on corner 2.
    std::vector<float> weights{0.5f, 0.5f, 0, 0, 0.5f, 0.5f, 0, 0, 0, 1, 0, 0};
    MemberBindings bindings;

    Square() { upload(kUnified, kMember); }
    bool upload(std::int32_t unifiedLayer, std::int32_t member) {
        return bindings.upload(unifiedLayer, member, triangles.data(), weights.data(), 4);
    }
    bool evaluate(std::int32_t unifiedLayer, std::int32_t member, std::vector<float>& points, int unifiedCount = 4) {
        // Maps (x, y) to (2x + 100, 3y + 200): different scales and offsets per axis, so swapped
        // terms would show.
        const float affine[] = {2, 0, 100, 0, 3, 200};
        return bindings.evaluate(unifiedLayer, member, unified.data(), unifiedCount, affine, points.data(),
                                 points.size() / 2);
    }
};

TEST(MemberBindings, MembersLieOnTheUnifiedMesh) {
    Square square;
    std::vector<float> points(8, -1);
    ASSERT_TRUE(square.evaluate(kUnified, kMember, points));
    // (5, 0) becomes (110, 200), (5, 10) becomes (110, 230) and (10, 10) becomes (120, 230). The
    // third vertex keeps its -1.
    EXPECT_THAT(points, ElementsAre(110, 200, 110, 230, -1, -1, 120, 230));

    // The unified mesh has lost its last vertex: only who needs it stays.
    points.assign(8, -1);
    ASSERT_TRUE(square.evaluate(kUnified, kMember, points, 3));
    // The last vertex goes too: corner 3 belongs to its triangle, though with a weight of 0.
    EXPECT_THAT(points, ElementsAre(110, 200, -1, -1, -1, -1, -1, -1));

    std::vector<float> tooFew(6, -1);
    EXPECT_FALSE(square.evaluate(kUnified, kMember, tooFew));
    EXPECT_FALSE(square.evaluate(kUnified, kMember, points, 0));
    EXPECT_FALSE(square.evaluate(kMember, kUnified, points)) << "the other way round is another binding";
    EXPECT_FALSE(square.bindings.upload(1, 2, square.triangles.data(), square.weights.data(), 0));
    EXPECT_FALSE(square.bindings.upload(1, 2, nullptr, square.weights.data(), 4));
}

TEST(MemberBindings, ReleaseForgetsALayerInBothRoles) {
    Square square;
    std::vector<float> points(8);
    // Layer 7 is now a member of 5 and the unified layer of 9. Its release must take both bindings
    // and leave the one between 5 and 9.
    ASSERT_TRUE(square.upload(kMember, 9) && square.upload(kUnified, 9));
    square.bindings.release(kMember);
    EXPECT_FALSE(square.evaluate(kUnified, kMember, points));
    EXPECT_FALSE(square.evaluate(kMember, 9, points));
    EXPECT_TRUE(square.evaluate(kUnified, 9, points));
    square.bindings.clear();
    EXPECT_FALSE(square.evaluate(kUnified, 9, points));
}

// Each corner of the square follows a control point of its own.
class SiblingFit : public testing::Test {
protected:
    SiblingFit() {
        std::vector<float> weights(16, 0.0f);
        // Every fifth entry of the 4 x 4 weights is the diagonal: corner n follows control point n
        // with weight 1 and no other.
        for (int corner = 0; corner < 4; ++corner) weights[5 * corner] = 1;
        basis.assign(square.unified.data(), 4, weights.data(), 4);
    }
    std::vector<float> fit(const std::vector<float>& after, float regularisation, const float* matrix = kIdentity) {
        std::vector<float> displacements(8, -1);
        const bool fitted = square.bindings.fitSibling(basis, kUnified, kMember, before.data(), after.data(), 4,
                                                       matrix, regularisation, displacements.data(), 4);
        if (fitted) return displacements;
        // A refused fit must not have touched the output. The empty result then stands for the
        // refusal.
        EXPECT_THAT(displacements, testing::Each(-1));
        return {};
    }

    Square square;
    DenseBasis basis;
    std::vector<float> before{5, 0, 5, 10, 50, 50, 10, 10};
};

TEST_F(SiblingFit, MovesTheCageAsTheMemberMoved) {
    // The last vertex lies on corner 2 alone: with a row of 1, the answer is target / (1 + regularisation).
    const std::vector<float> cornerMoved{5, 0, 5, 10, 90, 90, 14, 18};
    // The last vertex moves by (4, 8), which halves to (2, 4) here and is quartered to (1, 2)
    // below. The third one moves by 40 each way, but lies in no triangle and has no effect.
    EXPECT_THAT(fit(cornerMoved, 1), Pointwise(FloatNear(1e-5f), {0.f, 0.f, 0.f, 0.f, 2.f, 4.f, 0.f, 0.f}));
    EXPECT_THAT(fit(cornerMoved, 3), Pointwise(FloatNear(1e-5f), {0.f, 0.f, 0.f, 0.f, 1.f, 2.f, 0.f, 0.f}));
    const float quarterTurn[] = {0, -1, 1, 0};
    // The turn makes (-8, 4) of (4, 8), and a quarter of that is (-2, 1).
    EXPECT_THAT(fit(cornerMoved, 3, quarterTurn),
                Pointwise(FloatNear(1e-5f), {0.f, 0.f, 0.f, 0.f, -2.f, 1.f, 0.f, 0.f}));

    // The first vertex lies half way between corners 0 and 1, which share its way.
    const std::vector<float> edgeMoved{5, 6, 5, 10, 50, 50, 10, 10};
    // The row is (0.5, 0.5) and the target 6 upwards in y, so each corner gets 0.5 * 6 / (0.5 +
    // 0.5) = 3.
    EXPECT_THAT(fit(edgeMoved, 0.5f), Pointwise(FloatNear(1e-5f), {0.f, 3.f, 0.f, 3.f, 0.f, 0.f, 0.f, 0.f}));

    // Another binding, then another basis, of the same layers.
    square.weights = {1, 0, 0, 0, 0.5f, 0.5f, 0, 0, 0, 1, 0, 0};
    square.upload(kUnified, kMember);
    // Now the first vertex lies on corner 0 alone: 6 / (1 + 0.5) = 4.
    EXPECT_THAT(fit(edgeMoved, 0.5f), Pointwise(FloatNear(1e-5f), {0.f, 4.f, 0.f, 0.f, 0.f, 0.f, 0.f, 0.f}));
    std::vector<float> halfWeights(16, 0.0f);
    for (int corner = 0; corner < 4; ++corner) halfWeights[5 * corner] = 0.5f;
    basis.assign(square.unified.data(), 4, halfWeights.data(), 4);
    // With a row of 0.5 the answer is 0.5 * 6 / (0.25 + 0.5), which is 4 as well.
    EXPECT_THAT(fit(edgeMoved, 0.5f), Pointwise(FloatNear(1e-5f), {0.f, 4.f, 0.f, 0.f, 0.f, 0.f, 0.f, 0.f}));
}

TEST_F(SiblingFit, RefusesWhatHasNoAnswer) {
    EXPECT_TRUE(fit(before, 1).empty()) << "nothing moved";
    EXPECT_TRUE(fit({5, 0, 5, 10, 90, 90, 10, 10}, 1).empty()) << "only the vertex in no triangle moved";
    const std::vector<float> cornerMoved{5, 0, 5, 10, 50, 50, 14, 18};
    // Without regularisation a single moved vertex leaves three control points undetermined, so
    // the system has no single solution.
    EXPECT_TRUE(fit(cornerMoved, 0).empty()) << "nothing tells where the other corners go";
    EXPECT_FALSE(fit(cornerMoved, 1).empty());
    float displacements[6];
    // The basis has four control points. A count of 3 is refused before anything could be written
    // past the six floats.
    EXPECT_FALSE(square.bindings.fitSibling(basis, kUnified, kMember, before.data(), cornerMoved.data(), 4, kIdentity,
                                            1, displacements, 3));
}

}  // namespace
}  // namespace Vantor::Core
