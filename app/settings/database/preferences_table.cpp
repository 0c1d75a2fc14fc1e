/*
 * Moves preferences between the table and JSON values. Loading is lenient and skips what it can't
 * use, while writing and deleting let a database error through to the caller, who relies on it to
 * keep its own copy unchanged.
 */
#include "app/settings/database/preferences_table.h"

#include "app/base/json.h"
#include "app/settings/database/app_database.h"

namespace quillo {

std::vector<std::pair<QString, Json>> PreferencesTable::loadPreferenceRows() const {
    std::vector<std::pair<QString, Json>> rows;
    for (const DatabaseRow& row : database_.select("select key, value from preferences")) {
        const QVariant key = row[QStringLiteral("key")];
        const QVariant value = row[QStringLiteral("value")];
        // SQLite can hold a blob or a number in a text column, so the type is checked for each
        // row.
        if (key.typeId() != QMetaType::QString || value.typeId() != QMetaType::QString) continue;
        try {
            rows.emplace_back(key.toString(), parseJson(value.toString().toUtf8()));
        } catch (const JsonError&) {
            // Reads as not set until it is set anew.
        }
    }
    return rows;
}

void PreferencesTable::upsertPreferenceRow(const QString& key, const Json& value) {
    database_.execute(
        "insert into preferences(key, value) values(?, ?) on conflict(key) do update set value = excluded.value",
        {key, QString::fromUtf8(jsonText(value))});
}

void PreferencesTable::deletePreferenceRows(const QStringList& keys) {
    // An error at a later key also undoes the deletions before it.
    database_.transaction([&] {
        for (const QString& key : keys) database_.execute("delete from preferences where key = ?", {key});
    });
}

}  // namespace quillo
