/*
 * Runs the preferences against a real database in a temporary folder, and looks at the rows as
 * well as at what the store reads. Each test compares three things where they matter: the value
 * read, the row behind it and how often the listener was called. Damaged rows and failing writes
 * are made with plain SQL, past the store.
 */
#include "app/settings/database/preferences_store.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>

#include "app/settings/database/app_database.h"

using namespace quillo;
using namespace quillo::preferences;

namespace {

class Preferences : public testing::Test {
protected:
    // A null QVariant means that the key has no row, which is how a default value is kept.
    QVariant row(const char* key) {
        const auto rows = database.select("select value from preferences where key = ?", {key});
        return rows.isEmpty() ? QVariant() : rows.first()["value"];
    }

    // The order matters: each member uses the ones above it and is destroyed before them.
    QTemporaryDir folder;
    AppDatabase database{folder.filePath("app.db")};
    PreferencesStore store{database};
    int changes = 0;
    Subscription subscription = store.listen([this] { ++changes; });
};

TEST_F(Preferences, keepWhatTheyMakeOfAValue) {
    struct Case {
        Json value;
        int read;
        QVariant row;
        int changes;
    };
    // The steps build on each other, from the default 2 in a range of 1 to 30. 45 is cut to 30; 99
    // gives 30 again and so changes nothing. 2 deletes the row, after which the text "5", being no
    // number, means the default and finds nothing to do.
    const Case cases[] = {{45, 30, "30", 1},    {99, 30, "30", 0}, {0, 1, "1", 1}, {7.9, 7, "7", 1},
                          {1e300, 30, "30", 1}, {2, 2, {}, 1},     {"5", 2, {}, 0}};
    for (const Case& c : cases) {
        changes = 0;
        store.setValue(kAutosaveMinutes, c.value);
        EXPECT_EQ(store.read(kAutosaveMinutes), c.read) << c.value;
        EXPECT_EQ(row("autosave.intervalMinutes"), c.row) << c.value;
        EXPECT_EQ(changes, c.changes) << c.value;
    }
    store.setValue(kWorkingResolution, "2");
    EXPECT_EQ(row("general.workingResolution"), "\"2\"");
    // A second store has to get the value from the row, not from the first one's memory.
    EXPECT_EQ(PreferencesStore(database).read(kWorkingResolution), "2");
    // "3" is no option, so it becomes the default and takes the row of "2" away.
    store.setValue(kWorkingResolution, "3");
    EXPECT_EQ(store.read(kWorkingResolution), "1");
    store.setValue(kAutosaveEnabled, false);
    store.setValue(kAutosaveEnabled, "false");
    EXPECT_TRUE(store.read(kAutosaveEnabled));
    EXPECT_TRUE(database.select("select * from preferences").isEmpty());
}

TEST_F(Preferences, readDamagedRowsAsTheyCan) {
    // The brace is no JSON and the blob is no text, so both rows are left out on loading. "xx" is
    // loaded, but no language has that tag.
    database.execute(
        "insert into preferences values('memory.loadedProjects', '40'), ('autosave.enabled', '{'),"
        "('cloud.pushSaves', x'00'), ('general.language', '\"xx\"'), ('autosave.intervalMinutes', '5')");
    const PreferencesStore read(database);
    EXPECT_EQ(read.read(kLoadedProjects), 16);
    EXPECT_TRUE(read.read(kAutosaveEnabled));
    EXPECT_TRUE(read.read(kPushSaves));
    EXPECT_EQ(read.read(kLanguage), "system");
    EXPECT_EQ(read.read(kAutosaveMinutes), 5);
    // Reading 40 as 16 doesn't rewrite the row.
    EXPECT_EQ(row("memory.loadedProjects"), "40");
}

TEST_F(Preferences, resetOneSectionAtOnce) {
    store.setValue(kPushSaves, false);
    store.setValue(kPushAutosaves, false);
    store.setValue(kAutosaveEnabled, false);
    changes = 0;
    store.resetSection("cloud");
    // The second reset finds no stored key and stays silent.
    store.resetSection("cloud");
    EXPECT_EQ(changes, 1);
    EXPECT_TRUE(store.read(kPushSaves));
    EXPECT_TRUE(store.isChanged(kAutosaveEnabled));
    EXPECT_EQ(database.select("select * from preferences").size(), 1);
}

TEST_F(Preferences, aFailedWriteKeepsTheOldValue) {
    store.setValue(kPushSaves, false);
    store.setValue(kPushAutosaves, false);
    changes = 0;
    // Deleting fails for one of the two cloud keys only, so the other's row must come back with
    // the transaction.
    database.execute(
        "create trigger refuse before update on preferences begin select raise(fail, 'full'); end;"
        "create trigger keep before delete on preferences when old.key = 'cloud.pushAutosaves' begin "
        "select raise(fail, 'full'); end;"
        "create trigger refuse_new before insert on preferences begin select raise(fail, 'full'); end;");
    EXPECT_THROW(store.setValue(kAutosaveMinutes, 5), DatabaseError);
    EXPECT_EQ(store.read(kAutosaveMinutes), 2);
    EXPECT_THROW(store.resetSection("cloud"), DatabaseError);
    EXPECT_FALSE(store.read(kPushSaves));
    EXPECT_EQ(database.select("select * from preferences").size(), 2);
    EXPECT_EQ(changes, 0);
}

TEST(SettingIntOrOne, readsNumbers) {
    EXPECT_EQ(settingIntOrOne("4"), 4);
    EXPECT_EQ(settingIntOrOne("x"), 1);
    EXPECT_EQ(settingIntOrOne(""), 1);
}

}  // namespace
