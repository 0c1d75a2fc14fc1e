/*
 * Runs the uploader against a real engine model built from a small document with one caged layer.
 * Each test edits the document, runs the uploader, and checks both whether it reports sending and
 * what the engine then holds. The order of calls matters: a run looks for edits only when marked,
 * forced or due, and loading again makes a new model that already has the edits so far.
 */
#include "app/engine/live/live_input_uploader.h"

#include <QCoroTask>
#include <gmock/gmock.h>

#include "app/animation/model/physics_model_store.h"
#include "app/base/task_testing.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/engine/live/live_document_testing.h"
#include "app/engine/live/points.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

namespace {

// A model of the caged document, and the uploader that was just told of it.
struct Upload : LiveStudio {
    Upload() { load(); }

    // Builds a model from the document as it is now. The uploader stays the same object and is
    // only reset, so a test can call this midway to play a rebuild.
    void load() {
        const auto made = valueOf(models.buildLive());
        model = std::make_unique<LiveModelSession>(builtEngine().core,
                                                   valueOf(loadLiveModel(engine, nullptr, made->bytes, {})),
                                                   editor, document.state.layers);
        uploader.reset(made->inputs);
    }
    // Binding makes the caged layer one that also has a base blend and a residual sent. Tests load
    // again afterwards, so that the model knows the new layer.
    void bindToPoseLayer() {
        constexpr int kPose = 8;
        document.state.layers.insertLayer(
            std::make_unique<PoseLayerNode>(LayerFields{.id = kPose, .width = 40, .height = 40}), {}, 0);
        ASSERT_TRUE(document.state.part<PoseBindings>().bind(kCaged, kPose));
    }
    bool run(bool force = false) { return uploader.run(model->model(), force); }
    // Without the mark a run returns before it looks at any layer, and a false result would prove
    // nothing.
    bool runAfterChange() {
        uploader.markDirty();
        return run();
    }
    // Reads the cage as the engine has it, whoever moved it: four points, two floats each.
    std::vector<QPointF> cageInEngine(int layer = kCaged) {
        std::vector<float> deltas(8);
        EXPECT_TRUE(builtEngine().engine.Live_RigCage(model->model(), layer, deltas.data(), 4));
        return pointsOf(deltas);
    }

    std::unique_ptr<LiveModelSession> model;
    LiveInputUploader uploader{builtEngine().core, builtEngine().engine, document.state};
};

PhysicsNode nodeInTheMiddle() {
    PhysicsNode node;
    node.point = {20, 20};
    return node;
}

const std::vector<QPointF> kMoved(4, QPointF(5, 0));
const std::vector<QPointF> kAtRest(4);

}  // namespace

TEST(LiveInputUploader, SendsOnlyWhatTheModelDoesNotKnow) {
    Upload upload;
    // Loading leaves the uploader dirty, so this run does compare every layer; false means that it
    // found no difference.
    EXPECT_FALSE(upload.run()) << "all of it is in the file";
    EXPECT_FALSE(upload.run(true));

    LayerLookNotifiers& looks = upload.document.state.layers.looks();
    const std::function<void()> edits[] = {
        [&] { upload.document.moveCage({5, 0}); },          [&] { looks.offsetOf(kCaged).set({3, 0}); },
        [&] { looks.opacityOf(kCaged, 1).set(0.5); },       [&] { looks.flagOf(kCaged, true).set(false); },
        [&] { looks.clipTargetsOf(kCaged).set({kCaged}); },
    };
    for (const auto& edit : edits) {
        edit();
        // The first pass sends the edit, and the second, just as thorough, finds it in the record.
        // The index of the edit is printed on failure.
        EXPECT_TRUE(upload.runAfterChange()) << &edit - edits;
        EXPECT_FALSE(upload.runAfterChange()) << &edit - edits;
    }
    EXPECT_EQ(upload.cageInEngine(), kMoved);
    upload.model->updateNow(0);
    EXPECT_FLOAT_EQ(upload.model->layerOpacity(kCaged).value(), 0.5);

    // All five edits are part of the new model's inputs, so none of them is sent again.
    upload.load();
    EXPECT_FALSE(upload.run()) << "the next file has it all";
}

TEST(LiveInputUploader, PlacesALayerWhosePictureIsCoarse) {
    Upload upload;
    // The picture is coarser by 2 across and by 4 down, so a mix-up of the two directions would
    // show.
    upload.pixels.put(kCaged, QByteArray(4 * 20 * 10, '\0'), 20, 10);  // of 40 x 40
    upload.load();
    EXPECT_FALSE(upload.run()) << "all of it is in the file";
    LayerNode& layer = *upload.document.state.layers.layerNodeById(kCaged);
    // The first scale is the one that the layer has already. The second has to be sent, and the
    // engine must still report the layer's own scale both ways, free of the picture's.
    for (const double scale : {1.0, 3.0}) {
        layer.scale = scale;
        upload.runAfterChange();
        upload.model->updateNow(0);
        float affine[6];
        builtEngine().core.Core_LayerTransform(upload.model->model(), kCaged, affine);
        EXPECT_FLOAT_EQ(affine[0], scale);
        EXPECT_FLOAT_EQ(affine[4], scale);
    }
}

