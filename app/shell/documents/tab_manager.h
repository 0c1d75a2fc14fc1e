#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "app/document/tabs/autosave_service.h"
#include "app/document/tabs/document_dialogs.h"
#include "app/document/tabs/recent_projects_table.h"
#include "app/shell/documents/document_actions.h"
#include "app/shell/editor/editor_controller.h"

namespace quillo {

class ArtworkOpener;
class NoticeCentre;
class ProjectLoader;
class ProjectSaver;
class StatusLine;

/// One open document.
struct DocumentTab {
    explicit DocumentTab(const EditorServices& services) : editor(services) {}

    EditorController editor;
    QString title{};
};
/// Shared, so that what waits for a file finds its tab again, wherever it stands by then.
using DocumentTabPtr = std::shared_ptr<DocumentTab>;

/// The open documents in the order of their tabs; there is always at least one, which may be empty.
class TabManager final : public DocumentActions {
public:
    struct Inputs {
        EditorServices session;
        ArtworkOpener& artwork;
        ProjectLoader& loader;
        ProjectSaver& saver;
        DocumentDialogs& dialogs;
        const PreferencesStore& preferences;
        AppDatabase& database;
        StatusLine& status;
        NoticeCentre* notices = nullptr;
    };
    explicit TabManager(const Inputs& inputs);
    ~TabManager() override;

    const std::vector<DocumentTabPtr>& tabs() const { return tabs_; }
    int currentIndex() const { return current_; }
    AutosaveService& autosaves() { return autosaves_; }

    EditorController* current() override { return &tabs_[std::size_t(current_)]->editor; }
    void switchTo(int index);

    // ---- Opening: into the tab in front when it is empty, else into a new one ----

    Task<> openPaths(QStringList paths) override;
    Task<> openProjects() override;

    // ---- Saving ----

    Task<> save() override;
    /// Asks what to save, too.
    Task<> saveAs() override;
    /// The runtime model of the document in front. False when the user cancelled, or it failed, which was told.
    Task<bool> exportRuntime();

    // ---- Closing: a changed document is only closed when the user agrees ----

    /// False when it stays open; the last tab always does.
    Task<bool> closeTab(int index);
    /// Before the app ends. False when the user wants to stay.
    Task<bool> prepareToClose();

private:
    using LoadAction = std::function<Task<bool>(EditorSession&)>;

    Task<> openPath(QString path);
    Task<> openProject(QString path);
    Task<> importPsdAsProject(QString path);
    Task<bool> openInTab(LoadAction load);

    Task<bool> saveTab(DocumentTabPtr tab);
    Task<bool> saveDocumentAs(DocumentTabPtr tab, BundleSaveOptions options);
    Task<bool> saveToPath(DocumentTabPtr tab, QString path, BundleSaveOptions options);
    Task<UnsavedAnswer> askBeforeClosing(DocumentTabPtr tab);

    /// -1 for a tab that was closed.
    int indexOf(const DocumentTabPtr& tab) const;
    void addTab();
    void removeTab(const DocumentTabPtr& tab, int next);
    void bringToFront(int index);
    void recordRecent(DocumentTab& tab);

    const Inputs with_;
    RecentProjectsTable recentProjects_;
    std::vector<DocumentTabPtr> tabs_;
    int current_ = 0;
    QStringList waiting_;  // to be opened
    bool isOpening_ = false;
    bool isClosing_ = false;
    AutosaveService autosaves_;
    LifetimeGuard guard_;
};

}  // namespace quillo
