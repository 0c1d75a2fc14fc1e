#include "app/cloud/state/qil_cloud_service.h"
#include "app/collab/panels/collab/collab_panel.h"
#include "app/collab/session/collab_link_reporter.h"
#include "app/collab/stage/collab_lender.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/status_line.h"
#include "app/settings/database/app_database.h"
#include "app/shell/cloud_documents.h"
#include "app/shell/docks/panel_table.h"
#include "app/shell/domains.h"
#include "app/shell/service_locator.h"
#include "app/stage/scene/stage_scene.h"

namespace quillo {

namespace {

void addCollabServices(ServiceLocator& services) {
    services.addLazy<CollabService>([] { return std::make_unique<CollabService>(); });
    services.addLazy<CollabLender>([&services] {
        return std::make_unique<CollabLender>(CollabLender::Inputs{.cloud = services.get<QilCloudService>(),
                                                                   .documents = services.get<CloudDocuments>(),
                                                                   .stage = services.get<StageScene>(),
                                                                   .tasks = services.get<BackgroundTaskTracker>(),
                                                                   .core = services.get<CoreBindings>(),
                                                                   .workers = services.get<EngineWorkerService>()});
    });
    services.addLazy<CollabSessionService>([&services] {
        return std::make_unique<CollabSessionService>(
            CollabSessionService::Inputs{.cloud = services.get<QilCloudService>(),
                                         .link = services.get<CollabService>(),
                                         .stage = services.get<CollabLender>(),
                                         .database = services.get<AppDatabase>(),
                                         .tell = [&status = services.get<StatusLine>()](const QString& text) { status.show(text); }});
    });
    services.addLazy<CollabLinkReporter>([&services] {
        return std::make_unique<CollabLinkReporter>(services.get<CollabService>(), services.get<QilCloudService>().api());
    });
}

void addCollabPanels(ServiceLocator& services, PanelTable& panels) {
    panels.addLasting(PanelPlace::stageCollabPanel, [&services] {
        return std::make_unique<CollabPanel>(CollabPanel::Inputs{.cloud = services.get<QilCloudService>(),
                                                                 .session = services.get<CollabSessionService>(),
                                                                 .link = services.get<CollabService>(),
                                                                 .stage = services.get<StageScene>()});
    });
}

Subscription startCollab(ServiceLocator& services) {
    services.get<CollabSessionService>().attach();
    services.get<CollabLinkReporter>().start();
    return {};
}

Task<> endCollab(ServiceLocator& services) { return services.get<CollabSessionService>().endAllOnExit(); }

}  // namespace

const Domain kCollabDomain{.addServices = addCollabServices, .addPanels = addCollabPanels, .start = startCollab, .end = endCollab};

}  // namespace quillo
