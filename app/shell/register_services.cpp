/*
 * Tells the service locator how to build the services of the application. Most are registered as
 * factories that fetch what they need from the locator when they run, so the order of those lines
 * matters little. The engine library and the worker service are built on the spot and do depend on
 * order. Domains add services of their own after the common ones, and also contribute to document
 * sessions and to the panel table through optional hooks.
 */
#include "app/shell/register_services.h"

#include "app/base/app_data.h"
#include "app/canvas/offscreen_cover_renderer.h"
#include "app/cloud/sync/project_sync_service.h"
#include "app/document/open/artwork_opener.h"
#include "app/document/panels/file_dialogs.h"
#include "app/document/project/layer_clipboard.h"
#include "app/document/project/project_records.h"
#include "app/document/saving/project_loader.h"
#include "app/document/saving/project_saver.h"
#include "app/engine/bindings/engine_bindings.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/live/live_model_budget.h"
#include "app/engine/live/live_rig.h"
#include "app/files/bundle/project_sections.h"
#include "app/l10n/service/locale_service.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/status_line.h"
#include "app/rig/thumbnails/expression_thumbnails.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/rig/training/weight_smoothing_settings.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/preferences_store.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/settings/layout/workspace_layout_store.h"
#include "app/settings/theme/theme_service.h"
#include "app/shell/docks/panel_table.h"
#include "app/shell/documents/document_keys.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/about/library_notices.h"
#include "app/shell/domains.h"
#include "app/shell/log_tail.h"
#include "app/shell/menus/main_menus.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/shell/orchestrator/text_focus.h"
#include "app/shell/screen/status_bar/memory_usage_sampler.h"
#include "app/shell/service_locator.h"
#include "app/tools/active_tool.h"
#include "app/tracker/link/tracker_service.h"
#include "platform/library/dynamic_library.h"
#include "platform/process/process_memory.h"

