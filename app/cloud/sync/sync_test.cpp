/*
 * Runs the sync service against a test cloud and checks what arrives there and what comes back.
 * The fixture signs in, links a document to a cloud project, and offers save() and autosave(),
 * which write a small archive and ask for a push. Tests wait for the service to be idle, then
 * count uploads and versions or restore a version and compare its files. Delays and errors are
 * injected by path, to catch a push halfway or let it fail. The manifest's own test at the end
 * needs none of this.
 */
#include <gmock/gmock.h>

#include "app/base/files.h"
#include "app/base/task_testing.h"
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
        files.setPath(project);
        QString id = valueOf(sync.createCloudProject(files, "Face"));
        EXPECT_EQ(files.cloudProjectId.value(), id);
        // Linking has made calls of its own; the tests count from here.
        service.forgetCalls();
    }

    QString path(const char* name) const { return folder.filePath(name); }
    static void write(const QString& file, const Files& content) {
        ZipArchive archive;
        for (const auto& [name, bytes] : content) archive.add(name, bytes);
        writeFileReplacing(file, archive.toBytes());
    }
    static Files read(const QString& file) {
        Files content;
        ZipReader archive = ZipReader::openFile(file);
        for (const auto& [name, entry] : archive.entries()) content[name] = archive.read(entry);
        return content;
    }
    // The stamp is read after the file is written and before the push is asked for, so that the
    // document describes the very file that is sent. autosave() leaves it alone, as it writes
    // beside the project file.
    void save(const Files& content) {
        write(project, content);
        files.fileStamp = readFileStamp(project);
        sync.requestPush(files, project, true);
    }
    void autosave(const Files& content) {
        write(project + ".autosave", content);
        sync.requestPush(files, project + ".autosave", false);
    }
    Files newestVersion() {
        // The number of versions serves as the newest sequence number, which holds only as long as
        // no version was deleted.
        EXPECT_GT(valueOf(sync.restoreToFile(*files.cloudProjectId.value(), path("newest"), qint64(versions()))), 0);
        return read(path("newest"));
    }
    std::size_t uploads() const { return std::size_t(service.callCount("POST", "/storage/uploads")); }
    std::size_t versions() {
        return service.with([&](World& world) {
            return world.family("projects")[files.cloudProjectId.value()->toStdString()]["versions"].size();
        });
    }

    // The order of these members matters: the paths need the folder, and the service needs the
    // account, database and preferences, which are destroyed after it.
    QTemporaryDir folder;
    QString project = path("face.qilproject");
    test_cloud::TestCloud service;
    SignedInStudio mira{service, "mira"};
    AppDatabase database{path("app.db")};
    PreferencesStore preferences{database};
    ProjectSyncService sync{{mira.cloud, database, preferences}};
    DocumentFileState files;

    /// Of layers with these pictures.
    static QByteArray projectOf(const QByteArray& skin, const QByteArray& hair, const QByteArray& more = {}) {
        // Layer 2 has no pixelHash. What is given as more lands behind the list of layers, so it
        // has to begin with a comma.
        return R"({"layers": [{"id": 1, "pixelHash": ")" + skin + R"("}, {"id": 2}, {"id": 3, "pixelHash": ")" + hair + R"("}])" + more + "}";
    }
    // Layers 1 and 2 are equal on purpose, so five parts have four different hashes.
    const Files first{{"cover.png", "cover"},
                      {"project.json", projectOf("s", "h")},
                      {"textures/layer_1.rgba", "skin"},
                      {"textures/layer_2.rgba", "skin"},
                      {"textures/layer_3.rgba", QByteArray(3000, 'h')}};
};

TEST_F(ProjectSync, SendsOnlyWhatChangedAndBringsEachVersionBack) {
    save(first);
    finish(sync.waitIdle());
    EXPECT_EQ(sync.lastError(), "");
    EXPECT_EQ(uploads(), 5u) << "the manifest, and equal parts once";
    // Counts the parts by path, so the two equal layers are two here.
    EXPECT_EQ(sync.lastResult()->partCount, 5);

    Files second = first;
    second["textures/layer_3.rgba"] = QByteArray(3000, 'i');
    service.forgetCalls();
    save(second);
    finish(sync.waitIdle());
    // The changed texture and the new manifest.
    EXPECT_EQ(uploads(), 2u);
    const SyncState state = *sync.syncStateOf("local");
    EXPECT_EQ(state.lastSeq, 2);
    EXPECT_EQ(state.lastManifestSha256, sync.lastResult()->manifestSha256);

    EXPECT_EQ(valueOf(sync.restoreToFile(state.cloudProjectId, path("one"), 1)), 5);
    EXPECT_EQ(valueOf(sync.restoreToFile(state.cloudProjectId, path("two"), 2)), 5);
    EXPECT_EQ(read(path("one")), first);
    EXPECT_EQ(read(path("two")), second);
    // Neither the folder for the parts nor a half-written file stays behind.
    EXPECT_EQ(QDir(folder.path()).entryList({"*parts*", "*.tmp"}).size(), 0);
    EXPECT_EQ(sync.status(), "");
}

