/*
 * Builds the page from the real database, sync and transfer classes on top of a signed-in studio,
 * so that tests and benchmarks exercise the same paths as the application. Only the port to the
 * open documents is replaced. A caller declares the test cloud, then the studio, and fills the
 * cloud through addProject().
 */
#pragma once

// The files page of a studio that is signed in to the test cloud, without an open document.

#include "app/cloud/pages/files/files_page.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/notice_centre.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/preferences_store.h"

namespace quillo {

// Reports no sessions and answers each request at once with an empty result, false or null, so
// that no dialog or file is waited for.
struct NoDocuments final : OpenDocumentsPort {
    EditorSession* front() override { return nullptr; }
    std::vector<EditorSession*> sessions() override { return {}; }
    Task<bool> save(EditorSession&, BundleSaveOptions) override { co_return false; }
    Task<QString> pickProjectPath(SaveFileSuggestion) override { co_return QString(); }
    Task<QString> pickSaveFile(SaveFileSuggestion) override { co_return QString(); }
    Task<QString> pickFolder(QString) override { co_return QString(); }
    Task<std::optional<BundleSaveOptions>> askSaveOptions() override { co_return std::nullopt; }
    Task<> openProject(QString) override { co_return; }
    Task<bool> signIn() override { co_return false; }
    Task<QByteArray> buildRuntime(EditorSession&, KernelEdit) override { co_return QByteArray(); }
    Task<QByteArray> renderCover(EditorSession&) override { co_return QByteArray(); }
    void importMocap(EditorSession&, TrackerDataSet) override {}
};

// Members are built in the order written, and each takes references to those above it: preferences
// need the database, transfers need the sync, and the page comes last. It is therefore destroyed
// first.
struct StudioWithFiles : SignedInStudio {
    using SignedInStudio::SignedInStudio;

    AppDatabase database{folder.filePath("app.db")};
    PreferencesStore preferences{database};
    ProjectSyncService sync{{cloud, database, preferences}};
    NoDocuments documents;
    BackgroundTaskTracker tasks;
    NoticeCentre notices;
    CloudTransfers transfers{{cloud, sync, documents, tasks, notices}};
    ChangeNotifier tabs;
    FilesPage page{{cloud, transfers, sync, documents, tabs}};
};

// Writes a project without versions or members, replacing one with the same id. The owner is a
// user's handle; next_seq 1 goes with the empty version list.
inline void addProject(test_cloud::World& world, const std::string& id, const std::string& name,
                       const std::string& owner) {
    world.family("projects")[id] = {{"id", id},           {"name", name},       {"description", ""},
                                    {"owner", owner},     {"next_seq", 1},      {"updated_at", "2026-11-10T22:41:00Z"},
                                    {"versions", test_cloud::Json::array()}, {"members", test_cloud::Json::array()}};
}

}  // namespace quillo