namespace quillo {

namespace {

// For services that need nothing from others: Service must have a default constructor.
template <class Service>
void addPlain(ServiceLocator& services) {
    services.addLazy<Service>([] { return std::make_unique<Service>(); });
}

// A service built over others.
template <class Service, class... Inputs>
void addOver(ServiceLocator& services) {
    // Inputs are passed as references, in the order in which they are listed, which must be that
    // of the constructor's parameters. The factory keeps a reference to the locator, so the
    // locator must still exist when it runs.
    services.addLazy<Service>([&services] { return std::make_unique<Service>(services.get<Inputs>()...); });
}

void addDocumentServices(ServiceLocator& services) {
    services.addLazy<ProjectSections>([] {
        auto sections = std::make_unique<ProjectSections>();
        // Filled before anyone gets it, so the saver, the loader and the sessions find the record
        // sections in place.
        addRecordSections(*sections);
        return sections;
    });
    addPlain<LayerClipboard>(services);
    addPlain<ActiveTool>(services);
    addOver<LiveModelBudget, PreferencesStore>(services);
    // Written out because the notice centre goes in as a pointer, while addOver() passes
    // references. The saver and the loader below have pointers among their inputs too.
    services.addLazy<ArtworkOpener>([&services] {
        return std::make_unique<ArtworkOpener>(services.get<EngineWorkerService>(), services.get<PreferencesStore>(),
                                               &services.get<NoticeCentre>());
    });
    addPlain<OffscreenCoverRenderer>(services);
    services.addLazy<ProjectSaver>([&services] {
        auto saver =
            std::make_unique<ProjectSaver>(services.get<ProjectSections>(), &services.get<OffscreenCoverRenderer>());
        // The sync service is looked up when a bundle has been written, and below when uploads are
        // waited for. Building the saver therefore does not build it.
        saver->onBundleWritten = [&services](DocumentFileState& files, const QString& path, bool isManual) {
            services.get<ProjectSyncService>().requestPush(files, path, isManual);
        };
        saver->waitForUploads = [&services] { return services.get<ProjectSyncService>().waitIdle(); };
        return saver;
    });
    services.addLazy<ProjectLoader>([&services] {
        return std::make_unique<ProjectLoader>(services.get<ProjectSections>(), services.get<EngineWorkerService>(),
                                               services.get<PreferencesStore>(), &services.get<NoticeCentre>());
    });
    addPlain<FileDialogs>(services);
    // Building this one fetches a large part of the other services, the orchestrator among them.
    // The orchestrator in turn needs the tab manager for its document actions, and so gets it
    // through a function; see registerServices().
    services.addLazy<TabManager>([&services] {
        const EditorServices session{.core = services.get<CoreBindings>(),
                                     .engine = services.get<EngineBindings>(),
                                     .workers = services.get<EngineWorkerService>(),
                                     .sections = services.get<ProjectSections>(),
                                     .clipboard = services.get<LayerClipboard>(),
                                     .workspace = services.get<AppOrchestrator>(),
                                     .addParts =
                                         [&services](SessionParts& parts) {
                                             // Runs when a session collects its parts, not here.
                                             // Domains come in the order of kDomains, and one
                                             // without this hook is passed over.
                                             for (const Domain* domain : kDomains)
                                                 if (domain->addSessionParts) domain->addSessionParts(services, parts);
                                         },
                                     .begin =
                                         [](EditorContext& session) {
                                             // Needs no locator: a domain gets just the session
                                             // that begins.
                                             for (const Domain* domain : kDomains)
                                                 if (domain->beginSession) domain->beginSession(session);
                                         },
                                     .budget = &services.get<LiveModelBudget>(),
                                     .tool = &services.get<ActiveTool>(),
                                     .tasks = &services.get<BackgroundTaskTracker>()};
        const TabManager::Inputs inputs{.session = session,
                                        .artwork = services.get<ArtworkOpener>(),
                                        .loader = services.get<ProjectLoader>(),
                                        .saver = services.get<ProjectSaver>(),
                                        .dialogs = services.get<FileDialogs>(),
                                        .preferences = services.get<PreferencesStore>(),
                                        .database = services.get<AppDatabase>(),
                                        .tasks = services.get<BackgroundTaskTracker>(),
                                        .status = services.get<StatusLine>(),
                                        .notices = services.get<NoticeCentre>(),
                                        .recorder = &services.get<TrackerService>(),
                                        .takeTypedText = [] { takeTypedText(); }};
        return std::make_unique<TabManager>(inputs);
    });
}

}  // namespace

void registerServices(ServiceLocator& services) {
    addPlain<ThemeService>(services);
    // Built now, since the worker service below asks for its path at once. Both sets of bindings
    // are built over this same object, which is looked for in the program's own folder.
    services.add(
        std::make_unique<platform::DynamicLibrary>(platform::programFolder() + QStringLiteral("/librigbridge.so")));
    addOver<CoreBindings, platform::DynamicLibrary>(services);
    addOver<EngineBindings, platform::DynamicLibrary>(services);
    // Also built now, and given the path of the library rather than the library itself. It must
    // stay below the line that adds the library, or get() would have nothing to return.
    services.add(std::make_unique<EngineWorkerService>(services.get<platform::DynamicLibrary>().path()));
    // The function itself is the factory, so the database is opened when something first needs it,
    // such as the preferences or the layout store.
    services.addLazy<AppDatabase>(openAppDatabase);
    addOver<PreferencesStore, AppDatabase>(services);
    addOver<WorkspaceLayoutStore, AppDatabase>(services);
    addOver<LocaleService, PreferencesStore>(services);
    services.addLazy<InputMappingService>([] {
        auto service = std::make_unique<InputMappingService>(fixedKeys());
        // Loaded before it is handed out, so no one sees the mappings half ready.
        service->load();
        return service;
    });
    addPlain<NoticeCentre>(services);
    addOver<StatusLine, NoticeCentre>(services);
    addPlain<BackgroundTaskTracker>(services);
    addDocumentServices(services);
    // Takes a function for the document actions instead of the tab manager. TabManager's factory
    // asks for the orchestrator, so fetching the tab manager here would make the two factories
    // call each other without end. The function must not be called while the orchestrator is still
    // being built.
    services.addLazy<AppOrchestrator>([&services] {
        return std::make_unique<AppOrchestrator>(
            services.get<InputMappingService>(), services.get<WorkspaceLayoutStore>(), services.get<ActiveTool>(),
            [&services]() -> DocumentActions& { return services.get<TabManager>(); });
    });
    // The sources are functions, called for each sample. Creating the sampler does not build the
    // tab manager, but the first sample of the sessions does.
    services.addLazy<MemoryUsageSampler>([&services] {
        return std::make_unique<MemoryUsageSampler>(MemoryUsageSampler::Sources{
            .sessions = [&services] { return sampleDocumentMemory(services.get<TabManager>().sessions()); },
            .resident = platform::residentMemory,
            .peak = platform::peakResidentMemory});
    });
    addPlain<LogTail>(services);
    addPlain<NoticeRegistry>(services);
    addPlain<MenuCommands>(services);
    // Comes after the common services, so a domain that fetches one of those while registering
    // will find it. A domain without services leaves the hook null.
    for (const Domain* domain : kDomains)
        if (domain->addServices) domain->addServices(services);
    // Lazy, so that the panels are collected after the loop above has registered the services of
    // every domain; addPanels() may then fetch those of another domain, whatever their order in
    // kDomains.
    services.addLazy<PanelTable>([&services] {
        auto panels = std::make_unique<PanelTable>();
        for (const Domain* domain : kDomains)
            if (domain->addPanels) domain->addPanels(services, *panels);
        return panels;
    });
}

}  // namespace quillo
