/*
 * Keeps the undo and redo lists and moves commands between them. Open edits are committed before
 * either list is looked at, because they may push steps of their own. Listeners are told last,
 * when the lists are settled.
 */
#include "app/document/commands/command_stack.h"

namespace quillo {

namespace {

std::unique_ptr<DocumentCommand> takeLast(CommandStack::Commands& commands) {
    auto command = std::move(commands.back());
    commands.pop_back();
    return command;
}

}  // namespace

void CommandStack::push(std::unique_ptr<DocumentCommand> command) {
    commitOpenEdits();
    const ShownMeanwhile::State shown = shown_ ? shown_->state() : nullptr;
    command->apply();
    tellHook(*command);
    if (!command->madeWith_) command->madeWith_ = shown;  // it has ended what was shown, such as with its layer
    if (!undoList_.empty() && undoList_.back()->canCoalesce() && command->canCoalesce())
        undoList_.back()->absorb(*command);
    undoList_.push_back(std::move(command));
    redoList_.clear();
    // The 51st step pushes out the oldest, so 50 remain.
    if (undoList_.size() > kMaxUndoSteps) undoList_.erase(undoList_.begin());
    notifyListeners();
}

void CommandStack::undo() {
    commitOpenEdits();
    if (undoList_.empty()) return;
    // Taken off the list before it runs: if it throws, it is in neither list.
    auto command = takeLast(undoList_);
    run(*command, &DocumentCommand::undo);
    redoList_.push_back(std::move(command));
    notifyListeners();
}

void CommandStack::redo() {
    commitOpenEdits();
    if (redoList_.empty()) return;
    auto command = takeLast(redoList_);
    run(*command, &DocumentCommand::apply);
    undoList_.push_back(std::move(command));
    notifyListeners();
}

void CommandStack::clear() {
    commitOpenEdits();
    undoList_.clear();
    redoList_.clear();
    notifyListeners();
}

// Serves both directions. With shown_ set, the step runs inside its run(), which gets the state
// stored with the command; tellHook then stores the new one.
void CommandStack::run(DocumentCommand& command, void (DocumentCommand::*step)()) {
    const auto make = [&] {
        (command.*step)();
        tellHook(command);
    };
    if (shown_) shown_->run(command.madeWith_, make);
    else make();
}

void CommandStack::tellHook(DocumentCommand& command) const {
    if (shown_) command.madeWith_ = shown_->state();
    if (hook_) hook_(command);
}

}  // namespace quillo
