/*
 * Plays, seeks and records clips in a testing session with one image layer and a cage of two
 * points, and mostly follows a single number: how far down the cage's second point stands. Studio
 * builds that session, makes clips with known keys and writes down the play and stop requests that
 * the player sends out. The tests call tick() themselves, so the expected times are exact. Where
 * the history takes part, the same number has to come back after undo and redo. The last test does
 * without Studio and turns a head by tracking and by hand.
 */
#include <gtest/gtest.h>

#include "app/animation/clips/clip_editor.h"
#include "app/animation/clips/clip_trigger_engine.h"
#include "app/animation/clips/head_now.h"
#include "app/animation/commands/joint_commands.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/engine/context/looked_at.h"
#include "app/engine/live/live_drivers.h"
#include "app/rig/commands/cage_commands.h"
#include "app/rig/commands/kept_shapes_command.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/poses/manual_head_pose.h"
#include "app/tracker/playback/mocap_controller.h"

namespace quillo {
namespace {

/// A layer with a cage of two points, and what the player tells others.
struct Studio : TestEditingSession {
    const int layer = 4;
    std::vector<QString> told;
    std::vector<QString> stoppedInPreview;
    ClipTriggerEngine& player;
    ClipEditor& editor;
    Subscription requests;

    Studio() : player(context.part<ClipTriggerEngine>()), editor(context.part<ClipEditor>()) {
        add(std::make_unique<ImageLayer>(LayerFields{.id = 4, .width = 20, .height = 20}, true));
        document.part<MeshStore>().putCage(Cage("cage", layer, {{0, 0}, {10, 0}}, {{0, 1}}, {}, {}));
        document.selection.select(layer);
        // A request is kept as a word and its start time, so a clip that goes on from 300 is told
        // as "play 300".
        requests = document.part<PlayingClips>().requested.listen([this](const ClipRequest& request) {
            told.push_back((request.kind == ClipEventKind::play ? "play " : "stop ") + QString::number(request.fromMs));
        });
    }

    ClipStore& clips() { return document.part<ClipStore>(); }
    // Goes to y, not by y: shapeByHand() adds to what is there, so the present value is taken off
    // first. From 8 to 10 it adds 2. This makes no step in the history; sculpt() does.
    void shape(double y) { shapeByHand(document, layer, {{0, 0}, {0, y - shapeNow()}}); }
    void sculpt(double y) {
        // Has to be read before the edit, since the step is made of the difference to it. The edit
        // is already in the document when the step is pushed.
        const KeptShapes before = keptShapes(document);
        shape(y);
        commands.push(shapesSince(document, before));
    }
    // What is seen, including the shift of a moment that is looked at; ownDeltas() leaves that
    // shift out.
    double shapeNow() { return document.part<MeshStore>().cageById("cage")->controlDeltas()[1].y(); }

