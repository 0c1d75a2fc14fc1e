/*
 * Runs CloudTransfers between two studios that share one test cloud. Each studio has its own
 * database, sync service and a single document, and what one uploads the other opens, saves or
 * imports. The document port answers its questions at once with fixed choices, so a transfer runs
 * through without an artist. Results are judged by the text a transfer returns, where empty means
 * success, by the newest notice and by the files on disk. Steps within a test build on each other,
 * since version numbers, notices and cloud lists carry over.
 */
#include <QDir>
#include <gmock/gmock.h>

#include "app/base/files.h"
#include "app/base/task_testing.h"
#include "app/cloud/documents/cloud_transfers.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/cloud/sync/project_sync_service.h"
#include "app/document/open/document_session_testing.h"
#include "app/document/project/document_file_state.h"
#include "app/files/zip/zip_archive.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/notice_centre.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/preferences_store.h"
#include "app/tracker/library/mocap_library.h"

using namespace quillo;
using test_cloud::World;

namespace {

/// One document; what the artist would choose is laid down beforehand.
struct OneDocument final : OpenDocumentsPort {
    OneDocument(ProjectSyncService& sync, QString folder) : sync(sync), folder(std::move(folder)) {}

    DocumentFileState& files() { return session.context().document.part<DocumentFileState>(); }
    MocapLibrary& mocap() { return session.context().document.part<MocapLibrary>(); }
    QString path(const QString& name) const { return folder + "/" + name; }

    // Null once isOpen is cleared, which is how a test plays the case of no open project;
    // sessions() goes on listing the session.
    EditorSession* front() override { return isOpen ? &session : nullptr; }
    std::vector<EditorSession*> sessions() override { return {&session}; }
    // Each save writes a different number into project.json, {"save": 1} and then {"save": 2}, so
    // no two saves have the same content.
    Task<bool> save(EditorSession&, BundleSaveOptions) override {
        // Only the first save chooses a path; later ones write to the same file.
        if (files().path().isEmpty()) files().setPath(path("Face.qilproject"));
        ZipArchive archive;
        archive.add("project.json", "{\"save\": " + QByteArray::number(++saves) + "}");
        writeFileReplacing(files().path(), archive.toBytes());
        files().projectId = "local";
        // The push comes last because it is handed the path and not the bytes: the file must be
        // written and the ids set by then.
        sync.requestPush(files(), files().path(), true);
        co_return true;
    }
    // Takes the suggested name unchanged, so the resulting path shows a test what the transfer
    // suggested.
    Task<QString> pickProjectPath(SaveFileSuggestion suggestion) override { co_return path(suggestion.name); }
    Task<QString> pickSaveFile(SaveFileSuggestion suggestion) override { co_return path(suggestion.name); }
    Task<QString> pickFolder(QString) override { co_return folder; }
    Task<std::optional<BundleSaveOptions>> askSaveOptions() override {
        // std::in_place gives an optional that holds default options; plain braces would give an
        // empty one.
        const std::optional<BundleSaveOptions> options{std::in_place};
        co_return options;
    }
    Task<> openProject(QString opening) override {
        opened = opening;
        co_return;
    }
    Task<bool> signIn() override { co_return false; }
    Task<QByteArray> buildRuntime(EditorSession&, KernelEdit) override {
        // The text of this exception is expected back as the result of sendOpenRuntime.
        if (runtime.isEmpty()) throw std::runtime_error("The rig has no layers.");
        co_return QByteArray(runtime);
    }
    Task<QByteArray> renderCover(EditorSession&) override { co_return QByteArray("PNG"); }
    void importMocap(EditorSession&, TrackerDataSet set) override { mocap().replaceAll(std::move(set)); }

    ProjectSyncService& sync;
    const QString folder;
    TestDocumentSession session;
    bool isOpen = true;
    int saves = 0;
    QByteArray runtime = "QILRT";
    QString opened;
};

// Members are built in the order they stand here, and those that take others come after them: the
// database before the preferences and sync, the document, tasks and notices before the transfers.
// Keep that order when adding one.
struct StudioWithDocument : SignedInStudio {
    using SignedInStudio::SignedInStudio;

