#pragma once

#include "app/settings/panels/settings_page/settings_page.h"

namespace quillo {

/// Opens the settings over the window of a control, at this section.
void showSettings(QWidget* owner, const SettingsPage::Services& services, QString section = QStringLiteral("general"));

}  // namespace quillo
