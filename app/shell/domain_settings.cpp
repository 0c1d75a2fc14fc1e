#include "app/settings/database/preferences_store.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/settings/panels/settings_page/settings_dialog.h"
#include "app/settings/theme/theme_service.h"
#include "app/shell/domains.h"
#include "app/shell/menus/main_menus.h"
#include "app/shell/service_locator.h"

namespace quillo {

namespace {

Subscription start(ServiceLocator& services) {
    MenuCommands& menus = services.get<MenuCommands>();
    menus.settingsSections = [] {
        std::vector<std::pair<QString, QString>> names;
        for (const SettingsSection& section : settingsSections()) names.emplace_back(section.id, section.name);
        return names;
    };
    menus.openSettings = [&services](QWidget* owner, QString section) {
        const SettingsPage::Services with{.preferences = services.get<PreferencesStore>(),
                                          .theme = services.get<ThemeService>(),
                                          .keys = services.get<InputMappingService>()};
        showSettings(owner, with, section);
    };
    return {};
}

}  // namespace

const Domain kSettingsDomain{.start = start};

}  // namespace quillo
