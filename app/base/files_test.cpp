/*
 * Exercises file replacement against a real temporary folder, including a target that can't be
 * replaced and a disk that runs full, then the data folder's choice by environment and the
 * uniqueness of ids. The full-disk case runs in a child process, because the limit it sets would
 * otherwise hold for the tests after it.
 */
#include "app/base/files.h"

#include <csignal>

#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <set>
#include <thread>

#include <QDir>
#include <QTemporaryDir>
#include <gmock/gmock.h>

#include "app/base/app_data.h"
#include "app/base/ids.h"

using namespace quillo;

namespace {

// Permission bits only; the mask drops the file type that st_mode also holds.
mode_t modeOf(const QString& path) {
    struct stat info {};
    ::stat(QFile::encodeName(path).constData(), &info);
    return info.st_mode & 0777;
}

TEST(Files, ReplacesAFileAndKeepsItsMode) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("stage.json");
    // A new file's mode depends on the process's umask, so it is fixed for the first write: 0666
    // without 022 gives 0644. The old mask is put back afterwards.
    const mode_t mask = ::umask(022);
    writeFileReplacing(path, "first");
    EXPECT_EQ(modeOf(path), 0644u);
    ::umask(mask);
    ::chmod(QFile::encodeName(path).constData(), 0600);
    // The explicit length of 9 carries the zero byte along; a plain literal would end at "new".
    writeFileReplacing(path, std::string("new\0bytes", 9));
    EXPECT_EQ(readFile(path), QByteArray("new\0bytes", 9));
    EXPECT_EQ(modeOf(path), 0600u);
    // Hidden files are listed too, so that a leftover temporary file would show whatever its name.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList("stage.json"));
}

TEST(Files, AFailedWriteSaysWhyAndLeavesNothing) {
    const QTemporaryDir folder;
    QDir(folder.path()).mkdir("taken");
    const QString target = folder.filePath("taken");  // a folder stands in the way
    try {
        writeFileReplacing(target, "bytes");
        ADD_FAILURE() << "reported as written";
    } catch (const FileError& error) {
        EXPECT_THAT(error.what(), testing::HasSubstr(target.toStdString() + " ("));
    }
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
              QStringList("taken"));
    EXPECT_THROW(writeFileReplacing(folder.filePath("gone/file"), "x"), FileError);
    EXPECT_THROW(readFile(folder.filePath("gone")), FileError);
}

// Ends the process: with 3 when writing beyond the size limit, which fails as a full disk does, is reported.
[[noreturn]] void writeOnFullDisk(const QString& path, int size) {
    // Going beyond the limit raises SIGXFSZ, which ends the process by default; ignored, it lets
    // the write fail with an error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    const rlimit limit{1000, 1000};
    ::setrlimit(RLIMIT_FSIZE, &limit);
    try {
        writeFileReplacing(path, QByteArray(size, 'x'));
    } catch (const FileError&) {
        ::_exit(3);
    }
    ::_exit(0);
}

TEST(Files, AFullDiskKeepsTheOldBytes) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("face.qilproject");
    writeFileReplacing(path, "old");
    // Both sizes exceed the limit of 1000 bytes. The small one could fit in a write buffer and
    // fail only when that is flushed, the large one fails in the write itself.
    for (const int size : {2000, 100000}) EXPECT_EXIT(writeOnFullDisk(path, size), testing::ExitedWithCode(3), "") << size;
    EXPECT_EQ(readFile(path), "old");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("face.qilproject"));
}

TEST(AppData, FollowsTheEnvironment) {
    const QByteArray appData = qgetenv("APPDATA");
    const QByteArray home = qgetenv("HOME");
    qputenv("HOME", "/home/mia");
    // The trailing slash must not be doubled in the result. The steps below then remove APPDATA
    // and HOME in turn, which leaves the current folder as the last resort.
    qputenv("APPDATA", "/data/");
    EXPECT_EQ(appDataFilePath("theme.yaml"), "/data/vantor/theme.yaml");
    qunsetenv("APPDATA");
    EXPECT_EQ(appDataFolder(), "/home/mia/vantor");
    qunsetenv("HOME");
    EXPECT_EQ(appDataFolder(), QDir::currentPath() + "/vantor");
    // A null value means that the variable was not set before, and the test has already unset it
    // by then.
    if (!appData.isNull()) qputenv("APPDATA", appData);
    if (!home.isNull()) qputenv("HOME", home);
}

TEST(Ids, NeverRepeatInARun) {
    // Each thread fills only its own list, and the outer vector never grows meanwhile, so no lock
    // is needed. Four times 5000 ids must leave 20000 in the set, which drops repeats.
    std::vector<std::vector<QString>> made(4);
    std::vector<std::thread> threads;
    for (auto& ids : made)
        threads.emplace_back([&ids] {
            for (int i = 0; i < 5000; ++i) ids.push_back(makeTimestampedId("ex"));
        });
    for (auto& thread : threads) thread.join();
    std::set<QString> all;
    for (const auto& ids : made) all.insert(ids.begin(), ids.end());
    EXPECT_EQ(all.size(), 20000u);
    // Microseconds since the epoch have had 16 digits since 2001.
    EXPECT_THAT(all.begin()->toStdString(), testing::MatchesRegex("ex[0-9]{16}_[0-9]+"));
    EXPECT_THAT(makeUuidV4().toStdString(),
                testing::MatchesRegex("[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}"));
}

}  // namespace
