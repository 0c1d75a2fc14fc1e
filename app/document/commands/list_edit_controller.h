#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <utility>

#include "app/document/commands/command_stack.h"
#include "app/document/commands/value_change_command.h"

namespace quillo {

/// The base of controllers whose list the artist edits in a panel. Each edit is one undo step, which
/// keeps the list as it was before and after it.
///
/// `Snapshot` is a copy of the list; equal ones compare equal. The controller has to live as long as the
/// steps that it made.
template <class Snapshot>
class ListEditController : public ChangeNotifier {
public:
    /// Runs an edit that tells whether it changed anything; false, and no undo step, when not.
    bool runUndoableListEdit(const std::function<bool()>& edit, bool notifyOnPush = false) {
        auto command = snapshotListEdit(edit, notifyOnPush);
        if (!command) return false;
        commands_.push(std::move(command));
        return true;
    }
    /// The same, but leaves it to the caller to push the step; null when nothing changed.
    std::unique_ptr<DocumentCommand> snapshotListEdit(const std::function<bool()>& edit, bool notifyOnPush = false) {
        commands_.commitOpenEdits();
        Snapshot before = snapshot();
        if (!edit()) return nullptr;
        auto command = makeCommand(std::move(before), notifyOnPush);
        notifyListeners();
        return command;
    }

    // A drag or a burst of wheel steps becomes one undo step. Further calls of beginEdit() go on with the
    // edit that is open. Whatever else the artist does meanwhile commits it first.
    void beginEdit() {
        if (!openEdit_) openEdit_ = snapshot();
    }
    void commitEdit() {
        auto before = std::exchange(openEdit_, std::nullopt);
        if (!before) return;
        if (*before != snapshot()) commands_.push(makeCommand(std::move(*before), false));
        notifyListeners();
    }
    /// Puts the list back as it was before the edit.
    void revertEdit() {
        const auto before = std::exchange(openEdit_, std::nullopt);
        if (!before) return;
        restore(*before);
        onRestored();
    }
    bool isEditOpen() const { return openEdit_.has_value(); }

protected:
    explicit ListEditController(CommandStack& commands) : commands_(commands) {
        commitWhenAsked_ = commands.openEditsMustEnd().listen([this] { commitEdit(); });
    }
    ~ListEditController() = default;

    virtual Snapshot snapshot() const = 0;
    virtual void restore(const Snapshot& snapshot) = 0;
    /// After an undo, a redo or a reverted edit.
    virtual void onRestored() { notifyListeners(); }

private:
    std::unique_ptr<DocumentCommand> makeCommand(Snapshot before, bool notifyOnPush) {
        return std::make_unique<ValueChangeCommand<Snapshot>>(
            ValueChange<Snapshot>{.before = std::move(before),
                                  .after = snapshot(),
                                  .setValue = [this](const Snapshot& list) { restore(list); },
                                  .onChanged = [this] { onRestored(); },
                                  .notifyOnFirstApply = notifyOnPush});
    }

    CommandStack& commands_;
    std::optional<Snapshot> openEdit_;
    Subscription commitWhenAsked_;
};

}  // namespace quillo
