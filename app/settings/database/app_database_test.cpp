/*
 * Tests the database on real files in a temporary folder. Tests of openAppDatabase set APPDATA to
 * a place in that folder and find the file under vantor/app.db; the others open `path` themselves.
 * Old, later or broken files are made from a present one by SQL or by overwriting bytes, and then
 * opened again, which runs the migration and, through openAppDatabase, the check.
 */
#include "app/settings/database/app_database.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gmock/gmock.h>

#include "app/base/files.h"
#include "app/base/log.h"
#include "app/settings/database/migrations.h"

using namespace quillo;

namespace {

class AppDatabaseFile : public testing::Test {
protected:
    /// Makes a database as an earlier release left it: the present one, taken back to what is given.
    void makeOld(const QByteArray& statements) { AppDatabase(path).execute(statements); }

    // Must stay before `path`, which is made from it.
    QTemporaryDir folder;
    QString path = folder.filePath("app.db");
};

TEST_F(AppDatabaseFile, firstStartMakesFolderAndTables) {
    qputenv("APPDATA", folder.filePath("new/deep").toUtf8());
    const auto database = openAppDatabase();
    EXPECT_TRUE(QFileInfo::exists(folder.filePath("new/deep/vantor/app.db")));
    EXPECT_EQ(readUserVersion(*database), 7);
    EXPECT_EQ(database->select("pragma journal_mode").first()["journal_mode"], "wal");
    EXPECT_EQ(database->select("pragma foreign_keys").first()["foreign_keys"], 1);
    // Six tables and three indexes; sqlite_master lists both kinds.
    EXPECT_EQ(database
                  ->select("select name from sqlite_master where name in ('recent_projects', 'sync_state', "
                           "'heartbeats', 'preferences', 'error_reports', 'dismissed_notices', "
                           "'recent_projects_by_opened', 'recent_projects_by_id', 'heartbeats_by_at')")
                  .size(),
              9);
}

// Undoes steps 4 to 7: the added column of heartbeats and the two tables, where error_reports
// takes the dump_path of step 7 with it. The time needs more than 32 bits, and the é shows that
// text passes as UTF-8.
const char* const kBackToVersion3 =
    "drop table error_reports; drop table dismissed_notices; alter table heartbeats drop column utc_offset_min;"
    "insert into heartbeats(at) values(12345678901234); insert into preferences values('a', '\"é\"');"
    "pragma user_version = 3;";

TEST_F(AppDatabaseFile, version3KeepsItsRows) {
    makeOld(kBackToVersion3);
    AppDatabase database(path);
    EXPECT_EQ(readUserVersion(database), 7);
    EXPECT_EQ(database.select("select value from preferences where key = ?", {"a"}).first()["value"], "\"é\"");
    const DatabaseRow beat = database.select("select * from heartbeats").first();
    EXPECT_EQ(beat["at"].toLongLong(), 12345678901234);
    EXPECT_TRUE(beat.contains("utc_offset_min"));
    // The old row gets the new column as NULL: the key is there, its value invalid.
    EXPECT_FALSE(beat["utc_offset_min"].isValid());
    database.execute("insert into error_reports(at, error) values(?, ?)", {1, "x"});
    EXPECT_EQ(database.select("select dump_path from error_reports").first()["dump_path"], "");
}

TEST_F(AppDatabaseFile, aFailedStepLeavesNoTrace) {
    AppDatabase database(path);
    // Step 1 makes recent_projects first and then fails at sync_state, which still exists. The
    // rollback must take the new table away again.
    database.execute("drop table recent_projects; pragma user_version = 0");  // sync_state stands in the way
    EXPECT_THROW(migrateAppDatabase(database), DatabaseError);
    EXPECT_EQ(readUserVersion(database), 0);
    EXPECT_TRUE(database.select("select 1 from sqlite_master where name = 'recent_projects'").isEmpty());

    // From version 3, step 4 can add its column and step 5 its table, but step 6 meets the
    // dismissed_notices that was left. As each step has its own transaction, the version stays at
    // 5.
    database.execute("create table recent_projects(x); pragma user_version = 3; drop table error_reports");
    database.execute("alter table heartbeats drop column utc_offset_min");
    EXPECT_THROW(migrateAppDatabase(database), DatabaseError);
    EXPECT_EQ(readUserVersion(database), 5) << "the steps before stand";
}

TEST_F(AppDatabaseFile, otherVersions) {
    // Version 9 is above the 7 known here, so no step runs and the dropped table stays away.
    makeOld("drop table heartbeats; pragma user_version = 9");
    AppDatabase later(path);
    EXPECT_EQ(readUserVersion(later), 9);
    EXPECT_TRUE(later.select("select 1 from sqlite_master where name = 'heartbeats'").isEmpty());
    // A negative version is below 7 and does enter the migration, which refuses it.
    later.execute("pragma user_version = -1");
    EXPECT_THROW(AppDatabase{path}, DatabaseError);
}

TEST_F(AppDatabaseFile, withoutAPlaceForTheFileATemporaryOneServes) {
    // A file where the data folder should be makes mkpath fail. The select afterwards shows that
    // the temporary database has its tables.
    writeFileReplacing(folder.filePath("vantor"), "in the way");
    qputenv("APPDATA", folder.path().toUtf8());
    const auto database = openAppDatabase();
    EXPECT_TRUE(database->isTemporary());
    EXPECT_TRUE(database->select("select * from preferences").isEmpty());
}

TEST_F(AppDatabaseFile, aDamagedFileIsPutAsideForANewOne) {
    qputenv("APPDATA", folder.path().toUtf8());
    const QDir data(folder.filePath("vantor"));
    openAppDatabase()->execute("insert into preferences values('a', '1')");
    // The database from the line above is closed by now. Closing the last connection moves the
    // journal's content into app.db, so these bytes are complete.
    const QByteArray whole = readFile(data.filePath("app.db"));
    // The second case overwrites the third page, at bytes 8192 to 12287, and keeps the first, so
    // the file still looks like a database. The third keeps only the first half.
    const struct {
        const char* name;
        QByteArray bytes;
    } cases[] = {{"no database", "these are no tables, whatever the file is called"},
                 {"a damaged page", QByteArray(whole).replace(2 * 4096, 4096, QByteArray(4096, 'x'))},
                 {"a lost end", whole.first(whole.size() / 2)}};
    for (const auto& [name, bytes] : cases) {
        writeFileReplacing(data.filePath("app.db"), bytes);
        QStringList log;
        setLogSink([&log](const QString& line) { log << line; });
        EXPECT_TRUE(openAppDatabase()->select("select * from preferences").isEmpty()) << name;
        EXPECT_EQ(log.size(), 1) << name;
        // The new file must be a lasting one: the row is there at the next opening, and nothing
        // more is logged.
        openAppDatabase()->execute("insert into preferences values('a', '1')");
        EXPECT_EQ(openAppDatabase()->select("select * from preferences").size(), 1) << name;
        EXPECT_EQ(log.size(), 1) << name;
        // The sink refers to `log`, which ends with this round.
        setLogSink({});

        const QStringList aside = data.entryList({"app.db.damaged-*"}, QDir::Files);
        ASSERT_EQ(aside.size(), 1) << name;
        EXPECT_EQ(readFile(data.filePath(aside.first())).size(), bytes.size()) << name;
        // Leaves the next case with exactly one file to find.
        QFile::remove(data.filePath(aside.first()));
    }
}

}  // namespace
