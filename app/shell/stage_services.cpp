/*
 * Sets up the stage and ties it to the rest of the app. registerStage() has to come first, as the
 * other functions ask the locator for types that it registers, and an unregistered type throws. It
 * builds nothing itself: a service comes into being when a factory, a panel or startStage() first
 * asks for it. startStage() then connects the live parts, so that changes of workspace, windows,
 * tabs and keys reach the scene. State that must last between those calls is kept in
 * StageListeners, which is a service as well.
 */
#include "app/shell/stage_services.h"

#include <algorithm>

#include <QGuiApplication>
#include <QPointer>

#include "app/animation/clips/clip_trigger_engine.h"
#include "app/canvas/offscreen_cover_renderer.h"
#include "app/document/model/document_state.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/bindings/engine_bindings.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/notice_centre.h"
#include "app/rig/keys/rig_input_state.h"
#include "app/rig/panels/model/drive_rows.h"
#include "app/settings/database/preferences_store.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/shell/docks/multi_window_service.h"
#include "app/shell/docks/panel_table.h"
#include "app/shell/docks/workspace_docks.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/shell/orchestrator/text_focus.h"
#include "app/shell/service_locator.h"
#include "app/stage/history/stage_history.h"
#include "app/stage/panels/items/stage_items_panel.h"
#include "app/stage/panels/light/light_panel.h"
#include "app/stage/panels/perspective/stage_side_panel.h"
#include "app/stage/panels/staging/staging_panel.h"
#include "app/stage/panels/window/stage_window.h"
#include "app/stage/view/backdrop_video.h"
#include "app/stage/view/stage_view.h"
#include "app/tracker/drive/tracker_drive_settings.h"
#include "app/tracker/link/phone_link_service.h"
#include "app/tracker/panels/library/mocap_library_panel.h"
#include "app/tracker/panels/takes/mocap_transport_bar.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr QSize kStageWindow(960, 720);

/// What the stage hears of the rest of the app, for as long as that runs.
struct StageListeners {
    ListenerScope scope;
    QPointer<QWidget> window;      // what the stage's own window shows
    // Empty documents aren't counted. It starts at 0, so those already open count as newly opened
    // at the first news.
    std::ptrdiff_t documents = 0;  // that were open when the tabs last told of a change
};

// The locator keeps one service for each type, so a class of its own gives the baking a renderer
// apart from any registered under the base class.
class BakeRenderer final : public OffscreenCoverRenderer {};

// A snapshot, with empty tabs included. The editor's address is what tells documents apart, here
// and in stageLoad().
std::vector<StageDocument> openDocuments(TabManager& tabs) {
    std::vector<StageDocument> documents;
    for (const DocumentTabPtr& tab : tabs.tabs())
        documents.push_back({&tab->editor, tab, tab->title, tab->files().path()});
    return documents;
}

/// That it came is nobody's edit.
void placeCurrentDocument(ServiceLocator& services) {
    services.get<StageScene>().addCurrentDocument();
    // Must follow the adding, so that the change to be skipped has already happened; otherwise
    // undo could take the document off again.
    services.get<StageHistory>().skipChanges();
}

// Runs at each entry into the workspace, so head and expressions are driven again even if they
// were switched off during the last visit.
void enterStage(ServiceLocator& services) {
    placeCurrentDocument(services);
    auto& drive = services.get<TrackerDriveSettings>();
    drive.setDrivesHead(true);
    drive.setDrivesExpressions(true);
}

