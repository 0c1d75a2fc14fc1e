/*
 * Owns a fixed list of commands and stands for them as one.
 */
#pragma once

#include <memory>
#include <vector>

#include "app/document/commands/document_command.h"

namespace quillo {

/// Several edits as one undo step.
class CompoundCommand final : public DocumentCommand {
public:
    // Takes over the commands, none of which may be null: they are called unchecked.
    explicit CompoundCommand(std::vector<std::unique_ptr<DocumentCommand>> commands) : commands_(std::move(commands)) {}

    void apply() override;
    void undo() override;
    OrderedSet<int> affectedLayerIds() const override;

private:
    const std::vector<std::unique_ptr<DocumentCommand>> commands_;
};

}  // namespace quillo
