/*
 * Holds the app's preferences as constants and turns stored JSON into values that suit them. Each
 * valueOf takes any JSON and gives the default for a wrong type, so callers need not check first.
 * preferenceDefinitions lists pointers to the same constants, and definitionOf gets from such an
 * entry to the part that all kinds share.
 */
#include "app/settings/database/preferences.h"

#include <algorithm>

#include "app/base/json_record.h"
#include "app/l10n/table/languages.h"

namespace quillo {

namespace {

// Runs while the constants below are set up, before main, so languages() must not rely on globals
// of other files.
QStringList languageOptions() {
    QStringList options{QStringLiteral("system")};
    for (const Language& language : languages()) options << QString::fromLatin1(language.tag);
    return options;
}

}  // namespace

namespace preferences {

const ChoicePreference kLanguage{{"general.language", "general"}, "system", languageOptions()};
const ChoicePreference kWorkingResolution{{"general.workingResolution", "general"}, "1", {"1", "2", "4", "8"}};
const BoolPreference kAutosaveEnabled{{"autosave.enabled", "autosave"}, true};
const IntPreference kAutosaveMinutes{{"autosave.intervalMinutes", "autosave"}, 2, 1, 30, 1, "min"};
const BoolPreference kPushSaves{{"cloud.pushSaves", "cloud"}, true};
const BoolPreference kPushAutosaves{{"cloud.pushAutosaves", "cloud"}, true};
const IntPreference kLightNudgeSpeed{{"stage.lightNudgeSpeed", "stage"}, 100, 10, 200, 10, "%"};
const IntPreference kMemoryLimit{{"memory.limitMb", "memory"}, 4096, 1024, 65536, 512, "MB"};
const IntPreference kLoadedProjects{{"memory.loadedProjects", "memory"}, 3, 1, 16, 1, ""};

}  // namespace preferences

// The pointers stay good, as the constants last as long as the program. A new preference must be
// added here too, or the list lacks it.
const std::vector<AnyPreference>& preferenceDefinitions() {
    using namespace preferences;
    static const std::vector<AnyPreference> kAll{&kLanguage,        &kWorkingResolution, &kAutosaveEnabled,
                                                 &kAutosaveMinutes, &kPushSaves,         &kPushAutosaves,
                                                 &kLightNudgeSpeed, &kMemoryLimit,       &kLoadedProjects};
    return kAll;
}

// The stated return type gives all kinds one result type and refers to the constant itself instead
// of a copy.
const PreferenceDefinition& definitionOf(const AnyPreference& preference) {
    return std::visit([](const auto* definition) -> const PreferenceDefinition& { return *definition; }, preference);
}

// A number isn't taken for its text: 2 gives the default even where "2" is an option.
QString ChoicePreference::valueOf(const Json& value) const {
    if (value.is_string())
        if (const QString text = value.get<QString>(); options.contains(text)) return text;
    return defaultValue;
}

bool BoolPreference::valueOf(const Json& value) const { return value.is_boolean() ? value.get<bool>() : defaultValue; }

// A number out of range goes to the nearer limit, not to the default: with limits 1 and 30, 45
// becomes 30.
int IntPreference::valueOf(const Json& value) const {
    return value.is_number() ? std::clamp(truncatedInt(value.get<double>()), min, max) : defaultValue;
}

// The whole text must be a number that fits an int: "4" gives 4, "4x" and an empty text give 1.
// Zero and negative numbers pass unchanged.
int settingIntOrOne(const QString& text) {
    bool good = false;
    const int number = text.toInt(&good);
    return good ? number : 1;
}

}  // namespace quillo
