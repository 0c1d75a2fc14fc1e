/*
 * Wires face tracking into the app and settles when a rig goes back from a performance to the
 * artist. registerTracker files the factories of the services and must run before startTracker,
 * which fetches them and attaches the app-wide listeners. addTrackerParts declares what an editing
 * session has, and beginTracking asks for those parts and ties them to the ticker and the live
 * drive. From then on a rig is handed back when the phone disconnects, when the workspace changes
 * or when the stage's own window closes, by way of letGoOfFace and letGoOfRigs.
 */
#include "app/shell/tracker_services.h"

#include <QFileInfo>

#include "app/base/files.h"
#include "app/base/guarded.h"
#include "app/base/json.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/live/editor_ticker.h"
#include "app/l10n/tracker_messages.h"
#include "app/notices/status_line.h"
#include "app/rig/poses/manual_head_pose.h"
#include "app/rig/poses/pose_eye_controller.h"
#include "app/settings/assets/asset_path.h"
#include "app/shell/docks/multi_window_service.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/shell/orchestrator/workspace_rules.h"
#include "app/shell/service_locator.h"
#include "app/stage/scene/stage_scene.h"
#include "app/stage/service/stage_service.h"
#include "app/tracker/clip_receiver/clip_receiver_service.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/drive/tracker_drive_settings.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/edits/mocap_files.h"
#include "app/tracker/face/face_mesh.h"
#include "app/tracker/link/phone_link_service.h"
#include "app/tracker/link/tracker_service.h"
#include "app/tracker/playback/mocap_bridge.h"
#include "app/tracker/playback/mocap_controller.h"