TEST_F(ProjectSync, EveryVersionHasAllPicturesWhateverBecameOfTheOneBefore) {
    // The first push fails, so the autosave that follows can't build on any version in the cloud.
    service.inject({.path = "/storage/missing", .status = 503});
    save(first);
    finish(sync.waitIdle());
    EXPECT_EQ(versions(), 0u);
    const Files changed{{"project.json", projectOf("s", "n")}, {"textures/layer_3.rgba", "new"}};
    autosave(changed);
    finish(sync.waitIdle());
    EXPECT_EQ(sync.lastError(), "");
    Files whole = changed;
    // insert() keeps the entries that are there, so the changed files win and the rest comes from
    // the project file. The cover isn't taken along with an autosave.
    whole.insert(first.begin(), first.end());
    whole.erase("cover.png");
    EXPECT_EQ(newestVersion(), whole);

    // A save that waits is followed by the autosave, not replaced.
    service.inject({.path = "/storage/missing", .delay = 300ms});
    save(first);
    // The next two calls must come while this push is held up, or there would be nothing to wait
    // behind it.
    ASSERT_TRUE(waitUntil([&] { return sync.status() == "Checking what the server has…"; }))
        << sync.status().toStdString();
    Files second = first;
    second["textures/layer_1.rgba"] = "face";
    second["project.json"] = projectOf("f", "h");
    save(second);
    autosave({{"project.json", projectOf("f", "h", R"(, "edited": 1)")}});
    finish(sync.waitIdle());
    // The autosave from above, the save that was held up, the second save and its autosave.
    EXPECT_EQ(versions(), 4u);
    // The last autosave held project.json alone, so this picture came from the project file of the
    // second save.
    EXPECT_EQ(newestVersion()["textures/layer_1.rgba"], "face");

    // The project file is another than the one that the autosave was made of.
    autosave({{"project.json", projectOf("other", "h")}});
    finish(sync.waitIdle());
    EXPECT_EQ(sync.lastError(), "A part is missing: textures/layer_1.rgba");
    EXPECT_EQ(versions(), 4u);
}

TEST_F(ProjectSync, AVersionWithoutPicturesBorrowsThoseThatAreStillItsOwn) {
    save(first);
    finish(sync.waitIdle());
    // Layer 3 goes from "h" to "cut" and no texture is sent, so version 1 can lend the pictures of
    // layers 1 and 2, but not that of layer 3. The cover isn't borrowed either.
    save({{"project.json", projectOf("s", "cut")}});
    finish(sync.waitIdle());
    EXPECT_EQ(newestVersion(), (Files{{"project.json", projectOf("s", "cut")},
                                      {"textures/layer_1.rgba", "skin"},
                                      {"textures/layer_2.rgba", "skin"}}));
}

TEST_F(ProjectSync, KnowsWhetherTheFileIsWhatWasPushed) {
    // The answer is empty while the file is still being read, so the helper asks until there is
    // one.
    const auto isPushed = [&](ProjectSyncService& service, const DocumentFileState& document) {
        EXPECT_TRUE(waitUntil([&] { return service.isPushed(document).has_value(); }));
        return service.isPushed(document) == true;
    };
    EXPECT_FALSE(isPushed(sync, files));
    save(first);
    finish(sync.waitIdle());
    EXPECT_TRUE(isPushed(sync, files));
    // Another save, whose push fails, while that of the one before is under way: also after a restart.
    service.inject({.path = "/storage/missing", .delay = 300ms});
    service.inject({.path = "/storage/missing", .status = 503});
    Files second = first;
    second["cover.png"] = "second";
    save(second);
    // The first save made one call to this path, so the second call shows that the next push is
    // under way.
    ASSERT_TRUE(waitUntil([&] { return service.callCount("POST", "/storage/missing") == 2; }));
    second["cover.png"] = "third";
    save(second);
    finish(sync.waitIdle());
    EXPECT_NE(sync.lastError(), "");
    // A new service on the same database knows only what was written down: the second save was
    // pushed, while the file is already the third.
    ProjectSyncService restarted({mira.cloud, database, preferences});
    EXPECT_FALSE(isPushed(restarted, files));

    // The newest version, opened where nothing was known of it.
    AppDatabase otherDatabase(path("other.db"));
    ProjectSyncService other({mira.cloud, otherDatabase, preferences});
    DocumentFileState opened;
    opened.projectId = "local";
    opened.cloudProjectId.set(files.cloudProjectId.value());
    opened.setPath(path("opened"));
    // Version 2 is the newest, as the third save failed. The time given with it makes this restore
    // count as a push.
    EXPECT_EQ(
        valueOf(other.restoreToFile(*files.cloudProjectId.value(), path("opened"), 2, QDateTime::currentDateTime())),
        5);
    opened.fileStamp = readFileStamp(path("opened"));
    EXPECT_TRUE(isPushed(other, opened));
    // The same path with other content: neither the path nor the earlier answer may decide.
    write(path("opened"), first);
    opened.fileStamp = readFileStamp(path("opened"));
    EXPECT_FALSE(isPushed(other, opened));
}

