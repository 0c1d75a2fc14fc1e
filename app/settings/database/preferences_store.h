#pragma once

#include "app/base/change_notifier.h"
#include "app/base/json.h"
#include "app/base/ordered_map.h"
#include "app/settings/database/preferences.h"
#include "app/settings/database/preferences_table.h"

namespace quillo {

/// The user's preferences: `store.read(preferences::kAutosaveEnabled)`. A change is written to the
/// database at once and then told to the listeners, without saying which it was. A preference that has
/// its default value has no row.
class PreferencesStore : public ChangeNotifier {
public:
    explicit PreferencesStore(AppDatabase& database);

    /// Never fails: anything unusable in the database reads as the default.
    template <class Preference>
    typename Preference::Value read(const Preference& preference) const {
        const Json* stored = values_.get(preference.key);
        return stored ? preference.valueOf(*stored) : preference.defaultValue;
    }

    /// Takes any value and keeps what the preference makes of it. When it can't be written, this throws
    /// DatabaseError and the old value stays.
    template <class Preference>
    void setValue(const Preference& preference, const Json& value) {
        store(preference.key, preference.valueOf(value), preference.defaultValue);
    }

    template <class Preference>
    bool isChanged(const Preference& preference) const {
        return read(preference) != preference.defaultValue;
    }

    /// Gives every preference of a section its default value; all of them, or none when that fails.
    void resetSection(const QString& section);

    static std::vector<AnyPreference> definitionsOf(const QString& section);

private:
    void store(const QString& key, const Json& value, const Json& defaultValue);
    void remove(const QStringList& keys);

    PreferencesTable table_;
    OrderedMap<QString, Json> values_;  // the table's rows
};

/// What the user wants the sides of layered artwork to be divided by.
int workingResolutionOf(const PreferencesStore& preferences);

}  // namespace quillo
