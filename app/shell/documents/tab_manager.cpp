#include "app/shell/documents/tab_manager.h"

#include <algorithm>

#include <QFileInfo>
#include <QScopeGuard>

#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/file_names.h"
#include "app/document/saving/project_saver.h"
#include "app/l10n/app_localizations.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/notice_centre.h"
#include "app/rig/mesh/mesh_notices.h"

namespace quillo {

TabManager::TabManager(const Inputs& inputs)
    : with_(inputs),
      recentProjects_(inputs.database),
      autosaves_({.saver = inputs.saver,
                  .preferences = inputs.preferences,
                  .sessions = [this] { return sessions(); },
                  .isPaused = [&tasks = inputs.tasks] { return !tasks.tasks().empty(); }}),
      resolutions_(
          {.loader = inputs.loader, .preferences = inputs.preferences, .sessions = [this] { return sessions(); }}) {
    addTab();
}

TabManager::~TabManager() {
    for (const DocumentTabPtr& tab : tabs_) tab->editor.dispose();  // also of tabs that something still waits with
}

// ---- Tabs ----

std::vector<EditorSession*> TabManager::sessions() const {
    std::vector<EditorSession*> sessions;
    for (const DocumentTabPtr& tab : tabs_) sessions.push_back(&tab->editor);
    return sessions;
}

int TabManager::indexOf(const DocumentTabPtr& tab) const {
    const auto found = std::find(tabs_.begin(), tabs_.end(), tab);
    return found == tabs_.end() ? -1 : int(found - tabs_.begin());
}

DocumentTabPtr TabManager::tabOf(const QString& projectPath) const {
    const QFileInfo project(projectPath);
    const auto found = std::find_if(tabs_.begin(), tabs_.end(), [&](const DocumentTabPtr& tab) {
        return !tab->files().path().isEmpty() && QFileInfo(tab->files().path()) == project;
    });
    return found == tabs_.end() ? nullptr : *found;
}

void TabManager::switchTo(int index) {
    if (index == current_ || index < 0 || index >= int(tabs_.size())) return;
    bringToFront(index);
}

Task<> TabManager::showNext() {
    switchTo((current_ + 1) % int(tabs_.size()));
    co_return;
}

Task<> TabManager::showPrevious() {
    switchTo((current_ + int(tabs_.size()) - 1) % int(tabs_.size()));
    co_return;
}

void TabManager::bringToFront(int index) {
    current_ = index;
    for (const DocumentTabPtr& tab : tabs_) tab->editor.setActive(tab == front());
    notifyListeners();
}

void TabManager::addTab() {
    auto tab = std::make_shared<DocumentTab>(with_.session);
    tab->title = currentMessages().untitled();
    tab->meshWarnings = tab->editor.context().document.part<MeshNotices>().warning.listen(
        [this](const QString& text) { reportLoadRefused(&with_.notices, text); });
    tabs_.push_back(std::move(tab));
    bringToFront(int(tabs_.size()) - 1);
}

/// The session ends when nobody shows it any more.
void TabManager::removeTab(DocumentTabPtr tab) {
    const DocumentTabPtr shown = front();
    const int index = indexOf(tab);
    tabs_.erase(tabs_.begin() + index);
    tab->editor.setActive(false);
    bringToFront(shown == tab ? std::max(index - 1, 0) : indexOf(shown));
    tab->editor.dispose();
}

void TabManager::recordRecent(DocumentTab& tab) {
    tab.title = tab.name();
    const DocumentFileState& files = tab.files();
    if (files.path().isEmpty()) return;
    try {
        recentProjects_.upsertRecentProject(tab.title, files.path(), files.projectId);
    } catch (...) {
        logLine("TabManager", QStringLiteral("recent projects not recorded (%1)").arg(currentErrorText()));
    }
}

// ---- Closing ----

Task<UnsavedAnswer> TabManager::askBeforeClosing(DocumentTabPtr tab) {
    const WeakGuard alive = guard_.watch();
    const QString name = tab->name();
    for (;;) {  // again for edits that were made while the file was written
        co_await with_.saver.finishWrites();
        if (!alive || tab->isEmpty() || !tab->files().isModified()) co_return UnsavedAnswer::discard;
        co_await autosaves_.autosaveIfNeeded(tab->editor);  // whatever happens while the question stands
        if (!alive) co_return UnsavedAnswer::cancel;
        switchTo(indexOf(tab));
        const UnsavedAnswer answer = co_await with_.dialogs.askUnsaved(name);
        if (!alive || answer != UnsavedAnswer::save) co_return answer;
        const bool isSaved = co_await saveTab(tab);
        if (!isSaved) co_return UnsavedAnswer::cancel;
    }
}

/// For changes that the user gave up. An autosave under way would else come back after its removal.
Task<> TabManager::forgetAutosaves(std::vector<DocumentTabPtr> tabs) {
    const WeakGuard alive = guard_.watch();
    co_await with_.saver.finishWrites();
    if (!alive) co_return;
    for (const DocumentTabPtr& tab : tabs) {
        const DocumentFileState& files = tab->files();
        if (!files.path().isEmpty() && files.isModified()) deleteFileQuietly(autosavePathOf(files.path()));
    }
}

Task<bool> TabManager::closeTab(int index) {
    if (tabs_.size() < 2 || index < 0 || index >= int(tabs_.size()) || std::exchange(isClosing_, true)) co_return false;
    const WeakGuard alive = guard_.watch();
    const auto end = qScopeGuard([&] {
        if (alive) isClosing_ = false;
    });
    const DocumentTabPtr tab = tabs_[std::size_t(index)];
    const DocumentTabPtr shown = front();
    const UnsavedAnswer answer = co_await askBeforeClosing(tab);
    if (!alive || answer == UnsavedAnswer::cancel) co_return false;
    const std::vector<DocumentTabPtr> closed{tab};
    co_await forgetAutosaves(closed);
    if (!alive || indexOf(tab) < 0 || tabs_.size() < 2) co_return false;
    switchTo(indexOf(shown));  // the question had brought its document to the front
    removeTab(tab);
    co_return true;
}

Task<> TabManager::closeCurrent() { co_await closeTab(current_); }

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
    co_await forgetAutosaves(tabs);
    co_return bool(alive);
}

}  // namespace quillo
