/*
 * Runs the controller on a small rig held in memory and reads back what its calls leave in the
 * stores. A test puts cages and shapes onto the layers, keys or applies keyframes through the
 * controller, then checks keyframes, directions, deltas and the undo list that they share through
 * one document. Undo and redo go through the session's command stack, so the number and order of
 * steps matter as much as the values. The tests at the end call the mirroring of deltas, the hull
 * of directions and the manual head pose directly.
 */
#include "app/rig/poses/pose_eye_controller.h"

#include <functional>
#include <numbers>

#include <QLineF>
#include <gmock/gmock.h>

#include "app/document/commands/layer_changes.h"
#include "app/document/commands/layer_look_command.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/poses/direction_hull.h"
#include "app/rig/poses/mirror_cage_deltas.h"
#include "app/tracker/drive/live_drive.h"

namespace quillo {

using testing::ElementsAre;
using Points = std::vector<QPointF>;

namespace {

// Tests that need a further layer give it the id 4, so a new constant here should not take that
// number.
constexpr int kHead = 1, kFace = 2, kEye = 3;

/// A pose layer with a square cage that the face rides on, and an eye.
struct HeadRig : TestEditingSession {
    // References into the session's own parts: what a test puts here directly is what the
    // controller sees, but it passes no undo command.
    MeshStore& cages = document.part<MeshStore>();
    PoseKeyframeStore& poses = document.part<PoseKeyframeStore>();
    EyeKeyframeStore& eyes = document.part<EyeKeyframeStore>();
    PoseEyeController& controller = context.part<PoseEyeController>();

