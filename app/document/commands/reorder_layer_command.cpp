/*
 * Moves a layer among its siblings by rotating the part of the list between the two places, so the
 * others keep their order. Apply and undo differ in the target index alone.
 */
#include "app/document/commands/reorder_layer_command.h"

#include <algorithm>

#include "app/base/log.h"
#include "app/document/model/document_state.h"

namespace quillo {

void ReorderLayerCommand::apply() {
    logLine("ReorderLayerCommand", QStringLiteral("Moving layer from %1 to %2").arg(fromIndex_).arg(toIndex_));
    moveTo(toIndex_);
}

void ReorderLayerCommand::undo() {
    logLine("ReorderLayerCommand", QStringLiteral("Undoing move from %1 to %2").arg(toIndex_).arg(fromIndex_));
    moveTo(fromIndex_);
}

void ReorderLayerCommand::moveTo(int index) {
    LayerDocument* document = document_.layers.document();
    // Starts from where the layer is now, not from a stored index.
    const LayerPlace place = document ? findLayer(*document, layerId_) : LayerPlace{};
    if (!place) return;

    const int length = int(place.siblings->size());
    if (index < 0 || index >= length) {
        logLine("ReorderLayerCommand",
                QStringLiteral("Invalid indices from %1 to %2 (length: %3)")
                    .arg(QString::number(place.index), QString::number(index), QString::number(length)));
        return;
    }
    const auto from = place.siblings->begin() + std::ptrdiff_t(place.index);
    const auto to = place.siblings->begin() + index;
    if (from < to) {
        // Down: in a, b, c, moving 0 to 2 gives b, c, a. The end is exclusive, hence to + 1.
        std::rotate(from, from + 1, to + 1);
    } else {
        // Up: in a, b, c, moving 2 to 0 gives c, a, b. With equal places nothing moves.
        std::rotate(to, from, from + 1);
    }
    document_.layers.notifyListeners();
}

}  // namespace quillo
