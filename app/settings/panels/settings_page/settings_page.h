#pragma once

#include "app/ui/kit/icon.h"
#include "app/ui/view/panel.h"

namespace quillo {

class InputMappingService;
class PreferencesStore;
class ThemeService;

enum class SettingsContent { preferences, theme, keys };

struct SettingsSection {
    QString id;
    QString name;
    Icon icon;
    SettingsContent content = SettingsContent::preferences;  // those that are defined for `id`
};
std::vector<SettingsSection> settingsSections();

/// Everything that people can set up for themselves, in sections. What they change holds at once.
class SettingsPage final : public Panel {
public:
    struct Services {
        PreferencesStore& preferences;
        ThemeService& theme;
        InputMappingService& keys;
    };

    explicit SettingsPage(const Services& services, QString section = QStringLiteral("general"))
        : services_(services), section_(std::move(section)) {}

protected:
    View build() override;

private:
    View content(SettingsContent content);

    Services services_;
    QString section_;
};

}  // namespace quillo
