/*
 * Steps a live rig by hand and checks both ways between document and engine: poses, directions and
 * physics set in the document must reach the model, and the cages, turns and costs that the engine
 * works out must be read back. The posed tests start at 0 and move the cage by 8 pixels for
 * direction (1, 0), so the x of the first cage point tells which pose is in force. A frame with
 * step 0 passes changes on without letting time go by. The tests at the end run the notifier and
 * the ticker without a rig.
 */
#include <gmock/gmock.h>

#include "app/animation/model/physics_model_store.h"
#include "app/base/task_testing.h"
#include "app/engine/live/editor_ticker.h"
#include "app/engine/live/posed_document_testing.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

namespace {

// Counts the frames that are asked for and ignores everything else, so that a ticker can run
// without a rig.
struct Port final : LiveRigPort {
    int requests = 0;
    void requestFrame() override { ++requests; }
    void pushEditNow() override {}
    void scheduleRebuild() override {}
    std::optional<std::vector<QPointF>> childComposition(int, bool) override { return std::nullopt; }
};

}  // namespace

TEST(LiveStateMirror, ShowsWhereTheRigTurnsItsPoseLayers) {
    PosedStudio studio;
    auto& directions = studio.document.state.part<PoseDirectionState>();
    // This is the direction of the second keyframe, so its deltas of 8 pixels count in full.
    directions.set(kPose, {{1, 0}, 0});
    studio.rig.frame(0);
    EXPECT_NEAR(studio.poseCageX(), 8, 0.01);

    constexpr double kRolledX = 6.018;  // a corner, rolled about the middle of the cage
    // Turned by the tracker; a roll is in degrees here, and in radians in the engine.
    const auto& core = builtEngine().core;
    // Goes to the model directly, so the document can learn of the turn only by reading it back:
    // 0.5 radians * 180 / pi = 28.6479 degrees.
    core.Core_SetHeadDirection(studio.rig.model()->model(), 0, 0, 0.5f);
    studio.rig.pushEditNow();
    studio.rig.frame(0);
    studio.rig.frame(0);
    EXPECT_NEAR(studio.direction().direction.x(), 0, 1e-6);
    EXPECT_NEAR(studio.direction().roll, 28.6479, 1e-3);
    EXPECT_NEAR(studio.poseCageX(), kRolledX, 0.01);
    // Taken after the turn was read back. If the rig took its own reading for an edit, the
    // revision would rise during the 40 frames.
    const int revision = directions.revision().value();
    for (int frame = 0; frame < 40; ++frame) studio.rig.frame(0.016);
    EXPECT_EQ(directions.revision().value(), revision) << "what is read back is not sent back";

    // The next model is turned like this one.
    EXPECT_TRUE(valueOf(studio.rig.rebuildModel(true)));
    studio.rig.frame(0);
    EXPECT_NEAR(studio.direction().roll, 28.6479, 1e-3);
    EXPECT_NEAR(studio.poseCageX(), kRolledX, 0.01);
}

TEST(LiveStateMirror, FollowsATurnThatFallsTogetherWithANewModel) {
    PosedStudio studio;
    auto& directions = studio.document.state.part<PoseDirectionState>();
    // The first turn is shown by a frame while the new model is still to come. The second gets no
    // frame of its own, so the new model has to pick it up.
    studio.models.beforeNext = [&] {
        directions.set(kPose, {{1, 0}, 0});
        studio.rig.frame(0);
        EXPECT_NEAR(studio.poseCageX(), 8, 0.01);
        directions.set(kPose, {{0.5, 0}, 0});
    };
    EXPECT_TRUE(valueOf(studio.rig.rebuildModel(true)));
    studio.rig.frame(0);
    // Halfway between the keyframes with deltas 0 and 8: 0.5 * 8 = 4.
    EXPECT_NEAR(studio.poseCageX(), 4, 0.01);
}

