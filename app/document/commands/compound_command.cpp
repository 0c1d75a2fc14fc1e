/*
 * Runs the parts in their order and undoes them in reverse, since a later part may build on what
 * an earlier one did.
 */
#include "app/document/commands/compound_command.h"

namespace quillo {

void CompoundCommand::apply() {
    for (const auto& command : commands_) command->apply();
}

void CompoundCommand::undo() {
    for (auto command = commands_.rbegin(); command != commands_.rend(); ++command) (*command)->undo();
}

OrderedSet<int> CompoundCommand::affectedLayerIds() const {
    OrderedSet<int> layerIds;
    for (const auto& command : commands_) layerIds.insertAll(command->affectedLayerIds());
    return layerIds;
}

}  // namespace quillo