// Tells whether the action is one of the stage's, not whether anything changed: undo and delete
// answer true even when there is nothing to undo or delete.
bool editStage(ServiceLocator& services, AppAction action) {
    const bool isAlone = services.get<AppOrchestrator>().meansStageAlone();
    const auto edits = isAlone ? StageHistory::Of::stageAlone : StageHistory::Of::everything;
    auto& scene = services.get<StageScene>();
    auto& history = services.get<StageHistory>();
    switch (action) {
        case AppAction::undo: history.undo(edits); return true;
        case AppAction::redo:
        case AppAction::redoAlt: history.redo(edits); return true;
        case AppAction::deleteSelection: {
            // The document in front is asked first, unless the keys mean the stage alone. If it
            // deletes something, the stage keeps its item; if it has nothing to delete, the chosen
            // item goes. One key press thus never removes both.
            EditorSession* const front = isAlone ? nullptr : scene.currentDocument();
            const bool isDone = front && front->context().part<DeleteTargetService>().deleteTarget();
            if (const StageItem* const item = isDone ? nullptr : scene.chosen()) scene.removeItem(item->id());
            return true;
        }
        default: return false;
    }
}

/// Keys also reach the rigs on the stage whose documents aren't in front; every document hears anyway when one
/// is let go.
void listenToKeys(ServiceLocator& services) {
    const auto each = [&services](auto act) {
        auto& scene = services.get<StageScene>();
        for (const auto& item : scene.items()) {
            const auto* const rig = dynamic_cast<StageSceneItem*>(item.get());
            // The document in front is left out, as these calls come on top of its own handling of
            // the keys and would press the same key in it twice.
            if (rig && rig->isOpen() && &rig->session() != scene.currentDocument()) act(*rig);
        }
    };
    // The handlers are appended and not replaced, so this may run only once for an orchestrator; a
    // second run would send each key twice.
    RigKeys& keys = services.get<AppOrchestrator>().rigKeys();
    keys.packages.push_back([each](const RigKeyPress& key) {
        bool isTaken = false;
        each([&](const StageSceneItem& rig) {
            if (key.workspace != AppMode::stage || !rig.hotkeys) return;
            auto& input = rig.context().part<RigInputState>();
            // With |= the call is made even if an earlier rig has taken the key, so all rigs that
            // listen get it; a || could stop at the first. A press may carry a label and an arrow,
            // and then both are passed on.
            if (!key.label.isEmpty()) isTaken |= input.keyDown(key.label, key.reverse);
            if (key.arrow) isTaken |= input.arrowDown(*key.arrow);
        });
        return isTaken;
    });
    // Unlike the handler above, this one doesn't look at the workspace: a rig with hotkeys on can
    // start its clips from any workspace in which the handler is called.
    keys.clips.push_back([each](const RigKeyPress& key) {
        bool isTaken = false;
        each([&](const StageSceneItem& rig) {
            if (rig.hotkeys) isTaken |= rig.context().part<ClipTriggerEngine>().hotkeyDown(key.label, key.held);
        });
        return isTaken;
    });
}

/// What drives the rigs.
class StageModelCard final : public Panel {
public:
    // Held by reference, so the session must outlive the card. The same goes for the panel below.
    explicit StageModelCard(EditorContext& session) : session_(session) {}

private:
    View build() override {
        const QString title = commonMessages().model();
        return view<KToolCard>(
            {.title = title,
             .key = "model",
             .sections = {toolSection({.title = title,
                                       .content = widget<DriveRows>([this] { return std::make_unique<DriveRows>(session_); }),
                                       .padded = false})}});
    }

    EditorContext& session_;
};

/// The takes of the document in front, and the one that plays.
class StageMocapPanel final : public Panel {
public:
    explicit StageMocapPanel(EditorContext& session) : session_(session) {}

private:
    View build() override {
        // The library takes the height that is left over, which keeps the transport bar at the
        // foot.
        return column({widget<MocapLibraryPanel>([this] { return std::make_unique<MocapLibraryPanel>(session_); }).expand(),
                       widget<MocapTransportBar>([this] { return std::make_unique<MocapTransportBar>(session_); })});
    }

    EditorContext& session_;
};

// The values go by position, so they must keep the order of the fields in LightServices. Asking
// for them also builds those that don't exist yet, the bake engine and its renderer among them.
LightServices lightServices(ServiceLocator& services) {
    return {services.get<StageService>(),         services.get<StageScene>(),       services.get<DepthBakeEngine>(),
            services.get<DepthModelDownloader>(), services.get<PreferencesStore>(), services.get<LightNudger>()};
}

}  // namespace

