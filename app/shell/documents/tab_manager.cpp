/*
 * Keeps the open documents as a list of shared tabs with one in front, and settles what is unsaved
 * before one tab or all are closed. Tabs come through addTab() and go through removeTab(); both
 * end in bringToFront(), which sets the active editor and tells the listeners. Closing runs
 * through settleChanges(), which asks tab by tab and saves through saveTab(). The list can change
 * during a wait, so the guard and indexOf() are asked again after it. Until end() at least one tab
 * is there, which the steps to the next tab rely on.
 */
#include "app/shell/documents/tab_manager.h"

#include <algorithm>
#include <map>

#include <QCoroTimer>
#include <QScopeGuard>

#include "app/base/background.h"
#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/file_names.h"
#include "app/document/saving/project_saver.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/notice_centre.h"
#include "app/rig/mesh/mesh_notices.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/link/tracker_service.h"
#include "platform/memory/system_memory.h"

namespace quillo {

namespace {

/// Panels may show the document a moment longer.
Task<> giveBackMemoryOf(std::weak_ptr<DocumentTab> closed) {
    while (!closed.expired()) co_await QCoro::sleepFor(std::chrono::milliseconds(100));
    // Runs once the last owner has let go; the weak pointer makes sure that this wait isn't itself
    // an owner.
    co_await runInBackground(platform::giveBackFreeMemory);
}

}  // namespace

TabManager::TabManager(const Inputs& inputs)
    : with_(inputs),
      recentProjects_(inputs.database),
      autosaves_({.saver = inputs.saver,
                  .preferences = inputs.preferences,
                  .sessions = [this] { return sessions(); },
                  .isPaused = [&tasks = inputs.tasks] { return !tasks.tasks().empty(); },
                  .tellFailure =
                      [&notices = inputs.notices](const QString& error) {
                          notices.showNotice({.message = documentMessages().autosaveFailedError(error), .level = AppNoticeKind::warning});
                      },
                  .tellPassedOver =
                      [&notices = inputs.notices](const QString& artwork) {
                          const QString name = displayNameOf(artwork);
                          notices.showNotice({.message = documentMessages().nameIsKeptFromTheFirstSaveOn(name)});
                      }}),
      resolutions_(
          {.loader = inputs.loader, .preferences = inputs.preferences, .sessions = [this] { return sessions(); }}) {
    // There is a front tab from the start; the callbacks above ask for sessions() when they run,
    // so they see later tabs too.
    addTab();
}

TabManager::~TabManager() { end(); }

void TabManager::end() {
    for (const DocumentTabPtr& tab : tabs_) tab->editor.dispose();  // also of tabs that something still waits with
    tabs_.clear();
}

// ---- Tabs ----

std::vector<EditorSession*> TabManager::sessions() const {
    std::vector<EditorSession*> sessions;
    for (const DocumentTabPtr& tab : tabs_) sessions.push_back(&tab->editor);
    return sessions;
}

// Gives -1 for a tab that was closed, which is how code finds out after a wait.
int TabManager::indexOf(const DocumentTabPtr& tab) const {
    const auto found = std::find(tabs_.begin(), tabs_.end(), tab);
    return found == tabs_.end() ? -1 : int(found - tabs_.begin());
}

Task<DocumentTabPtr> TabManager::tabOf(QString projectPath) const {
    const WeakGuard alive = guard_.watch();
    const QString place = co_await findPlace(projectPath);
    if (!alive) co_return DocumentTabPtr();
    const auto found = std::ranges::find_if(tabs_, [&](const DocumentTabPtr& tab) {
        return tab->files().path() == projectPath || tab->files().place == place;
    });
    co_return found == tabs_.end() ? DocumentTabPtr() : DocumentTabPtr(*found);
}

void TabManager::switchTo(int index) {
    // Takes the -1 of indexOf() as no change, so callers needn't check for a closed tab.
    if (index == current_ || index < 0 || index >= int(tabs_.size())) return;
    bringToFront(index);
}

Task<> TabManager::showNext() {
    // With three tabs and the last in front, (2 + 1) % 3 is 0, the first.
    switchTo((current_ + 1) % int(tabs_.size()));
    co_return;
}

Task<> TabManager::showPrevious() {
    // Adding the size keeps the sum from going below zero: with three tabs, (0 + 3 - 1) % 3 is 2,
    // while -1 % 3 would be -1.
    switchTo((current_ + int(tabs_.size()) - 1) % int(tabs_.size()));
    co_return;
}

// Tells the listeners even if the index is the same, as removeTab() needs when another document
// moves into that place.
void TabManager::bringToFront(int index) {
    current_ = index;
    for (const DocumentTabPtr& tab : tabs_) tab->editor.setActive(tab == front());
    notifyListeners();
}

void TabManager::addTab() {
    auto tab = std::make_shared<DocumentTab>(with_.session);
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
    // Closing the front tab shows its left neighbour, or the new first one: of A, B and C with B
    // in front, closing B gives 0, which is A. If another was in front it is looked up again,
    // since the erase may have moved it: when A closes, C goes from 2 to 1.
    current_ = shown == tab ? std::max(index - 1, 0) : indexOf(shown);
    // The tab has left the list, so bringToFront() doesn't reach it any more.
    tab->editor.setActive(false);
    bringToFront(current_);
    tab->editor.dispose();
    spawn(giveBackMemoryOf(tab), "TabManager: memory");
}

void TabManager::recordRecent(DocumentTab& tab) {
    tab.title = tab.sourcePath().isEmpty() ? QString() : tab.name();
    const DocumentFileState& files = tab.files();
    if (files.path().isEmpty()) return;
    try {
        // An error here is only logged, so it can't make an opened or saved document look failed.
        recentProjects_.upsertRecentProject(tab.title, files.path(), files.projectId);
    } catch (...) {
        logLine("TabManager", QStringLiteral("recent projects not recorded (%1)").arg(currentErrorText()));
    }
}

// ---- Closing ----

bool TabManager::isRecordedInto(DocumentTab& tab) const {
    return with_.recorder && with_.recorder->recordsInto(tab.editor.context().document.part<MocapLibrary>());
}

/// Waits for the runtime models that are being made of one tab, or of all. False when one failed, which was told.
Task<bool> TabManager::finishModels(DocumentTabPtr only) {
    const WeakGuard alive = guard_.watch();
    const auto sumOf = [&](int DocumentTab::*count) {
        int sum = 0;
        for (const DocumentTabPtr& tab : tabs_)
            if (!only || tab == only) sum += (*tab).*count;
        return sum;
    };
    // Failures from before this call don't count. With one on the tab already and another during
    // the wait, 2 differs from 1 and the answer is false.
    const int failed = sumOf(&DocumentTab::failedModels);
    while (sumOf(&DocumentTab::models) > 0) {
        co_await QCoro::sleepFor(std::chrono::milliseconds(20));
        if (!alive) co_return false;
    }
    co_return sumOf(&DocumentTab::failedModels) == failed;
}

/// What was saved in a file that is gone is nowhere else: its document counts as changed.
Task<> TabManager::noticeLostFiles(DocumentTabPtr only) {
    // Collected first, since tabs_ may change during a wait and break a loop over it. The pairs
    // keep their tabs alive.
    std::vector<std::pair<DocumentTabPtr, Task<bool>>> answers;
    for (const DocumentTabPtr& tab : tabs_) {
        const DocumentFileState& files = tab->files();
        const bool isSaved = !tab->isEmpty() && !files.path().isEmpty() && !files.isModified();
        if (isSaved && (!only || tab == only)) answers.emplace_back(tab, files.isFileAsKnown());
    }
    for (auto& [tab, answer] : answers) {
        const bool isThere = co_await answer;
        if (!isThere) tab->files().markModified();
    }
}

/// Asks about every change of one tab, or of all; also about those made while it asks and saves. Then forgets what the
/// user gave up. False when the user wants to stay, or is being asked already.
Task<bool> TabManager::settleChanges(DocumentTabPtr only) {
    // Stands before the scope guard, so that a second call returns without resetting the flag of
    // the first.
    if (std::exchange(isSettling_, true)) co_return false;
    const WeakGuard alive = guard_.watch();
    const auto end = qScopeGuard([&] {
        if (alive) isSettling_ = false;
    });
    with_.takeTypedText();
    for (const DocumentTabPtr& tab : tabs_)
        if (!only || tab == only) tab->editor.context().commands.commitOpenEdits();
    std::map<DocumentTabPtr, qint64> discarded;  // the edits that the tab had then
    // A discard holds for the edits counted at that time: given up at 12, the tab is settled until
    // the count is 13, and then it is asked about again.
    const auto isSettled = [&](const DocumentTabPtr& tab) {
        const DocumentFileState& files = tab->files();
        if ((only && tab != only) || tab->isEmpty()) return true;
        if (!files.isModified() && !tab->draftingTool() && !isRecordedInto(*tab)) return true;
        const auto found = discarded.find(tab);
        return found != discarded.end() && found->second == files.edits();
    };
    for (;;) {
        // Each round begins anew, since writes, exports and edits may have come while the last
        // question stood. The loop ends when a whole round finds no unsettled tab.
        co_await with_.saver.finishWrites();
        if (!alive) co_return false;
        const bool areModelsDone = co_await finishModels(only);
        if (!alive || !areModelsDone) co_return false;
        co_await noticeLostFiles(only);
        if (!alive) co_return false;
        auto changed = std::ranges::find_if(
            tabs_, [&](const DocumentTabPtr& tab) { return !isSettled(tab) && !isRecordedInto(*tab); });
        // Last the one whose answer ends its recording.
        if (changed == tabs_.end()) changed = std::ranges::find_if_not(tabs_, isSettled);
        if (changed == tabs_.end()) break;
        const DocumentTabPtr tab = *changed;
        co_await autosaves_.autosaveIfNeeded(tab->editor);  // whatever happens while the question stands
        if (!alive) co_return false;
        switchTo(indexOf(tab));
        const QString name = tab->name();
        const UnsavedAnswer answer = co_await with_.dialogs.askUnsaved(name);
        if (!alive || answer == UnsavedAnswer::cancel) co_return false;
        if (answer == UnsavedAnswer::discard) {
            discarded[tab] = tab->files().edits();
        } else {
            if (CanvasTool* const tool = tab->draftingTool()) co_await tool->commitDraft();
            if (!alive || indexOf(tab) < 0) co_return false;
            // Makes saveToPath() end a recording into this tab and save its take.
            tab->isClosing = true;
            const BundleSaveOptions options;
            const bool isSaved = co_await saveTab(tab, options);
            tab->isClosing = false;
            if (!alive || !isSaved) co_return false;
        }
    }
    // Reached after the last question, so cancelling at a later tab leaves the recordings and
    // autosaves of those given up before.
    for (const auto& [tab, edits] : discarded) {
        if (isRecordedInto(*tab)) with_.recorder->dropRecording();
        if (tab->files().isModified()) co_await removeAutosave(std::exchange(tab->files().autosave, {}));
        if (!alive) co_return false;
    }
    co_return true;
}

Task<bool> TabManager::closeTab(int index) {
    if (tabs_.size() < 2 || index < 0 || index >= int(tabs_.size())) co_return false;
    const DocumentTabPtr tab = tabs_[std::size_t(index)];
    const DocumentTabPtr shown = front();
    const bool isSettled = co_await settleChanges(tab);
    // The answer may have taken long: the tab may be gone by now, or be the last one left.
    if (!isSettled || indexOf(tab) < 0 || tabs_.size() < 2) co_return false;
    switchTo(indexOf(shown));  // the question had brought its document to the front
    removeTab(tab);
    co_return true;
}

Task<> TabManager::closeCurrent() { co_await closeTab(current_); }

Task<bool> TabManager::prepareToClose() {
    // A null pointer stands for all tabs.
    const DocumentTabPtr all;
    co_return co_await settleChanges(all);
}

}  // namespace quillo
