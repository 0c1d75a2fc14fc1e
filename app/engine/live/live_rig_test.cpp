/*
 * Tests a LiveRig against a small studio document whose model source counts builds and can be told
 * to take longer, to fail or to run a hook during a build. An edit goes from the document through
 * frame() or pushEditNow() to the model, and what the model makes of it is read back from the
 * document's mesh. Rebuilds are tasks that need the event loop, so the tests turn it with
 * waitUntil(), wait() and valueOf() before they look at the result. Whether a model was kept or
 * replaced is told by comparing session pointers.
 */
#include "app/engine/live/live_rig.h"

#include <gmock/gmock.h>

#include "app/animation/model/clips/clip_store.h"
#include "app/animation/model/physics_model_store.h"
#include "app/base/log.h"
#include "app/base/task_testing.h"
#include "app/engine/live/live_document_testing.h"
#include "app/engine/session/live_drive_request.h"

namespace quillo {

using testing::ElementsAre;

namespace {

// Attached, with a model, and past the first window of rebuilds.
struct RunningRig : LiveStudio {
    // The model arrives through the event loop, so attach() alone isn't enough. Without the last
    // wait, an edit in a test could fall into the window that the first build opened and be put
    // off.
    RunningRig() {
        rig.attach();
        EXPECT_TRUE(waitUntil([&] { return rig.model() != nullptr; }));
        wait(350);
    }
    // A member of the derived struct, so it is made after the document and the engine in the base
    // and destroyed before them. LiveRigSurroundings demands that order.
    LiveRig rig{surroundings()};
};

}  // namespace

// A cage edit is only uploaded: the art moves from (20, 20) by (5, 3) to (25, 23), while the rest
// vertices stay at 20 and no build is added.
TEST(LiveRig, MovesTheArtWithItsCageInTheNextFrame) {
    RunningRig studio;
    const int builds = studio.models.builds;
    EXPECT_EQ(studio.document.middle(), QPointF(20, 20));

    studio.document.moveCage({5, 3});
    studio.rig.frame(0.016);
    EXPECT_NEAR(studio.document.middle().x(), 25, 0.05);
    EXPECT_NEAR(studio.document.middle().y(), 23, 0.05);
    // Vertices lie as x, y, x, y, so twice the vertex number is the place of its x.
    EXPECT_FLOAT_EQ(studio.rig.model()->vertices(kCaged)[2 * kMiddleVertex], float(studio.document.middle().x()));
    EXPECT_EQ(studio.document.state.meshes.of(kCaged)->restVertices()[2 * kMiddleVertex], 20);
    EXPECT_EQ(studio.models.builds, builds);

    // An edit that must show at once doesn't wait for a frame.
    studio.document.moveCage({-5, 0});
    studio.rig.pushEditNow();
    // 15 is 20 - 5: an offset counts from the cage at rest, not from the 25 that the edit before
    // it led to.
    EXPECT_NEAR(studio.document.middle().x(), 15, 0.05);
}

// The first edit builds at once and opens a window. The two that follow, 100 ms apart, fall into
// it and share one build at its end, which makes two builds for three edits.
TEST(LiveRig, BuildsTheFirstAndTheLastOfABurstOfEdits) {
    RunningRig studio;
    const int before = studio.models.builds;
    const LiveModelSession* const model = studio.rig.model();
    for (int edit = 0; edit < 3; ++edit) {
        if (edit) wait(100);
        studio.edit();
        EXPECT_EQ(studio.models.builds, before + 1);
    }
    EXPECT_TRUE(waitUntil([&] { return studio.models.builds == before + 2; }));
    wait(400);
    EXPECT_EQ(studio.models.builds, before + 2);
    EXPECT_EQ(studio.rig.model(), model) << "the structure is the same";

    // The model depends on the basis too, so this replaces it although the document is the same.
    studio.bases.forgetLayer(kCaged);
    EXPECT_TRUE(waitUntil([&] { return studio.rig.model() != model; })) << "another basis needs another model";
    studio.document.moveCage({5, 0});
    EXPECT_TRUE(waitUntil([&] { return studio.document.middle().x() > 24; })) << "which is made without being asked";
}

TEST(LiveRig, GoesOnWhereTheLastModelStood) {
    RunningRig studio;
    studio.document.moveCage({5, 0});
    // No time passes, so the edit reaches the model without moving anything else on.
    studio.rig.frame(0);
    const LiveModelSession* const old = studio.rig.model();
    QPointF painted;
    // Each notification overwrites the point, so it ends as what painters were last told to draw.
    // It starts at (0, 0), and the check below also fails if no notification comes.
    const Subscription watch = studio.rig.status().listen([&] {
        const auto vertices = studio.rig.status().source().mesh(kCaged)->vertices();
        painted = {vertices[2 * kMiddleVertex], vertices[2 * kMiddleVertex + 1]};
    });
    EXPECT_TRUE(valueOf(studio.rig.rebuildModel(true)));
    EXPECT_NE(studio.rig.model(), old);
    EXPECT_NEAR(painted.x(), 25, 0.05) << "from the first frame that can be painted";
}

TEST(LiveRig, AFaceStaysInItsModelUntilThereIsOneOfItsTraining) {
    RunningRig studio;
    const LiveModelSession* const model = studio.rig.model();
    studio.models.training = 1;
    // The hook runs while the model of training 1 is under way. The face then asks for training 2,
    // so the finished model no longer fits and the rebuild answers false.
    studio.models.beforeNext = [&] {
        studio.rig.forwardLiveDrive({.kernelWeights = KernelWeightsRequest{.training = 2}});
        studio.rig.scheduleRebuild();
    };
    EXPECT_FALSE(valueOf(studio.rig.rebuildModel(true)));
    EXPECT_EQ(studio.rig.model(), model) << "in the new one, it would rest";
    studio.models.training = 2;
    EXPECT_TRUE(valueOf(studio.rig.rebuildModel(false)));
    EXPECT_NE(studio.rig.model(), model);
}

TEST(LiveRig, ANodeThatIsDraggedWhileAModelIsMadeStaysThere) {
    RunningRig studio;
    auto& physics = studio.document.state.part<PhysicsModelStore>();
    physics.update(kCaged, [](PhysicsModel& body) {
        body.layerId = kCaged;
        body.addNode({.point = {20, 20}});
    });
    studio.rig.frame(0.016);
    // The drag and its frame happen in the middle of the rebuild, when the old model is still the
    // running one. The new model must get the edit as well, or the node would be back at 20.
    studio.models.beforeNext = [&] {
        physics.update(kCaged, [](PhysicsModel& body) { body.nodes[0].point = {50, 20}; });
        studio.rig.frame(0.016);
    };
    EXPECT_TRUE(valueOf(studio.rig.rebuildModel(true)));
    studio.rig.frame(0.016);
    EXPECT_NEAR(studio.rig.livePhysicsNodes(kCaged)[0].x(), 50, 0.05);
}

TEST(LiveRig, DropsWhatALaterRebuildOvertook) {
    RunningRig studio;
    const LiveModelSession* const first = studio.rig.model();
    studio.models.nextTakes = std::chrono::milliseconds(150);
    // The task is kept and not awaited, so that the next rebuild starts while this one still has
    // its 150 ms to go.
    Task<bool> slow = studio.rig.rebuildModel(true);
    studio.document.state.layers.layerNodeById(kCaged)->name = QStringLiteral("another");
    EXPECT_TRUE(valueOf(studio.rig.rebuildModel(false))) << "the force that was asked for still holds";
    const LiveModelSession* const second = studio.rig.model();
    EXPECT_NE(second, first);
    // The overtaken rebuild finishes last, yet it must not put its model in place of the newer
    // one.
    EXPECT_FALSE(valueOf(std::move(slow)));
    EXPECT_EQ(studio.rig.model(), second);
}

// A force is used up only by a rebuild that succeeds. The unforced call after the failure
// therefore still replaces the model, and the one after that keeps it.
TEST(LiveRig, KeepsAskingForTheForceOfAFailedRebuild) {
    RunningRig studio;
    QStringList logged;
    // The sink refers to a local list, so it has to be taken away again before the test ends.
    setLogSink([&](const QString& line) { logged.append(line); });
    const LiveModelSession* const model = studio.rig.model();
    studio.models.failure = QStringLiteral("too much");
    EXPECT_FALSE(valueOf(studio.rig.rebuildModel(true)));
    EXPECT_FALSE(valueOf(studio.rig.rebuildModel(false)));
    setLogSink({});
    // Two failures with the same text give one line in the log.
    EXPECT_THAT(logged, ElementsAre("LiveRig: too much"));
    EXPECT_EQ(studio.rig.lastError(), "too much");
    EXPECT_EQ(studio.rig.model(), model);

    studio.models.failure.clear();
    EXPECT_TRUE(valueOf(studio.rig.rebuildModel(false)));
    EXPECT_NE(studio.rig.model(), model);
    EXPECT_TRUE(studio.rig.lastError().isNull());
    const LiveModelSession* const forced = studio.rig.model();
    EXPECT_TRUE(valueOf(studio.rig.rebuildModel(false)));
    EXPECT_EQ(studio.rig.model(), forced);
}

TEST(LiveRig, RunsForAMomentAfterAFrameWasAskedFor) {
    LiveStudio studio;
    LiveRig rig(studio.surroundings());
    rig.requestFrame();
    wait(1000);
    // Asked again after a second, the rig is still held a second later. With no further request it
    // lets go by itself.
    rig.requestFrame();
    wait(1000);
    EXPECT_TRUE(rig.isAttached() && rig.model());
    EXPECT_GT(rig.frameCounter().value(), 10);
    EXPECT_TRUE(waitUntil([&] { return !rig.isAttached(); }));
    EXPECT_EQ(rig.model(), nullptr) << "without a budget nothing is kept";
    EXPECT_TRUE(rig.status().source().mesh(kCaged)) << "painters get the document itself";
}

TEST(LiveRig, RestsWhileNothingMoves) {
    RunningRig studio;
    const auto framesIn = [&](int milliseconds) {
        const int before = studio.rig.frameCounter().value();
        wait(milliseconds);
        return studio.rig.frameCounter().value() - before;
    };
    // Long enough for the rig to count its quiet frames and stop its ticker. From then on the
    // counter must stand still.
    wait(2000);
    EXPECT_EQ(framesIn(500), 0);
    studio.document.moveCage({5, 0});
    // Nobody calls frame() here: the edit itself has to wake the ticker.
    EXPECT_TRUE(waitUntil([&] { return studio.document.middle().x() > 24; }));
    EXPECT_GE(framesIn(500), 10);
}

TEST(LiveRig, GoesOnWhileAClipHoldsStill) {
    // Opacity stays at 1 until 1500 and falls to 0.25 by 1600. If the rig went to rest during the
    // still part, the clip's time would stop and the fall would never come.
    LiveStudio studio;
    AnimationClip clip{.id = "blink", .name = "Blink", .layerId = kCaged};
    for (const auto& [time, opacity] : {std::pair(0, 1.0), {1500, 1.0}, {1600, 0.25}, {60000, 0.25}}) {
        ClipKey& key = clip.keys.emplace_back();
        key.t = time;
        key.appearance.opacity[kCaged] = opacity;
    }
    studio.document.state.part<ClipStore>().add(clip);
    LiveRig rig(studio.surroundings());
    rig.attach();
    ASSERT_TRUE(waitUntil([&] { return rig.model() != nullptr; }));
    rig.forwardLiveDrive({.clips = {{ClipEventKind::play, "blink"}}});
    EXPECT_TRUE(waitUntil([&] { return rig.model()->layerOpacity(kCaged).value() < 0.5; }));
}

TEST(LiveRig, ParksItsModelWithinTheBudget) {
    // The budget reads this anew through its callback, so the test can lower the limit while the
    // rig lives.
    int allowed = 1;
    LiveModelBudget budget(
        {.models = [&] { return allowed; }, .memory = [] { return 1; }, .memoryInUse = [] { return 0; }});
    LiveStudio studio;
    LiveRigSurroundings surroundings = studio.surroundings();
    surroundings.budget = &budget;
    LiveRig rig(surroundings);
    rig.attach();
    ASSERT_TRUE(waitUntil([&] { return rig.model() != nullptr; }));
    const LiveModelSession* const model = rig.model();
    // Released but within the limit of one, the model stays parked, and the next attach() takes up
    // the same session.
    rig.detach();
    EXPECT_EQ(rig.model(), model);
    rig.attach();
    EXPECT_EQ(rig.model(), model) << "back at once";
    allowed = 0;
    // Only a released model may be dropped. The rig is attached, so the limit of 0 takes effect at
    // the next detach().
    budget.enforce();
    EXPECT_EQ(rig.model(), model) << "it is in use";
    rig.detach();
    EXPECT_EQ(rig.model(), nullptr);
}

TEST(LiveRig, ForgetsTheModelOfADocumentThatWasReplaced) {
    RunningRig studio;
    studio.document.moveCage({5, 0});
    studio.rig.frame(0);
    studio.rig.reset();
    // The model is gone as soon as reset() returns. The rig is still attached, so another is built
    // without a request.
    EXPECT_EQ(studio.rig.model(), nullptr);
    EXPECT_TRUE(waitUntil([&] { return studio.rig.model() != nullptr; }));
}

TEST(LiveRig, EndsWhileAModelIsBeingBuilt) {
    LiveStudio studio;
    {
        LiveRig rig(studio.surroundings());
        studio.models.nextTakes = std::chrono::milliseconds(50);
        rig.attach();
    }
    // Longer than the build's 50 ms, so its result arrives after the rig has gone and must not
    // touch it.
    wait(150);
    EXPECT_EQ(studio.models.builds, 1);
}

}  // namespace quillo