namespace quillo {

namespace {

// Null while the document in front has no layers loaded, so that no take is filed into an empty
// tab.
MocapLibrary* frontLibrary(ServiceLocator& services) {
    DocumentState& document = services.get<TabManager>().current()->context().document;
    return document.layers.document() ? &document.part<MocapLibrary>() : nullptr;
}

/// Tells the artist what of an opened project can't be read: `session.part<UnreadTakes>()`. It stays in the project.
class UnreadTakes {
public:
    UnreadTakes(const MocapLibrary& library, NoticeCentre& notices)
        : opened_(library.listen([this, &library, &notices] {
              const QStringList names = unreadNames(library.data());
              // The new list is stored before it is judged. After "A" was told, a second "A" stays
              // silent; an empty list is silent too but is remembered, so a later "A" is told
              // again.
              if (std::exchange(told_, names) == names || names.isEmpty()) return;
              notices.showNotice({.message = trackerMessages().couldNotReadNames(names.join(QStringLiteral(", "))),
                                  .level = AppNoticeKind::warning});
          })) {}

private:
    // Declared before the subscription, whose listener uses it: it exists before the listener can
    // run and is destroyed after the listener is gone.
    QStringList told_;
    Subscription opened_;
};

/// The rig is the artist's again, but for Mocap, where the chosen take is looked at.
void letGoOfFace(MocapController& mocap, AppMode workspace) {
    mocap.letGoOfFace();
    if (workspace == AppMode::physical) mocap.showFaceAgain();
}

/// Gives a session that followed the phone back to the artist when the phone is let go of, and tells the pads when it
/// falls silent: `session.part<PhoneRelease>()`.
class PhoneRelease {
public:
    PhoneRelease(const PhoneLinkService& link, MocapController& mocap, ManualHeadPose& pads,
                 const AppOrchestrator& orchestrator)
        : changes_(link.listen([&link, &mocap, &pads, &orchestrator] {
              pads.notifyListeners();
              // Both conditions count. A session that plays a recorded take keeps its face when
              // the phone disconnects, and one in live mode keeps it through other changes of the
              // link.
              if (link.state() == PhoneLinkService::State::disconnected && mocap.mode() == MocapSourceMode::live)
                  letGoOfFace(mocap, orchestrator.workspace());
          })) {}

private:
    Subscription changes_;
};

/// The mesh of the phone's points, where the app has it; without it, the wires between them are guessed.
void loadFaceTopology() {
    const QString path = assetPath(QStringLiteral("config/arkit_topology.json"));
    if (!QFileInfo::exists(path)) return;
    runGuarded("face topology", [&] { setFaceTopology(FaceTopology(parseJson(readFile(path)))); });
}

/// A face that is held ends with its workspace, a take that plays ends in Image, and the phone goes on. Rigs that only
/// performed are the artist's again until another frame comes. What the stage's own window shows performs on.
void letGoOfRigs(ServiceLocator& services, AppMode left, AppMode entered) {
    // Closing the stage's window while the stage is the open workspace arrives here as stage to
    // stage, and nothing must be let go of then.
    if (left == entered) return;
    const auto& scene = services.get<StageScene>();
    const bool isOnAir = services.get<StageService>().isWindowShown();
    for (EditorSession* session : services.get<TabManager>().sessions()) {
        auto& mocap = session->context().part<MocapController>();
        // On air means a recorded take of the very session that the scene has on air, in a window
        // that is shown. Such a take survives a change of workspace.
        const bool isTakeOnAir = isOnAir && mocap.mode() == MocapSourceMode::recorded && scene.onAir() == session;
        const bool playsOn = mocap.isPlaying() && entered != AppMode::image;
        // Three things keep a face: live mode, a take that plays on, and a take on air. A playing
        // take thus goes on from rig to stage but ends on entering image, while a paused one is
        // let go of in both cases unless it is on air.
        if (mocap.mode() != MocapSourceMode::live && !playsOn && !isTakeOnAir) letGoOfFace(mocap, entered);
        // Decided apart from the face: going from one performing workspace to another leaves the
        // live drive alone, and so does coming from one that does not perform.
        const bool onlyPerformed = isPerformingWorkspace(left) && !isPerformingWorkspace(entered);
        if (onlyPerformed && !(isOnAir && scene.shows(*session))) endLiveDrive(session->context());
    }
}

/// Whoever closes the stage's own window leaves the stage for the workspace.
Subscription endWithStageWindow(ServiceLocator& services) {
    const auto& stage = services.get<StageService>();
    // wasShown lives inside the listener and carries the last known state from call to call, which
    // is why the lambda is mutable.
    return services.get<MultiWindowService>().listen([&services, &stage, wasShown = stage.isWindowShown()]() mutable {
        // exchange() gives the old state and stores the new one, so this holds only on the step
        // from shown to hidden. On opening, the old state is false and the test stops there. By
        // the time letGoOfRigs asks, the window no longer counts as shown and keeps nothing
        // performing.
        if (std::exchange(wasShown, stage.isWindowShown()) && !wasShown)
            letGoOfRigs(services, AppMode::stage, services.get<AppOrchestrator>().workspace());
    });
}

/// Another document than the one that the artist sees may have taken it.
void tellWhereRecordingWent(ServiceLocator& services, const MocapLibrary* library) {
    const TabManager& tabs = services.get<TabManager>();
    for (const DocumentTabPtr& tab : tabs.tabs())
        if (tab != tabs.front() && &tab->editor.context().document.part<MocapLibrary>() == library)
            services.get<NoticeCentre>().showNotice({.message = trackerMessages().recordingSavedInName(tab->name())});
}

// Holds the listeners that are to stay as long as the service locator keeps this object,
// independent of what startTracker returns.
struct TrackerListeners {
    ListenerScope scope;
};

}  // namespace

// The factories hold the locator by reference and fetch what they need from it when they run, so
// the locator must outlive them, and a service may be registered before those it depends on.
void registerTracker(ServiceLocator& services) {
    services.addLazy<TrackerListeners>([] { return std::make_unique<TrackerListeners>(); });
    services.addLazy<TrackerDriveSettings>([] { return std::make_unique<TrackerDriveSettings>(); });
    services.addLazy<PhoneLinkService>([] { return std::make_unique<PhoneLinkService>(); });
    services.addLazy<MocapStoreService>(
        [&services] { return std::make_unique<MocapStoreService>([&services] { return frontLibrary(services); }); });
    services.addLazy<TrackerService>([&services] {
        return std::make_unique<TrackerService>(services.get<PhoneLinkService>(), services.get<MocapStoreService>());
    });
    services.addLazy<ClipReceiverService>([&services] {
        TrackerService& tracker = services.get<TrackerService>();
        // Received clips enter through addRecording() of the same tracker service that the phone
        // link feeds.
        return std::make_unique<ClipReceiverService>(
            [&tracker](Recording take) { return tracker.addRecording(std::move(take)); });
    });
}

Subscription startTracker(ServiceLocator& services) {
    loadFaceTopology();
    services.get<PhoneLinkService>().start();
    // Fetched only so that it comes into being; the result is not needed here.
    services.get<ClipReceiverService>();
    auto& tracker = services.get<TrackerService>();
    ListenerScope& scope = services.get<TrackerListeners>().scope;
    scope.listen(tracker.recordingKept,
                 [&services](const MocapLibrary* library) { tellWhereRecordingWent(services, library); });
    scope.add(endWithStageWindow(services));
    // The returned subscription covers this listener alone; the two above belong to
    // TrackerListeners. Dropping the result stops rigs from being let go of on a change of
    // workspace.
    return services.get<AppOrchestrator>().workspaceEntered().listen(
        [&services](AppMode left, AppMode entered) { letGoOfRigs(services, left, entered); });
}

void addTrackerParts(ServiceLocator& services, SessionParts& parts) {
    // Lent parts are the app's own services, shared by the sessions. The provided ones below are
    // made by a factory from the session they belong to.
    parts.lend(services.get<TrackerDriveSettings>());
    parts.lend(services.get<PhoneLinkService>());
    parts.lend(services.get<TrackerService>());
    parts.provide<UnreadTakes>([&services](EditorContext& session) {
        return std::make_unique<UnreadTakes>(session.document.part<MocapLibrary>(), services.get<NoticeCentre>());
    });
    parts.provide<PhoneRelease>([&services](EditorContext& session) {
        return std::make_unique<PhoneRelease>(services.get<PhoneLinkService>(), session.part<MocapController>(),
                                              session.part<ManualHeadPose>(), services.get<AppOrchestrator>());
    });
    parts.provide<MocapController>([&services](EditorContext& session) {
        return std::make_unique<MocapController>(MocapController::Inputs{
            .phone = &services.get<PhoneLinkService>().frames,
            .requestTick = [&session] { session.part<EditorTicker>().wake(); },
            .tellFailure =
                [&services](const QString& text) { services.get<StatusLine>().show(text, AppNoticeKind::warning); },
            .phoneFace =
                [&services] {
                    const bool isStreaming = services.get<PhoneLinkService>().isStreaming();
                    // A null frame while nothing streams, so that the last frame before a pause is
                    // not taken for a present face.
                    return isStreaming ? services.get<TrackerService>().currentFrame() : TrackerFramePtr();
                },
            .mayFollowPhone =
                [&services, &session] {
                    // Of two open tabs only the one in front may follow, and even that one may not
                    // while the stage shows another session's take.
                    const bool isInFront = &services.get<TabManager>().current()->context() == &session;
                    return isInFront && !services.get<StageScene>().showsTakeOfOther(session);
                }});
    });
}

void beginTracking(EditorContext& session) {
    // These parts are asked for without using the result: they do their work by listening, so they
    // have to exist from the start.
    session.part<UnreadTakes>();
    session.part<PhoneRelease>();
    session.part<MocapBridge>();
    auto& mocap = session.part<MocapController>();
    auto& takers = session.part<LiveDriveTakers>();
    takers.isPhoneSending = [&mocap, &link = session.part<PhoneLinkService>()] {
        // A session in live mode with a silent phone counts as not sending, and so does one that
        // plays a take while the phone streams.
        return mocap.mode() == MocapSourceMode::live && link.isStreaming();
    };
    takers.headTurned = [&session](const LiveDriveRequest& drive) {
        session.part<PoseEyeController>().followHead(drive.headDirection, drive.headRoll, drive.gaze);
    };
    // takers is captured by reference, so isHeadByHand is consulted when the head is turned ahead
    // and not when this is set up.
    takers.headLooksAhead = [&session, &takers] {
        session.part<ManualHeadPose>().lookAhead();
        session.part<PoseEyeController>().shapeAhead(!takers.isHeadByHand);
    };
    session.part<EditorTicker>().add(
        [&mocap](const EditorTicker::Beat& beat) {
            mocap.advance(beat.stepMs);
            // Asked after advancing, so the answer reflects what this beat did to the take. The
            // second function answers the same question without advancing.
            return mocap.isPlaying();
        },
        [&mocap] { return mocap.isPlaying(); });
    session.part<DeleteTargetService>().watchChoice(
        [&mocap] { return mocap.recording() ? mocap.recording()->id() : QString(); });
}

}  // namespace quillo
