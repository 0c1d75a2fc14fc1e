/*
 * Checks which children get composed, with what result, and when the work is skipped. A helper
 * class collects the stage's arrays child by child and owns the pairs, bases and composer that
 * outlive a single run. Before a run its outputs are filled with -1, so a -1 found afterwards
 * shows that nothing was written there. The grids have 25 child vertices unless stated otherwise,
 * and parents are mostly just shifted, which makes the expected points easy to work out.
 */
#include "native/core/transport/transport_composer.h"

#include <gmock/gmock.h>

#include <map>

#include "native/core/ffd/dense_basis.h"
#include "native/core/pool/worker_pool.h"
#include "native/core/transport/carried_grid_testing.h"

namespace Vantor::Core {
namespace {

using testing::Each;
using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

// The arrays of a stage, filled child by child, with everything around them that an engine holds.
class Stage {
public:
    TransportPairs pairs;
    TransportComposer composer;
    std::map<std::int32_t, DenseBasis> bases;

    // The offsets begin with a 0, so they have one entry more than there are children, as the
    // stage demands.
    std::vector<std::int32_t> children, parentOffsets{0}, parents, cageOffsets{0}, vertexOffsets{0}, tokens, force;
    std::vector<Placement> childAffines, parentAffines;
    std::vector<float> cages, vertices;
    std::vector<FfdFitStats> stats;
    std::vector<std::int32_t> status;

    void add(std::int32_t child, const std::vector<std::int32_t>& itsParents, int cagePoints, int vertexCount) {
        children.push_back(child);
        parents.insert(parents.end(), itsParents.begin(), itsParents.end());
        parentOffsets.push_back(parents.size());
        // Appends identity placements for the new parents and keeps those a test has already
        // changed.
        parentAffines.resize(parents.size());
        childAffines.emplace_back();
        cageOffsets.push_back(cageOffsets.back() + 2 * cagePoints);
        vertexOffsets.push_back(vertexOffsets.back() + 2 * vertexCount);
        tokens.push_back(0);
        force.push_back(0);
    }

    // The result points into this object's vectors, so it is good only until the next add() or
    // view().
    TransportStage view() {
        // One float more than needed: data() is then not null even without cages, and the spare -1
        // shows a write past the end. The same goes for the vertices.
        cages.assign(cageOffsets.back() + 1, -1);
        vertices.assign(vertexOffsets.back() + 1, -1);
        stats.resize(children.size());
        // A value compose() never writes, which tells an untouched status from a 0.
        status.assign(children.size(), -1);
        return {static_cast<std::int32_t>(children.size()), children.data(), parentOffsets.data(), parents.data(),
                childAffines.data()->data(), parentAffines.data()->data(), cageOffsets.data(), vertexOffsets.data(),
                tokens.data(), force.data(), cages.data(), vertices.data(), stats.data(), status.data()};
    }

    bool run(const TransportStage& stage) {
        const auto findBasis = [&](std::int32_t layer) {
            const auto found = bases.find(layer);
            return found == bases.end() ? nullptr : &found->second;
        };
        return composer.compose(stage, pairs, findBasis, workerPool());
    }
    // Returns the member itself, which the next run overwrites.
    const std::vector<std::int32_t>& run() {
        EXPECT_TRUE(run(view()));
        return status;
    }
    std::vector<float> verticesOf(int i) const {
        return {vertices.begin() + vertexOffsets[i], vertices.begin() + vertexOffsets[i + 1]};
    }