TEST_F(ProjectSync, AVersionThatWasDeletedThereIsNotInTheCloud) {
    Files second = first;
    second["cover.png"] = "second";
    for (const Files& content : {first, second}) {
        save(content);
        finish(sync.waitIdle());
        EXPECT_TRUE(waitUntil([&] { return sync.isPushed(files) == true; }));
    }
    // Deleted in the cloud only. The local file is still what was pushed last, and yet the answer
    // must turn to false.
    EXPECT_TRUE(valueOf(mira.cloud.deleteSnapshot(*files.cloudProjectId.value(), 2)));
    EXPECT_TRUE(waitUntil([&] { return sync.isPushed(files) == false; }));
    // Saving the same content again has to make a new version, although nothing in the file
    // changed.
    save(second);
    finish(sync.waitIdle());
    EXPECT_TRUE(waitUntil([&] { return sync.isPushed(files) == true; }));
}

TEST_F(ProjectSync, OfSavesDuringAPushOnlyTheLastFollows) {
    service.inject({.path = "/storage/missing", .delay = 300ms});
    save(first);
    // Once this call has arrived the first push is running, so the three saves below have to wait.
    ASSERT_TRUE(waitUntil([&] { return service.callCount("POST", "/storage/missing") == 1; }));
    Files later = first;
    for (const char* text : {"1", "2", "3"}) {
        later["project.json"] = text;
        save(later);
    }
    finish(sync.waitIdle());
    // The first save and the one with "3"; those with "1" and "2" were replaced while they waited.
    EXPECT_EQ(versions(), 2u);
    const QString id = *files.cloudProjectId.value();
    EXPECT_EQ(valueOf(sync.restoreToFile(id, path("one"), 1)), 5)
        << "sent as it was, though another file took its place";
    EXPECT_EQ(read(path("one")), first);
    EXPECT_EQ(valueOf(sync.restoreToFile(id, path("two"), 2)), 5);
    EXPECT_EQ(read(path("two")), later);
}

TEST_F(ProjectSync, PushesAsThePreferencesWantAndOnceWhenArmed) {
    preferences.setValue(preferences::kPushSaves, false);
    preferences.setValue(preferences::kPushAutosaves, false);
    const QString id = *files.cloudProjectId.value();
    save(first);
    autosave(first);
    // Checked without waiting: whether a push starts is decided within requestPush().
    EXPECT_FALSE(sync.isPushing());
    preferences.setValue(preferences::kPushAutosaves, true);
    save(first);
    EXPECT_FALSE(sync.isPushing()) << "autosaves alone";
    preferences.setValue(preferences::kPushAutosaves, false);
    preferences.setValue(preferences::kPushSaves, true);
    autosave(first);
    EXPECT_FALSE(sync.isPushing()) << "saves alone";
    preferences.setValue(preferences::kPushSaves, false);
    // Both preferences are off here. The autosave must neither be pushed nor use up the arming,
    // which is meant for the save after it.
    sync.armPushOnSave(id);
    autosave(first);
    EXPECT_FALSE(sync.isPushing());
    save(first);
    finish(sync.waitIdle());
    EXPECT_EQ(sync.takeOutcome(id)->result->seq, 1);
    // An outcome can be taken once.
    EXPECT_FALSE(sync.takeOutcome(id));
    // The arming was good for one save, so this one falls under the preferences again.
    save(first);
    EXPECT_FALSE(sync.isPushing());

    sync.armPushOnSave(id);
    EXPECT_FALSE(sync.takeOutcome(id)) << "the save did not come";
    // The project is still armed and saves are wanted, but without an account neither starts a
    // push.
    mira.account.signOut();
    preferences.setValue(preferences::kPushSaves, true);
    save(first);
    EXPECT_FALSE(sync.isPushing());
}

