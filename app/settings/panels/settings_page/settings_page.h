#pragma once

#include "app/ui/kit/icon.h"
#include "app/ui/view/panel.h"

namespace quillo {

class InputMappingService;
class PreferencesStore;
class ThemeService;

struct SettingsSection {
    QString id;
    QString name;
    Icon icon;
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
    View content();

    Services services_;
    QString section_;
};

}  // namespace quillo