// No value for an empty stage, which differs from a load of 0 ms. itemCount takes in all items,
// but the time and the list only cover visible rigs whose document is open in a tab. With a rig of
// 4.2 ms, a hidden rig and a lamp that is no rig, the result is 3 items, 4.2 ms and one entry.
std::optional<StageLoad> stageLoad(ServiceLocator& services) {
    const auto& items = services.get<StageScene>().items();
    if (items.empty()) return std::nullopt;
    StageLoad load{.itemCount = int(items.size())};
    for (const std::unique_ptr<StageItem>& item : items) {
        const auto* const rig = dynamic_cast<const StageSceneItem*>(item.get());
        if (!rig || !rig->visible) continue;
        for (const DocumentTabPtr& tab : services.get<TabManager>().tabs()) {
            // An item knows its session but not its tab, so the tab is found by the editor's
            // address. A rig whose document has no tab adds nothing.
            if (&tab->editor != &rig->session()) continue;
            const double ms = tab->editor.timings().totalMs();
            load.ms += ms;
            load.items.push_back({.name = rig->name.value_or(rig->label()), .ms = ms, .isMocap = rig->mocap});
        }
    }
    // Stable, so that rigs of equal cost keep their order on the stage.
    std::stable_sort(load.items.begin(), load.items.end(), [](const auto& a, const auto& b) { return a.ms > b.ms; });
    return load;
}

// The order of these calls is free, since a factory looks up its needs when it runs. What isn't
// free is the direction: two factories that ask for each other make the locator throw.
void registerStage(ServiceLocator& services) {
    services.addLazy<StageListeners>([] { return std::make_unique<StageListeners>(); });
    services.addLazy<StageService>([&services] {
        // Asked for while the stage service is being built, so the windows are the older of the
        // two and are still there when disposeAll() ends the stage.
        auto& windows = services.get<MultiWindowService>();
        return std::make_unique<StageService>(
            &services.get<EngineBindings>(),
            StageWindow{.isShown = [&windows] { return windows.isShown(pop_out::kStage); },
                        .show = [&windows] { windows.showPanel(pop_out::kStage, kStageWindow); },
                        .hide = [&windows] { windows.hidePanel(pop_out::kStage); }});
    });
    // The scene gets functions instead of values, so it can ask for the state of the moment. It
    // counts as visible in the stage workspace and also in any other while the stage's window is
    // shown. The phone counts as linked in every state but disconnected, even when it isn't
    // streaming.
    services.addLazy<StageScene>([&services] {
        auto& tabs = services.get<TabManager>();
        auto& orchestrator = services.get<AppOrchestrator>();
        auto& stage = services.get<StageService>();
        const auto& phone = services.get<PhoneLinkService>();
        return std::make_unique<StageScene>(
            StageScene::Inputs{.documents = [&tabs] { return openDocuments(tabs); },
                               .current = [&tabs]() -> EditorSession* { return tabs.current(); },
                               .documentsChanged = &tabs,
                               .isVisible = [&] { return orchestrator.workspace() == AppMode::stage || stage.isWindowShown(); },
                               .isPhoneStreaming = [&phone] { return phone.isStreaming(); },
                               .isPhoneLinked =
                                   [&phone] { return phone.state() != PhoneLinkService::State::disconnected; }});
    });
    services.addLazy<BackdropVideo>([&services] {
        const auto tellFailure = [&services](const QString& text) {
            // Looked up when a failure happens, so the video doesn't need the notices in order to
            // be built.
            services.get<NoticeCentre>().showNotice({.message = text, .level = AppNoticeKind::warning});
        };
        return std::make_unique<BackdropVideo>(services.get<StageService>(), tellFailure);
    });
    services.addLazy<StageHistory>([&services] {
        return std::make_unique<StageHistory>(services.get<StageScene>(), services.get<StageService>());
    });
    services.addLazy<DepthModelDownloader>([] { return std::make_unique<DepthModelDownloader>(); });
    services.addLazy<BakeRenderer>([] { return std::make_unique<BakeRenderer>(); });
    services.addLazy<DepthBakeEngine>([&services] {
        return std::make_unique<DepthBakeEngine>(DepthBakeEngine::Inputs{.engine = services.get<EngineBindings>(),
                                                                         .painter = services.get<BakeRenderer>(),
                                                                         .tasks = &services.get<BackgroundTaskTracker>()});
    });
    services.addLazy<LightNudger>([&services] {
        auto& orchestrator = services.get<AppOrchestrator>();
        auto& preferences = services.get<PreferencesStore>();
        // Speed and modifier keys are read at each call, so a changed preference takes effect
        // without building the nudger anew.
        return std::make_unique<LightNudger>(
            services.get<StageService>(),
            LightNudger::Inputs{.isHeld = [&orchestrator](AppAction action) { return orchestrator.isHeld(action); },
                                .isTyping = primaryFocusIsTextInput,
                                .isAiming = [] { return bool(QGuiApplication::keyboardModifiers() & Qt::ShiftModifier); },
                                .speed = [&preferences] { return int(preferences.read(preferences::kLightNudgeSpeed)); }});
    });
}

