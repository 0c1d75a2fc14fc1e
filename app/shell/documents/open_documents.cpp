// How the tab manager opens files.

#include "app/base/background.h"
#include "app/base/guarded.h"
#include "app/base/slow_drives.h"
#include "app/document/open/artwork_opener.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/file_names.h"
#include "app/document/saving/project_loader.h"
#include "app/document/saving/project_saver.h"
#include "app/document/tabs/file_kinds.h"
#include "app/l10n/document_messages.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/notice_centre.h"
#include "app/notices/status_line.h"
#include "app/shell/documents/tab_manager.h"

namespace quillo {

// ---- What the user asks for ----

Task<> TabManager::newProject() {
    const WeakGuard alive = guard_.watch();
    const SaveFileSuggestion suggestion{.title = documentMessages().newProjectTitle(),
                                        .name = QStringLiteral("Untitled.qilproject"),
                                        .extension = QStringLiteral("qilproject")};
    const QString path = co_await pickProjectPath(nullptr, suggestion);
    if (!alive || path.isEmpty()) co_return;
    const LoadAction begin = [this, path](EditorSession& session) { return beginProject(session, path); };
    const QString label = documentMessages().openingName(displayNameOf(path));
    // A tab with a project's path but no layers still counts as empty, so openInTab() would reuse
    // it and put this project in its place. The path therefore forces a new tab.
    const bool isOtherProject = !front()->files().path().isEmpty();
    const DocumentTabPtr tab = co_await openInTab(path, label, begin, isOtherProject);
    // The artwork goes to the tab in front, so it is asked for only while that is the new project.
    // openArtwork() then finds the path in the tab and saves the artwork into it.
    if (alive && tab && tab == front()) co_await importArtwork();
}

Task<> TabManager::importArtwork() {
    const WeakGuard alive = guard_.watch();
    const QString path = co_await with_.dialogs.pickArtwork();
    if (!alive || path.isEmpty()) co_return;
    const QStringList paths{path};
    co_await openPaths(paths);
}

Task<> TabManager::openProjects() {
    const WeakGuard alive = guard_.watch();
    const QStringList paths = co_await with_.dialogs.pickProjects();
    if (alive && !paths.isEmpty()) co_await openPaths(paths);
}

/// Paths that come while others are being opened wait for their turn.
Task<> TabManager::openPaths(QStringList paths) {
    waiting_ += paths;
    // The call that finds the flag unset works off the list, also what later calls add; those
    // return at once, before their paths are open.
    if (std::exchange(isOpening_, true)) co_return;
    const WeakGuard alive = guard_.watch();
    while (!waiting_.isEmpty()) {
        const QString path = waiting_.takeFirst();
        try {
            co_await openPath(path);
        } catch (...) {
            // A path that fails is logged, and the rest still get their turn.
            logCurrentError("TabManager: openPath");
        }
        // The members went with the manager, so not even the flag may be reset.
        if (!alive) co_return;
    }
    isOpening_ = false;
}

// ---- By the kind of the file ----

Task<> TabManager::openPath(QString path) {
    path = projectPathOf(path);  // it may be gone, and the autosave all that the artist sees
    const WeakGuard alive = guard_.watch();
    const bool isThere = co_await isAnswering(path);
    if (!alive) co_return;
    if (!isThere) {  // others would wait for it
        const QString error = QString::fromUtf8(noAnswerError(QStringLiteral("read"), path).what());
        co_return reportLoadRefused(&with_.notices, documentMessages().couldNotOpenTheFileError(error), path);
    }
    const OpenedKind kind = co_await runInBackground(bundleFileKindOf, path);
    if (!alive) co_return;
    if (kind == OpenedKind::project) {
        co_await openProject(path);
        co_return;
    }
    // The last match wins: an image or a folder found by bundleFileKindOf overrides the judgement
    // by path. Left null, the path is refused with a warning and no tab is made.
    Task<bool> (ArtworkOpener::*open)(EditorSession&, QString) = nullptr;
    if (isLayeredArtworkPath(path)) open = &ArtworkOpener::openPsdDocument;
    if (kind == OpenedKind::image) open = &ArtworkOpener::loadPictureAsDocument;
    if (kind == OpenedKind::folder) open = &ArtworkOpener::importPngFolderInto;
    if (!open) {
        with_.status.show(documentMessages().notADocument(displayNameOf(path)), AppNoticeKind::warning);
        co_return;
    }
    const LoadAction load = [this, path, open](EditorSession& session) { return (with_.artwork.*open)(session, path); };
    co_await openArtwork(path, load);
}

/// Offers one autosave after the other until the user takes one. Those given up are only removed when the document is
/// open.
Task<> TabManager::openProject(QString path) {
    const WeakGuard alive = guard_.watch();
    const DocumentTabPtr open = co_await tabOf(path);
    if (!alive) co_return;
    // A project that is open already comes to the front instead of being loaded twice.
    if (open) co_return switchTo(indexOf(open));
    const std::vector<RecoveryCandidate> candidates = co_await runInBackground(findAutosaves, path);
    if (!alive) co_return;
    AutosaveFile recovery;
    std::vector<AutosaveFile> discarded;
    // With autosaves A, B and C, discarding A and restoring B loads B, marks A for removal and
    // leaves C unasked. An answer that is neither keeps the file and goes on to the next. Without
    // a restore, recovery goes to the loader as it was constructed.
    for (const RecoveryCandidate& candidate : candidates) {
        const QString name = displayNameOf(path);
        const RecoveryAnswer answer = co_await with_.dialogs.promptRecovery(name, candidate);
        if (!alive) co_return;
        if (answer == RecoveryAnswer::discard) discarded.push_back(candidate.file);
        if (answer != RecoveryAnswer::restore) continue;
        recovery = candidate.file;
        break;
    }
    const LoadAction load = [this, path, recovery](EditorSession& session) {
        return with_.loader.loadProject(session, path, recovery);
    };
    const QString label = documentMessages().loadingName(displayNameOf(path));
    const DocumentTabPtr tab = co_await openInTab(path, label, load);
    // A failed load keeps the discarded autosaves too.
    if (!tab) co_return;
    for (const AutosaveFile& autosave : discarded) co_await removeAutosave(autosave);
}

/// In a tab that has the path of a project already, that project begins with the artwork.
Task<> TabManager::openArtwork(QString path, LoadAction load) {
    const WeakGuard alive = guard_.watch();
    const QString label = documentMessages().importingName(displayNameOf(path));
    const DocumentTabPtr tab = co_await openInTab(path, label, load);
    // Without a project path the artwork stays unsaved in its tab. With one, as after
    // newProject(), it counts as modified and is written there at once.
    if (!alive || !tab || tab->files().path().isEmpty()) co_return;
    tab->files().markModified();
    const BundleSaveOptions options;
    co_await saveToPath(tab, tab->files().path(), options);
}

// The load action of newProject(): a failure is told and becomes false, upon which openInTab()
// gives up the tab that it added.
Task<bool> TabManager::beginProject(EditorSession& session, QString path) {
    const WeakGuard alive = guard_.watch();
    QString error;
    try {
        co_await with_.saver.saveEmptyProject(session, path);
        co_return true;
    } catch (...) {
        error = currentErrorText();
    }
    if (alive) tellNotSaved(error);
    co_return false;
}

/// Null when it wasn't opened, which was told.
Task<DocumentTabPtr> TabManager::openInTab(QString path, QString busyLabel, LoadAction load, bool needsNewTab) {
    const WeakGuard alive = guard_.watch();
    // The front tab is reused only if it is empty and loads nothing; otherwise a new one comes to
    // the front, and front() below is that one.
    const bool isNew = needsNewTab || !front()->isEmpty() || front()->editor.isLoading();
    if (isNew) {
        addTab();
        busyLabel = documentMessages().openingName(displayNameOf(path));
    }
    const DocumentTabPtr tab = front();
    const BusyTask busy(with_.tasks, busyLabel);
    // untilReady() makes a save or an export wait while this is set.
    tab->isOpening = true;
    const bool isLoaded = co_await load(tab->editor);
    tab->isOpening = false;
    // The tab may have been closed during the load; the shared pointer keeps it alive, but it is
    // no longer in the list.
    if (!alive || indexOf(tab) < 0) co_return DocumentTabPtr();
    if (!isLoaded) {
        if (isNew && tabs_.size() > 1) removeTab(tab);  // the others may have been closed meanwhile
        co_return DocumentTabPtr();
    }
    // Sets the title first, so that listeners find it.
    recordRecent(*tab);
    notifyListeners();
    co_return tab;
}

}  // namespace quillo
