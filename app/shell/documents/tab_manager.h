#pragma once

#include <functional>
#include <vector>

#include "app/document/saving/working_resolution_watcher.h"
#include "app/document/tabs/autosave_service.h"
#include "app/document/tabs/document_dialogs.h"
#include "app/document/tabs/recent_projects_table.h"
#include "app/shell/documents/document_actions.h"
#include "app/shell/documents/document_tab.h"

namespace quillo {

class ArtworkOpener;
class BackgroundTaskTracker;
class NoticeCentre;
class ProjectLoader;
class ProjectSaver;
class StatusLine;
class TrackerService;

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
        BackgroundTaskTracker& tasks;
        StatusLine& status;
        NoticeCentre& notices;
        TrackerService* recorder = nullptr;  // null: nobody records
        std::function<void()> takeTypedText = [] {};  // into the document: it is about to be saved or closed
    };
    explicit TabManager(const Inputs& inputs);
    ~TabManager() override;
    /// Ends all sessions, while the services that they use are still there. Nothing but the deletion may follow.
    void end();

    const std::vector<DocumentTabPtr>& tabs() const { return tabs_; }
    int currentIndex() const { return current_; }
    const DocumentTabPtr& front() const { return tabs_[std::size_t(current_)]; }
    std::vector<EditorSession*> sessions() const;
    AutosaveService& autosaves() { return autosaves_; }

    EditorController* current() override { return &front()->editor; }
    void switchTo(int index);
    Task<> showNext() override;
    Task<> showPrevious() override;

    // ---- Opening: into the tab in front when it is empty, else into a new one ----

    Task<> newProject() override;
    Task<> importArtwork() override;
    Task<> openPaths(QStringList paths) override;
    Task<> openProjects() override;

    // ---- Saving ----

    Task<> save() override;
    /// Asks what to save, too.
    Task<> saveAs() override;
    Task<> saveProject() override;
    Task<> exportRuntime() override;

    // ---- Closing: a changed document is only closed when the user agrees ----

    /// False when it stays open; the last tab always does.
    Task<bool> closeTab(int index);
    Task<> closeCurrent() override;
    /// A take that is being recorded: the document gets it only at the end, and isn't saved until then.
    bool isRecordedInto(DocumentTab& tab) const;
    /// Before the app ends. False when the user wants to stay.
    Task<bool> prepareToClose();

    /// Saves one document where it lies, or asks where it shall. False when it wasn't saved, which was told then.
    Task<bool> saveTab(DocumentTabPtr tab, BundleSaveOptions options);
    /// Where a project shall lie, `tab` being its own; none for one that isn't open. Empty when there is no such place.
    Task<QString> pickProjectPath(DocumentTabPtr tab, SaveFileSuggestion suggestion);

private:
    using LoadAction = std::function<Task<bool>(EditorSession&)>;

    Task<> openPath(QString path);
    Task<> openProject(QString path);
    Task<> openArtwork(QString path, LoadAction load);
    Task<bool> beginProject(EditorSession& session, QString path);
    Task<DocumentTabPtr> openInTab(QString path, QString busyLabel, LoadAction load, bool needsNewTab = false);

    Task<bool> untilReady(DocumentTabPtr tab, QString busyLabel);
    Task<bool> saveDocumentAs(DocumentTabPtr tab, BundleSaveOptions options);
    Task<bool> saveToPath(DocumentTabPtr tab, QString path, BundleSaveOptions options);
    Task<bool> leavesOutOnlyCopy(DocumentTabPtr tab, QString path, BundleSaveOptions options);
    void tellNotSaved(const QString& reason);

    Task<bool> settleChanges(DocumentTabPtr only);
    Task<bool> finishModels(DocumentTabPtr only);
    Task<> noticeLostFiles(DocumentTabPtr only);

    /// -1 for a tab that was closed.
    int indexOf(const DocumentTabPtr& tab) const;
    /// Null when no tab has the project.
    Task<DocumentTabPtr> tabOf(QString projectPath) const;
    void addTab();
    void removeTab(DocumentTabPtr tab);
    void bringToFront(int index);
    void recordRecent(DocumentTab& tab);

    const Inputs with_;
    RecentProjectsTable recentProjects_;
    std::vector<DocumentTabPtr> tabs_;
    int current_ = 0;
    QStringList waiting_;  // to be opened
    bool isOpening_ = false;
    bool isSettling_ = false;
    AutosaveService autosaves_;
    WorkingResolutionWatcher resolutions_;
    LifetimeGuard guard_;
};

}  // namespace quillo