TEST(LiveInputUploader, LooksAroundByItselfWithEachThirtiethRun) {
    Upload upload;
    // Uses up the mark that loading left and starts the count at 0, so the runs below are the
    // first to the thirtieth after it.
    upload.run();
    upload.document.moveCage({5, 0});  // and nobody tells
    for (int run = 1; run < 30; ++run) EXPECT_FALSE(upload.run()) << run;
    EXPECT_TRUE(upload.run());
}

TEST(LiveInputUploader, HoldsACageWhileItIsDragged) {
    Upload upload;
    upload.run();
    auto& gesture = upload.document.state.part<CanvasGesture>().active;
    auto& open = upload.document.state.part<CanvasGesture>().openLayer;
    gesture.set(true);
    upload.document.state.part<CanvasGesture>().grabbedLayer = kCaged;
    // The document moves before the uploader has seen the grab. The lead must come from the deltas
    // of the run before, 0, or the hold would cancel this step.
    upload.document.moveCage({5, 0});
    EXPECT_TRUE(upload.runAfterChange());
    EXPECT_TRUE(upload.uploader.isInHand(kCaged));
    // Plays another driver that sets the cage to rest; the hold has to win over it.
    builtEngine().engine.Live_SetAuthoredCage(upload.model->model(), kCaged, std::vector<float>(8).data(), 4);
    EXPECT_EQ(upload.cageInEngine(), kMoved) << "whatever else drives it";

    // Opened before the gesture ends, so that there is no pass in which neither keeps the layer in
    // hand.
    open.set(kCaged);
    gesture.set(false);
    upload.runAfterChange();
    EXPECT_EQ(upload.cageInEngine(), kMoved) << "the edit goes on";
    // Now nothing keeps it. The pass lifts the hold and sends the same shape as the layer's own,
    // so the cage does not jump.
    open.set(std::nullopt);
    EXPECT_TRUE(upload.runAfterChange());
    EXPECT_FALSE(upload.uploader.isInHand(kCaged));
    EXPECT_EQ(upload.cageInEngine(), kMoved) << "and is the layer's own now";

    // A gesture is active but has grabbed no layer, so a cage that moves along with it is sent as
    // an ordinary shape.
    upload.document.state.part<CanvasGesture>().grabbedLayer.reset();
    gesture.set(true);
    upload.document.moveCage({8, 0});
    upload.runAfterChange();
    EXPECT_FALSE(upload.uploader.isInHand(kCaged)) << "a joint is dragged";
}

TEST(LiveInputUploader, HoldsWhatWasGrabbedWhereAClipHadMovedIt) {
    Upload upload;
    upload.run();
    // Sets the cage behind the uploader's back, so the model is ahead of the document.
    const auto clipMovesTo = [&](float x) {
        std::vector<float> deltas;
        for (int i = 0; i < 4; ++i) deltas.insert(deltas.end(), {x, 0});
        builtEngine().engine.Live_SetAuthoredCage(upload.model->model(), kCaged, deltas.data(), 4);
    };
    clipMovesTo(8);
    auto& gesture = upload.document.state.part<CanvasGesture>();
    gesture.grabbedLayer = kCaged;
    gesture.active.set(true);
    // The document is at 0 and the model at 8, so the lead is 8 and the hold is sent at 8.
    upload.runAfterChange();
    // The clip plays on to 9, but the lead was taken once and the cage stays at 8.
    clipMovesTo(9);
    EXPECT_EQ(upload.cageInEngine(), std::vector<QPointF>(4, QPointF(8, 0)));
    // The drag of 5 is added to the lead of 8, which gives 13.
    upload.document.moveCage({5, 0});
    upload.runAfterChange();
    EXPECT_EQ(upload.cageInEngine(), std::vector<QPointF>(4, QPointF(13, 0))) << "it stays under the pointer";
}

