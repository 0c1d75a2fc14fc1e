#include <gmock/gmock.h>

#include "app/base/files.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/cloud/sync/project_sync_service.h"
#include "app/document/project/document_file_state.h"
#include "app/files/zip/zip_archive.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/preferences_store.h"

using namespace quillo;
using namespace std::chrono_literals;
using test_cloud::World;
using testing::ElementsAre;

namespace {

using Files = std::map<QString, QByteArray>;

class ProjectSync : public testing::Test {
protected:
    ProjectSync() {
        files.projectId = "local";
        QString id = valueOf(sync.createCloudProject(files, "Face"));
        EXPECT_EQ(files.cloudProjectId.value(), id);
        service.forgetCalls();
    }

    QString path(const char* name) const { return folder.filePath(name); }
    void write(const Files& content) {
        ZipArchive archive;
        for (const auto& [name, bytes] : content) archive.add(name, bytes);
        writeFileReplacing(project, archive.toBytes());
    }
    static Files read(const QString& file) {
        Files content;
        ZipReader archive = ZipReader::openFile(file);
        for (const auto& [name, entry] : archive.entries()) content[name] = archive.read(entry);
        return content;
    }
    void save(const Files& content, bool isManual = true) {
        write(content);
        sync.requestPush(files, project, isManual);
    }
    std::size_t uploads() const { return std::size_t(service.callCount("POST", "/storage/uploads")); }
    std::size_t versions() {
        return service.with([&](World& world) { return world.family("projects")[files.cloudProjectId.value()->toStdString()]["versions"].size(); });
    }

    QTemporaryDir folder;
    QString project = path("face.qilproject");
    test_cloud::TestCloud service;
    SignedInStudio mira{service, "mira"};
    AppDatabase database{path("app.db")};
    PreferencesStore preferences{database};
    ProjectSyncService sync{{mira.cloud, database, preferences}};
    DocumentFileState files;

