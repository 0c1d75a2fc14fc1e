/*
 * Shows a list of sections and, beside it, the title and content of the chosen one.
 * settingsSections() ties an id to a name, an icon and a kind of content. A tap stores the id in
 * section_ and asks for a rebuild; build() then looks the section up again and lets content() make
 * the matching panel. The services are handed through to those panels.
 */
#include "app/settings/panels/settings_page/settings_page.h"

#include "app/l10n/document_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/settings/panels/settings_page/key_bindings_section.h"
#include "app/settings/panels/settings_page/preferences_section.h"
#include "app/settings/panels/settings_page/theme_section.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr double kNavigationWidth = 170;

}  // namespace

// Entries without a kind of content get the default, preferences. Their id goes to
// PreferencesSection as it is, so it has to be one that the preference definitions use.
std::vector<SettingsSection> settingsSections() {
    return {{"general", settingsMessages().general(), "sliders-horizontal"},
            {"autosave", documentMessages().autosave(), "history"},
            {"cloud", hubMessages().cloud(), "cloud"},
            {"theme", settingsMessages().theme(), "palette", SettingsContent::theme},
            {"keybindings", settingsMessages().keybindings(), "keyboard", SettingsContent::keys},
            {"stage", stageMessages().stage(), "lightbulb"},
            {"memory", editorMessages().memory(), "memory-stick"}};
}

View SettingsPage::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const std::vector<SettingsSection> sections = settingsSections();
    // section_ has to be one of the ids above, as the title and the content are read from what is
    // found.
    const auto open = std::ranges::find(sections, section_, &SettingsSection::id);
    return row({
        column({.padding = {0, theme.spacing.md}}, {each(sections,
                                                         [this](const SettingsSection& section) {
                                                             return view<KRow>({.title = section.name,
                                                                                .icon = section.icon,
                                                                                .selected = section.id == section_,
                                                                                .onTap = [this, id = section.id] {
                                                                                    // `id` is a copy, because the list of sections is
                                                                                    // local to build() and gone when the tap comes.
                                                                                    section_ = id;
                                                                                    requestRebuild();
                                                                                }});
                                                         })})
            .minWidth(kNavigationWidth)
            .align(Align::Stretch),
        space(theme.spacing.sm),
        row({.fill = theme.colors.borderSubtle}, {}).width(theme.card.borderWidth).align(Align::Stretch),
        column({.gap = theme.spacing.md, .padding = {theme.spacing.sm, theme.spacing.md, 0, theme.spacing.sm}},
               {row({.padding = {theme.spacing.sm, 0}},
                    {view<KText>({.text = open->name, .style = &TextStyleSet::titleBold})}),
                content(open->content).expand()})
            .expand()
            .align(Align::Stretch),
    });
}

View SettingsPage::content(SettingsContent content) {
    switch (content) {
        case SettingsContent::theme:
            return widget<ThemeSection>([this] { return std::make_unique<ThemeSection>(services_.theme); });
        case SettingsContent::keys:
            return widget<KeyBindingsSection>([this] { return std::make_unique<KeyBindingsSection>(services_.keys); });
        case SettingsContent::preferences: break;
    }
    // Sections of this kind share one widget type, and PreferencesSection takes its section at
    // construction. The key sets them apart, so that going from "general" to "memory" makes a new
    // panel instead of keeping the old one.
    return widget<PreferencesSection>(
               [this] { return std::make_unique<PreferencesSection>(services_.preferences, section_); })
        .key(section_);
}

}  // namespace quillo
