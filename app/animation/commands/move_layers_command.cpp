/*
 * Moves layers by setting their live offsets and shifting their joint rigs by the same difference;
 * undo() runs the same step with the two ends swapped.
 */
#include "app/animation/commands/move_layers_command.h"

#include "app/animation/model/joint_rig_store.h"
#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"

namespace quillo {

void MoveLayersCommand::apply() {
    for (const auto& [layerId, move] : moves_) this->move(layerId, move.before, move.after);
}

void MoveLayersCommand::undo() {
    for (const auto& [layerId, move] : moves_) this->move(layerId, move.after, move.before);
}

void MoveLayersCommand::move(int layerId, QPointF from, QPointF to) {
    if (!document_.layers.layerNodeById(layerId)) return;
    document_.layers.looks().offsetOf(layerId).set(to);
    // The offset is set outright but the joints move relatively, so a move must run once per
    // direction: a repeat would shift the joints again.
    document_.part<JointRigStore>().mapRigsOfLayer(layerId, [&](QPointF point) { return point + to - from; });
    document_.part<LayerChanges>().changed.notify(layerId);
}

OrderedSet<int> MoveLayersCommand::affectedLayerIds() const {
    OrderedSet<int> layerIds;
    for (const auto& [layerId, move] : moves_) layerIds.insert(layerId);
    return layerIds;
}

}  // namespace quillo