    const Files first{{"cover.png", "cover"}, {"project.json", "{}"}, {"textures/1", "skin"}, {"textures/2", "skin"}, {"textures/3", QByteArray(3000, 'h')}};
};

TEST_F(ProjectSync, SendsOnlyWhatChangedAndBringsEachVersionBack) {
    save(first);
    QCoro::waitFor(sync.waitIdle());
    EXPECT_EQ(sync.lastError(), "");
    EXPECT_EQ(uploads(), 5u) << "the manifest, and equal parts once";
    EXPECT_EQ(sync.lastResult()->partCount, 5);

    Files second = first;
    second["textures/3"] = QByteArray(3000, 'i');
    service.forgetCalls();
    save(second);
    QCoro::waitFor(sync.waitIdle());
    EXPECT_EQ(uploads(), 2u);
    const SyncState state = *sync.syncStateOf("local");
    EXPECT_EQ(state.lastSeq, 2);
    EXPECT_EQ(state.lastManifestSha256, sync.lastResult()->manifestSha256);

    EXPECT_EQ(valueOf(sync.restoreToFile(state.cloudProjectId, path("one"), 1)), 5);
    EXPECT_EQ(valueOf(sync.restoreToFile(state.cloudProjectId, path("two"), 2)), 5);
    EXPECT_EQ(read(path("one")), first);
    EXPECT_EQ(read(path("two")), second);
    EXPECT_EQ(QDir(folder.path()).entryList({"*parts*", "*.tmp"}).size(), 0);
    EXPECT_EQ(sync.status(), "");
}

TEST_F(ProjectSync, AnAutosaveBorrowsTheTexturesThatItLacks) {
    save(first);
    QCoro::waitFor(sync.waitIdle());
    save({{"project.json", "{\"edited\": 1}"}, {"textures/3", "new"}}, false);
    QCoro::waitFor(sync.waitIdle());
    save({{"project.json", "{}"}}, false);
    QCoro::waitFor(sync.waitIdle());
    const QString id = *files.cloudProjectId.value();
    EXPECT_EQ(valueOf(sync.restoreToFile(id, path("two"), 2)), 4);
    EXPECT_EQ(read(path("two")), (Files{{"project.json", "{\"edited\": 1}"}, {"textures/1", "skin"}, {"textures/2", "skin"}, {"textures/3", "new"}}));
    EXPECT_EQ(read(path("two"))["textures/3"], "new");
    EXPECT_EQ(valueOf(sync.restoreToFile(id, path("three"), 3)), 4);
    EXPECT_EQ(read(path("three"))["textures/3"], first.at("textures/3"));
}

TEST_F(ProjectSync, OfSavesDuringAPushOnlyTheLastFollows) {
    service.inject({.path = "/storage/missing", .delay = 300ms});
    save(first);
    ASSERT_TRUE(waitUntil([&] { return service.callCount("POST", "/storage/missing") == 1; }));
    Files later = first;
    for (const char* text : {"1", "2", "3"}) {
        later["project.json"] = text;
        save(later);
    }
    QCoro::waitFor(sync.waitIdle());
    EXPECT_EQ(versions(), 2u);
    const QString id = *files.cloudProjectId.value();
    EXPECT_EQ(valueOf(sync.restoreToFile(id, path("one"), 1)), 5) << "sent as it was, though another file took its place";
    EXPECT_EQ(read(path("one")), first);
    EXPECT_EQ(valueOf(sync.restoreToFile(id, path("two"), 2)), 5);
    EXPECT_EQ(read(path("two")), later);
}

TEST_F(ProjectSync, PushesAsThePreferencesWantAndOnceWhenArmed) {
    preferences.setValue(preferences::kPushSaves, false);
    preferences.setValue(preferences::kPushAutosaves, false);
    const QString id = *files.cloudProjectId.value();
    save(first);
    save(first, false);
    EXPECT_FALSE(sync.isPushing());
    sync.armPushOnSave(id);
    save(first, false);
    EXPECT_FALSE(sync.isPushing());
    save(first);
    QCoro::waitFor(sync.waitIdle());
    EXPECT_EQ(sync.takeOutcome(id)->result->seq, 1);
    EXPECT_FALSE(sync.takeOutcome(id));
    save(first);
    EXPECT_FALSE(sync.isPushing());

    sync.armPushOnSave(id);
    EXPECT_FALSE(sync.takeOutcome(id)) << "the save did not come";
    mira.account.signOut();
    preferences.setValue(preferences::kPushSaves, true);
    save(first);
    EXPECT_FALSE(sync.isPushing());
}

TEST_F(ProjectSync, AFailureIsToldAndTheNextSaveMendsIt) {
    const QString id = *files.cloudProjectId.value();
    service.inject({.path = "/uploads/", .times = 1, .status = 500});
    sync.armPushOnSave(id);
    save(first);
    QCoro::waitFor(sync.waitIdle());
    EXPECT_EQ(sync.lastError(), "upload part rejected");
    EXPECT_EQ(sync.takeOutcome(id)->error, "upload part rejected");
    EXPECT_EQ(versions(), 0u);
    EXPECT_FALSE(sync.syncStateOf("local"));
    save(first);
    QCoro::waitFor(sync.waitIdle());
    EXPECT_EQ(sync.lastError(), "");

    service.with([&](World& world) { world.family("projects").clear(); });
    save(first);
    QCoro::waitFor(sync.waitIdle());
    EXPECT_EQ(sync.lastError(), "The linked cloud project no longer exists.");
}

TEST_F(ProjectSync, ADamagedVersionLeavesTheFileThatWasThere) {
    save(first);
    QCoro::waitFor(sync.waitIdle());
    const QString id = *files.cloudProjectId.value();
    writeFileReplacing(path("old"), "old");
    const std::string part = test_cloud::sha256Of("skin");
    service.with([&](World& world) { world.changeBlob(part, "other"); });
    EXPECT_EQ(failureOf(sync.restoreToFile(id, path("old"), 1)), "HTTP 409: A part does not match its hash: textures/1");
    service.with([&](World& world) { world.dropBlob(part); });
    EXPECT_EQ(failureOf(sync.restoreToFile(id, path("old"), 1)), "HTTP 404: A part is missing: textures/1");
    service.with([&](World& world) { world.dropBlob(sync.lastResult()->manifestSha256.toStdString()); });
    EXPECT_EQ(failureOf(sync.restoreToFile(id, path("old"), 1)), "HTTP 404: The version has no manifest.");
    EXPECT_EQ(readFile(path("old")), "old");
    EXPECT_EQ(QDir(folder.path()).entryList({"*parts*", "*.tmp"}).size(), 0);
}

TEST(VersionManifest, IsTheSameHoweverItsPartsAreListed) {
    const std::vector<BundlePart> parts{{"b.json", "22", 2}, {"a/1", "11", 1}};
    const QByteArray manifest = writeVersionManifest(parts, "named", "p");
    EXPECT_EQ(manifest, R"({"format":"qil-manifest/1","kind":"named","parts":{"a/1":{"sha256":"11","size":1},"b.json":{"sha256":"22","size":2}},"projectId":"p"})");
    EXPECT_EQ(writeVersionManifest({parts[1], parts[0]}, "named", "p"), manifest);
    EXPECT_THROW(VersionManifest::read(R"({"parts": {"a": {"sha256": "../../../a"}}})"), JsonError);
}

}  // namespace
