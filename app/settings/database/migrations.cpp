/*
 * Raises a database from the version it holds to the newest, one step per transaction. The SQL of
 * a step and the new number are committed together, so the number tells which steps have run. A
 * step's place in the list is the version it starts from: a file at version 3 runs kSteps[3],
 * which adds utc_offset_min, and is then at 4.
 */
#include "app/settings/database/migrations.h"

#include <array>

#include "app/settings/database/app_database.h"

namespace quillo {

namespace {

// Step N leads from version N-1 to N. Steps that have been released never change. Times are whole
// milliseconds since 1970.
constexpr std::array kSteps{
    R"(create table recent_projects(
         path text primary key,
         project_id text not null,
         name text not null,
         last_opened_at integer not null);
       create index recent_projects_by_opened on recent_projects(last_opened_at desc);
       create index recent_projects_by_id on recent_projects(project_id);
       create table sync_state(
         project_id text primary key,
         cloud_project_id text not null,
         last_seq integer not null,
         last_manifest_sha text not null,
         last_pushed_at integer not null);)",
    R"(create table heartbeats(
         id integer primary key autoincrement,
         at integer not null,
         client_version text not null default '');
       create index heartbeats_by_at on heartbeats(at);)",
    R"(create table preferences(
         key text primary key,
         value text not null);)",
    R"(alter table heartbeats add column utc_offset_min integer;)",
    R"(create table error_reports(
         id integer primary key autoincrement,
         at integer not null,
         error text not null,
         stack text not null default '',
         log_tail text not null default '',
         note text not null default '',
         consented integer not null default 0);)",
    R"(create table dismissed_notices(
         id text primary key,
         at integer not null);)",
    R"(alter table error_reports add column dump_path text not null default '';)",
};

// Follows the list, now 7: a step added at the end raises it by itself.
constexpr int kSchemaVersion = int(kSteps.size());

}  // namespace

int readUserVersion(AppDatabase& database) { return database.select("pragma user_version").first().first().toInt(); }

void migrateAppDatabase(AppDatabase& database) {
    while (readUserVersion(database) < kSchemaVersion) {
        database.transaction([&database] {
            // Read again: another start of the app may have been quicker.
            const int version = readUserVersion(database);
            // A negative number passes the loop's condition and would become a huge index below.
            if (version < 0) throw DatabaseError("unknown schema version " + std::to_string(version));
            // Commits an empty transaction; the loop's condition then ends the loop.
            if (version >= kSchemaVersion) return;
            // Passed without parameters, since a step may hold several statements.
            database.execute(kSteps[std::size_t(version)]);
            database.execute("pragma user_version = " + QByteArray::number(version + 1));
        });
    }
}

}  // namespace quillo
