/*
 * Builds the controls for the preferences of one section from their definitions and writes changes
 * back to the store. Choices and switches write at once; numbers become sliders whose value waits
 * in sliding_ until they are let go of. These writes and the reset go through run(), which records
 * a failure in failure_ and asks for a rebuild. The controls read the store when they are built,
 * so after a failed write they show the stored value again.
 */
#include "app/settings/panels/settings_page/preferences_section.h"

#include "app/base/guarded.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/l10n/table/languages.h"
#include "app/settings/database/preferences_store.h"
#include "app/settings/panels/settings_page/failure_line.h"
#include "app/ui/kit/binary_toggle.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/menu_choice.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

// A preference that isn't named here is shown by its key, so a new one can be used before it has a
// message.
QString labelOf(const PreferenceDefinition& preference) {
    const QString& key = preference.key;
    if (key == preferences::kLanguage.key) return settingsMessages().language();
    if (key == preferences::kWorkingResolution.key) return settingsMessages().workingResolution();
    if (key == preferences::kAutosaveEnabled.key) return documentMessages().autosave();
    if (key == preferences::kAutosaveMinutes.key) return settingsMessages().interval();
    if (key == preferences::kPushSaves.key) return accountMessages().pushSaves();
    if (key == preferences::kPushAutosaves.key) return accountMessages().pushAutosaves();
    if (key == preferences::kLightNudgeSpeed.key) return settingsMessages().lightNudgeSensitivity();
    if (key == preferences::kMemoryLimit.key) return settingsMessages().memoryLimit();
    if (key == preferences::kLoadedProjects.key) return settingsMessages().projectsKeptLoaded();
    return key;
}

// An option that nothing here knows is shown as it is. For the language that is an id which
// findLanguage() doesn't find; a known one such as "es" gives the language's own name, "Español".
QString optionText(const PreferenceDefinition& preference, const QString& option) {
    if (preference.key == preferences::kLanguage.key) {
        if (option == u"system") return settingsMessages().systemLanguage();
        const Language* const language = findLanguage(option.toStdString());
        return language ? QString::fromUtf8(language->name) : option;
    }
    // These four are divisors of the resolution: "4" reads as a quarter. The key isn't looked at,
    // so another choice with such an option would get the same texts.
    if (option == u"1") return settingsMessages().originalResolution();
    if (option == u"2") return settingsMessages().halfResolution();
    if (option == u"4") return settingsMessages().quarterResolution();
    if (option == u"8") return settingsMessages().eighthResolution();
    return option;
}

QString unitText(const QString& unit) {
    if (unit.isEmpty()) return {};
    // The message formats a size; with an empty number, what remains is the unit, spaced as the
    // message has it.
    if (unit == u"MB") return commonMessages().sizeMb(QString());
    return u' ' + (unit == u"min" ? commonMessages().min() : unit);
}

}  // namespace

View PreferencesSection::build() {
    watch(preferences_);
    Views rows;
    // Collected rather than added in turn, because alignedSliders() lays them out together. They
    // end up below the choices and switches, wherever they are defined.
    std::vector<KNumberSlider::Props> sliders;
    for (const AnyPreference& preference : PreferencesStore::definitionsOf(section_)) {
        // The last branch takes whatever is neither a choice nor a switch for a number; std::get
        // would throw for a further kind of preference.
        if (const auto* choice = std::get_if<const ChoicePreference*>(&preference))
            rows.add(rowOf(**choice));
        else if (const auto* toggle = std::get_if<const BoolPreference*>(&preference))
            rows.add(rowOf(**toggle));
        else
            sliders.push_back(sliderOf(*std::get<const IntPreference*>(preference)));
    }
    return column({
        scrolling(column({std::move(rows), alignedSliders(this, std::move(sliders))})).expand(),
        failureLine(this, failure_),
        row({spring(), view<KButton>({.label = settingsMessages().resetToDefaults(),
                                      .variant = KButtonVariant::subtle,
                                      .onTap = [this] { run([this] { preferences_.resetSection(section_); }); }})
                           .enabled(isSectionChanged())}),
    });
}

View PreferencesSection::rowOf(const ChoicePreference& preference) {
    std::vector<KOption<QString>> options;
    for (const QString& option : preference.options) options.push_back({option, optionText(preference, option)});
    // Holds the definition by reference after build() has returned, so definitions have to outlive
    // the panel.
    const auto choose = [this, &preference](const QString& chosen) {
        run([&] { preferences_.setValue(preference, chosen); });
    };
    return labelled(preference, view<KMenuChoice<QString>>({.label = labelOf(preference),
                                                            .options = std::move(options),
                                                            .value = preferences_.read(preference),
                                                            .onChanged = choose}), 0);
}

View PreferencesSection::rowOf(const BoolPreference& preference) {
    const auto choose = [this, &preference](bool on) { run([&] { preferences_.setValue(preference, on); }); };
    return labelled(preference, view<KBinaryToggle<bool>>({.first = {.value = false, .label = commonMessages().off()},
                                                           .second = {.value = true, .label = commonMessages().on()},
                                                           .value = preferences_.read(preference),
                                                           .onChanged = choose})
                                    .named(labelOf(preference)));
}

// `after` is the third inset of the padding; unset means the theme's small spacing, while the menu
// passes 0.
View PreferencesSection::labelled(const PreferenceDefinition& preference, View control, std::optional<double> after) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    return row({.padding = {theme.spacing.sm, 0, after.value_or(theme.spacing.sm), 0}},
               {view<KText>({.text = labelOf(preference), .style = &TextStyleSet::bodySecondary}).expand(),
                std::move(control)})
        .height(theme.sizes.row);
}

KNumberSlider::Props PreferencesSection::sliderOf(const IntPreference& preference) {
    // Compares addresses, not keys: the store has to give the same definition object on each
    // build, or the slider would fall back to the stored value while it is dragged.
    const bool sliding = sliding_ && sliding_->preference == &preference;
    return {.label = labelOf(preference),
            .value = double(sliding ? sliding_->value : preferences_.read(preference)),
            .min = double(preference.min),
            .max = double(preference.max),
            .step = double(preference.step),
            .format = {.decimals = 0, .unit = unitText(preference.unit)},
            .onChanged =
                [this, &preference](double value) {
                    // Rounded to a whole number, 2.6 to 3, and not written yet; the rebuild shows
                    // it on the slider.
                    sliding_ = {&preference, qRound(value)};
                    requestRebuild();
                },
            .onChangeEnd =
                [this] {
                    // Emptied before the write, so that a failure lets the slider return to the
                    // stored value. A drag from 5 over 8 to 12 writes just 12, and one that ends
                    // without a change writes nothing.
                    if (const auto chosen = std::exchange(sliding_, std::nullopt))
                        run([&] { preferences_.setValue(*chosen->preference, chosen->value); });
                }};
}

void PreferencesSection::run(const std::function<void()>& change) {
    // Cleared first, so that a success also removes the message of an earlier failure.
    failure_.clear();
    try {
        change();
    } catch (...) {
        failure_ = commonMessages().couldNotSaveError(currentErrorText());
    }
    requestRebuild();
}

// Decides whether the reset button is enabled. The variant holds a pointer to one kind of
// definition, and visit passes it to isChanged() as that type; a section without preferences
// counts as unchanged.
bool PreferencesSection::isSectionChanged() const {
    return std::ranges::any_of(PreferencesStore::definitionsOf(section_), [this](const AnyPreference& preference) {
        return std::visit([this](const auto* one) { return preferences_.isChanged(*one); }, preference);
    });
}

}  // namespace quillo
