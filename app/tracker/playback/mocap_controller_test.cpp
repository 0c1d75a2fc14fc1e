/*
 * Checks how a MocapController chooses between the phone, a recorded take and a face set by hand,
 * and how a MocapBridge passes the result on to a rig. The controller tests send frames through a
 * signal and move time with advance() alone, so nothing waits for a clock. They read back the
 * shown frame, the mode and the playhead after each step. The bridge tests put a counting rig into
 * an editor context and compare how often it was driven.
 */
#include <gmock/gmock.h>

#include "app/engine/context/editing_session_testing.h"
#include "app/files/tracker/frame_file.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/drive/tracker_drive_settings.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/playback/mocap_bridge.h"
#include "app/tracker/playback/mocap_controller.h"

using namespace quillo;

namespace {

/// A take with frames at these times; the label tells the time that was stored.
Recording takeAt(const std::vector<qint64>& times) {
    std::vector<TrackerFrame> frames;
    // Frames are written in the order given, so a test can hand in unsorted times. The label still
    // says 5000 after the controller has moved that frame to time 0.
    for (const qint64 time : times) frames.push_back({.time = time, .label = QString::number(time)});
    return Recording("Take", writeVFramesFile(frames));
}

// The controller is declared last because it takes the address of the signal and calls back into
// the other fields; it is also destroyed first. The callbacks read the fields when called, so a
// test can change phoneFace or mayFollowPhone midway.
struct MocapPlayer : testing::Test {
    Signal<TrackerFramePtr> phone;
    TrackerFramePtr phoneFace;
    QStringList failures;
    int ticks = 0;
    bool mayFollowPhone = false;
    MocapController mocap{{.phone = &phone,
                           .requestTick = [this] { ++ticks; },
                           .tellFailure = [this](const QString& text) { failures += text; },
                           .phoneFace = [this] { return phoneFace; },
                           .mayFollowPhone = [this] { return mayFollowPhone; }}};

