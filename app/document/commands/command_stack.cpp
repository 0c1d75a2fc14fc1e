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
    command->apply();
    tellHook(*command);
    if (!undoList_.empty() && undoList_.back()->canCoalesce() && command->canCoalesce())
        undoList_.back()->absorb(*command);
    undoList_.push_back(std::move(command));
    redoList_.clear();
    if (undoList_.size() > kMaxUndoSteps) undoList_.erase(undoList_.begin());
    notifyListeners();
}

void CommandStack::undo() {
    commitOpenEdits();
    if (undoList_.empty()) return;
    auto command = takeLast(undoList_);
    command->undo();
    tellHook(*command);
    redoList_.push_back(std::move(command));
    notifyListeners();
}

void CommandStack::redo() {
    commitOpenEdits();
    if (redoList_.empty()) return;
    auto command = takeLast(redoList_);
    command->apply();
    tellHook(*command);
    undoList_.push_back(std::move(command));
    notifyListeners();
}

void CommandStack::clear() {
    commitOpenEdits();
    undoList_.clear();
    redoList_.clear();
    notifyListeners();
}

void CommandStack::tellHook(const DocumentCommand& command) const {
    if (hook_) hook_(command);
}

}  // namespace quillo