// Only hands over factories; no panel is made here. The docked view and the stage's window are
// given the same service, scene and video, so both show one stage.
void addStagePanels(ServiceLocator& services, PanelTable& panels) {
    panels.addLasting(PanelPlace::stageView, [&services] {
        return std::make_unique<StageView>(services.get<StageService>(), services.get<StageScene>(),
                                           services.get<BackdropVideo>(), StageView::Place::dock);
    });
    panels.addLasting(PanelPlace::stageWindow, [&services] {
        auto& windows = services.get<MultiWindowService>();
        auto content = std::make_unique<StageWindowContent>(
            services.get<StageService>(), services.get<StageScene>(), services.get<BackdropVideo>(),
            [&windows] { windows.startPanelDrag(pop_out::kStage); }, [&windows] { windows.hidePanel(pop_out::kStage); });
        // Noted before the content is given away. The QPointer doesn't own the widget and turns
        // null when it is destroyed.
        services.get<StageListeners>().window = content.get();
        return content;
    });
    panels.addLasting(PanelPlace::scenes, [&services] {
        const auto open = [&services](QStringList paths) { return services.get<TabManager>().openPaths(std::move(paths)); };
        return std::make_unique<StageItemsPanel>(services.get<StageScene>(), services.get<StageService>(),
                                                 services.get<InputMappingService>(), open);
    });
    panels.addLasting(PanelPlace::stagingPanel,
                      [&services] { return std::make_unique<StagingPanel>(services.get<StageService>()); });
    // These two are made for a document's session, while the panels around them are made from the
    // app's services.
    panels.add<StageModelCard>(PanelPlace::stageModelPanel);
    panels.add<StageMocapPanel>(PanelPlace::stageMocap);
    // Mind the names: the place called stageLights holds the side panel, and the light card goes
    // to stageLightPanel.
    panels.addLasting(PanelPlace::stageLights, [&services] {
        return std::make_unique<StageSidePanel>(services.get<StageService>(), services.get<StageScene>());
    });
    panels.addLasting(PanelPlace::stageLightPanel, [&services] { return std::make_unique<LightCard>(lightServices(services)); });
}

// Null when no document is in front, and also when the keys mean the stage alone and the front
// document isn't on it. In other cases the front document gets the keys, on the stage or not.
EditorSession* documentOfRigKeys(ServiceLocator& services) {
    auto& scene = services.get<StageScene>();
    EditorSession* const front = scene.currentDocument();
    if (!front || !services.get<AppOrchestrator>().meansStageAlone()) return front;
    return scene.shows(*front) ? front : nullptr;
}

