#include "app/document/commands/compound_command.h"

#include <algorithm>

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

CageShifts CompoundCommand::cageShiftsByLayer() const {
    CageShifts sums;
    for (const auto& command : commands_) {
        for (const auto& [layerId, shifts] : command->cageShiftsByLayer()) {
            auto& sum = sums[layerId];
            sum.resize(std::max(sum.size(), shifts.size()));
            for (std::size_t i = 0; i < shifts.size(); ++i) sum[i] += shifts[i];
        }
    }
    return sums;
}

}  // namespace quillo
