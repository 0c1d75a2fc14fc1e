#pragma once

#include <optional>

#include "app/document/commands/document_command.h"

namespace quillo {

class CommandStack;
class DocumentState;

// The artist's part of how a layer's first cage is shaped. A layer that rides on others has one apart from what those
// make of it; of every other layer it is where the cage stands.

/// None for a layer without a cage.
std::optional<std::vector<QPointF>> ownShapeOf(DocumentState& document, int layer);
/// Nothing for a list that doesn't fit the cage.
void setOwnShape(DocumentState& document, int layer, std::vector<QPointF> deltas);

/// Records as one undo step how layers came from these shapes to the ones that they have. Layers that have not changed
/// take no part; nothing is recorded when none has.
void recordCageDeltasEdit(DocumentState& document, CommandStack& commands, const CageShifts& before);

}  // namespace quillo
