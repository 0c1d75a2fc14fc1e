#pragma once

#include "app/settings/database/preferences.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/view/panel.h"

namespace quillo {

class PreferencesStore;

/// The preferences of one section, a row for each.
class PreferencesSection final : public Panel {
public:
    PreferencesSection(PreferencesStore& preferences, QString section)
        : preferences_(preferences), section_(std::move(section)) {}

protected:
    View build() override;

private:
    View rowOf(const ChoicePreference& preference);
    View rowOf(const BoolPreference& preference);
    View labelled(const PreferenceDefinition& preference, View control, std::optional<double> after = {});
    KNumberSlider::Props sliderOf(const IntPreference& preference);
    bool isSectionChanged() const;
    /// Changes a preference, and shows why that failed.
    void run(const std::function<void()>& change);

    PreferencesStore& preferences_;
    const QString section_;
    // A number takes effect when the slider is let go of: on its way it passes values that nobody wants.
    struct Sliding {
        const IntPreference* preference;
        int value;
    };
    std::optional<Sliding> sliding_;
    QString failure_;
};

}  // namespace quillo
