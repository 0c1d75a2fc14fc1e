#pragma once

#include <variant>
#include <vector>

#include <QStringList>

#include "app/base/json_fwd.h"

namespace quillo {

/// What every preference has. The key names it in the database, the section is the settings page that
/// shows it.
struct PreferenceDefinition {
    QString key;
    QString section;
};

// Each kind gives the value that a stored or offered one stands for: its default for one of another
// type or choice.

struct ChoicePreference : PreferenceDefinition {
    using Value = QString;
    QString defaultValue;
    QStringList options;

    QString valueOf(const Json& value) const;
};

struct BoolPreference : PreferenceDefinition {
    using Value = bool;
    bool defaultValue;

    bool valueOf(const Json& value) const;
};

struct IntPreference : PreferenceDefinition {
    using Value = int;
    int defaultValue;
    int min;
    int max;
    int step;  // of the control that edits it; other values in the range are valid too
    QString unit;

    int valueOf(const Json& value) const;
};

namespace preferences {

extern const ChoicePreference kLanguage;           // "system" or the tag of one of languages()
extern const ChoicePreference kWorkingResolution;  // what the document's resolution is divided by
extern const BoolPreference kAutosaveEnabled;
extern const IntPreference kAutosaveMinutes;
extern const BoolPreference kPushSaves;
extern const BoolPreference kPushAutosaves;
extern const IntPreference kLightNudgeSpeed;  // percent
extern const IntPreference kMemoryLimit;      // MiB
extern const IntPreference kLoadedProjects;

}  // namespace preferences

using AnyPreference = std::variant<const ChoicePreference*, const BoolPreference*, const IntPreference*>;

/// Every preference, in the order in which the settings show them.
const std::vector<AnyPreference>& preferenceDefinitions();

const PreferenceDefinition& definitionOf(const AnyPreference& preference);

/// The number that a text spells; 1 for any other text.
int settingIntOrOne(const QString& text);

}  // namespace quillo