    // The frame is dereferenced unchecked: with no face to show the tests still expect a frame,
    // only one without a label, which reads as "none".
    QString shown() const { return mocap.currentFrame()->label.value_or("none"); }
};

TEST_F(MocapPlayer, CapturesThePerformerWhileAnEarlierFaceIsLookedAt) {
    const auto captured = [&] { return mocap.faceToCapture()->label.value_or("none"); };
    mocap.setManualFrame({.label = "clicked"});
    EXPECT_EQ(captured(), "clicked");
    phoneFace = std::make_shared<const TrackerFrame>(TrackerFrame{.label = "now"});
    EXPECT_EQ(captured(), "now");
    // phoneFace is still set here, so a playing take goes before the phone, and the phone before a
    // face set by hand.
    mocap.playRecording(takeAt({5000, 5040}));
    EXPECT_EQ(captured(), "5000");
}

TEST_F(MocapPlayer, PlaysToTheEndOrRound) {
    // Counted from the first frame these are 0, 40, 40, 80 and 150. At playhead 50 the newest
    // frame reached has time 40, and of the two the later one, index 2, counts.
    mocap.playRecording(takeAt({5000, 5040, 5040, 5080, 5150}));
    EXPECT_EQ(mocap.mode(), MocapSourceMode::recorded);
    EXPECT_EQ(mocap.currentFrame()->time, 0) << "a take begins at 0";
    mocap.advance(50);
    EXPECT_EQ(mocap.frameIndex(), 0) << "stands still until it plays";

    mocap.togglePlay();
    EXPECT_EQ(ticks, 1);
    mocap.advance(50);
    EXPECT_EQ(mocap.frameIndex(), 2) << "the last of equal times";
    // A step backwards is ignored and the playhead stays at 50.
    mocap.advance(-10);
    EXPECT_EQ(mocap.playhead(), 50);
    // The step of 500 is cut to 100, and 50 + 100 lands exactly on the end at 150, which stops a
    // take that does not loop.
    mocap.advance(500);
    EXPECT_EQ(mocap.playhead(), 150) << "100 ms at most";
    EXPECT_FALSE(mocap.isPlaying());
    EXPECT_EQ(shown(), "5150");

    mocap.togglePlay();
    EXPECT_EQ(mocap.frameIndex(), 0) << "from the start again";
    mocap.setLoop(true);
    // The second step would reach 200, past the end at 150. The loop goes back to 0 and does not
    // carry over the 50 that is left.
    mocap.advance(100);
    mocap.advance(100);
    EXPECT_TRUE(mocap.isPlaying());
    EXPECT_EQ(mocap.playhead(), 0);
    EXPECT_EQ(shown(), "5000");
}

TEST_F(MocapPlayer, SortsAndSeeks) {
    mocap.playRecording(takeAt({30, 10, 20}));
    EXPECT_EQ(shown(), "10");
    // An index out of range goes to the nearest end: 42 becomes the last frame, whose time is 30 -
    // 10 = 20, and -1 becomes the first.
    mocap.seekToFrame(42);
    EXPECT_EQ(shown(), "30");
    EXPECT_EQ(mocap.playhead(), 20);
    mocap.seekToFrame(-1);
    EXPECT_EQ(shown(), "10");
}

TEST_F(MocapPlayer, FollowsOneSource) {
    int told = 0;
    const Subscription listener = mocap.listen([&] { ++told; });
    const auto live = std::make_shared<const TrackerFrame>(TrackerFrame{.label = "live"});
    phone.notify(live);
    EXPECT_EQ(shown(), "none");
    EXPECT_EQ(told, 1) << "told in every mode";
    mocap.goLive();
    phone.notify(live);
    // Compares pointers: the phone's frame is handed on as it is, not copied.
    EXPECT_EQ(mocap.currentFrame(), live);
    mocap.setManualFrame({.label = "hand"});
    phone.notify(live);
    EXPECT_EQ(shown(), "hand");

    MocapLibrary library;
    // An empty library leaves mode and face as they were.
    mocap.selectRecordedSource(library);
    EXPECT_EQ(mocap.mode(), MocapSourceMode::manual) << "no take there";
    library.update([](TrackerDataSet& data) { data.recordings.push_back(takeAt({1, 2})); });
    mocap.selectRecordedSource(library);
    EXPECT_EQ(shown(), "1");
    // Moves off the first frame, so that "1" below proves a return from the phone starts the take
    // over, unlike a return after letGoOfFace().
    mocap.seekToFrame(1);
    mocap.goLive();
    mocap.selectRecordedSource(library);
    EXPECT_EQ(shown(), "1");
    EXPECT_EQ(mocap.mode(), MocapSourceMode::recorded);

}

TEST_F(MocapPlayer, KeepsTheTakeAndItsPlaceWithoutItsFace) {
    const Recording take = takeAt({1, 2, 3});
    mocap.playRecording(take);
    mocap.seekToFrame(1);
    // Letting go clears only the face. Mode, take and playhead stay, which is what showFaceAgain()
    // builds on.
    mocap.letGoOfFace();
    EXPECT_EQ(shown(), "none");
    EXPECT_EQ(mocap.mode(), MocapSourceMode::recorded);
    mocap.showFaceAgain();
    EXPECT_EQ(shown(), "2");
    mocap.letGoOfFace();
    // The same call does two things: with the face let go it resumes at the old place, and with
    // the face shown it starts from the first frame.
    mocap.playRecording(take);
    EXPECT_EQ(shown(), "2");
    mocap.playRecording(take);
    EXPECT_EQ(shown(), "1") << "from the start, when it is shown already";

    mocap.seekToFrame(1);
    mocap.letGoOfFace();
    mayFollowPhone = true;
    const auto live = std::make_shared<const TrackerFrame>(TrackerFrame{.label = "live"});
    phone.notify(live);
    EXPECT_EQ(shown(), "none") << "the take is still what was chosen";
    mocap.togglePlay();
    // A step of 0 brings the face back without moving the playhead, so it is still the second
    // frame.
    mocap.advance(0);
    EXPECT_EQ(shown(), "2");

    mocap.goLive();
    phone.notify(live);
    // In both rounds the phone may take over again. In the second, the face set by hand would have
    // held the phone off if it had not been let go.
    for (const bool isFaceShown : {false, true}) {
        if (isFaceShown) mocap.setManualFrame({.label = "hand"});
        mocap.letGoOfFace();  // of the phone, then of a face that was only looked at
        phone.notify(live);
        EXPECT_EQ(shown(), "live") << isFaceShown;
    }
}

TEST_F(MocapPlayer, FollowsWhatBecomesOfItsTake) {
    MocapLibrary library;
    // Each change of the library now reaches the controller at once, so the checks can follow an
    // update directly.
    const Subscription follower = library.listen([&] { mocap.followLibrary(library); });
    const auto remove = [&] {
        library.update([](TrackerDataSet& data) { data.recordings.erase(data.recordings.begin()); });
    };
    library.update([](TrackerDataSet& data) { data.recordings = {takeAt({1, 2}), takeAt({3, 4}), takeAt({5, 6})}; });
    mocap.playRecording(library.data().recordings[0]);
    mocap.seekToFrame(1);
    // The take is recognised under its new name, and the playhead is not reset by the update.
    library.update([](TrackerDataSet& data) { data.recordings[0].rename("Smile"); });
    EXPECT_EQ(mocap.recording()->name(), "Smile");
    EXPECT_EQ(shown(), "2") << "stays where it was";

    // Removing the shown take clears the face. The take {3, 4} is then first in the library, so
    // selecting shows "3".
    remove();
    EXPECT_EQ(shown(), "none");
    mocap.selectRecordedSource(library);
    EXPECT_EQ(shown(), "3");
    // The take is removed while the phone is the source: the mode must stay live, yet the frames
    // of the take must go.
    mocap.goLive();
    remove();
    EXPECT_EQ(mocap.mode(), MocapSourceMode::live);
    EXPECT_EQ(mocap.frameCount(), 0) << "the timeline has nothing of it either";
    mocap.selectRecordedSource(library);
    EXPECT_EQ(shown(), "5");
}

TEST_F(MocapPlayer, FollowsThePhoneWhileItShowsNothingElse) {
    const auto live = std::make_shared<const TrackerFrame>(TrackerFrame{.points = {{0, 0, 1}}});
    mayFollowPhone = true;
    // No goLive() is needed: with mayFollowPhone set and no other face chosen, a phone frame
    // switches the mode itself.
    phone.notify(live);
    EXPECT_EQ(mocap.currentFrame(), live);
    EXPECT_EQ(mocap.mode(), MocapSourceMode::live);
    mocap.setManualFrame({.blendShapes = {{"jawOpen", 1}}});
    phone.notify(live);
    EXPECT_EQ(mocap.mode(), MocapSourceMode::manual);
    mocap.reset();  // another document was opened here
    phone.notify(live);
    EXPECT_EQ(mocap.mode(), MocapSourceMode::live);
}

TEST_F(MocapPlayer, KeepsFewFramesDecoded) {
    std::vector<qint64> times(200);
    std::iota(times.begin(), times.end(), 0);
    mocap.playRecording(takeAt(times));
    // Weak pointers tell which frames are still in memory without keeping them there.
    std::vector<std::weak_ptr<const TrackerFrame>> frames;
    for (int i = 0; i < 200; ++i) {
        frames.push_back(mocap.frameAt(i));
        // For i = 120 this asks for frame 70 once more, which must not lengthen its stay. The
        // count below fits frames 110 to 199, and frame 0, which is shown because nothing was
        // played or sought.
        mocap.frameAt(std::max(0, i - 50));  // asking again saves none
    }
    EXPECT_EQ(std::count_if(frames.begin(), frames.end(), [](const auto& frame) { return !frame.expired(); }), 91)
        << "90 and the one that is shown";
}

TEST_F(MocapPlayer, StopsAtDamage) {
    QByteArray file = writeVFramesFile(
        std::vector<TrackerFrame>{{.time = 0, .label = "a"}, {.time = 10, .label = "b"}, {.time = 50, .label = "c"}});
    // The byte 0xFF never occurs in valid UTF-8. The file still opens, and the damage is met only
    // when the second frame is read.
    file[file.lastIndexOf('b')] = char(0xFF);
    mocap.playRecording(Recording("Take", file));
    mocap.togglePlay();
    // Reaches the damaged frame at time 10. Playback stops, the last good frame stays in view and
    // the failure is told once.
    mocap.advance(10);
    EXPECT_FALSE(mocap.isPlaying());
    EXPECT_EQ(shown(), "a");
    EXPECT_EQ(failures.size(), 1);
    // With its last byte cut off the file yields no frames at all, and play must then have no
    // effect.
    mocap.playRecording(Recording("Take", file.chopped(1)));
    EXPECT_EQ(mocap.frameCount(), 0);
    EXPECT_EQ(failures.size(), 2);
    mocap.togglePlay();
    mocap.advance(10);
    EXPECT_FALSE(mocap.isPlaying());
}

TEST(MocapBridge, DrivesTheRigUnlessOthersDo) {
    struct Rig : StillLiveRig {
        int drives = 0;
        void forwardLiveDrive(const LiveDriveRequest&) override { ++drives; }
    } rig;
    TestEditingSession session;
    EditorContext context{session.document, session.pixels,   session.images, session.commands, session.engine, rig,
                          session.viewport, session.workspace};
    auto& settings = context.part<TrackerDriveSettings>();
    bool isBlocked = false;
    // The bridge is asked for before the first face is set, so that it is there to hear it.
    auto& bridge = context.part<MocapBridge>();
    bridge.isBlocked = [&] { return isBlocked; };
    int passedOn = 0;
    const Subscription follower = bridge.frames.listen([&](const TrackerFramePtr&) { ++passedOn; });

    auto& mocap = context.part<MocapController>();
    const TrackerFrame face{.blendShapes = {{"jawOpen", 1}}};
    mocap.setManualFrame(face);
    EXPECT_EQ(rig.drives, 0) << "switched off";
    settings.setDrivesHead(true);
    EXPECT_EQ(rig.drives, 1) << "the face is still there";
    mocap.setLoop(true);  // no new frame
    EXPECT_EQ(rig.drives, 1);
    isBlocked = true;
    mocap.setManualFrame(face);
    EXPECT_EQ(rig.drives, 1);
    // Three frames were passed on but the rig was driven once: listeners also get frames that are
    // kept from the rig.
    EXPECT_EQ(passedOn, 3);
}

TEST(MocapBridge, AHeadThatTheArtistTookStaysUntilTheTakeIsWantedAgain) {
    struct Rig : StillLiveRig {
        int headTurns = 0;
        // Counts only requests that carry a head direction; a drive without one adds 0.
        void forwardLiveDrive(const LiveDriveRequest& drive) override { headTurns += bool(drive.headDirection); }
    } rig;
    TestEditingSession session;
    EditorContext context{session.document, session.pixels,   session.images, session.commands, session.engine, rig,
                          session.viewport, session.workspace};
    Signal<TrackerFramePtr> phone;
    // The factory has to be in place before the bridge or the controller is first asked for, so
    // that both use the one connected to this phone.
    context.parts.provide<MocapController>([&](EditorContext&) {
        return std::make_unique<MocapController>(MocapController::Inputs{.phone = &phone});
    });
    context.part<TrackerDriveSettings>().setDrivesHead(true);
    context.part<MocapBridge>();
    auto& mocap = context.part<MocapController>();
    MocapLibrary library;
    library.update([&](TrackerDataSet& data) { data.recordings = {takeAt({1, 40, 90})}; });
    mocap.selectRecordedSource(library);
    mocap.togglePlay();
    mocap.advance(45);

    // Stands for the artist taking the head. From here neither playing to the end nor letting go
    // of the face may turn it, while a seek asks for the take again and does.
    context.part<LiveDriveTakers>().isHeadByHand = true;
    const int turns = rig.headTurns;
    EXPECT_GT(turns, 0);
    mocap.advance(100);
    EXPECT_FALSE(mocap.isPlaying());
    mocap.letGoOfFace();
    EXPECT_EQ(rig.headTurns, turns);
    mocap.seekToFrame(1);
    EXPECT_EQ(rig.headTurns, turns + 1);

    // A phone takes it with its next frame, not with the one that is shown again after a save.
    auto& takers = context.part<LiveDriveTakers>();
    mocap.goLive();
    phone.notify(std::make_shared<const TrackerFrame>(TrackerFrame{.time = 1}));
    takers.isHeadByHand = true;
    context.part<TrackerRelease>().resume();
    // The first phone frame made the second turn. Resuming shows that frame again and adds none,
    // and only the next new frame takes the head back and clears the flag.
    EXPECT_EQ(rig.headTurns, turns + 2);
    phone.notify(std::make_shared<const TrackerFrame>(TrackerFrame{.time = 2}));
    EXPECT_EQ(rig.headTurns, turns + 3);
    EXPECT_FALSE(takers.isHeadByHand);
}

}  // namespace
