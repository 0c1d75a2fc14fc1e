#include "app/shell/register_services.h"

#include "app/engine/bindings/engine_bindings.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/l10n/service/locale_service.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/preferences_store.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/settings/layout/workspace_layout_store.h"
#include "app/settings/theme/theme_service.h"
#include "app/shell/library_notices.h"
#include "app/shell/log_tail.h"
#include "app/shell/service_locator.h"
#include "platform/library/dynamic_library.h"

namespace quillo {

namespace {

template <class Service>
void addPlain(ServiceLocator& services) {
    services.addLazy<Service>([] { return std::make_unique<Service>(); });
}

// A service built over others.
template <class Service, class... Inputs>
void addOver(ServiceLocator& services) {
    services.addLazy<Service>([&services] { return std::make_unique<Service>(services.get<Inputs>()...); });
}

}  // namespace

void registerServices(ServiceLocator& services) {
    addPlain<ThemeService>(services);
    services.add(std::make_unique<platform::DynamicLibrary>(platform::programFolder() + QStringLiteral("/librigbridge.so")));
    addOver<CoreBindings, platform::DynamicLibrary>(services);
    addOver<EngineBindings, platform::DynamicLibrary>(services);
    services.add(std::make_unique<EngineWorkerService>(services.get<platform::DynamicLibrary>().path()));
    services.addLazy<AppDatabase>(openAppDatabase);
    addOver<PreferencesStore, AppDatabase>(services);
    addOver<WorkspaceLayoutStore, AppDatabase>(services);
    addOver<LocaleService, PreferencesStore>(services);
    services.addLazy<InputMappingService>([] {
        auto service = std::make_unique<InputMappingService>();
        service->load();
        return service;
    });
    addPlain<LogTail>(services);
    addPlain<NoticeRegistry>(services);
}

}  // namespace quillo
