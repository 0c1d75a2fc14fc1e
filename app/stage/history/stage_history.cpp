/*
 * Keeps one list of steps for undo and one for redo, fed from two sides. Changes of the scene or
 * the stage service only start a timer, and settle() later compares the present state with last_
 * and records the difference as one step. Document commands are recorded at once by onCommands(),
 * which settles first so that a pending stage change keeps its earlier place. undo() and redo()
 * settle too, then let runNewest() carry steps from one list to the other through run(). While a
 * step runs, isRunning_ and skipChanges() keep its own effects from being recorded as new edits.
 */
#include "app/stage/history/stage_history.h"

#include <algorithm>

#include <QGuiApplication>
#include <QScopedValueRollback>

#include "app/document/commands/command_stack.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/editor_session.h"
#include "app/stage/service/stage_service.h"

namespace quillo {

namespace {

constexpr std::chrono::milliseconds kRest{250};

bool isIn(const StageArrangement& all, const StageArrangement::Item& item) {
    return std::ranges::any_of(all.items, [&](const auto& each) { return each.isSameAs(item); });
}

void passOverGone(StageArrangement& all) {
    std::erase_if(all.items, [](const auto& item) { return !item.open; });
}

/// What comes or goes by itself, such as the rig of a closed document or a guest, is no edit.
void passOverComings(StageArrangement& before, const StageArrangement& now) {
    // An item whose document has closed leaves the old arrangement as well, so the closing is no
    // difference. One that is still open but missing from the present stage stays, and so counts
    // as removed by an edit.
    passOverGone(before);
    // To an empty stage the document in front comes with the first guest.
    const bool isFirst = before.items.empty() && std::ranges::any_of(now.items, &StageArrangement::Item::model);
    // Going upwards, each newcomer gets the index it has now, or the end when that is too far: [A]
    // against [A, G, H] grows to [A, G, H]. An item with a session stays a difference unless
    // isFirst holds, so its coming can be undone.
    for (std::size_t i = 0; i < now.items.size(); ++i)
        if (const auto& item = now.items[i]; (isFirst || !item.session) && !isIn(before, item))
            before.items.insert(before.items.begin() + std::ptrdiff_t(std::min(i, before.items.size())), item);
}

const DocumentCommand* newestOf(const CommandStack::Commands& commands) {
    return commands.empty() ? nullptr : commands.back().get();
}

}  // namespace

// While a mouse button is down the timer only asks again, so a long drag becomes one step. state()
// reads scene_ and stage_, which therefore have to be initialised before last_.
StageHistory::StageHistory(StageScene& scene, StageService& stage)
    : scene_(scene),
      stage_(stage),
      settleSoon_("StageHistory", kRest, [this] { QGuiApplication::mouseButtons() ? settleSoon_.request() : settle(); }),
      last_(state()) {
    listeners_.listen(scene_, [this] {
        followDocuments();
        settleSoon_.request();
    });
    listeners_.listen(stage_, [this] { settleSoon_.request(); });
    listeners_.listen(scene_.resized(), [this](QSizeF size) { fitInto(size); });
    followDocuments();
}

StageHistory::State StageHistory::state() const { return {scene_.arrangement(), stage_.settings()}; }

void StageHistory::skipChanges() {
    settleSoon_.cancel();
    last_ = state();
}

void StageHistory::settle() {
    settleSoon_.cancel();
    // The present state is taken once, and last_ is brought up to date with what came and went
    // before the two are compared. When they are equal nothing is recorded, so the redo list
    // survives.
    State now = state();
    passOverComings(last_.scene, now.scene);
    if (now != last_) record(StageEdit{last_, now});
    last_ = std::move(now);
}

/// What was arranged in a window of another size belongs into the present one.
void StageHistory::fitInto(QSizeF size) {
    // last_ is fitted along with the steps, since the next settle() compares it with the resized
    // scene. Document edits hold no places and are passed over.
    last_.scene.fitInto(size);
    for (std::vector<Step>* const steps : {&undo_, &redo_}) {
        for (Step& step : *steps) {
            auto* const edit = std::get_if<StageEdit>(&step);
            if (!edit) continue;
            edit->before.scene.fitInto(size);
            edit->after.scene.fitInto(size);
        }
    }
}

void StageHistory::record(Step step) {
    undo_.push_back(std::move(step));
    // At the limit the oldest step makes room. Any new step also empties the redo list, whose
    // steps started from a state that is now left behind.
    if (undo_.size() > CommandStack::kMaxUndoSteps) undo_.erase(undo_.begin());
    redo_.clear();
}

// ---- Documents ----

void StageHistory::followDocuments() {
    std::map<EditorSession*, const DocumentCommand*> open;
    for (const StageDocument& document : scene_.documents())
        open[document.session] = newestOf(document.session->context().commands.undoList());
    // Only the sessions are compared, which line up because both maps are sorted by the same key.
    // A change of the newest command is left to onCommands(), so the listeners are renewed only
    // when a document comes or goes.
    if (std::ranges::equal(open, newest_, {}, [](const auto& each) { return each.first; }, [](const auto& each) { return each.first; }))
        return;
    newest_ = std::move(open);
    documents_.clear();
    for (const auto& [session, command] : newest_)
        documents_.listen(session->context().commands, [this, session] { onCommands(*session); });
}

void StageHistory::onCommands(EditorSession& session) {
    const CommandStack& commands = session.context().commands;
    const DocumentCommand* const newest = newestOf(commands.undoList());
    // The exchange stores the newest command even when nothing is recorded. A filled redo list
    // means the change was an undo: with A and B done, undoing B makes A the newest while B waits
    // for redo. A redo of the last command looks new here, which is why isRunning_ is asked too.
    const bool isNew = std::exchange(newest_[&session], newest) != newest && newest && commands.redoList().empty();
    if (!isNew || isRunning_) return;
    settle();
    // The guard goes with the bare session pointer and tells later whether it may still be used.
    record(DocumentEdit{&session, session.watch(), newest});
}

// ---- Steps ----

/// False when the step makes no sense any more.
bool StageHistory::run(const Step& step, bool forwards) {
    const QScopedValueRollback running(isRunning_, true);
    if (const auto* const edit = std::get_if<DocumentEdit>(&step)) {
        // The guard is asked before the session is touched. After that the step's command has to
        // be the next one in its list; when it was undone or redone elsewhere, the step is out of
        // date. Returning false makes runNewest() drop it.
        if (!edit->open) return false;
        CommandStack& commands = edit->session->context().commands;
        if (newestOf(forwards ? commands.redoList() : commands.undoList()) != edit->command) return false;
        forwards ? commands.redo() : commands.undo();
        return true;
    }
    // These are copies, as items of closed documents have to leave both sides. A step that only
    // concerned such items then has equal sides and is dropped.
    auto [before, after] = std::get<StageEdit>(step);
    passOverGone(before.scene);
    passOverGone(after.scene);
    if (before == after) return false;
    const State& wanted = forwards ? after : before;
    const State& present = forwards ? before : after;
    for (const StageArrangement::Item& item : present.scene.items)
        if (item.model && !isIn(wanted.scene, item)) scene_.removeItem(item.model);
    if (wanted.scene != present.scene) scene_.restore(wanted.scene);
    if (wanted.settings != present.settings) stage_.setSettings(wanted.settings);
    // This has to come last: it makes the result the new base, else the next settle() would record
    // the undo itself as an edit.
    skipChanges();
    return true;
}

/// Nobody takes back what he doesn't see.
bool StageHistory::isInSight(const Step& step) const {
    const auto* const edit = std::get_if<DocumentEdit>(&step);
    // A step of a closed document counts as in sight, so that runNewest() reaches it and run()
    // throws it out. Asking the guard first also keeps the dead session from being dereferenced.
    return !edit || !edit->open || edit->session == scene_.currentDocument() || scene_.itemFor(*edit->session);
}

/// Else the artist gets the next one along with it.
bool StageHistory::isSeen(const Step& step) {
    const auto* const edit = std::get_if<DocumentEdit>(&step);
    return !edit || !edit->command->isOnCanvasAlone();
}

/// The newest step in sight that still makes sense, which goes from one list to the other.
bool StageHistory::runNewest(std::vector<Step>& from, std::vector<Step>& to, bool forwards, Of edits) {
    // Steps out of sight stay where they are, and erase() returns the place from which the next
    // round steps back. With [S, D, U], where D is out of sight and U isn't seen by itself, an
    // undo runs U and S and leaves D. If only unseen steps ran, the result is false and the caller
    // goes on looking.
    for (auto next = from.end(); next != from.begin();) {
        if (!isInSight(*--next) || (edits == Of::stageAlone && std::holds_alternative<DocumentEdit>(*next))) continue;
        const Step step = std::move(*next);
        next = from.erase(next);
        if (!run(step, forwards)) continue;
        to.push_back(step);
        if (isSeen(step)) return true;
    }
    return false;
}

void StageHistory::undo(Of edits) {
    settle();
    if (runNewest(undo_, redo_, false, edits) || edits == Of::stageAlone) return;
    // Commands that have no step in undo_ are taken from the front document's own list. Each is
    // wrapped as a step, so that run() shields it from being recorded anew and redo_ gets it in
    // the right order.
    EditorSession* const front = scene_.currentDocument();
    while (const DocumentCommand* const command = front ? newestOf(front->context().commands.undoList()) : nullptr) {
        const Step step = DocumentEdit{front, front->watch(), command};
        if (!run(step, false)) return;
        redo_.push_back(step);
        if (isSeen(step)) return;
    }
}

void StageHistory::redo(Of edits) {
    // A pending stage change is recorded first and empties redo_, so redo never skips over a fresh
    // edit.
    settle();
    if (runNewest(redo_, undo_, true, edits) || edits == Of::stageAlone) return;
    EditorSession* const front = scene_.currentDocument();
    while (const DocumentCommand* const command = front ? newestOf(front->context().commands.redoList()) : nullptr) {
        front->context().commands.redo();
        if (!command->isOnCanvasAlone()) return;
    }
}

}  // namespace quillo