TEST(LiveStateMirror, ShowsOtherPosesAtOnceAndInAModelThatWasUnderWay) {
    PosedStudio studio;
    auto& keyframes = studio.document.state.part<PoseKeyframeStore>();
    const std::vector<PoseKeyframe> poses = keyframes.keyframesOf(kPose);
    // One frame without any time is all that a change of the keyframes gets before the cage is
    // read.
    const auto shapeWith = [&](const std::vector<PoseKeyframe>& present) {
        keyframes.setKeyframes(kPose, present);
        studio.rig.frame(0);
        return studio.poseCageX();
    };
    // Keeps the direction (1, 0) of the second keyframe but moves all four points by 5 instead of
    // 8, so the same turn tells the two sets of poses apart.
    PoseKeyframe bent = poses[1];
    bent.deltas.assign(4, {5, 0});
    studio.document.state.part<PoseDirectionState>().set(kPose, {{1, 0}, 0});
    EXPECT_NEAR(shapeWith(poses), 8, 0.01);
    EXPECT_NEAR(shapeWith({poses[0], bent}), 5, 0.01);
    EXPECT_NEAR(shapeWith({}), 0, 0.01) << "a pose that is deleted leaves the layer as it was drawn";
    EXPECT_NEAR(shapeWith(poses), 8, 0.01);

    // The poses change while the next model is under way. The old model has to show 5 at once, and
    // the new one has to show it too, though its making had begun with 8.
    studio.models.beforeNext = [&] { EXPECT_NEAR(shapeWith({poses[0], bent}), 5, 0.01); };
    EXPECT_TRUE(valueOf(studio.rig.rebuildModel(true)));
    studio.rig.frame(0);
    EXPECT_NEAR(studio.poseCageX(), 5, 0.01);
    // Back to what the model was made with.
    keyframes.setKeyframes(kPose, poses);
    // No frame runs between setting the poses back and this rebuild, so the last pose that a frame
    // has shown is still the one with 5.
    EXPECT_TRUE(valueOf(studio.rig.rebuildModel(false)));
    studio.rig.frame(0);
    EXPECT_NEAR(studio.poseCageX(), 8, 0.01);
}

TEST(LiveStateMirror, LeavesThePosesOfACageThatIsDrawnAnewToTheNextModel) {
    PosedStudio studio;
    studio.document.state.part<PoseDirectionState>().set(kPose, {{1, 0}, 0});
    studio.rig.frame(0);
    ASSERT_NEAR(studio.document.cages().firstCageOfLayer(kPose)->controlDeltas()[0].x(), 8, 0.01);
    // Four points as x, y pairs.
    std::vector<float> before(8), now(8);
    // Reads the engine's own cage, since the one in the document is about to be replaced.
    // ASSERT_TRUE needs a lambda that returns nothing, and on failure it leaves only the lambda,
    // not the test.
    const auto read = [&](std::vector<float>& cage) {
        ASSERT_TRUE(builtEngine().engine.Live_RigCage(studio.rig.model()->model(), kPose, cage.data(), 4));
    };
    read(before);
    studio.document.cages().putCage(CagedDocument::squareCage(kPose, 2));
    // The new cage goes with eight deltas for each keyframe, while the model was made with four
    // points. The added places repeat the first delta, so the second keyframe becomes eight times
    // (8, 0).
    studio.document.state.part<PoseKeyframeStore>().updateAll([](int, PoseKeyframe& keyframe) {
        keyframe.deltas.resize(8, keyframe.deltas[0]);
        return true;
    });
    studio.rig.frame(0);
    read(now);
    // Compared exactly, without a tolerance: the running model must not be given poses that no
    // longer fit its cage.
    EXPECT_EQ(now, before);
}

TEST(LiveStateMirror, ShowsTheCagesOfUnifiedImagesThatComeAlong) {
    constexpr int kEye = kCaged + 1, kLids = kCaged + 2;  // both have the layer as a member
    // The tree below uses the ids of these caged layers again, so the two unified images find
    // cages under their own ids.
    LiveStudio studio(3);
    LayerDocument tree{40, 40};
    tree.rootLayers.push_back(std::make_unique<ImageLayer>(LayerFields{.id = kCaged, .width = 40, .height = 40}, true));
    for (const int unified : {kEye, kLids})
        tree.rootLayers.push_back(std::make_unique<UnifiedImageLayer>(
            LayerFields{.id = unified, .width = 40, .height = 40}, OrderedSet<int>{kCaged}));
    studio.document.state.layers.setDocument(std::move(tree));
    MeshStore& cages = studio.document.cages();
    cages.setCageDeltas(CagedDocument::cageId(kEye), std::vector<QPointF>(4, {6, 0}));

    LiveRig rig(studio.surroundings());
    rig.attach();
    ASSERT_TRUE(waitUntil([&] { return rig.model(); }));
    rig.frame(0);
    // The layer is 40 wide with its middle at 20, and the cage of one unified image moves it by 6.
    EXPECT_NEAR(studio.document.middle().x(), 26, 0.01);
    // Nobody moved this cage. It follows because its image shares the moved layer, and the shift
    // shows in the control deltas while its own deltas stay zero.
    EXPECT_NEAR(cages.firstCageOfLayer(kLids)->controlDeltas()[0].x(), 6, 1);
    EXPECT_EQ(cages.firstCageOfLayer(kLids)->ownDeltas(), std::vector<QPointF>(4)) << "what the artist made stays";
}

