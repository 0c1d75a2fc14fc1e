/*
 * Turns a request to move a layer into a ReorderLayerCommand, once it has found the layer and
 * checked that the target is among its siblings. A request that can't be met is logged or dropped
 * and leaves no step in the history.
 */
#include "app/document/commands/layer_organization_service.h"

#include "app/base/log.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/reorder_layer_command.h"
#include "app/document/model/document_state.h"

namespace quillo {

namespace {

void log(const QString& message) { logLine("LayerOrganizationService", message); }

}  // namespace

// Just the sign of the delta counts, not its size: 5 moves the layer one place down, and 0 or -5
// one place up.
void LayerOrganizationService::moveLayer(int layerId, int delta) {
    logLine("EditorDocumentUtils", QStringLiteral("Moving layer %1 by %2").arg(layerId).arg(delta));
    if (delta < 1) {
        moveLayerUp(layerId);
    } else {
        moveLayerDown(layerId);
    }
}

void LayerOrganizationService::move(int layerId, int delta) {
    LayerDocument* document = document_.layers.document();
    if (!document) return;
    log(QStringLiteral("Request to move layer %1 by %2").arg(layerId).arg(delta));

    const LayerPlace place = findLayer(*document, layerId);
    if (!place) return log(QStringLiteral("Layer %1 not found.").arg(layerId));

    const int index = int(place.index);
    const int target = index + delta;
    log(QStringLiteral("Found layer at %1. Target index: %2").arg(index).arg(target));
    // The first of three siblings moved up would get -1, and the last moved down 3.
    if (target < 0 || target >= int(place.siblings->size())) return log("Target index out of bounds.");

    commands_.push(std::make_unique<ReorderLayerCommand>(document_, layerId, index, target));
}

}  // namespace quillo