TEST(LiveInputUploader, SendsWhatTheArtistMadeOfALayerThatRidesOnAnother) {
    Upload upload;
    upload.bindToPoseLayer();
    DocumentState& document = upload.document.state;
    auto& cages = upload.document.cages();
    cages.followRig(upload.document.cageId(kCaged), kMoved);  // by the pose
    upload.load();
    // The record has no residual yet, so this pass sends an empty one. Without it the next check
    // would see that call instead of silence.
    upload.run();  // clears what the layer may depart by
    EXPECT_FALSE(upload.runAfterChange());
    cages.setOwnDeltas(upload.document.cageId(kCaged), kMoved);
    EXPECT_TRUE(upload.runAfterChange());

    auto& registry = document.part<PoseLayerRegistry>();
    // A first blend of 0 is what the model is taken to have. After 0.4 was sent, the same value is
    // silent and the way back to 0 is not.
    const struct {
        double blend;
        bool sent;
    } steps[] = {{0, false}, {0.4, true}, {0.4, false}, {0, true}};
    for (const auto& step : steps) {
        registry.setBaseBlend(kCaged, step.blend);
        EXPECT_EQ(upload.runAfterChange(), step.sent) << step.blend;
    }
    registry.setResidual(kCaged, kMoved);
    EXPECT_TRUE(upload.runAfterChange());
    registry.markChanged(kCaged);
    EXPECT_TRUE(upload.runAfterChange());
}

TEST(LiveInputUploader, LeavesALayerThatRidesOnAnotherToItsEyeKeyframes) {
    Upload upload;
    upload.bindToPoseLayer();
    DocumentState& document = upload.document.state;
    document.part<EyeKeyframeStore>().add(kCaged, {.gaze = {1, 0}, .deltas = kMoved});
    document.part<EyeQueries>().setStance(kCaged, EyeStance::posed);
    upload.load();
    upload.run();
    // The gaze goes straight to the engine, past the uploader. The cage follows it only if the run
    // above left it to the eye keyframes and sent no shape over them.
    builtEngine().core.Core_SetGaze(upload.model->model(), 1, 0);
    upload.model->updateNow(0);
    EXPECT_EQ(upload.cageInEngine(), kMoved);
}

TEST(LiveInputUploader, PutsTheGazeOnTopOfAnExpressionUnlessATrainedFacePerforms) {
    Upload upload;
    DocumentState& document = upload.document.state;
    for (const double gaze : {0.0, 1.0})
        document.part<EyeKeyframeStore>().add(kCaged, {.gaze = {gaze, 0}, .deltas = gaze ? kMoved : kAtRest});
    // The expression moves along y and the gaze along x, so the result shows which of the two took
    // part.
    upload.document.cages().setOwnDeltas(upload.document.cageId(kCaged), std::vector<QPointF>(4, {0, 3}));
    document.part<EyeQueries>().setStance(kCaged, EyeStance::worn);
    document.part<EyeQueries>().perform(kCaged, {.gaze = {1, 0}});
    upload.load();
    // No mark is needed: followTrainedFace() sets it when the value changes. The second false
    // checks that the expression comes back after the trained face, with (5, 3) again in place of
    // (5, 0).
    for (const bool isTrained : {false, true, false}) {
        upload.uploader.followTrainedFace(isTrained);
        upload.run();
        upload.model->updateNow(0);
        EXPECT_EQ(upload.cageInEngine(), std::vector<QPointF>(4, {5, isTrained ? 0 : 3})) << isTrained;
    }
}

TEST(LiveInputUploader, OffersRefusedPhysicsAgain) {
    Upload upload;
    upload.run();
    auto& physics = upload.document.state.part<PhysicsModelStore>();
    const auto run = [&] {
        upload.uploader.markPhysicsDirty();
        return upload.run();
    };
    const auto nodesInEngine = [&](int layer) {
        return builtEngine().engine.Live_PhysicsNodes(upload.model->model(), layer, nullptr, 0);
    };
    // The document has physics for this layer but no such layer, so the engine refuses the record.
    constexpr int kNew = 9;  // not in the model yet
    for (const int layer : {kCaged, kNew})
        physics.update(layer, [&](PhysicsModel& model) {
            model.layerId = layer;
            model.addNode(nodeInTheMiddle());
        });
    // True on account of the caged layer alone.
    EXPECT_TRUE(run());
    EXPECT_EQ(nodesInEngine(kCaged), 1);
    // The caged layer's bytes are unchanged and the other record is offered and refused once more;
    // a refusal does not count as sent.
    EXPECT_FALSE(run());

    upload.document.state.layers.insertLayer(
        std::make_unique<ImageLayer>(LayerFields{.id = kNew, .width = 40, .height = 40}, true), {}, 0);
    // Taken out before loading, so that the new model has the layer but not its physics and the
    // record must come through the uploader.
    physics.set(kNew, std::nullopt);
    upload.load();
    physics.update(kNew, [&](PhysicsModel& model) {
        model.layerId = kNew;
        model.addNode(nodeInTheMiddle());
    });
    EXPECT_TRUE(run());
    EXPECT_EQ(nodesInEngine(kNew), 1);

    // The layer has no physics model now, yet the record of what was sent still leads the uploader
    // to it, and the engine is told to drop the node.
    physics.set(kCaged, std::nullopt);
    EXPECT_TRUE(run());
    EXPECT_EQ(nodesInEngine(kCaged), 0);
}

}  // namespace quillo
