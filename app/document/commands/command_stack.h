#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "app/base/change_notifier.h"
#include "app/document/commands/document_command.h"
#include "app/document/commands/shown_meanwhile.h"

namespace quillo {

/// The undo history of one editing session; every edit goes through it:
///   commands.push(std::make_unique<ReorderLayerCommand>(document, id, target));
///
/// What a command throws reaches the caller. A command that threw is no longer in the history.
class CommandStack : public ChangeNotifier {
public:
    static constexpr std::size_t kMaxUndoSteps = 50;
    using Commands = std::vector<std::unique_ptr<DocumentCommand>>;

    /// Applies a command and records it. What was undone before can't be redone any more.
    void push(std::unique_ptr<DocumentCommand> command);
    void undo();
    void redo();
    void clear();

    const Commands& undoList() const { return undoList_; }  // oldest first
    const Commands& redoList() const { return redoList_; }  // the one undone last stands last

    /// Called with every command right after it was applied, undone or applied again.
    using Hook = std::function<void(const DocumentCommand&)>;
    void setCommandHook(Hook hook) { hook_ = std::move(hook); }
    /// Null for a document that only shows what it keeps.
    void setShownMeanwhile(ShownMeanwhile* shown) { shown_ = shown; }

    /// Some edits are pushed only when their gesture ends, like a burst of wheel steps. Whoever has one
    /// open listens here and pushes it now: another edit, an undo or a change of documents follows.
    const Signal<>& openEditsMustEnd() const { return openEditsMustEnd_; }
    /// Call it before leaving the document, and before taking the "before" values of an edit.
    void commitOpenEdits() { openEditsMustEnd_.notify(); }

private:
    void run(DocumentCommand& command, void (DocumentCommand::*step)());
    void tellHook(DocumentCommand& command) const;

    Commands undoList_;
    Commands redoList_;
    Hook hook_;
    ShownMeanwhile* shown_ = nullptr;
    Signal<> openEditsMustEnd_;
};

}  // namespace quillo