TEST(LiveStateMirror, ReadsCostsAndPhysicsNodes) {
    PosedStudio studio;
    EXPECT_TRUE(studio.timings.stages().contains(QStringLiteral("core")));
    // Gives the layer something to solve, so that the next frame has a cost to report for it.
    studio.document.moveCage({5, 0});
    studio.rig.frame(0);
    ASSERT_TRUE(studio.timings.layers().contains(kCaged));
    EXPECT_GT(*studio.timings.layers().get(kCaged)->get(QStringLiteral("solve")), 0);

    auto& physics = studio.document.state.part<PhysicsModelStore>();
    physics.update(kCaged, [](PhysicsModel& model) {
        PhysicsNode node;
        node.point = {20, 20};
        node.fixed = true;
        model.layerId = kCaged;
        model.addNode(node);
    });
    studio.rig.frame(0.016);
    EXPECT_EQ(studio.rig.livePhysicsNodes(kCaged).size(), 1u);
    EXPECT_TRUE(studio.rig.livePhysicsNodes(kPose).empty());
    // Without a value the layer has no physics any more, and its live nodes must be gone after the
    // next frame.
    physics.set(kCaged, std::nullopt);
    studio.rig.frame(0.016);
    EXPECT_TRUE(studio.rig.livePhysicsNodes(kCaged).empty());
}

TEST(LiveStateMirror, TellsPaintersOfNodesThatCarryNothing) {
    LiveStudio studio;
    studio.document.state.part<PhysicsModelStore>().update(kCaged, [&](PhysicsModel& body) {
        PhysicsNode node;
        node.point = {20, 20};
        // The node hangs on the first handle of the cage, so moving the cage sets it in motion,
        // yet no art is bound to it.
        node.anchors = {{{studio.document.cageId(kCaged), studio.document.cages().firstCageOfLayer(kCaged)->handleIds()[0]}}};
        node.bindOffset = {10, 10};
        body.addNode(node);
    });
    LiveRig rig(studio.surroundings());
    rig.attach();
    ASSERT_TRUE(waitUntil([&] { return rig.model() != nullptr; }));
    ASSERT_EQ(rig.livePhysicsNodes(kCaged).size(), 1u);
    studio.document.moveCage({5, 0});
    for (int i = 0; i < 5; ++i) rig.frame(0.016);  // the art has arrived

    int told = 0;
    const Subscription watch = rig.status().listen([&] { ++told; });
    const QPointF before = rig.livePhysicsNodes(kCaged)[0];
    rig.frame(0.016);
    // No layer was read back in this frame, so the single notice can come only from the node,
    // which is still moving.
    EXPECT_TRUE(rig.model()->layersReadBack().empty());
    EXPECT_NE(rig.livePhysicsNodes(kCaged)[0], before);
    EXPECT_EQ(told, 1);
}

TEST(LiveStatusNotifier, ShowsTheDocumentWithoutAModel) {
    LiveStudio studio;
    LiveStatusNotifier status(studio.document.state, studio.engine, studio.editor);
    // Asking for the source makes the mirror and starts listening to it. Without this call, the
    // edit below would give no notice.
    const auto mesh = status.source().mesh(kCaged);
    ASSERT_TRUE(mesh);
    int notices = 0;
    const Subscription watch = status.listen([&] { ++notices; });
    const std::vector<float> moved(50, 3);
    studio.document.state.meshes.of(kCaged)->moveVertices(moved);
    EXPECT_EQ(std::pair(mesh->vertices(), notices), std::pair(moved, 1));

    status.setModel(&studio.editor);
    EXPECT_EQ(&status.source(), &studio.editor);
    // Setting the model has given a notice of its own, which must not count here.
    notices = 0;
    studio.document.state.meshes.remove(kCaged);
    EXPECT_EQ(notices, 0);
    // The mesh was removed while the mirror was paused, so the mirror has to catch up when it
    // resumes.
    status.setModel(nullptr);
    EXPECT_EQ(status.source().mesh(kCaged), nullptr);
}

TEST(EditorTicker, MovesAllPartsAndAsksForFramesWhileSomethingMoves) {
    Port rig;
    EditorTicker ticker(rig);
    std::vector<double> steps;
    bool moves = false;
    // Added first, so its exception would keep the next part from moving if the ticker let it
    // through. It doesn't count as movement either: the first tick asks for no frame.
    ticker.add([](const EditorTicker::Beat&) -> bool { throw std::runtime_error("a part of its own"); });
    ticker.add([&](const EditorTicker::Beat& beat) {
        steps.push_back(beat.stepMs);
        return moves;
    });
    using std::chrono::milliseconds;
    ticker.tick(milliseconds(16));
    EXPECT_EQ(rig.requests, 0);
    moves = true;
    ticker.tick(milliseconds(500));
    ticker.tick(milliseconds(400));
    EXPECT_EQ(rig.requests, 2);
    // Times become steps: 16 from the start, then 500 - 16 = 484 cut to 100, then 0 instead of
    // -100 because 400 lies before 500.
    EXPECT_THAT(steps, testing::ElementsAre(16, 100, 0));
}

}  // namespace quillo
