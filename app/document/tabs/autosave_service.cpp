/*
 * Writes autosaves on a timer whose interval follows the preferences. Each tick spawns runOnce(),
 * which walks the open documents in turn: it reports a changed one that has no project path, then
 * lets autosaveIfNeeded() decide and write. Since every wait can outlive the service or a
 * document, both are watched by guards that are checked before members are used again.
 */
#include "app/document/tabs/autosave_service.h"

#include <algorithm>

#include "app/base/guarded.h"
#include "app/document/model/document_state.h"
#include "app/document/project/document_file_state.h"
#include "app/document/saving/project_saver.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/editor_session.h"
#include "app/settings/database/preferences_store.h"

namespace quillo {

namespace {

bool canAutosave(EditorSession& session) {
    DocumentState& document = session.context().document;
    const bool isBusy =
        !document.layers.document() || session.isLoading() || document.part<CanvasGesture>().active.value();
    return !document.part<DocumentFileState>().path().isEmpty() && !isBusy;
}

Task<> run(AutosaveService& service) { co_await service.runOnce(); }

}  // namespace

AutosaveService::AutosaveService(Inputs inputs)
    : inputs_(std::move(inputs)), timer_("AutosaveService", [this] { spawn(run(*this), "AutosaveService"); }) {}

void AutosaveService::start() {
    settings_ = inputs_.preferences.listen([this] { schedule(); });
    schedule();
}

void AutosaveService::schedule() {
    const PreferencesStore& preferences = inputs_.preferences;
    const int minutes =
        preferences.read(preferences::kAutosaveEnabled) ? preferences.read(preferences::kAutosaveMinutes) : 0;
    // Preferences unrelated to autosave also end up here; an equal interval leaves the running
    // timer alone. Going from 5 minutes to disabled gives 0 and stops it.
    if (std::exchange(minutes_, minutes) == minutes) return;
    if (minutes > 0) {
        timer_.start(std::chrono::minutes(minutes));
    } else {
        timer_.stop();
    }
}

Task<int> AutosaveService::runOnce() {
    // A tick that arrives while a slow run is still writing gives 0 instead of starting a second
    // one.
    if (isRunning_ || (inputs_.isPaused && inputs_.isPaused())) co_return 0;
    const WeakGuard alive = guard_.watch();
    isRunning_ = true;
    std::vector<std::pair<EditorSession*, WeakGuard>> sessions;
    for (EditorSession* session : inputs_.sessions()) sessions.emplace_back(session, session->watch());
    int written = 0;
    for (const auto& [session, isOpen] : sessions) {
        if (!isOpen) continue;
        tellPassedOver(*session);
        if (co_await autosaveIfNeeded(*session)) ++written;
        if (!alive) co_return written;
    }
    isRunning_ = false;
    co_return written;
}

void AutosaveService::tellPassedOver(EditorSession& session) {
    DocumentState& document = session.context().document;
    const auto& files = document.part<DocumentFileState>();
    if (!document.layers.document() || session.isLoading() || !files.path().isEmpty() || !files.isModified()) return;
    // Drops the guards of documents that are gone, so the list holds only living ones.
    std::erase_if(passedOver_, std::logical_not<>());
    if (!inputs_.tellPassedOver || std::ranges::find(passedOver_, files.watch()) != passedOver_.end()) return;
    passedOver_.push_back(files.watch());
    inputs_.tellPassedOver(files.artworkPath);
}

Task<bool> AutosaveService::autosaveIfNeeded(EditorSession& session) {
    const WeakGuard alive = guard_.watch(), isOpen = session.watch();
    bool isWritten = false;
    QString error;
    try {
        const bool isDue = co_await session.context().document.part<DocumentFileState>().needsAutosave();
        // The answer may have taken a while, so loading and gestures are judged only now, and the
        // guards come first because canAutosave() uses the session.
        if (!alive || !isOpen || !isDue || !canAutosave(session)) co_return false;
        isWritten = co_await inputs_.saver.autosaveDocument(session);
    } catch (...) {
        logCurrentError("AutosaveService");
        error = currentErrorText();
    }
    if (!alive || !isOpen) co_return isWritten;
    const QString project = session.context().document.part<DocumentFileState>().path();
    if (error.isEmpty()) failing_.erase(project);
    else if (failing_.insert(project).second && inputs_.tellFailure) inputs_.tellFailure(error);
    co_return isWritten;
}

}  // namespace quillo