    HeadRig() {
        add(std::make_unique<PoseLayerNode>(LayerFields{.id = kHead, .width = 100, .height = 100}));
        for (const int layer : {kFace, kEye})
            add(std::make_unique<ImageLayer>(LayerFields{.id = layer, .width = 100, .height = 100, .opacity = 0.5}));
        // The head has a cage of its own, too. The eye is bound to nothing, so a pose of the head
        // does not carry it unless a test binds it.
        for (const int layer : {kHead, kFace, kEye}) putCage(layer);
        document.part<PoseBindings>().bind(kFace, kHead);
    }
    // The corners run round the square from the origin, with the middle at (50, 50). Expected
    // deltas below depend on this order: point 0 faces point 1 across the vertical axis.
    void putCage(int layer, Points points = {{0, 0}, {100, 0}, {100, 100}, {0, 100}}) {
        // Taking the old cage away first keeps one cage on the layer, which firstCageOfLayer()
        // then finds.
        cages.removeCagesOfLayer(layer);
        cages.putCage(Cage(QStringLiteral("c%1").arg(layer), layer, std::move(points), {}, {}, {}));
    }
    /// By hand, so that the first point stands there.
    void shape(int layer, QPointF first) {
        // The layer must have a cage, and one of four points: the change below is made for four.
        const Cage& cage = *cages.firstCageOfLayer(layer);
        Points change(4);
        // Shaping adds a change, so what the point has already is taken off. From (5, 2), asking
        // for (20, 0) gives a change of (15, -2); the other three points stay.
        change[0] = first - cage.controlDeltas()[0];
        shapeByHand(document, layer, change);
    }
    QPointF firstDelta(int layer) { return cages.firstCageOfLayer(layer)->controlDeltas()[0]; }
    std::vector<QString> poseNames() {
        std::vector<QString> names;
        // Reads the name without a check, so it is meant for keyframes added through the
        // controller, which names those that come without one.
        for (const auto& keyframe : poses.keyframesOf(kHead)) names.push_back(*keyframe.name);
        return names;
    }
};

TEST(PoseEyeController, KeysATurnAndItsMirrorImageAndTakesBothBack) {
    HeadRig rig;
    // Nothing is selected and nothing was worked on yet, so this is the first pose layer of the
    // document.
    EXPECT_EQ(rig.controller.currentPoseLayer(), kHead);
    ASSERT_TRUE(rig.controller.addPoseKeyframe(kHead, {0, 0}, QStringLiteral("Front"), 0));
    rig.shape(kHead, {5, 2});
    auto& byHand = rig.document.part<LooksByHand>();
    // Marks the opacity of 0.5 as the artist's own. A pose takes just such looks, and the mirrored
    // one must have it as well.
    byHand.add(kFace, byHand.newSwitches({LayerLook::opacity}));
    ASSERT_TRUE(rig.controller.addPoseKeyframe(kHead, {-0.5, 0.1}, std::nullopt, 10));
    EXPECT_FALSE(rig.controller.addPoseKeyframe(kHead, {-0.5, 0.12}, std::nullopt, 0)) << "one is there already";
    ASSERT_TRUE(rig.controller.mirrorPoseKeyframe(kHead));
    EXPECT_THAT(rig.poseNames(), ElementsAre("Front", "Pose 2", "Mirror of Pose 2"));

    const PoseKeyframe& mirrored = rig.poses.keyframesOf(kHead).back();
    // Yaw 0.5 outweighs pitch 0.1, so the pose is mirrored left to right: yaw and roll change
    // their signs and the pitch stays.
    EXPECT_EQ(mirrored.dir, QPointF(0.5, 0.1));
    EXPECT_EQ(mirrored.roll, -10);
    // Point 0 had (5, 2). Its partner across the middle is point 1, which gets it with x turned
    // round.
    EXPECT_EQ(mirrored.deltas, (Points{{0, 0}, {-5, 2}, {0, 0}, {0, 0}}));
    EXPECT_EQ(mirrored.appearance.opacity.valueOr(kFace, 1), 0.5);
    EXPECT_EQ(rig.controller.selectedPoseKeyframe(), 2);
    // The mirror image at (0.5, 0.1) is selected now. Mirrored again it would land at (-0.5, 0.1),
    // where "Pose 2" stands.
    EXPECT_FALSE(rig.controller.mirrorPoseKeyframe(kHead)) << "its mirror image is where it came from";

    // Two poses and one mirror image. The refused calls left no step, else the undos below would
    // take back the wrong thing.
    EXPECT_EQ(rig.commands.undoList().size(), 3u);
    rig.commands.undo();
    EXPECT_FALSE(rig.controller.selectedPoseKeyframe()) << "no other one";
    rig.commands.undo();
    EXPECT_THAT(rig.poseNames(), ElementsAre("Front"));
    rig.commands.redo();
    EXPECT_THAT(rig.poseNames(), ElementsAre("Front", "Pose 2"));
}

TEST(PoseEyeController, UndoOfAPoseLeavesAPerformersHeadWhereItIs) {
    HeadRig rig;
    auto& directions = rig.document.part<PoseDirectionState>();
    // Stands for a performer who has the head. Undo and redo may then change the keyframes but
    // must not turn the layer.
    rig.context.part<LiveDriveTakers>().isHeadDriven = true;
    ASSERT_TRUE(rig.controller.addPoseKeyframe(kHead, {0.5, 0}, std::nullopt, 0));
    const PoseDirection performed{{0, 0.5}, 10};
    // Differs from the pose's own direction, so a turn by undo or redo would show.
    directions.set(kHead, performed);
    rig.commands.undo();
    EXPECT_EQ(*directions.find(kHead), performed);
    rig.commands.redo();
    EXPECT_EQ(*directions.find(kHead), performed);
}

TEST(PoseEyeController, KeepsOnlyLooksThatWereSwitchedByHand) {
    HeadRig rig;
    // Gives a pointer, which is null when the pose holds nothing about visibility. Checking the
    // pointer asks whether it was kept, checking what it points to asks whether the layer is
    // shown.
    const auto visibleIn = [&](int pose) { return rig.poses.keyframesOf(kHead)[pose].appearance.visibility.get(kFace); };
    const auto show = [&](bool visible) {
        // A command on the undo stack counts as a switch by hand; setLayerLook() further down
        // changes the layer without one and does not count.
        rig.commands.push(std::make_unique<LayerLookCommand>(rig.document, kFace, LayerLookValues{.visible = visible}));
    };
    rig.controller.addPoseKeyframe(kHead, {0, 0}, std::nullopt, 0);
    setLayerLook(rig.document, kFace, {.visible = false});  // an expression
    rig.controller.addPoseKeyframe(kHead, {0.5, 0}, std::nullopt, 0);
    EXPECT_FALSE(visibleIn(1));
    // Shows the layer again, so that the command that follows has something to change.
    setLayerLook(rig.document, kFace, {.visible = true});

    show(false);
    rig.controller.updatePoseKeyframe(kHead, {0.5, 0}, 0);
    ASSERT_TRUE(visibleIn(1));
    // Takes back the update and not the switch, which is the step before it. The switch must be
    // there for the next update to take.
    rig.commands.undo();
    rig.controller.updatePoseKeyframe(kHead, {0.5, 0}, 0);
    ASSERT_TRUE(visibleIn(1)) << "it is by hand again after undo";
    rig.controller.applyPoseKeyframe(kHead, 0);
    // Belongs to pose 0, which is up at this moment. No update of pose 0 follows, so neither pose
    // may end up with it.
    show(true);
    rig.controller.applyPoseKeyframe(kHead, 1);
    rig.controller.updatePoseKeyframe(kHead, {0.5, 0}, 0);
    EXPECT_FALSE(*visibleIn(1)) << "it was switched for another pose";

    // Far enough from 0.5 to be a place of its own, but next to that pose. It keeps an entry for
    // the face because its neighbour has one.
    rig.controller.addPoseKeyframe(kHead, {0.6, 0}, std::nullopt, 0);
    ASSERT_TRUE(visibleIn(2)) << "as the pose beside it shows the layer";
    EXPECT_FALSE(*visibleIn(2));
    EXPECT_FALSE(visibleIn(0));
}

// Follows one switch through undo, through a change of poses and through turns. What decides is
// whether the switch still stands and whether another pose has come up since.
TEST(PoseEyeController, TakesLooksThatWereSwitchedSinceThePoseCameUp) {
    HeadRig rig;
    const auto visibleIn = [&](int pose) {
        return rig.poses.keyframesOf(kHead)[pose].appearance.visibility.get(kFace);
    };
    const auto hide = [&] {
        rig.commands.push(std::make_unique<LayerLookCommand>(rig.document, kFace, LayerLookValues{.visible = false}));
    };
    const auto update = [&](QPointF head) { rig.controller.updatePoseKeyframe(kHead, head, 0); };
    rig.controller.addPoseKeyframe(kHead, {0, 0}, std::nullopt, 0);
    rig.controller.addPoseKeyframe(kHead, {0.5, 0}, std::nullopt, 0);

    rig.controller.applyPoseKeyframe(kHead, 0);
    hide();
    rig.controller.applyPoseKeyframe(kHead, 1);
    // Looking at a pose recorded no step, so this takes back the hiding that was done at pose 0.
    rig.commands.undo();
    update({0.5, 0});
    EXPECT_FALSE(visibleIn(1)) << "what was taken back is no switch";
    hide();
    update({0.5, 0});
    EXPECT_TRUE(visibleIn(1));
    // The first undo takes back the update, the second the hiding. The update after them finds no
    // switch to keep.
    rig.commands.undo();
    rig.commands.undo();
    update({0.5, 0});
    EXPECT_FALSE(visibleIn(1));

    rig.controller.applyPoseKeyframe(kHead, 0);
    hide();
    // The head leaves pose 0 and returns, but stops short of the pose at 0.5. The hiding thus
    // still belongs to pose 0.
    for (const double yaw : {0.02, 0.2, 0.01}) rig.controller.driveHeadDirection(kHead, {yaw, 0}, 0);
    update({0.01, 0});
    ASSERT_TRUE(visibleIn(0)) << "no other pose came up";
    EXPECT_FALSE(*visibleIn(0));
}

TEST(PoseEyeController, TakesLooksThatWereSwitchedBeforeAnotherHeadGotAPose) {
    for (const bool ridesOnBoth : {false, true}) {
        HeadRig rig;
        constexpr int kBody = 4;
        rig.add(std::make_unique<PoseLayerNode>(LayerFields{.id = kBody, .width = 100, .height = 100}));
        rig.putCage(kBody);
        // In the first round the hidden layer rides on the body alone. In the second it rides on
        // the head as well, whose new pose takes the same switch first and must not use it up for
        // the body.
        rig.document.part<PoseBindings>().bind(ridesOnBoth ? kFace : kEye, kBody);
        for (const int layer : {kHead, kBody}) rig.controller.addPoseKeyframe(layer, {0, 0}, std::nullopt, 0);
        const int hidden = ridesOnBoth ? kFace : kEye;
        rig.commands.push(std::make_unique<LayerLookCommand>(rig.document, hidden, LayerLookValues{.visible = false}));
        rig.controller.addPoseKeyframe(kHead, {0.5, 0}, std::nullopt, 0);
        rig.controller.applyPoseKeyframe(kHead, 0);
        rig.controller.addPoseKeyframe(kBody, {0.5, 0}, std::nullopt, 0);
        const bool* const visible = rig.poses.keyframesOf(kBody)[1].appearance.visibility.get(hidden);
        ASSERT_TRUE(visible);
        EXPECT_FALSE(*visible);
    }
}

// The selection is kept by the keyframe's id, not by its place. It goes when the keyframe goes,
// returns with it, and follows it when the places shift.
TEST(PoseEyeController, UndoSelectsNoOtherPose) {
    HeadRig rig;
    for (const double yaw : {0.0, 0.5, -0.5}) rig.controller.addPoseKeyframe(kHead, {yaw, 0}, std::nullopt, 0);
    rig.controller.applyPoseKeyframe(kHead, 0);
    rig.controller.driveHeadDirection(kHead, {0, 0.5}, 0);
    rig.controller.addPoseKeyframe(kHead, {0, 0.5}, std::nullopt, 0);
    rig.commands.undo();
    EXPECT_FALSE(rig.controller.selectedPoseKeyframe());
    // With no keyframe selected there is nothing to take anew, so the update is refused.
    EXPECT_FALSE(rig.controller.updatePoseKeyframe(kHead, {0, 0.5}, 0));
    rig.commands.redo();
    EXPECT_EQ(rig.controller.selectedPoseKeyframe(), 3);

    // What was at 1 moves to 0 and is chosen there. Undo puts the deleted one back in front, and
    // the same keyframe is at 1 again.
    rig.controller.deletePoseKeyframe(kHead, 0);
    rig.controller.applyPoseKeyframe(kHead, 0);
    rig.commands.undo();
    EXPECT_EQ(rig.controller.selectedPoseKeyframe(), 1) << "the same one in another place";

    rig.document.part<PoseLayerRegistry>().setResidual(kHead, Points(4, QPointF(5, 0)));
    rig.controller.driveHeadDirection(kHead, {0.9, 0}, 0);  // a step: what was sculpted has gone
    rig.controller.addPoseKeyframe(kHead, {0.9, 0}, std::nullopt, 0);
    // One undo for the new pose and one for the turn that lost the sculpted shape.
    for (int i = 0; i < 2; ++i) rig.commands.undo();
    EXPECT_EQ(rig.controller.selectedPoseKeyframe(), 1);
    for (int i = 0; i < 2; ++i) rig.commands.redo();
    // Four keyframes were there before, so the new one is at 4.
    EXPECT_EQ(rig.controller.selectedPoseKeyframe(), 4);
}

TEST(PoseEyeController, TurnsALayerAsThePadsStandOnceItHasAPoseOrComesBack) {
    HeadRig rig;
    const auto& directions = rig.document.part<PoseDirectionState>();
    const auto turnPads = [&](double yaw) {
        // Turns the pads alone; the controller drives no layer here. A yaw of 0.5 is 30 degrees
        // and is passed on in radians.
        rig.context.part<ManualHeadPose>().setHeadPose({}, {.yaw = yaw * kDirectionRadians});
    };
    turnPads(0.5);
    EXPECT_FALSE(rig.controller.driveHeadDirection(kHead, {0.5, 0}, 0));
    EXPECT_EQ(directions.find(kHead), nullptr);
    // Goes straight to the store. The layer that was refused above turns as soon as it has a pose
    // that fits its cage.
    rig.poses.add(kHead, {.deltas = Points(4)});
    ASSERT_TRUE(directions.find(kHead));
    EXPECT_EQ(*directions.find(kHead), (PoseDirection{{0.5, 0}, 0}));

    rig.document.part<LayerChanges>().removed.notify(kHead);
    rig.cages.removeCagesOfLayer(kHead);
    // The pads move while the layer is away, so on its return it takes their direction, 0, and not
    // its old 0.5.
    turnPads(0);
    rig.putCage(kHead);
    EXPECT_EQ(*directions.find(kHead), PoseDirection());

    turnPads(0.25);  // another head
    // The pads stand at 0.25 and the layer at 0. If they haven't moved since the layer went, it
    // keeps its 0; when the phone moves them to 0.5 in between, it goes along.
    for (const bool byPhone : {false, true}) {
        rig.document.part<LayerChanges>().removed.notify(kHead);
        if (byPhone) rig.controller.followHead(QPointF(0.5, 0), 0, std::nullopt);
        rig.putCage(kHead);
        EXPECT_EQ(directions.find(kHead)->direction.x(), byPhone ? 0.5 : 0) << "as it was, unless a phone turned all";
    }
    turnPads(0.25);

    auto& eyes = rig.document.part<EyeQueries>();
    // A query is the head first, then the gaze. Both differ from the pads here, so it shows whose
    // values the layer has when it returns.
    eyes.perform(kFace, {{0.5, 0}, {1, 0}});
    eyes.setStance(kFace, EyeStance::posed);
    rig.document.part<LayerChanges>().removed.notify(kFace);
    rig.document.part<EyeKeyframeStore>().add(kFace, {.deltas = Points(4, {3, 0})});
    EXPECT_EQ(eyes.shownQueryOf(kFace), (EyeQuery{{0.25, 0}, {}})) << "nobody performs any more when it comes back";

    turnPads(0.5);
    constexpr int kCopy = 4;
    rig.putCage(kCopy);
    // This layer was never turned or deleted. Getting its first pose is enough to turn it to the
    // pads.
    rig.poses.add(kCopy, {.deltas = Points(4)});
    EXPECT_EQ(*directions.find(kCopy), (PoseDirection{{0.5, 0}, 0}));
}

TEST(PoseEyeController, UndoTurnsThePadsToWhereAPhoneHadTheHead) {
    HeadRig rig;
    constexpr int kOther = 4;  // a head without poses, which nobody turns
    rig.add(std::make_unique<PoseLayerNode>(LayerFields{.id = kOther, .width = 100, .height = 100}));
    rig.putCage(kOther);
    rig.putCage(kHead);
    for (const double yaw : {0.0, 0.5}) rig.poses.add(kHead, {.dir = {yaw, 0}, .deltas = Points(4)});
    rig.controller.followHead(QPointF(0.5, 0), 0, std::nullopt);
    // Puts the layer where the phone has the head, because followHead() moves the pads but leaves
    // turning the layer to whoever drives it.
    rig.document.part<PoseDirectionState>().set(kHead, {{0.5, 0}, 0});
    rig.shape(kHead, {5, 0});
    // The shape of 5 is in no keyframe, so this turn is an undo step. Undo must bring back the
    // pads along with the layer.
    rig.controller.applyPoseKeyframe(kHead, 0);
    rig.commands.undo();
    EXPECT_NEAR(rig.context.part<ManualHeadPose>().angles().yaw, 0.5 * kDirectionRadians, 1e-6);
}

TEST(PoseEyeController, ALayerStandsInThePoseThatTookItsShape) {
    HeadRig rig;
    const auto& directions = rig.document.part<PoseDirectionState>();
    rig.controller.addPoseKeyframe(kHead, {}, std::nullopt, 0);
    rig.controller.driveHeadDirection(kHead, {}, 30);
    // The pads stand elsewhere, as without "Drive" or while another head is turned.
    const std::function<void(QPointF)> takes[] = {
        [&](QPointF head) { rig.controller.addPoseKeyframe(kHead, head, std::nullopt, 0); },
        [&](QPointF head) { rig.controller.updatePoseKeyframe(kHead, head, 0); }};
    // The second round begins where the redo of the first one left off: adding goes from 0 to 0.3,
    // updating from 0.3 to 0.6.
    for (const auto& take : takes) {
        // Both calls pass a roll of 0, yet the layer is expected to keep the 30 degrees it stood
        // at.
        const PoseDirection before = *directions.find(kHead), after{{before.direction.x() + 0.3, 0}, 30};
        take(after.direction);
        EXPECT_EQ(*directions.find(kHead), after) << "with its own tilt";
        rig.commands.undo();
        EXPECT_EQ(*directions.find(kHead), before);
        rig.commands.redo();
        EXPECT_EQ(*directions.find(kHead), after);
    }
}

TEST(PoseEyeController, APoseThatWasChosenOnOneHeadIsNoneOfAnother) {
    constexpr int kBody = 4;
    HeadRig rig;
    rig.add(std::make_unique<PoseLayerNode>(LayerFields{.id = kBody, .width = 100, .height = 100}));
    rig.putCage(kBody);
    // The head comes last and so is the one worked on. Both layers have a keyframe at 0, so a
    // selection carried over to the body would look valid.
    for (const int layer : {kBody, kHead}) rig.controller.addPoseKeyframe(layer, {}, std::nullopt, 0);
    EXPECT_EQ(rig.controller.selectedPoseKeyframe(), 0);
    rig.document.selection.select(kBody);
    EXPECT_EQ(rig.controller.selectedPoseKeyframe(), std::nullopt);
}

TEST(PoseEyeController, RefusesAnUpdateOntoAnotherPose) {
    HeadRig rig;
    rig.controller.addPoseKeyframe(kHead, {0.5, 0}, std::nullopt, 0);
    rig.controller.addPoseKeyframe(kHead, {-0.5, 0}, std::nullopt, 0);
    // The keyframe at -0.5 is selected, and 0.49 is too near the other one. Its own place does not
    // count against it, so the next update is fine.
    EXPECT_FALSE(rig.controller.updatePoseKeyframe(kHead, {0.49, 0}, 0));
    EXPECT_TRUE(rig.controller.updatePoseKeyframe(kHead, {-0.49, 0}, 0));
    // Put into the store directly, because the controller would refuse a pose this near to
    // another. An update that does not move the selected keyframe must work even so.
    PoseKeyframe twin{.dir = {-0.48, 0}, .deltas = Points(4)};
    rig.poses.add(kHead, twin);
    EXPECT_TRUE(rig.controller.updatePoseKeyframe(kHead, {-0.49, 0}, 0)) << "it stays where it is";
}

TEST(PoseEyeController, PutsKeyframesOntoTheCageUnlessItIsAnother) {
    HeadRig rig;
    rig.shape(kHead, {5, 2});
    rig.controller.addPoseKeyframe(kHead, {0.5, 0}, std::nullopt, 30);
    // Something sculpted on the layer that rides along; applying the head's pose has to clear it
    // as well.
    rig.document.part<PoseLayerRegistry>().setResidual(kFace, Points(4, {1, 1}));
    EXPECT_TRUE(rig.controller.applyPoseKeyframe(kHead, 0).applied);
    const double c = std::cos(std::numbers::pi / 6), s = std::sin(std::numbers::pi / 6);
    // The first corner rests at (0, 0) and is shaped by (5, 2). Seen from the middle (50, 50) that
    // is (-45, -48); turned by 30 degrees it ends up near (35.03, -14.07), which is also its
    // delta.
    const QPointF corner(-45, -48);  // from the middle of the cage
    const QPointF tilted(50 + c * corner.x() - s * corner.y(), 50 + s * corner.x() + c * corner.y());
    EXPECT_LT(QLineF(rig.firstDelta(kHead), tilted).length(), 1e-3);
    EXPECT_EQ(rig.document.part<PoseDirectionState>().find(kHead)->roll, 30);
    rig.controller.updatePoseKeyframe(kHead, {0.5, 0}, 30);
    EXPECT_LT(QLineF(rig.poses.keyframesOf(kHead)[0].deltas[0], {5, 2}).length(), 1e-3) << "the tilt is not in it";
    EXPECT_NEAR(rig.context.part<ManualHeadPose>().angles().yaw, kDirectionRadians / 2, 1e-12);
    EXPECT_FALSE(rig.document.part<PoseLayerRegistry>().residualOf(kFace));

    // Three points against the keyframe's four: the keyframe can't be put on, and the layer has no
    // pose left that fits, so it can't be driven either.
    rig.putCage(kHead, Points(3));
    const KeyframeApplyStatus status = rig.controller.applyPoseKeyframe(kHead, 0);
    EXPECT_FALSE(status.applied);
    ASSERT_TRUE(status.mismatch);
    EXPECT_EQ(status.mismatch->keyframePoints, 4);
    EXPECT_EQ(status.mismatch->cagePoints, 3);
    EXPECT_FALSE(rig.controller.driveHeadDirection(kHead, {0.1, 0}, 0));
}

TEST(PoseEyeController, GivesBackWhatWasSculptedAndTakenIntoNoKeyframe) {
    HeadRig rig;
    auto& registry = rig.document.part<PoseLayerRegistry>();
    const Points sculpted(4, {1, 1});
    const auto sculpt = [&] {
        registry.setResidual(kHead, sculpted);
        registry.setResidual(kFace, sculpted);
    };
    const auto expectSculpted = [&] {
        // The shape alone is not enough: it was made at the front, so the head has to be back
        // there, too.
        EXPECT_EQ(rig.document.part<PoseDirectionState>().find(kHead)->direction, QPointF());
        ASSERT_TRUE(registry.residualOf(kHead) && registry.residualOf(kFace));
        EXPECT_EQ(*registry.residualOf(kHead), sculpted);
        EXPECT_EQ(*registry.residualOf(kFace), sculpted);
    };
    rig.controller.addPoseKeyframe(kHead, {0, 0}, std::nullopt, 0);
    rig.shape(kHead, {5, 2});
    rig.controller.addPoseKeyframe(kHead, {0.5, 0}, std::nullopt, 0);
    rig.controller.applyPoseKeyframe(kHead, 0);
    // Another pose, a turn without a pose, and an update, which moves the shape into the keyframe.
    // In each case the residual goes, in one step that can be undone.
    const std::function<void()> losses[] = {
        [&] { rig.controller.applyPoseKeyframe(kHead, 1); },
        [&] { rig.controller.driveHeadDirection(kHead, {0.2, 0}, 0); },
        [&] { rig.controller.updatePoseKeyframe(kHead, {0, 0}, 0); },
    };
    for (const auto& lose : losses) {
        sculpt();
        // Counted after sculpting, which sets the registry directly. The undo at the end of a
        // round restores the start for the next.
        const std::size_t steps = rig.commands.undoList().size();
        lose();
        EXPECT_FALSE(registry.residualOf(kHead));
        ASSERT_EQ(rig.commands.undoList().size(), steps + 1);
        rig.commands.undo();
        expectSculpted();
    }
    registry.clear();
    const std::size_t steps = rig.commands.undoList().size();
    rig.controller.applyPoseKeyframe(kHead, 1);
    EXPECT_EQ(rig.commands.undoList().size(), steps) << "nothing is lost by looking at a pose";
}

TEST(PoseEyeController, EyesThatAreTheArtistsStayWhenATakeLetsGoOfTheHead) {
    HeadRig rig;
    rig.controller.addPoseKeyframe(kHead, {}, std::nullopt, 0);
    rig.controller.addEyeKeyframe(kEye, {}, {}, std::nullopt, 0);
    rig.controller.followHead(QPointF(0.5, 0), 0, QPointF(0.5, 0));
    rig.document.part<PoseDirectionState>().set(kHead, {{0.5, 0}, 0});
    auto& pads = rig.context.part<ManualHeadPose>();
    // From here the gaze is the artist's, while the head still stands where the phone had it.
    // Letting go must bring the head to the front and leave the gaze at 0.2.
    pads.setGaze(0.2, 0);
    pads.lookAhead();
    rig.controller.shapeAhead();
    EXPECT_EQ(*rig.document.part<PoseDirectionState>().find(kHead), PoseDirection());
    EXPECT_EQ(*rig.document.part<EyeQueries>().find(kEye), (EyeQuery{{}, {0.2, 0}}));
}

TEST(PoseEyeController, KeysEyesForHeadAndGaze) {
    HeadRig rig;
    rig.document.selection.select(kEye);
    EXPECT_EQ(rig.controller.currentEyeLayer(), kEye);
    rig.shape(kEye, {3, 0});
    // Here the gaze comes before the head, the other way round than in setHeadAndGaze() and in a
    // query.
    ASSERT_TRUE(rig.controller.addEyeKeyframe(kEye, {0.5, 0}, {}, std::nullopt, 0));
    // Head and gaze are both compared: 0.04 and 0.02 away is still the same place.
    EXPECT_FALSE(rig.controller.addEyeKeyframe(kEye, {0.52, 0}, {0.04, 0}, std::nullopt, 0));
    EXPECT_TRUE(rig.controller.mirrorEyeKeyframe(kEye));
    // The mirror image at -0.5 is selected now, and the first keyframe holds 0.5.
    EXPECT_FALSE(rig.controller.updateEyeKeyframe(kEye, {0.5, 0}, {}, 0)) << "the other one is there";
    EXPECT_TRUE(rig.controller.updateEyeKeyframe(kEye, {-1, 0}, {}, 0));
    EXPECT_EQ(rig.eyes.keyframesOf(kEye).back().gaze, QPointF(-1, 0));
    EXPECT_EQ(rig.commands.undoList().size(), 3u);

    rig.controller.setHeadAndGaze({0.1, 0.2}, {0.3, 0.4});
    EXPECT_EQ(rig.document.part<EyeQueries>().find(kEye)->gaze, QPointF(0.3, 0.4));
    // The face has no eye keyframes, so it gets no query.
    EXPECT_FALSE(rig.document.part<EyeQueries>().find(kFace));

    const QString first = rig.eyes.keyframesOf(kEye).front().id;
    EXPECT_TRUE(rig.controller.applyEyeKeyframe(kEye, first));
    EXPECT_TRUE(rig.controller.deleteEyeKeyframe(kEye, first));
    EXPECT_FALSE(rig.controller.selectedEyeKeyframe());
}

TEST(PoseEyeController, AnEyeKeyframeIsShownUnlessTheEyesStandThereAndWereShapedForIt) {
    HeadRig rig;
    auto& pads = rig.context.part<ManualHeadPose>();
    rig.controller.addEyeKeyframe(kEye, {}, {}, std::nullopt, 0);
    rig.shape(kEye, {3, 0});
    rig.controller.addEyeKeyframe(kEye, {1, 0}, {}, std::nullopt, 0);
    const QString ahead = rig.eyes.keyframesOf(kEye)[0].id;
    rig.shape(kEye, {5, 0});
    // The pads never left the front, but the eyes were shaped for the keyframe at gaze 1, which
    // was selected. Leaving the 5 there would offer it to the wrong keyframe.
    rig.controller.applyEyeKeyframe(kEye, ahead);  // where the pads stand, which drive no eyes
    EXPECT_NEAR(rig.firstDelta(kEye).x(), 0, 1e-6);

    rig.shape(kEye, {5, 0});
    rig.controller.clearSelectedEyeKeyframe();
    // Now the pads are away and the eyes themselves stand at the keyframe. The shape has to stay,
    // even with nothing selected.
    pads.setGaze(1, 0);
    rig.controller.applyEyeKeyframe(kEye, ahead);
    EXPECT_NEAR(rig.firstDelta(kEye).x(), 5, 1e-6) << "for \"Update\"";
    EXPECT_EQ(pads.gaze(), QPointF()) << "which takes it for where the eyes look";
}

TEST(PoseEyeController, TurnsEyesWithAPoseKeyframeUnlessTheArtistHasShapedThem) {
    HeadRig rig;
    rig.controller.addPoseKeyframe(kHead, {}, std::nullopt, 0);
    rig.controller.addEyeKeyframe(kEye, {}, {}, std::nullopt, 0);
    auto& queries = rig.document.part<EyeQueries>();
    // Shaped eyes come last, since the loop does not take the shape back.
    for (const auto& [isShaped, isTracked] : {std::pair(false, false), {false, true}, {true, false}}) {
        rig.context.part<LiveDriveTakers>().isGazeDriven = isTracked;
        if (isShaped) rig.shape(kEye, {3, 0});
        queries.set(kEye, {{0.5, 0}, {0.2, 0}});
        rig.controller.applyPoseKeyframe(kHead, 0);
        // The head part follows the pose to the front in all three cases. The gaze of 0.2 stays
        // unless it is tracked.
        EXPECT_EQ(*queries.find(kEye), (EyeQuery{{}, {isTracked ? 0 : 0.2, 0}}));
        EXPECT_EQ(queries.stanceOf(kEye), isShaped ? EyeStance::looking : EyeStance::posed);
        EXPECT_EQ(rig.firstDelta(kEye), QPointF(isShaped ? 3 : 0, 0));
    }
}

TEST(PoseEyeController, RelaxesInOneUndoStepUntilSomethingElseIsEdited) {
    HeadRig rig;
    rig.shape(kHead, {10, 0});
    rig.controller.addPoseKeyframe(kHead, {0.5, 0}, std::nullopt, 0);
    rig.controller.applyPoseKeyframe(kHead, 0);
    const auto sculpted = [&] { return rig.document.part<PoseLayerRegistry>().departureOf(kHead).residual[0].x(); };
    // The keyframe holds 10, so 10 of these 20 are sculpted on top. That is the amount the slider
    // takes away from.
    rig.shape(kHead, {20, 0});
    const std::size_t steps = rig.commands.undoList().size();

    rig.controller.relax.begin();
    for (const double amount : {0.5, 1.0, 0.4}) {
        rig.controller.relax.set(amount);
        auto& directions = rig.document.part<PoseDirectionState>();
        const PoseDirection turned = *directions.find(kHead);
        // Turns the layer away and back during the drag. This must not count as an edit that ends
        // the relaxing.
        for (const PoseDirection& direction : {PoseDirection(), turned}) directions.set(kHead, direction);  // an autosave
    }
    rig.controller.relax.end();
    // The last amount counts, measured from the start: 10 less 40 percent is 6, and the yaw goes
    // from 0.5 to 0.3 in the same way.
    EXPECT_EQ(sculpted(), 6);
    EXPECT_NEAR(rig.document.part<PoseDirectionState>().find(kHead)->direction.x(), 0.3, 1e-12);
    EXPECT_EQ(rig.commands.undoList().size(), steps + 1);

    rig.controller.relax.begin();  // goes on from where the first drag began
    rig.controller.relax.set(0.1);
    rig.controller.relax.end();
    // 10 less 10 percent. Had it begun from the 6 that was left, it would be 5.4.
    EXPECT_EQ(sculpted(), 9);

    rig.commands.undo();
    EXPECT_EQ(sculpted(), 6);
    EXPECT_NEAR(rig.document.part<PoseDirectionState>().find(kHead)->direction.x(), 0.3, 1e-12)
        << "what the direction corrects comes back, too";
    // After an undo the slider starts anew from what is there, so 0.5 halves the 6 to 3.
    EXPECT_EQ(rig.controller.relax.amount(), 0);
    rig.controller.relax.begin();
    rig.controller.relax.set(0.5);
    EXPECT_EQ(sculpted(), 3);
    rig.controller.relax.set(0);
    EXPECT_EQ(sculpted(), 6) << "as before the drag";
}

TEST(MirrorCageDeltas, PairsPointsAcrossTheMiddle) {
    const Points points{{0, 0}, {10, 0}, {5, 3}, {0, 40}};
    // Mirrored, the points at x = 0 would land at 7.5 and the one at 10 at -2.5, too far from any
    // other. Each keeps its own delta with x turned round.
    const Points deltas{{1, 2}, {3, 4}, {5, 6}, {7, 8}};
    // The middle is at x = 3.75: only what has a partner near enough changes places.
    EXPECT_EQ(mirrorCageDeltas(points, deltas, MirrorAxis::vertical), (Points{{-1, 2}, {-3, 4}, {-5, 6}, {-7, 8}}));
    const Points square{{0, 0}, {10, 0}, {10, 10}, {0, 10}};
    // The middle is at x = 5, so points 0 and 1 swap their deltas, as do 2 and 3. On the
    // horizontal axis below it is 0 with 3 and 1 with 2, and y changes its sign.
    EXPECT_EQ(mirrorCageDeltas(square, deltas, MirrorAxis::vertical), (Points{{-3, 4}, {-1, 2}, {-7, 8}, {-5, 6}}));
    EXPECT_EQ(mirrorCageDeltas(square, deltas, MirrorAxis::horizontal), (Points{{7, -8}, {5, -6}, {3, -4}, {1, -2}}));
    // Two deltas for four points can't be paired, and still two come back.
    EXPECT_EQ(mirrorCageDeltas(square, Points(2), MirrorAxis::horizontal), Points(2));
}

TEST(DirectionHull, HoldsPointsBetweenTheKeyframes) {
    // Holds a point inside and a corner given twice; neither may change the outline.
    const Points triangle{{0, 0}, {1, 0}, {0.2, 0.1}, {0, 1}, {0, 0}};
    const struct {
        QPointF point, nearest;
    } cases[] = {{{0.3, 0.3}, {0.3, 0.3}}, {{1, 1}, {0.5, 0.5}}, {{-1, 0.4}, {0, 0.4}}, {{3, -1}, {1, 0}}};
    for (const auto& each : cases) EXPECT_EQ(nearestWithin(triangle, each.point), each.nearest);
    // Two keyframes, or several on a line, enclose no area, so the point comes back as it is. The
    // nearly flat triangle at a height of 0.02 doesn't hold it yet either.
    EXPECT_EQ(nearestWithin({{0, 0}, {1, 0}}, {5, 5}), QPointF(5, 5));
    EXPECT_EQ(nearestWithin({{0, 0}, {1, 0}, {2, 0}}, {5, 5}), QPointF(5, 5));
    EXPECT_EQ(nearestWithin({{0, 0}, {0.5, 0.02}, {-0.5, 0.02}}, {0.1, -0.4}), QPointF(0.1, -0.4));
    // Keyframes that leave their line take hold little by little.
    QPointF before(0.1, -0.4);
    // Raises two corners in small steps and checks that the result never jumps by 0.01 or more. At
    // the end the point is drawn from -0.4 to near the corner at (0, 0).
    for (double pitch = 0; pitch < 0.4; pitch += 0.001) {
        const QPointF now = nearestWithin({{0, 0}, {0.5, pitch}, {-0.5, pitch}}, {0.1, -0.4});
        EXPECT_LT(std::hypot(now.x() - before.x(), now.y() - before.y()), 0.01) << pitch;
        before = now;
    }
    EXPECT_GT(before.y(), -0.1);
}

TEST(ManualHeadPose, BeginsWhereTheTrackerHadTheHead) {
    TestEditingSession session;
    ManualHeadPose& head = session.context.part<ManualHeadPose>();
    EXPECT_FALSE(head.transform());
    head.setHeadPose(TrackerFrame::kIdentity, {.yaw = 0.4, .pitch = 0.2, .roll = 0});
    const TrackerFrame::Transform tracked = *head.transform();
    head.reset();
    // Of the angles just the pitch is given. The yaw of 0.4 has to come out of the tracked
    // transform, because reset() has dropped the earlier pose.
    head.setHeadPose(tracked, {.pitch = 0.1});
    EXPECT_NEAR(head.angles().yaw, 0.4, 1e-9);
    EXPECT_EQ(head.angles().pitch, 0.1);
}

}  // namespace
}  // namespace quillo