    /// A clip that goes down by 8 within a second.
    QString clip(std::function<void(AnimationClip&)> set = {}) {
        // Keys at 0 and 1000 with y at 0 and 8, linear between them, so 500 gives 4 as long as no
        // timing curve bends it.
        AnimationClip clip{.name = "Nod", .layerId = layer, .enabled = true};
        for (int i = 0; i < 2; ++i)
            clip.keys.push_back({.t = 1000.0 * i, .easing = AnimEasing::linear, .deltas = {{layer, {{0, 0}, {0, 8.0 * i}}}}});
        if (set) set(clip);
        // Copied first, because the clip is moved away in the next line.
        const QString id = clip.id;
        clips().add(std::move(clip));
        return id;
    }
    // Rounds up to whole steps: 300 makes 6 ticks of 50, and 320 would make 7.
    void run(double milliseconds, QPointF head = {}, double step = 50) {
        for (double t = 0; t < milliseconds; t += step) player.tick(step, head);
    }
    int starts() const { return int(std::ranges::count_if(told, [](const QString& text) { return text.startsWith("play"); })); }
};

TEST(ClipTriggerEngine, StopsAndGoesOnWhereItStopped) {
    Studio studio;
    const QString once = studio.clip(), again = studio.clip([](AnimationClip& clip) { clip.loop = true; });
    studio.player.playClip(once);
    studio.player.playClip(again);
    studio.run(300);
    studio.player.stopClip(once);
    EXPECT_EQ(studio.player.clipTime(once), 300);
    studio.player.playClip(once);
    // The looping clip has then run 300 + 2200 = 2500 and is at 500 of its third round. The other
    // needed 700 more and rests at its end.
    studio.run(2200);
    EXPECT_FALSE(studio.player.isRunning(once));
    EXPECT_EQ(studio.player.clipTime(once), 1000);
    studio.player.stopClip(again);
    EXPECT_EQ(studio.player.clipTime(again), 500);
    studio.player.playClip(once);
    EXPECT_EQ(studio.player.clipTime(once), 0);
    // The end that a clip reaches by itself sends no stop, so none stands between "play 300" and
    // the "stop 0" of the looping clip.
    EXPECT_EQ(studio.told, (std::vector<QString>{"play 0", "play 0", "stop 0", "play 300", "stop 0", "play 0"}));
}

TEST(ClipTriggerEngine, ScrubbingShowsTheClipAndEndsItsPreviewOnly) {
    Studio studio;
    const QString clip = studio.clip([](AnimationClip& clip) {
        // Half of the time is a quarter of the way, so 500 shows 0.25 * 8 = 2.
        clip.timing = TimingCurve{{{0, 0}, {0.5, 0.25}, {1, 1}}};
        clip.keys[1].appearance.opacity.set(4, 0.5);
    });
    studio.player.playClip(clip);
    studio.player.seekTo(clip, 500);
    EXPECT_FALSE(studio.player.isRunning(clip));
    EXPECT_NEAR(studio.shapeNow(), 2, 1e-4);
    // Past the end the last key holds: 5000 counts as 1000, as isShowing() confirms below.
    studio.player.seekTo(clip, 5000);
    EXPECT_NEAR(studio.shapeNow(), 8, 1e-4);
    EXPECT_EQ(studio.document.layers.looks().opacityOf(4, 1).value(), 0.5);
    // Seeking stopped the clip without a request to stop it, so the list still ends with the play.
    EXPECT_EQ(studio.told, std::vector<QString>{"play 0"});
    EXPECT_TRUE(studio.player.isShowing(clip, 1000));
    studio.player.playClip(clip);
    studio.run(1000);
    EXPECT_FALSE(studio.player.isShowing(clip, 1000)) << "it rests there, but the document never moved";

    // refresh() seeks to where the clip rests, here 1000, and so brings the edited key into the
    // document.
    studio.clips().update(clip, [](AnimationClip& edited) { edited.keys[1].deltas.set(4, {{0, 0}, {0, 20}}); });
    studio.player.refresh(clip);
    EXPECT_NEAR(studio.shapeNow(), 20, 1e-4);
}

TEST(ClipTriggerEngine, TriggersFireOnceUntilTheirConditionLetsGo) {
    struct Case {
        const char* name;
        AnimTrigger type;
        std::vector<double> values;  // of the expression, or of the head's yaw
        int starts;
    };
    // Expression: 0.6 starts the clip, 0.56 keeps it latched so that 0.7 is no new start, 0.54
    // lets go and the last 0.6 counts again. Motion lets go at 0.2 in the same way. For velocity
    // the jump from 0 to 1 starts it, the long rest at 1 lets the speed come down, and the jump
    // back starts it once more.
    const Case cases[] = {
        {"expression", AnimTrigger::expression, {0.59, 0.6, 0.56, 0.7, 0.54, 0.6}, 2},
        {"motion", AnimTrigger::motion, {0, 0.8, 0.9, 0.2, 0.8}, 2},
        {"velocity", AnimTrigger::velocity, {0, 0, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0}, 2},
        {"manual", AnimTrigger::manual, {0, 1, 0, 1}, 0},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        Studio studio;
        double now = 0;
        studio.player.resemblance = [&](const QString& id) { return id == "smile" ? std::optional(now) : std::nullopt; };
        studio.clip([&](AnimationClip& clip) {
            clip.keys[1].t = 40;  // over before the next value
            clip.triggerSettings = {.type = test.type, .exprId = "smile", .dir = {1, 0}};
        });
        for (const double value : test.values) {
            now = value;
            studio.player.tick(100, {value, 0});
            // The same value again in a frame of no length; one more start from it would show in
            // the count.
            studio.player.tick(0, {value, 0});
        }
        EXPECT_EQ(studio.starts(), test.starts);
    }
}

TEST(ClipTriggerEngine, TimedClipsRestAtLeastATenthOfASecond) {
    Studio studio;
    studio.clip([](AnimationClip& clip) {
        clip.keys[1].t = 10;
        clip.triggerSettings = {.type = AnimTrigger::timed, .intervalMs = 50, .intervalJitterMs = 0};
    });
    // These are 20 ticks of 50 ms. 10 starts mean 100 ms from one to the next, although the
    // interval asks for 50.
    studio.run(1000);
    EXPECT_EQ(studio.starts(), 10);
}

TEST(ClipTriggerEngine, AHotkeyStartsAClipAnewAndStopsOneThatLoops) {
    Studio studio;
    const auto onKey = [](bool loops) {
        return [loops](AnimationClip& clip) {
            clip.loop = loops;
            // Both clips answer to "b", so the keys that are held decide between them.
            clip.triggerSettings = {.type = AnimTrigger::hotkey, .hotkey = loops ? "b" : "shift+b"};
        };
    };
    const QString once = studio.clip(onKey(false)), again = studio.clip(onKey(true));
    for (int press = 0; press < 2; ++press) {
        EXPECT_TRUE(studio.player.hotkeyDown("b", {"b", "shift"}));  // the longest chord wins
        EXPECT_TRUE(studio.player.hotkeyDown("b", {"b"}));
        EXPECT_EQ(studio.player.isRunning(again), press == 0);
        studio.run(300);
        // It is 300 after the second press too, where a clip that merely went on would be at 600.
        EXPECT_EQ(studio.player.clipTime(once), 300);
    }
    EXPECT_FALSE(studio.player.hotkeyDown("c", {"c"}));
}

TEST(ClipTriggerEngine, KnowsItsClipsThroughUndo) {
    Studio studio;
    const QString clip = studio.clip();
    studio.player.selectClip(clip);
    studio.editor.renameClip(clip, " Wink ");
    studio.player.playClip(clip);
    studio.run(200);
    // The renaming is the one step in the history, since clip() adds to the store directly and
    // playing is no step. The undo takes the name back while the time of 200 stays with the clip's
    // id.
    studio.commands.undo();
    EXPECT_EQ(studio.player.selectedClip()->name, "Nod");
    EXPECT_EQ(studio.player.clipTime(clip), 200);

    studio.editor.removeClip(clip);
    EXPECT_EQ(studio.player.selectedClip(), nullptr);
    EXPECT_FALSE(studio.player.hasRunningClips());
}

TEST(ClipEditor, RecordsABlink) {
    Studio studio;
    studio.editor.addClip();
    const QString clip = studio.player.selectedClip()->id;
    // The three keys come to lie at 0, 500 and 1000, and the player moves along with them.
    for (const double y : {0.0, 6.0, 0.0}) {
        studio.shape(y);
        studio.editor.addKey(clip);
    }
    ASSERT_EQ(studio.player.selectedClip()->duration(), 1000);
    EXPECT_EQ(studio.player.clipTime(clip), 1000);
    studio.player.seekTo(clip, 500);
    EXPECT_NEAR(studio.shapeNow(), 6, 1e-4);

    studio.shape(9);
    studio.player.playClip(clip);
    // Recapturing stops the clip that plays and takes the 9 of the document in place of the 6 that
    // the key had.
    studio.editor.recaptureKey(clip, studio.player.selectedClip()->keys[1].id);
    EXPECT_FALSE(studio.player.isRunning(clip));
    EXPECT_EQ(studio.player.selectedClip()->keys[1].deltas.get(studio.layer)->at(1).y(), 9);

    studio.editor.begin();
    for (const double length : {1200.0, 1500.0})
        studio.editor.change(clip, ClipEditor::Shows::timing, [&](AnimationClip& edited) { edited.keys[2].t = length; });
    studio.editor.end();
    // One step for the clip, three for the keys, one for the recapture and one for both changes of
    // length, which lie between begin() and end(). A single undo therefore goes back past 1200 to
    // 1000.
    EXPECT_EQ(studio.commands.undoList().size(), 6u);
    studio.commands.undo();
    EXPECT_EQ(studio.player.selectedClip()->duration(), 1000);
}

TEST(ClipEditor, RecordsWhatALayerIsGivenWhileTheHeadIsTurned) {
    Studio studio;
    studio.document.part<PoseBindings>().setLinkedIds(studio.layer, {9});
    studio.editor.addClip();
    const QString clip = studio.player.selectedClip()->id;
    studio.editor.addKey(clip);
    KeptShape shape = *keptShapeOf(studio.document, studio.layer);
    // The 6 goes into the departure and not into the layer's own shape, and the key must hold it
    // all the same.
    shape.departure.residual = {{0, 0}, {0, 6}};
    setKeptShape(studio.document, studio.layer, shape);
    studio.editor.addKey(clip);
    EXPECT_EQ(studio.player.selectedClip()->keys[1].deltas.get(studio.layer)->at(1).y(), 6);

    studio.player.seekTo(clip, 0);
    EXPECT_NEAR(studio.shapeNow(), 0, 1e-4);
    studio.player.seekTo(clip, 500);
    EXPECT_NEAR(studio.shapeNow(), 6, 1e-4);
}

/// What is edited, recorded and looked at, and where the layer stands when the artist leaves, undoes and makes it again.
TEST(ClipTriggerEngine, GivesBackWhatIsOnlyLookedAt) {
    for (const bool ridesOnOthers : {false, true}) {
        SCOPED_TRACE(ridesOnOthers);
        Studio studio;
        if (ridesOnOthers) studio.document.part<PoseBindings>().setLinkedIds(studio.layer, {9});
        const auto shape = [&] { return studio.shapeNow(); };
        auto& lookedAt = studio.context.part<LookedAt>();
        const QString clip = studio.clip([](AnimationClip& clip) { clip.keys[1].appearance.opacity.set(4, 0.5); });
        studio.player.selectClip(clip);
        studio.player.seekTo(clip, 1000);
        EXPECT_EQ(shape(), 8);
        studio.player.selectClip(std::nullopt);
        EXPECT_EQ(shape(), 0);
        EXPECT_EQ(studio.document.layers.looks().opacityOf(4, 1).value(), 1);

        studio.sculpt(1);
        studio.player.seekTo(clip, 1000);
        // What is seen is 8, so 10 adds 2 to the layer's own 1. That makes the 3 that shows once
        // the moment is put aside or ended.
        studio.sculpt(10);
        {
            // The moment is aside for as long as `saving` lives, and comes back when the scope
            // ends.
            const auto saving = lookedAt.putAside();
            EXPECT_EQ(shape(), 3);
        }
        EXPECT_EQ(shape(), 10);
        studio.player.seekTo(clip, 0);
        EXPECT_EQ(shape(), 0);
        studio.player.endSeeking();
        EXPECT_EQ(shape(), 3) << "what no key has taken stays";
        studio.commands.undo();
        EXPECT_EQ(shape(), 1);
        studio.commands.undo();
        EXPECT_EQ(shape(), 0);
        studio.commands.redo();
        studio.commands.redo();
        EXPECT_EQ(shape(), 3);

        studio.player.seekTo(clip, 1000);
        // 12 adds 4 to the own 3. The key then takes the 12 and the layer goes back from 7 to 3,
        // which is why undoing the recapture brings 7 and undoing the sculpting brings 3.
        studio.sculpt(12);
        studio.editor.recaptureKey(clip, studio.clips().findById(clip)->keys[1].id);
        studio.workspace.enterWorkspace(AppMode::stage);
        EXPECT_EQ(shape(), 3) << "the key has the rest";
        studio.commands.undo();
        EXPECT_EQ(shape(), 7) << "it has it no more";
        studio.commands.undo();
        EXPECT_EQ(shape(), 3);
        studio.commands.redo();
        studio.commands.redo();
        EXPECT_EQ(shape(), 3);

        studio.player.seekTo(clip, 1000);
        EXPECT_EQ(shape(), 12);
        // The recapture was made in a look that has ended since, so undoing it ends the present
        // one as well, and the layer's own 7 is seen.
        studio.commands.undo();
        EXPECT_EQ(shape(), 7) << "of a step before it was looked at";
        EXPECT_FALSE(studio.player.isShowing(clip, 1000));

        studio.player.seekTo(clip, 1000);
        studio.sculpt(14);
        studio.editor.recaptureKey(clip, studio.clips().findById(clip)->keys[1].id);
        studio.commands.undo();
        // The redo comes at another time of the clip but within the same look, so the look goes on
        // with the 0 that was seen before the step.
        studio.player.seekTo(clip, 0);
        studio.commands.redo();
        EXPECT_EQ(shape(), 0) << "the other key is still what is looked at";
    }
}

/// Both the layer's own shape and the one that is seen are turned, about where the joint's parent stands in each.
TEST(ClipTriggerEngine, AJointTurnsBackWhatAKeyHasTurned) {
    Studio studio;
    auto& joints = studio.document.part<JointRigStore>();
    joints.put({.id = "rig",
                .layerId = studio.layer,
                .joints = {{0, {.id = 0, .rest = {0, 0}}}, {1, {.id = 1, .parent = 0, .rest = {10, 0}}}},
                .bindings = {{1, {{"cage", 1}}}},
                .nextJointId = 2});
    joints.rememberRestPosition({"cage", 1}, {10, 0});
    // Moves the tip from (10, 0) to (0, 10), a quarter turn about the parent joint at the origin.
    const QString clip = studio.clip([&](AnimationClip& clip) { clip.keys[1].deltas.set(4, {{0, 0}, {-10, 10}}); });
    const auto expectTip = [&](QPointF seen, QPointF own, const char* when) {
        const Cage& cage = *studio.document.part<MeshStore>().cageById("cage");
        for (const QPointF away : {cage.deformedPoint(1) - seen, cage.controlPoints()[1] + cage.ownDeltas()[1] - own})
            EXPECT_LT(std::hypot(away.x(), away.y()), 1e-4) << when;
    };
    studio.player.selectClip(clip);
    studio.player.seekTo(clip, 1000);
    expectTip({0, 10}, {10, 0}, "looked at");
    // A quarter turn back: the seen tip goes from (0, 10) to (10, 0), and the layer's own from
    // (10, 0) to (0, -10).
    studio.commands.push(std::make_unique<RotateJointCommand>(
        studio.document, JointTurn(studio.document, *joints.rig("rig"), 1), -std::numbers::pi / 2));
    expectTip({10, 0}, {0, -10}, "turned back");
    { const auto saving = studio.context.part<LookedAt>().putAside(); }
    expectTip({10, 0}, {0, -10}, "after a save");
    studio.commands.undo();
    expectTip({0, 10}, {10, 0}, "undone");
    studio.commands.redo();
    expectTip({10, 0}, {0, -10}, "made again");
    studio.editor.addKey(clip);
    // The tip is seen at its rest position, so the new key holds no shift for it, even though the
    // own shape has turned.
    EXPECT_LT(std::abs(studio.clips().findById(clip)->keys[2].deltas.get(4)->at(1).y()), 1e-4);
    studio.commands.undo();
    studio.player.endSeeking();
    expectTip({0, -10}, {0, -10}, "looked at no more");
}

TEST(ClipTriggerEngine, WhatAKeyAddsToALayerEndsWithItsCage) {
    Studio studio;
    auto& cages = studio.document.part<MeshStore>();
    const auto drawn = [&](const char* id) { return Cage(id, studio.layer, {{0, 0}, {10, 0}}, {{0, 1}}, {}, {}); };
    // Works for whichever cage the layer has, while shapeNow() asks for the one with the id
    // "cage".
    const auto seen = [&] { return shapeInMoment(studio.document, 4, *keptShapeOf(studio.document, 4))[1].y(); };
    const QString clip = studio.clip();
    studio.player.selectClip(clip);
    for (const bool isLeft : {false, true}) {
        SCOPED_TRACE(isLeft);
        studio.player.seekTo(clip, 1000);
        studio.commands.push(std::make_unique<RemoveCageCommand>(studio.document, *cages.cageById("cage")));
        if (isLeft) studio.player.endSeeking();
        studio.commands.push(std::make_unique<AddCageCommand>(studio.document, drawn("anew")));
        // What the key added belonged to the removed cage, so the new one begins at 0, even while
        // the look goes on.
        EXPECT_EQ(seen(), 0);
        // The clip has 4 at this time, but the first cage comes back with the 8 that it was seen
        // with when it was removed.
        if (!isLeft) studio.player.seekTo(clip, 500);
        for (int i = 0; i < 2; ++i) studio.commands.undo();
        EXPECT_EQ(seen(), isLeft ? 0 : 8);
    }
}

/// Whatever becomes of the key that is looked at: "Update" takes what is seen into the one that is marked.
TEST(ClipEditor, ShowsTheKeyThatIsMarked) {
    Studio studio;
    const QString clip = studio.clip([](AnimationClip& clip) {
        clip.keys.push_back({.t = 2000, .easing = AnimEasing::linear, .deltas = {{4, {{0, 0}, {0, 20}}}}});
    });
    const auto keyId = [&](std::size_t i) { return QString(studio.clips().findById(clip)->keys[i].id); };
    // A key counts as marked when isShowing() confirms its time. With none marked, the layer has
    // to stand at 0.
    const auto expectMarkedIsSeen = [&](const char* when) {
        SCOPED_TRACE(when);
        bool isAnyMarked = false;
        for (const ClipKey& key : studio.clips().findById(clip)->keys) {
            if (!studio.player.isShowing(clip, key.t)) continue;
            isAnyMarked = true;
            EXPECT_NEAR(studio.shapeNow(), key.deltas.get(studio.layer)->at(1).y(), 1e-4);
        }
        if (!isAnyMarked) EXPECT_EQ(studio.shapeNow(), 0);
    };
    studio.player.selectClip(clip);
    studio.player.seekTo(clip, 2000);
    studio.editor.removeKey(clip, keyId(2));
    // The clip now ends at 1000, so the look goes from the removed key to the one that has become
    // the last.
    EXPECT_TRUE(studio.player.isShowing(clip, 1000));
    expectMarkedIsSeen("the last key is removed");
    studio.commands.undo();
    expectMarkedIsSeen("and comes back");

    studio.player.seekTo(clip, 1000);
    studio.sculpt(12);
    studio.editor.addKey(clip);
    expectMarkedIsSeen("a key is added");
    studio.commands.undo();
    expectMarkedIsSeen("and taken back");

    studio.player.seekTo(clip, 0);
    while (!studio.clips().findById(clip)->keys.empty()) studio.editor.removeKey(clip, keyId(0));
    // A clip without keys adds nothing, so what is seen is the layer's own shape.
    EXPECT_EQ(studio.shapeNow(), studio.document.part<MeshStore>().cageById("cage")->ownDeltas()[1].y());
}

TEST(ClipEditor, ShowsTheNewKeyOfAClipThatRunsUnevenly) {
    Studio studio;
    const QString clip = studio.clip([](AnimationClip& clip) { clip.timing = {.stops = {{0, 0}, {0.8, 0.2}, {1, 1}}}; });
    studio.player.seekTo(clip, 1000);
    studio.sculpt(12);
    studio.editor.addKey(clip);
    // The new key lies at 1500 and the curve now spans that length, so the old time of 1000 would
    // be less than a fifth of the way along. The player has to go to the new key for the 12 to
    // stay in view.
    EXPECT_TRUE(studio.player.isShowing(clip, 1500));
    EXPECT_EQ(studio.shapeNow(), 12);
}

TEST(ClipEditor, NamesFollowTheTriggerUntilTheArtistGivesOne) {
    Studio studio;
    studio.editor.addClip();
    const QString first = studio.player.selectedClip()->id;
    studio.editor.addClip();
    const QString clip = studio.player.selectedClip()->id;
    // Looked up anew by each call, so that no pointer is kept across an edit.
    const auto record = [&] { return studio.clips().findById(clip); };
    EXPECT_EQ(record()->name, "Animation manual 2");
    studio.editor.setTriggerHotkey(clip, "control+b");
    // Another trigger has a count of its own, so the number starts at 1 again.
    EXPECT_EQ(record()->name, "Animation hotkey CONTROL+B 1");
    EXPECT_TRUE(record()->enabled);
    EXPECT_TRUE(studio.player.hotkeyDown("b", {"control"}) == false);  // nothing to play yet
    studio.editor.setTriggerKind(clip, AnimTrigger::expression);       // none is selected
    EXPECT_EQ(record()->triggerSettings.type, AnimTrigger::hotkey);
    studio.editor.renameClip(clip, "Wave");
    studio.editor.setTriggerKind(clip, AnimTrigger::manual);
    EXPECT_EQ(record()->name, "Wave");
    EXPECT_FALSE(record()->enabled);
    studio.editor.removeClip(first);
    studio.editor.addClip();
    // With the first clip gone and the other one called "Wave", the number 1 is free again.
    EXPECT_EQ(studio.player.selectedClip()->name, "Animation manual 1");
}

TEST(HeadNow, IsWhereTheArtistTurnedItWhileATakeComesAndGoes) {
    TestEditingSession session;
    HeadNow head(session.context);
    auto& mocap = session.context.part<MocapController>();
    // A quarter turn, 90 degrees of yaw, which is 1.5 where 1 stands for 60 degrees.
    mocap.setManualFrame({.headTransform = {0, 0, -1, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1}});
    EXPECT_NEAR(head.direction().x(), 1.5, 1e-9);
    session.context.part<ManualHeadPose>().setHeadPose({}, {.yaw = kDirectionRadians / 2});
    EXPECT_NEAR(head.direction().x(), 0.5, 1e-9);
    mocap.letGoOfFace();
    EXPECT_NEAR(head.direction().x(), 0.5, 1e-9);
}

}  // namespace
}  // namespace quillo
