#include "app/base/app_data.h"
#include "app/canvas/offscreen_cover_renderer.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/live/live_rig.h"
#include "app/rig/binding/pose_bind_pick_tool.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/keys/rig_input_state.h"
#include "app/rig/panels/binding/pose_binding_panel.h"
#include "app/rig/panels/browser/rig_browser.h"
#include "app/rig/panels/expression/expression_panel.h"
#include "app/rig/panels/expression/keyframes_panel.h"
#include "app/rig/panels/expression_space/expression_map_panel.h"
#include "app/rig/panels/expression_space/transition_graph_panel.h"
#include "app/rig/panels/key/key_pairs_panel.h"
#include "app/rig/panels/key/key_panel.h"
#include "app/rig/panels/model/fit_status.h"
#include "app/rig/panels/model/model_panel.h"
#include "app/rig/panels/pose/pose_panel.h"
#include "app/rig/panels/transition/transition_panel.h"
#include "app/rig/poses/pose_eye_controller.h"
#include "app/rig/thumbnails/expression_thumbnails.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/rig/training/weight_smoothing_settings.h"
#include "app/shell/docks/panel_table.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/domains.h"
#include "app/shell/editor/retrofit_notices.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/shell/service_locator.h"
#include "app/shell/stage_services.h"
#include "app/tools/tool_manager.h"
#include "app/tracker/panels/takes/mocap_transport_bar.h"

namespace quillo {

namespace {

/// Of its own: a renderer keeps the pictures of one document, and covers are painted meanwhile.
class ThumbnailRenderer final : public OffscreenCoverRenderer {};

void addServices(ServiceLocator& services) {
    services.addLazy<WeightSmoothingSettings>([] { return std::make_unique<WeightSmoothingSettings>(); });
    services.addLazy<ThumbnailRenderer>([] { return std::make_unique<ThumbnailRenderer>(); });
}

void addSessionParts(ServiceLocator& services, SessionParts& parts) {
    parts.lend(services.get<WeightSmoothingSettings>());
    parts.provide<RetrofitNotices>([&services](EditorContext& session) {
        return std::make_unique<RetrofitNotices>(session, services.get<NoticeCentre>());
    });
    parts.provide<KernelTrainer>([&services](EditorContext& session) {
        return std::make_unique<KernelTrainer>(session, &services.get<EngineWorkerService>(),
                                               &services.get<WeightSmoothingSettings>());
    });
    parts.provide<ExpressionThumbnails>([&services](EditorContext& session) {
        auto& rig = session.part<LiveRig>();
        return std::make_unique<ExpressionThumbnails>(
            session, ExpressionThumbnails::Inputs{.openModel = [&rig] { return rig.openThumbnailSession(); },
                                                  .renderer = &services.get<ThumbnailRenderer>(),
                                                  .folder = appDataFilePath(QStringLiteral("thumbs"))});
    });
}

void beginSession(EditorContext& session) {
    session.part<RetrofitNotices>();
    auto& deleting = session.part<DeleteTargetService>();
    deleting.watchChoice([&session] {
        const ExpressionKeyframe* const expression = session.part<ExpressionController>().selected();
        return expression ? expression->id : QString();
    });
    deleting.watchChoice([&session] {
        const KeyPackage* const package = session.part<RigInputState>().selectedPackage();
        return package ? package->id : QString();
    });
    auto& poses = session.part<PoseEyeController>();
    deleting.watchChoice([&poses] {
        const std::optional<int> place = poses.selectedPoseKeyframe();
        return place ? QString::number(*place) : QString();
    });
    deleting.watchChoice([&poses] { return poses.selectedEyeKeyframe().value_or(QString()); });
    session.part<ToolManager>().add(AppTool::poseBindPick, std::make_unique<PoseBindPickTool>(session));
}

void addPanels(ServiceLocator&, PanelTable& panels) {
    panels.add<PoseBindingPanel>(PanelPlace::poseBinding);
    panels.addToolSettings<PoseBindingPanel>(AppTool::poseBindPick);
    panels.add<KeyframesPanel>(PanelPlace::imageKeyframes);
    panels.add<NewExpressionPanel>(PanelPlace::newExpression);
    panels.add<PosePanel>(PanelPlace::posePanel);
    panels.add<ExpressionPanel>(PanelPlace::expressionPanel);
    panels.add<TransitionPanel>(PanelPlace::transitionPanel);
    panels.add<KeyPanel>(PanelPlace::keyPanel);
    panels.add<ModelPanel>(PanelPlace::rigModelPanel);
    panels.add<RigBrowser>(PanelPlace::rigBrowser);
    panels.add<MocapTransportBar>(PanelPlace::rigBrowserFoot);
    panels.add<TransitionGraphPanel>(PanelPlace::transitionGraph);
    panels.add<ExpressionMapPanel>(PanelPlace::transitionMap);
    panels.add<KeyPairsPanel>(PanelPlace::stageKeyPairs);
}

/// Key packages of the document in front. A key is let go of in all: another one may have come to the front meanwhile.
Subscription startRigKeys(ServiceLocator& services) {
    RigKeys& keys = services.get<AppOrchestrator>().rigKeys();
    keys.packages.push_back([&services](const RigKeyPress& key) {
        EditorSession* const front = documentOfRigKeys(services);
        if (!front) return false;
        auto& state = front->context().part<RigInputState>();
        if (!state.acceptsKeyChords(key.workspace)) return false;
        const bool steers = key.arrow && state.arrowDown(*key.arrow);
        return (!key.label.isEmpty() && state.keyDown(key.label, key.reverse)) || steers;
    });
    const auto each = [&services](auto act) {
        for (EditorSession* const session : services.get<TabManager>().sessions())
            act(session->context().part<RigInputState>());
    };
    keys.released.push_back([each](const RigKeyPress& key) {
        each([&](RigInputState& state) {
            if (!key.label.isEmpty()) state.keyUp(key.label);
            if (key.arrow) state.arrowUp(*key.arrow);
        });
    });
    keys.letGo.push_back([each] { each([](RigInputState& state) { state.releaseAll(); }); });
    return {};
}

View rigTraining(ServiceLocator& services) {
    TabManager& documents = services.get<TabManager>();
    return widget<FitStatus>([&documents] {
        return std::make_unique<FitStatus>(documents, [&documents] { return &documents.current()->context(); });
    });
}

}  // namespace

const Domain kRigDomain{.addServices = addServices,
                        .addSessionParts = addSessionParts,
                        .addPanels = addPanels,
                        .titleBarStatus = rigTraining,
                        .beginSession = beginSession,
                        .start = startRigKeys};

}  // namespace quillo
