#include "app/animation/clips/clip_trigger_engine.h"
#include "app/animation/commands/selected_clip.h"
#include "app/animation/panels/animation/animation_panel.h"
#include "app/animation/panels/physics/physics_panel.h"
#include "app/animation/tools/physics_node_tool.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/editor_session.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/shell/docks/panel_table.h"
#include "app/shell/domains.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/shell/service_locator.h"
#include "app/shell/stage_services.h"
#include "app/tools/tool_manager.h"

namespace quillo {

namespace {

void addMotionParts(ServiceLocator& services, SessionParts& parts) { parts.lend(services.get<EngineWorkerService>()); }

void addMotionPanels(ServiceLocator&, PanelTable& panels) {
    panels.add<AnimationPanel>(PanelPlace::animationPanel);
    panels.addToolSettings<PhysicsPanel>(AppTool::physics);
}

/// How much the face that was answered last is like an expression, as the rig was trained.
std::optional<double> resemblance(const KernelTrainer& trainer, const QString& expressionId) {
    const std::vector<double> similarities = trainer.lastSimilarities();
    std::optional<double> most;
    for (std::size_t i = 0; i < similarities.size(); ++i)
        if (trainer.fit()->keyframes[i].expressionId == expressionId)
            most = std::max(most.value_or(similarities[i]), similarities[i]);
    return most;
}

void beginMotion(EditorContext& session) {
    session.part<DeleteTargetService>().watchChoice(
        [&clip = session.part<SelectedClip>().id] { return clip.value().value_or(QString()); });
    session.part<ClipTriggerEngine>().resemblance = [&trainer = session.part<KernelTrainer>()](const QString& expressionId) {
        return resemblance(trainer, expressionId);
    };
    session.part<ToolManager>().addOverlay(AppTool::physics, std::make_unique<PhysicsNodeTool>(session));
}

/// Clips of the document in front, for keys that no package took.
Subscription startHotkeyClips(ServiceLocator& services) {
    services.get<AppOrchestrator>().rigKeys().clips.push_back([&services](const RigKeyPress& key) {
        EditorSession* const front = documentOfRigKeys(services);
        return front && !key.label.isEmpty() &&
               front->context().part<ClipTriggerEngine>().hotkeyDown(key.label, key.held);
    });
    return {};
}

}  // namespace

const Domain kMotionDomain{.addSessionParts = addMotionParts,
                           .addPanels = addMotionPanels,
                           .beginSession = beginMotion,
                           .start = startHotkeyClips};

}  // namespace quillo
