#include "app/rig/commands/pose_binding_commands.h"

#include "app/document/model/document_state.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/authored_offsets.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_loading.h"

namespace quillo {

void PoseBindingCommand::apply() {
    before_.clear();
    bindingOrder_.clear();
    for (const auto& [childId, poseIds] : document_.part<PoseBindings>().posesByChild())
        bindingOrder_.push_back(childId);
    remember(childId_);
    if (const auto* unified = layerAs<UnifiedImageLayer>(document_.layers.layerNodeById(childId_)))
        for (const int memberId : unified->memberLayerIds) remember(memberId);
    change();
}

void PoseBindingCommand::undo() {
    auto& offsets = document_.part<AuthoredOffsets>();
    for (const auto& [layerId, state] : before_) {
        if (state.authoredOffsets) {
            offsets.set(layerId, *state.authoredOffsets);
        } else {
            offsets.remove(layerId);
        }
    }
    auto& bindings = document_.part<PoseBindings>();
    for (const auto& [layerId, state] : before_) bindings.setLinkedIds(layerId, state.poseIds);
    bindings.putInOrder(bindingOrder_);
    auto& cages = document_.part<MeshStore>();
    for (const auto& [layerId, state] : before_) {
        if (const Cage* cage = cages.firstCageOfLayer(layerId)) cages.setCageDeltas(cage->id(), state.cageDeltas);
        document_.part<PoseLayerRegistry>().setDeparture(layerId, state.departure);
    }
}

void PoseBindingCommand::remember(int layerId) {
    LayerState state{.poseIds = document_.part<PoseBindings>().linkedIds(layerId),
                     .departure = document_.part<PoseLayerRegistry>().departureOf(layerId)};
    if (const auto* offsets = document_.part<AuthoredOffsets>().find(layerId)) state.authoredOffsets = *offsets;
    if (const auto* deltas = document_.part<MeshStore>().firstCageDeltasOfLayer(layerId)) state.cageDeltas = *deltas;
    before_.set(layerId, std::move(state));
}

void BindChildCommand::change() { bindChild(document_, childId_, poseId_); }

void UnbindChildCommand::change() { unbindChild(document_, childId_, poseId_); }

}  // namespace quillo
