/*
 * Puts a settings page into a sheet dialog with a close button. showSettings() opens the dialog,
 * which passes the services and the first section on to the page; from there the page handles the
 * sections and their changes by itself.
 */
#include "app/settings/panels/settings_page/settings_dialog.h"

#include "app/l10n/common_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

class SettingsDialog final : public DialogPanel {
public:
    SettingsDialog(const SettingsPage::Services& services, QString section)
        : services_(services), section_(std::move(section)) {}

protected:
    View build() override {
        const ThemeTokens& theme = appThemeTokensOf(this);
        const auto line = [&] { return row({.fill = theme.colors.borderSubtle}, {}).height(theme.card.borderWidth); };
        // The section matters when the page is made; the page keeps its own copy and changes that.
        const auto makePage = [this] { return std::make_unique<SettingsPage>(services_, section_); };
        return view<KSheetDialog>({
            .title = settingsMessages().settings(),
            .content = column({line(), widget<SettingsPage>(makePage).expand(), line()}),
            .contentWidth = 640,
            .contentHeight = 440,
            .actions = {view<KButton>({.label = commonMessages().close(), .onTap = [this] { cancel(); }})},
        });
    }

private:
    // A copy of three references: the services have to outlive the dialog.
    SettingsPage::Services services_;
    QString section_;
};

}  // namespace

void showSettings(QWidget* owner, const SettingsPage::Services& services, QString section) {
    openDialog<SettingsDialog>(owner, services, std::move(section));
}

}  // namespace quillo
