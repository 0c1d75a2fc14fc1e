#pragma once

#include <utility>
#include <vector>

#include <QStringList>

#include "app/base/json_fwd.h"

namespace quillo {

class AppDatabase;

/// The preferences table: a JSON value for each key. Others than the user's preferences are kept here
/// too, under keys with a prefix of their own.
class PreferencesTable {
public:
    explicit PreferencesTable(AppDatabase& database) : database_(database) {}

    /// Rows that hold no JSON are left out.
    std::vector<std::pair<QString, Json>> loadPreferenceRows() const;
    void upsertPreferenceRow(const QString& key, const Json& value);
    /// Deletes the rows of all keys, or none when that fails.
    void deletePreferenceRows(const QStringList& keys);

private:
    AppDatabase& database_;
};

}  // namespace quillo
