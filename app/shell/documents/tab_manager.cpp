#include "app/shell/documents/tab_manager.h"

#include <algorithm>

#include <QFileInfo>
#include <QScopeGuard>

#include "app/base/background.h"
#include "app/base/files.h"
#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/document/open/artwork_opener.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/file_names.h"
#include "app/document/saving/project_loader.h"
#include "app/document/saving/project_saver.h"
#include "app/document/tabs/file_kinds.h"
#include "app/l10n/app_localizations.h"
#include "app/notices/status_line.h"

namespace quillo {

namespace {

DocumentFileState& filesOf(DocumentTab& tab) { return tab.editor.context().document.part<DocumentFileState>(); }
bool isEmpty(DocumentTab& tab) { return !tab.editor.context().document.layers.document(); }

/// What the document's name and folder come from; empty for one without a file.
QString sourcePathOf(DocumentTab& tab) {
    const DocumentFileState& files = filesOf(tab);
    return files.path().isEmpty() ? files.artworkPath : files.path();
}

QString nameOf(DocumentTab& tab) {
    const QString source = sourcePathOf(tab);
    return source.isEmpty() ? currentMessages().untitled() : displayNameOf(source);
}

/// For changes that the user gave up.
void forgetAutosave(DocumentTab& tab) {
    const DocumentFileState& files = filesOf(tab);
    if (!files.path().isEmpty() && files.isModified()) deleteFileQuietly(autosavePathOf(files.path()));
}

QString folderOf(const QString& path) { return path.isEmpty() ? QString() : QFileInfo(path).absolutePath(); }

}  // namespace

TabManager::TabManager(const Inputs& inputs)
    : with_(inputs),
      recentProjects_(inputs.database),
      autosaves_({.saver = inputs.saver,
                  .preferences = inputs.preferences,
                  .sessions =
                      [this] {
                          std::vector<EditorSession*> sessions;
                          for (const DocumentTabPtr& tab : tabs_) sessions.push_back(&tab->editor);
                          return sessions;
                      },
                  .isPaused = [this] { return isOpening_; }}) {
    addTab();
}

TabManager::~TabManager() {
    for (const DocumentTabPtr& tab : tabs_) tab->editor.dispose();  // also of tabs that something still waits with
}

// ---- Tabs ----

int TabManager::indexOf(const DocumentTabPtr& tab) const {
    const auto found = std::find(tabs_.begin(), tabs_.end(), tab);
    return found == tabs_.end() ? -1 : int(found - tabs_.begin());
}

void TabManager::switchTo(int index) {
    if (index == current_ || index < 0 || index >= int(tabs_.size())) return;
    bringToFront(index);
}

void TabManager::bringToFront(int index) {
    current_ = index;
    for (const DocumentTabPtr& tab : tabs_) tab->editor.setActive(tab == tabs_[std::size_t(index)]);
    notifyListeners();
}

void TabManager::addTab() {
    auto tab = std::make_shared<DocumentTab>(with_.session);
    tab->title = currentMessages().untitled();
    tabs_.push_back(std::move(tab));
    bringToFront(int(tabs_.size()) - 1);
}

/// The session ends when nobody shows it any more.
void TabManager::removeTab(const DocumentTabPtr& removed, int next) {
    const DocumentTabPtr tab = removed;
    tabs_.erase(std::find(tabs_.begin(), tabs_.end(), tab));
    tab->editor.setActive(false);
    bringToFront(std::clamp(next, 0, int(tabs_.size()) - 1));
    tab->editor.dispose();
}

void TabManager::recordRecent(DocumentTab& tab) {
    tab.title = nameOf(tab);
    const DocumentFileState& files = filesOf(tab);
    if (files.path().isEmpty()) return;
    try {
        recentProjects_.upsertRecentProject(tab.title, files.path(), files.projectId);
    } catch (...) {
        logLine("TabManager", QStringLiteral("recent projects not recorded (%1)").arg(currentErrorText()));
    }
}

// ---- Opening ----

/// Paths that come while others are being opened wait for their turn.
Task<> TabManager::openPaths(QStringList paths) {
    waiting_ += paths;
    if (std::exchange(isOpening_, true)) co_return;
    const WeakGuard alive = guard_.watch();
    while (!waiting_.isEmpty()) {
        const QString path = waiting_.takeFirst();
        try {
            co_await openPath(path);
        } catch (...) {
            logCurrentError("TabManager: openPath");
        }
        if (!alive) co_return;
    }
    isOpening_ = false;
}

Task<> TabManager::openProjects() {
    const WeakGuard alive = guard_.watch();
    const QStringList paths = co_await with_.dialogs.pickProjects();
    if (alive && !paths.isEmpty()) co_await openPaths(paths);
}

Task<> TabManager::openPath(QString path) {
    const LoadAction importFolder = [this, path](EditorSession& session) {
        return with_.artwork.importPngFolderInto(session, path);
    };
    switch (bundleFileKindOf(path)) {
        case BundleFileKind::project: co_await openProject(path); break;
        case BundleFileKind::psd: co_await importPsdAsProject(path); break;
        case BundleFileKind::folder: co_await openInTab(importFolder); break;
        default:
            if (isLayeredArtworkPath(path)) {
                co_await importPsdAsProject(path);
            } else {
                with_.status.show(QStringLiteral("Cannot open %1: not a project, PSD, picture or folder of PNGs")
                                      .arg(displayNameOf(path)),
                                  NoticeLevel::warning);
            }
    }
}

/// The autosave is only removed when the user gave it up and the project itself is open.
Task<> TabManager::openProject(QString path) {
    for (const DocumentTabPtr& tab : tabs_)  // twice open, one would be saved over the other
        if (QFileInfo(filesOf(*tab).path()) == QFileInfo(path) && !isEmpty(*tab)) co_return switchTo(indexOf(tab));

    const WeakGuard alive = guard_.watch();
    const std::optional<RecoveryCandidate> candidate = co_await findAutosave(path);
    if (!alive) co_return;
    RecoveryAnswer answer = RecoveryAnswer::later;
    if (candidate) {
        const QString name = displayNameOf(path);
        answer = co_await with_.dialogs.promptRecovery(name, *candidate);
        if (!alive) co_return;
    }
    const QString recovery = answer == RecoveryAnswer::restore ? candidate->path : QString();
    const LoadAction load = [this, path, recovery](EditorSession& session) {
        return with_.loader.loadProject(session, path, recovery);
    };
    const bool isLoaded = co_await openInTab(load);
    if (isLoaded && answer == RecoveryAnswer::discard) deleteFileQuietly(candidate->path);
}

/// An empty tab may have the path of a project that begins with this artwork.
Task<> TabManager::importPsdAsProject(QString path) {
    const WeakGuard alive = guard_.watch();
    const QString projectPath =
        isEmpty(*tabs_[std::size_t(current_)]) ? filesOf(*tabs_[std::size_t(current_)]).path() : QString();
    const LoadAction load = [this, path](EditorSession& session) {
        return with_.artwork.openPsdDocument(session, path);
    };
    const bool isLoaded = co_await openInTab(load);
    if (!alive || !isLoaded || projectPath.isEmpty()) co_return;
    const DocumentTabPtr tab = tabs_[std::size_t(current_)];
    const BundleSaveOptions options;
    if (filesOf(*tab).path() == projectPath) co_await saveToPath(tab, projectPath, options);
}

Task<bool> TabManager::openInTab(LoadAction load) {
    const WeakGuard alive = guard_.watch();
    const bool isNew = !isEmpty(*tabs_[std::size_t(current_)]) || current()->isLoading();
    if (isNew) addTab();
    const DocumentTabPtr tab = tabs_[std::size_t(current_)];
    const bool isLoaded = co_await load(tab->editor);
    if (!alive || indexOf(tab) < 0) co_return false;
    if (!isLoaded && isNew) {
        removeTab(tab, int(tabs_.size()));
        co_return false;
    }
    if (isLoaded) recordRecent(*tab);
    notifyListeners();
    co_return isLoaded;
}

// ---- Saving ----

Task<> TabManager::save() {
    const DocumentTabPtr tab = tabs_[std::size_t(current_)];
    co_await saveTab(tab);
}

Task<> TabManager::saveAs() {
    const DocumentTabPtr tab = tabs_[std::size_t(current_)];
    if (isEmpty(*tab) || tab->editor.isLoading()) co_return;
    const std::optional<BundleSaveOptions> options = co_await with_.dialogs.askSaveOptions();
    if (options) co_await saveDocumentAs(tab, *options);
}

Task<bool> TabManager::saveTab(DocumentTabPtr tab) {
    if (isEmpty(*tab) || tab->editor.isLoading()) co_return false;
    const QString path = filesOf(*tab).path();
    const BundleSaveOptions options;
    if (path.isEmpty()) co_return co_await saveDocumentAs(tab, options);
    co_return co_await saveToPath(tab, path, options);
}

Task<bool> TabManager::saveDocumentAs(DocumentTabPtr tab, BundleSaveOptions options) {
    const WeakGuard alive = tab->editor.watch();
    const QString source = sourcePathOf(*tab);
    const SaveFileSuggestion suggestion{.title = currentMessages().saveProject(),
                                        .folder = folderOf(source),
                                        .name = projectFileNameFor(source.isEmpty() ? nameOf(*tab) : source),
                                        .extension = QStringLiteral("qilproject")};
    const QString path = co_await with_.dialogs.pickSaveFile(suggestion);
    if (!alive || path.isEmpty()) co_return false;
    co_return co_await saveToPath(tab, path, options);
}

Task<bool> TabManager::saveToPath(DocumentTabPtr tab, QString path, BundleSaveOptions options) {
    const WeakGuard alive = guard_.watch();
    QString error;
    try {
        co_await with_.saver.saveDocumentToPath(tab->editor, path, options);
    } catch (...) {
        error = currentErrorText();
    }
    if (!alive) co_return error.isEmpty();
    if (!error.isEmpty()) {
        with_.status.show(currentMessages().couldNotSaveError(error), NoticeLevel::warning);
        co_return false;
    }
    for (const DocumentTabPtr& open : tabs_) recordRecent(*open);
    notifyListeners();
    co_return true;
}

// ---- Closing ----

Task<UnsavedAnswer> TabManager::askBeforeClosing(DocumentTabPtr tab) {
    const WeakGuard alive = guard_.watch();
    const QString name = nameOf(*tab);
    for (;;) {  // again for edits that were made while the file was written
        co_await with_.saver.finishWrites();
        if (!alive || isEmpty(*tab) || !filesOf(*tab).isModified()) co_return UnsavedAnswer::discard;
        co_await autosaves_.autosaveIfNeeded(tab->editor);  // whatever happens while the question stands
        if (!alive) co_return UnsavedAnswer::cancel;
        switchTo(indexOf(tab));
        const UnsavedAnswer answer = co_await with_.dialogs.askUnsaved(name);
        if (!alive || answer != UnsavedAnswer::save) co_return answer;
        const bool isSaved = co_await saveTab(tab);
        if (!isSaved) co_return UnsavedAnswer::cancel;
    }
}

Task<bool> TabManager::closeTab(int index) {
    if (tabs_.size() < 2 || index < 0 || index >= int(tabs_.size()) || std::exchange(isClosing_, true)) co_return false;
    const WeakGuard alive = guard_.watch();
    const auto end = qScopeGuard([&] {
        if (alive) isClosing_ = false;
    });
    const DocumentTabPtr tab = tabs_[std::size_t(index)];
    const DocumentTabPtr front = tabs_[std::size_t(current_)];
    const UnsavedAnswer answer = co_await askBeforeClosing(tab);
    if (!alive) co_return false;
    index = indexOf(tab);
    if (answer == UnsavedAnswer::cancel || index < 0 || tabs_.size() < 2) co_return false;
    forgetAutosave(*tab);
    const int shown = front == tab ? -1 : indexOf(front);
    const int next = shown < 0 ? index - 1 : shown - (index < shown ? 1 : 0);
    removeTab(tab, next);
    co_return true;
}

/// Nothing is given up before every question is answered.
Task<bool> TabManager::prepareToClose() {
    if (std::exchange(isClosing_, true)) co_return false;
    const WeakGuard alive = guard_.watch();
    const auto end = qScopeGuard([&] {
        if (alive) isClosing_ = false;
    });
    const std::vector<DocumentTabPtr> tabs = tabs_;
    for (const DocumentTabPtr& tab : tabs) {
        const UnsavedAnswer answer = co_await askBeforeClosing(tab);
        if (!alive || answer == UnsavedAnswer::cancel) co_return false;
    }
    for (const DocumentTabPtr& tab : tabs) forgetAutosave(*tab);
    co_return true;
}

// ---- Runtime export ----

Task<bool> TabManager::exportRuntime() {
    const DocumentTabPtr tab = tabs_[std::size_t(current_)];
    if (isEmpty(*tab) || tab->editor.isLoading()) co_return false;
    const WeakGuard alive = tab->editor.watch();
    const QString source = sourcePathOf(*tab);
    const SaveFileSuggestion suggestion{.title = currentMessages().exportRuntimeTitle(),
                                        .folder = folderOf(source),
                                        .name = runtimeFileNameFor(source.isEmpty() ? nameOf(*tab) : source),
                                        .extension = QStringLiteral("qilruntime")};
    const QString path = co_await with_.dialogs.pickSaveFile(suggestion);
    if (!alive || path.isEmpty()) co_return false;
    QString error;
    try {
        const std::optional<QByteArray> model = co_await tab->editor.models().buildExport();
        if (!alive || !model) co_return false;
        co_await runInBackground(writeFileReplacing, path, *model);
    } catch (...) {
        error = currentErrorText();
    }
    if (!alive) co_return error.isEmpty();
    if (!error.isEmpty()) {
        reportLoadRefused(with_.notices, error);
        co_return false;
    }
    const Notice notice{.message = QStringLiteral("Runtime exported: %1").arg(path),
                        .key = QStringLiteral("runtime-export")};
    if (with_.notices) with_.notices->showNotice(notice);
    co_return true;
}

}  // namespace quillo