    AppDatabase database{folder.filePath("app.db")};
    PreferencesStore preferences{database};
    ProjectSyncService sync{{cloud, database, preferences}};
    OneDocument document{sync, folder.path()};
    BackgroundTaskTracker tasks;
    NoticeCentre notices;
    CloudTransfers transfers{{cloud, sync, document, tasks, notices}};

    // Takes entry 0 as the newest notice; an empty text when there is none.
    QString lastNotice() const { return notices.notices().empty() ? QString() : notices.notices()[0].message; }
};

class CloudTransfersTest : public testing::Test {
protected:
    // Stands before the studios, which are built with it, and so also outlives them.
    test_cloud::TestCloud service;
    StudioWithDocument mira{service, "mira"};
    StudioWithDocument leon{service, "leon"};
};

TEST_F(CloudTransfersTest, SavesToTheCloudAndOpensTheVersionElsewhere) {
    // Set before the first save: OneDocument::save asks for a push each time, while the notices
    // below count on exactly one new version for each saveToCloud.
    mira.preferences.setValue(preferences::kPushSaves, false);
    finish(mira.transfers.saveToCloud());
    EXPECT_EQ(mira.lastNotice(), "Saved to the cloud as version 1.");
    finish(mira.transfers.saveToCloud());
    EXPECT_EQ(mira.lastNotice(), "Saved to the cloud as version 2.");
    ASSERT_EQ(mira.cloud.state().projects.size(), 1u);
    const ProjectOut project = mira.cloud.state().projects[0];
    EXPECT_EQ(project.name, "Face");

    EXPECT_TRUE(valueOf(mira.cloud.addProjectMember(project.id, "leon")));
    EXPECT_EQ(valueOf(leon.transfers.openCloudVersion(project)), "");
    EXPECT_EQ(leon.document.opened, leon.document.path("Face.qilproject"));
    EXPECT_EQ(valueOf(leon.transfers.openCloudVersion(project, 1)), "");
    EXPECT_EQ(leon.document.opened, leon.document.path("Face version 1.qilproject")) << "suggests to replace nothing";

    // The project goes; the next time there is a new one.
    EXPECT_EQ(valueOf(mira.transfers.deleteCloudProject(project.id)), "");
    // The open document forgets the deleted project's id as well, so the next push starts again at
    // version 1 instead of going on with 3.
    EXPECT_EQ(mira.document.files().cloudProjectId.value(), std::nullopt);
    EXPECT_EQ(valueOf(mira.transfers.pushOpenProject()), "");
    EXPECT_EQ(mira.lastNotice(), "Saved to the cloud as version 1.");

    // The next save meets this answer, and the server's detail text has to follow the fixed
    // opening of the notice.
    service.inject({.path = "/storage/missing", .status = 507, .body = R"({"detail": "Your storage is full."})"});
    finish(mira.transfers.saveToCloud());
    EXPECT_EQ(mira.lastNotice(), "Couldn't save to the cloud. Your storage is full.");
    service.vanish();
    const int saves = mira.document.saves;
    finish(mira.transfers.saveToCloud());
    EXPECT_EQ(mira.lastNotice(),
              "Couldn't save to the cloud. Can't reach Quillo. Check your connection and try again.");
    EXPECT_EQ(mira.document.saves, saves + 1) << "but the file is written";
    // Checked after two failed saves, so it also shows that a failure leaves no task behind in the
    // tracker.
    EXPECT_TRUE(mira.tasks.tasks().empty());
}

TEST_F(CloudTransfersTest, SendsTheRuntimeAndSavesReceivedOnesBesideEachOther) {
    // A title of nothing but blanks counts as no title.
    EXPECT_EQ(valueOf(mira.transfers.sendOpenRuntime("leon", {" ", ""})), "Give the runtime a title.");
    // The same title goes out twice on purpose, so that both deliveries want the same file name
    // when Leon saves them.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(valueOf(mira.transfers.sendOpenRuntime("leon", {"a/b:c ", "Hi"})), "");
    EXPECT_EQ(mira.lastNotice(), "Runtime \"a/b:c\" sent to @leon");
    // Nothing here asks Leon's side to refresh, so the test waits until both deliveries have
    // reached his state.
    ASSERT_TRUE(waitUntil([&] { return leon.cloud.state().deliveriesInbox.size() == 2; }));
    EXPECT_EQ(valueOf(leon.transfers.saveDeliveredRuntimes(leon.cloud.state().deliveriesInbox)), "");
    // Slash and colon turn into underscores and the blank at the end goes, which makes both names
    // a_b_c; the second takes " (2)" instead of replacing the first.
    EXPECT_EQ(readFile(leon.document.path("a_b_c.qilruntime")) + readFile(leon.document.path("a_b_c (2).qilruntime")),
              "QILRTQILRT");

    // From here on each step takes something away: an empty runtime makes buildRuntime throw, then
    // a closed document makes front() null.
    mira.document.runtime.clear();
    EXPECT_EQ(valueOf(mira.transfers.sendOpenRuntime("leon", {"Face", ""})), "The rig has no layers.");
    mira.document.isOpen = false;
    EXPECT_EQ(valueOf(mira.transfers.sendOpenRuntime("leon", {"Face", ""})), "Open a project to send its runtime.");
}

TEST_F(CloudTransfersTest, MocapGoesFromOneProjectToAnother) {
    EXPECT_EQ(valueOf(mira.transfers.uploadOpenMocap()), "No mocap in the open project");
    TrackerFrame frame;
    frame.label = "Smile";
    mira.document.mocap().replaceAll({.snapshots = {frame}});
    EXPECT_EQ(valueOf(mira.transfers.uploadOpenMocap()), "");
    const MocapSetOut set = mira.cloud.state().mocapSets.at(0);
    EXPECT_TRUE(valueOf(mira.cloud.addMocapGrant(set.id, "leon")));
    EXPECT_EQ(valueOf(leon.transfers.importMocapSet(set)), "");
    EXPECT_EQ(leon.document.mocap().data().snapshots.at(0).label, "Smile");
    // No save has given Mira's document a path in this test, and the mocap goes by Untitled, the
    // title that an empty path has.
    EXPECT_EQ(leon.lastNotice(), "Mocap loaded: Untitled (1 file)");

    const GroupOut group = *valueOf(mira.cloud.createGroup("Faces"));
    // The order of the two uploads matters, since the files are picked by position below: 0 is the
    // mocap, 1 the runtime.
    EXPECT_EQ(valueOf(mira.transfers.addToGroup(group, {"mocap", "Takes", "inherit"})), "");
    EXPECT_EQ(valueOf(mira.transfers.addToGroup(group, {"runtime", "Rig", "inherit"})), "");
    const std::vector<GroupFileOut> files = *valueOf(mira.cloud.fetchGroupFiles(group.id));
    // Emptied first, so the snapshot counted afterwards can only come from the group's file.
    mira.document.mocap().replaceAll({});
    EXPECT_EQ(valueOf(mira.transfers.openGroupFile(group.id, files.at(0))), "");
    EXPECT_EQ(mira.document.mocap().data().snapshots.size(), 1u);
    // The kind decides what opening does: mocap went into the open document, while a runtime is
    // written to a file named after its title.
    EXPECT_EQ(valueOf(mira.transfers.openGroupFile(group.id, files.at(1))), "");
    EXPECT_EQ(readFile(mira.document.path("Rig.qilruntime")), "QILRT");
}

TEST(CloudTransferNames, ComeFromPathsAndTitles) {
    EXPECT_EQ(projectTitleFromPath("C:\\art/Face.qilproject"), "Face");
    // The ending is matched by case, so .QILPROJECT stays part of the title.
    EXPECT_EQ(projectTitleFromPath("/art/Face.QILPROJECT"), "Face.QILPROJECT");
    EXPECT_EQ(projectTitleFromPath(""), "Untitled");
    DocumentFileState imported;
    imported.artworkPath = "/art/Ginkgo.psd";
    // Without a project path the title comes from the artwork's file name, less its ending.
    EXPECT_EQ(projectTitle(imported), "Ginkgo");
    // The slash, the question mark and the line break each become an underscore, while the blank
    // in front is dropped and the dots stay.
    EXPECT_EQ(fileNameFromTitle(" ../a?\n"), ".._a__");
}

}  // namespace
