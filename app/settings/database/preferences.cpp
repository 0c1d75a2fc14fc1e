#include "app/settings/database/preferences.h"

#include <algorithm>

#include "app/base/json_record.h"

namespace quillo {

namespace {

QStringList languageOptions() {
    QStringList options{QStringLiteral("system")};
    for (const AppLanguage& language : appLanguages()) options << language.tag;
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

const std::vector<AnyPreference>& preferenceDefinitions() {
    using namespace preferences;
    static const std::vector<AnyPreference> kAll{&kLanguage,        &kWorkingResolution, &kAutosaveEnabled,
                                                 &kAutosaveMinutes, &kPushSaves,         &kPushAutosaves,
                                                 &kLightNudgeSpeed, &kMemoryLimit,       &kLoadedProjects};
    return kAll;
}

const PreferenceDefinition& definitionOf(const AnyPreference& preference) {
    return std::visit([](const auto* definition) -> const PreferenceDefinition& { return *definition; }, preference);
}

const std::vector<AppLanguage>& appLanguages() {
    static const std::vector<AppLanguage> kLanguages{{"en", "English"},
                                                     {"ko", "한국어"},
                                                     {"ja", "日本語"},
                                                     {"zh", "简体中文"},
                                                     {"zh_Hant_HK", "繁體中文（粵語）"},
                                                     {"th", "ไทย"},
                                                     {"vi", "Tiếng Việt"},
                                                     {"es", "Español"},
                                                     {"ru", "Русский"}};
    return kLanguages;
}

QString ChoicePreference::valueOf(const Json& value) const {
    if (value.is_string())
        if (const QString text = value.get<QString>(); options.contains(text)) return text;
    return defaultValue;
}

bool BoolPreference::valueOf(const Json& value) const { return value.is_boolean() ? value.get<bool>() : defaultValue; }

int IntPreference::valueOf(const Json& value) const {
    return value.is_number() ? std::clamp(truncatedInt(value.get<double>()), min, max) : defaultValue;
}

int settingIntOrOne(const QString& text) {
    bool good = false;
    const int number = text.toInt(&good);
    return good ? number : 1;
}

}  // namespace quillo