TEST_F(ProjectSync, AFailureIsToldAndTheNextSaveMendsIt) {
    const QString id = *files.cloudProjectId.value();
    // A single upload is rejected, which is enough to keep the whole version from being made.
    service.inject({.path = "/uploads/", .times = 1, .status = 500});
    sync.armPushOnSave(id);
    save(first);
    finish(sync.waitIdle());
    EXPECT_EQ(sync.lastError(), "upload part rejected");
    EXPECT_EQ(sync.errorOf(files), "upload part rejected");
    // A document that isn't linked to the project doesn't get its error.
    EXPECT_EQ(sync.errorOf(DocumentFileState()), "");
    EXPECT_EQ(sync.takeOutcome(id)->error, "upload part rejected");
    EXPECT_EQ(versions(), 0u);
    EXPECT_FALSE(sync.syncStateOf("local"));
    save(first);
    finish(sync.waitIdle());
    EXPECT_EQ(sync.lastError(), "");

    service.with([](World& world) { world.addUser("leon"); });
    mira.signIn("leon");
    service.forgetCalls();
    save({{"project.json", projectOf("s", "other")}});
    finish(sync.waitIdle());
    EXPECT_EQ(sync.lastError(), "The linked cloud project isn't in this account.");
    // The push has to stop before it sends any pictures to an account that lacks the project.
    EXPECT_EQ(uploads(), 0u);
    EXPECT_EQ(sync.errorOf(files), sync.lastError());
    // The error arose under the other sign-in, so it no longer counts for this document.
    mira.signIn("mira");
    EXPECT_EQ(sync.errorOf(files), "") << "she has it";
}

TEST_F(ProjectSync, ADocumentThatClosesWhileItIsLinkedLeavesNoProjectBehind) {
    service.inject({.path = "/projects", .method = "POST", .delay = 100ms});
    auto closing = std::make_unique<DocumentFileState>();
    Task<QString> creation = sync.createCloudProject(*closing, "Empty");
    // The request is still delayed at this point, so the document is gone before the answer comes.
    closing.reset();
    EXPECT_EQ(failureOf(std::move(creation)), "HTTP 404: The project was closed before it reached the cloud.");
    // Only the project that the fixture made.
    EXPECT_EQ(service.with([](World& world) { return world.family("projects").size(); }), 1u);
}

TEST_F(ProjectSync, ADamagedVersionLeavesTheFileThatWasThere) {
    save(first);
    finish(sync.waitIdle());
    const QString id = *files.cloudProjectId.value();
    writeFileReplacing(path("old"), "old");
    const std::string part = test_cloud::sha256Of("skin");
    // The blob keeps its name but has other bytes, which is told apart from a missing one: 409
    // here, 404 below. Layers 1 and 2 share it, and the message names the first path.
    service.with([&](World& world) { world.changeBlob(part, "other"); });
    EXPECT_EQ(failureOf(sync.restoreToFile(id, path("old"), 1)),
              "HTTP 409: A part does not match its hash: textures/layer_1.rgba");
    service.with([&](World& world) { world.dropBlob(part); });
    EXPECT_EQ(failureOf(sync.restoreToFile(id, path("old"), 1)), "HTTP 404: A part is missing: textures/layer_1.rgba");
    // The part is still missing, but the manifest is fetched first, so its error is the one that
    // is told.
    service.with([&](World& world) { world.dropBlob(sync.lastResult()->manifestSha256.toStdString()); });
    EXPECT_EQ(failureOf(sync.restoreToFile(id, path("old"), 1)), "HTTP 404: The version has no manifest.");
    EXPECT_EQ(readFile(path("old")), "old");
    EXPECT_EQ(QDir(folder.path()).entryList({"*parts*", "*.tmp"}).size(), 0);
}

TEST(VersionManifest, IsTheSameHoweverItsPartsAreListed) {
    const std::vector<BundlePart> parts{{"b.json", "22", 2}, {"a/1", "11", 1}};
    const QByteArray manifest = writeVersionManifest(parts, "named", "p");
    EXPECT_EQ(manifest, R"({"format":"qil-manifest/1","kind":"named","parts":{"a/1":{"sha256":"11","size":1},"b.json":{"sha256":"22","size":2}},"projectId":"p"})");
    // The parts are sorted by path, so the same content gives the same bytes and with them the
    // same hash.
    EXPECT_EQ(writeVersionManifest({parts[1], parts[0]}, "named", "p"), manifest);
    // Restoring uses the hashes as file names, so anything that leads out of the folder is refused
    // when the manifest is read.
    EXPECT_THROW(VersionManifest::read(R"({"parts": {"a": {"sha256": "../../../a"}}})"), JsonError);
}

}  // namespace