void letGoOfKeys(const StageScene& scene, AppMode workspace) {
    for (const StageDocument& document : scene.documents()) {
        auto& keys = document.session->context().part<RigInputState>();
        // Both must fail before the keys are dropped: a document that the stage shows keeps its
        // held keys even in a workspace where it takes no chords itself.
        if (!keys.acceptsKeyChords(workspace) && !scene.shows(*document.session)) keys.clear();
    }
}

Subscription startStage(ServiceLocator& services) {
    auto& orchestrator = services.get<AppOrchestrator>();
    auto& stage = services.get<StageService>();
    auto& scene = services.get<StageScene>();
    auto& nudger = services.get<LightNudger>();
    // Asked for just to have it built. Otherwise it would first exist at an undo, a redo or the
    // placing of a document, and edits made before that would find no history.
    services.get<StageHistory>();
    // The scene's factory asks for the orchestrator, so the orchestrator can't ask for the scene
    // while it is being built itself. It gets the stage's part through these callbacks afterwards.
    orchestrator.setStageEdits([&services](AppAction action) { return editStage(services, action); });
    orchestrator.setStageWindow(
        [&window = services.get<StageListeners>().window] { return window && window->isActiveWindow(); });
    ListenerScope& scope = services.get<StageListeners>().scope;
    const auto letGo = [&orchestrator, &scene] { letGoOfKeys(scene, orchestrator.workspace()); };
    scope.listen(scene, letGo);
    // The order counts: the scene's visibility depends on whether the stage's window is shown, so
    // the service hears of the windows first. The keys come last, as they depend on what the scene
    // shows.
    scope.listen(services.get<MultiWindowService>(), [&stage, &scene, letGo] {
        stage.onWindowsChanged();
        scene.onShownOrHidden();
        letGo();
    });
    scope.listen(services.get<TabManager>(), [&services, &orchestrator, &open = services.get<StageListeners>().documents] {
        const auto& tabs = services.get<TabManager>().tabs();
        const auto now = std::ranges::count_if(tabs, [](const DocumentTabPtr& tab) { return !tab->isEmpty(); });
        // The count is replaced at every change, whatever the workspace, so a document opened
        // elsewhere isn't taken for new later. Going from 1 to 2 is an opening; going from 2 to 1
        // isn't, but makes the next step to 2 one.
        const bool isOpened = now > std::exchange(open, now);
        // Only an empty stage is filled by itself; one with items on it stays as it was arranged.
        if (isOpened && orchestrator.workspace() == AppMode::stage && services.get<StageScene>().items().empty())
            placeCurrentDocument(services);
    });
    // Just the start is told here; whether the key is still down the nudger can ask through
    // isHeld.
    scope.listen(orchestrator.actionRun(), [&nudger](AppAction action) {
        if (isLightAction(action)) nudger.start();
    });
    scope.listen(orchestrator.actionRun(), [&orchestrator, &scene](AppAction action) {
        // Goes by the workspace that the keys are meant for, which is asked for separately from
        // the one that is open. Without a selected item there is nothing to move.
        if (orchestrator.workspaceOfKeys() != AppMode::stage || !scene.selected()) return;
        if (action == AppAction::layerUp) scene.moveItem(scene.selected()->id(), 1);
        if (action == AppAction::layerDown) scene.moveItem(scene.selected()->id(), -1);
    });
    listenToKeys(services);
    // This subscription is the caller's to keep, while the others stay in StageListeners. On entry
    // the document is placed before the keys are checked, so that it already counts as shown and
    // keeps the keys held in it. The last two steps run for every change of workspace, since
    // leaving the stage can hide it.
    return orchestrator.workspaceEntered().listen([&services, &scene, letGo](AppMode, AppMode entered) {
        if (entered == AppMode::stage) enterStage(services);
        scene.onShownOrHidden();
        letGo();
    });
}

}  // namespace quillo
