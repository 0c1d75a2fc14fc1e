/*
 * Records the bindings and kept shapes of a layer, lets the subclass bind or unbind it, and writes
 * the records back on undo.
 */
#include "app/rig/commands/pose_binding_commands.h"

#include "app/document/model/document_state.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_loading.h"

namespace quillo {

void PoseBindingCommand::apply() {
    // Everything is read anew on each apply, so a redo starts from the bindings of that moment.
    before_.clear();
    bindingOrder_.clear();
    for (const auto& [childId, poseIds] : document_.part<PoseBindings>().posesByChild())
        bindingOrder_.push_back(childId);
    remember(childId_);
    // The members of a unified image are remembered too, as undo restores them with it.
    if (const auto* unified = layerAs<UnifiedImageLayer>(document_.layers.layerNodeById(childId_)))
        for (const int memberId : unified->memberLayerIds) remember(memberId);
    change();
}

void PoseBindingCommand::undo() {
    auto& bindings = document_.part<PoseBindings>();
    for (const auto& [layerId, state] : before_) bindings.setLinkedIds(layerId, state.poseIds);
    bindings.putInOrder(bindingOrder_);
    // The shapes follow the bindings, and layers that had none are skipped.
    for (const auto& [layerId, state] : before_)
        if (state.shape) setKeptShape(document_, layerId, *state.shape);
}

void PoseBindingCommand::remember(int layerId) {
    before_.set(layerId, {document_.part<PoseBindings>().linkedIds(layerId), keptShapeOf(document_, layerId)});
}

void BindChildCommand::change() { bindChild(document_, childId_, poseId_); }

void UnbindChildCommand::change() { unbindChild(document_, childId_, poseId_); }

}  // namespace quillo
