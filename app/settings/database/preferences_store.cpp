/*
 * Answers reads from a copy of the table's rows in memory and keeps the two in step. A change goes
 * to the table first, then to the copy, then to the listeners, so a write that throws leaves the
 * old value in force and nobody is told.
 */
#include "app/settings/database/preferences_store.h"

namespace quillo {

PreferencesStore::PreferencesStore(AppDatabase& database) : table_(database) {
    for (auto& [key, value] : table_.loadPreferenceRows()) values_.set(key, std::move(value));
}

void PreferencesStore::store(const QString& key, const Json& value, const Json& defaultValue) {
    const Json* present = values_.get(key);
    if (value == defaultValue) {
        // With no row the default is in force already, so nothing is deleted and no listener is
        // called.
        if (present) remove({key});
    } else if (!present || *present != value) {
        table_.upsertPreferenceRow(key, value);
        values_.set(key, value);
        notifyListeners();
    }
}

void PreferencesStore::resetSection(const QString& section) {
    QStringList keys;
    for (const AnyPreference& preference : definitionsOf(section))
        if (const QString& key = definitionOf(preference).key; values_.contains(key)) keys << key;
    // All keys go in one call, which makes one transaction and one notification of a whole
    // section.
    if (!keys.isEmpty()) remove(keys);
}

void PreferencesStore::remove(const QStringList& keys) {
    table_.deletePreferenceRows(keys);
    for (const QString& key : keys) values_.erase(key);
    notifyListeners();
}

std::vector<AnyPreference> PreferencesStore::definitionsOf(const QString& section) {
    std::vector<AnyPreference> found;
    for (const AnyPreference& preference : preferenceDefinitions())
        if (definitionOf(preference).section == section) found.push_back(preference);
    return found;
}

int workingResolutionOf(const PreferencesStore& preferences) {
    return settingIntOrOne(preferences.read(preferences::kWorkingResolution));
}

}  // namespace quillo