    // `by` counts from the rest pose, not from the last position. The moved points are a temporary
    // that lives until the call returns, which is enough because setParentFrame() copies them.
    void moveParent(const CarriedGrid& rig, std::int32_t parent, Vector2 by, std::int32_t revision) {
        pairs.setParentFrame(parent, rig.parent.points.data(), rig.parent.indices.data(), rig.parent.indices.size(),
                             rig.parent.points.size() / 2, moved(rig.parent.points, {{}, by}).data(), revision);
    }
    // Sets the bind pose itself, so the child makes no movement of its own; a new revision alone
    // counts as a change.
    void setChild(const CarriedGrid& rig, std::int32_t child, std::int32_t revision = 1) {
        pairs.setChildExpression(child, rig.child.points.data(), rig.child.points.size() / 2, revision);
    }
};

TEST(TransportComposer, AChildFollowsTheMeanOfItsParents) {
    const CarriedGrid rig;
    const CarriedGrid smaller({}, {}, 3);
    Stage stage;
    for (const int parent : {100, 101, 102}) rig.uploadTo(stage.pairs, 1, parent);
    // Bound with 16 vertices while the child's points are 25, so transport() yields nothing for
    // it. Its shift of (500, 500) would be plain to see in the mean.
    smaller.uploadTo(stage.pairs, 1, 103);
    stage.setChild(rig, 1);
    stage.moveParent(rig, 100, {10, 0}, 1);
    stage.moveParent(rig, 101, {0, 30}, 1);
    stage.moveParent(rig, 103, {500, 500}, 1);

    stage.add(1, {100, 101, 102, 103}, 0, 25);  // 102 has no frame, 103 was bound to another mesh
    EXPECT_THAT(stage.run(), ElementsAre(1));
    // Only two parents take part: (10, 0) and (0, 30) average to (5, 15).
    EXPECT_THAT(stage.verticesOf(0), Pointwise(FloatNear(1e-4f), moved(rig.child.points, {{}, {5, 15}})));
}

TEST(TransportComposer, ComposesAgainOnlyWhenSomethingChanged) {
    const CarriedGrid rig;
    Stage stage;
    rig.uploadTo(stage.pairs, 1, 100);
    stage.setChild(rig, 1);
    stage.moveParent(rig, 100, {10, 0}, 1);
    stage.add(1, {100}, 0, 25);

    // The changes pile up: each starts from the state the one before left, already composed.
    // Several bring no new values: the child's points and the binding stay the same, and only
    // their versions rise.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"first time", [] {}},
        {"parent moved", [&] { stage.moveParent(rig, 100, {20, 0}, 2); }},
        {"child moved", [&] { stage.setChild(rig, 1, 2); }},
        {"parent placed elsewhere", [&] { stage.parentAffines[0][2] = 0.5f; }},
        {"child placed elsewhere", [&] { stage.childAffines[0][5] = 0.5f; }},
        {"token", [&] { stage.tokens[0] = 9; }},
        {"bound again", [&] { rig.uploadTo(stage.pairs, 1, 100); }},
        {"child forgotten", [&] { stage.composer.releaseChild(1); }},
    };
    for (const auto& [what, change] : changes) {
        change();
        EXPECT_THAT(stage.run(), ElementsAre(1)) << what;
        // The second run proves that the change was recorded, not merely noticed.
        EXPECT_THAT(stage.run(), ElementsAre(2)) << what;
        EXPECT_THAT(stage.vertices, Each(-1)) << "written although unchanged: " << what;
    }
    // Nobody resets the flag, so both runs compose although nothing else changes.
    stage.force[0] = 1;
    EXPECT_THAT(stage.run(), ElementsAre(1));
    EXPECT_THAT(stage.run(), ElementsAre(1));
}

TEST(TransportComposer, AChildWithACageGetsTheCageFitted) {
    const CarriedGrid rig;
    Stage stage;
    rig.uploadTo(stage.pairs, 1, 100);
    stage.setChild(rig, 1);
    stage.moveParent(rig, 100, {12, -8}, 1);
    // One control point takes the left two columns of vertices along, the other the rest.
    std::vector<float> weights(50, 0.0f);
    // The weights lie one control point after the other, 25 floats each. Vertex 6 is in column 1
    // and sets weights[6]; vertex 7 is in column 2 and sets weights[32].
    for (int v = 0; v < 25; ++v) weights[v + (v % 5 < 2 ? 0 : 25)] = 1;
    DenseBasis& basis = stage.bases[1];
    basis.assign(rig.child.points.data(), 25, weights.data(), 2);
    stage.add(1, {100}, 2, 0);

    // The child gets as far as a task, but the fit fails, so its status stays 0 and its cage
    // unwritten.
    EXPECT_THAT(stage.run(), ElementsAre(0)) << "not prepared for fitting";
    EXPECT_THAT(stage.cages, Each(-1));
    basis.prepareFit(0);
    EXPECT_THAT(stage.run(), ElementsAre(1));
    // A pure shift moves both control points alike; the last -1 is the spare float.
    EXPECT_THAT(stage.cages, Pointwise(FloatNear(1e-4f), {12.f, -8.f, 12.f, -8.f, -1.f}));
    EXPECT_NEAR(stage.stats[0].maxError, 0, 1e-4);
    EXPECT_THAT(stage.run(), ElementsAre(2));
    // Points, parents and placements are as before; the basis's new generation alone brings the
    // child back to work.
    basis.prepareFit(0.5f);
    EXPECT_THAT(stage.run(), ElementsAre(1)) << "another basis";

    // Six floats make three control points, which compose() compares with the basis before it
    // makes a task.
    stage.cageOffsets[1] = 6;
    EXPECT_THAT(stage.run(), ElementsAre(0)) << "three control points for a basis of two";
}

TEST(TransportComposer, LeavesOutWhatDoesNotFit) {
    const CarriedGrid rig;
    Stage stage;
    for (const int child : {1, 2, 3}) {
        rig.uploadTo(stage.pairs, child, 100);
        stage.setChild(rig, child);
    }
    stage.moveParent(rig, 100, {1, 1}, 1);
    // In order: one that fits, one without parents, one whose place is a vertex too small, one
    // that was never bound, and the first listed again with a place of its own.
    stage.add(1, {100}, 0, 25);
    stage.add(2, {}, 0, 25);
    stage.add(3, {100}, 0, 24);
    stage.add(4, {100}, 0, 25);
    stage.add(1, {100}, 0, 25);
    EXPECT_THAT(stage.run(), ElementsAre(1, 0, 0, 0, 0));
    for (const int i : {1, 2, 3, 4}) EXPECT_THAT(stage.verticesOf(i), Each(-1)) << i;

    TransportStage incomplete = stage.view();
    incomplete.status = nullptr;
    EXPECT_FALSE(stage.run(incomplete));
    incomplete = stage.view();
    incomplete.childCount = 0;
    EXPECT_FALSE(stage.run(incomplete));
    // Both refusals come before any output is touched, so the status is still as view() filled it.
    EXPECT_THAT(stage.status, Each(-1));
}

// All outside their common parents, so that they share the parents' motion as a whole.
TEST(TransportComposer, ManyChildrenOfTheSameParentsAreCarriedAtOnce) {
    constexpr int kChildren = 200;
    CarriedGrid rig;
    // Without a single bound vertex each pair takes the way of the whole motion, which 200
    // children then ask of the same two frames, possibly at the same time.
    rig.parentTriangle.assign(rig.parentTriangle.size(), -1);
    Stage stage;
    for (int child = 0; child < kChildren; ++child) {
        for (const int parent : {1000, 1001}) rig.uploadTo(stage.pairs, child, parent);
        stage.setChild(rig, child);
        stage.add(child, {1000, 1001}, 0, 25);
    }
    for (int frame = 1; frame <= 20; ++frame) {
        stage.moveParent(rig, 1000, {10.f * frame, 0}, frame);
        stage.moveParent(rig, 1001, {0, 10.f * frame}, frame);
        ASSERT_THAT(stage.run(), Each(1));
        // In frame 3 the parents stand at (30, 0) and (0, 30), so the mean is (15, 15).
        const std::vector<float> expected = moved(rig.child.points, {{}, {5.f * frame, 5.f * frame}});
        for (int child = 0; child < kChildren; ++child) {
            ASSERT_THAT(stage.verticesOf(child), Pointwise(FloatNear(1e-3f), expected)) << child;
        }
    }
}

}  // namespace
}  // namespace Vantor::Core
