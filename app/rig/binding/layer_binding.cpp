/*
 * Binds image layers to a pose layer and releases them through undoable commands. Binding first
 * filters the layers, then waits for their meshes, and then checks them again, since the document
 * can change during the wait. What is left goes onto the command stack, one step per layer.
 */
#include "app/rig/binding/layer_binding.h"

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/rig/commands/pose_binding_commands.h"
#include "app/rig/mesh/remesh_service.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

Task<> bindChildLayers(EditorContext& session, std::vector<int> childIds, int poseLayerId) {
    std::vector<int> free = layersToBind(session.document, childIds, poseLayerId);
    std::optional<NewMeshes> meshes = co_await session.part<RemeshService>().firstMeshes(std::move(free));
    if (!meshes) co_return;
    for (const int child : childIds) {
        std::unique_ptr<DocumentCommand> bind;
        // Asked anew for each child, because the wait or an earlier turn of this loop may have
        // changed the answer. An id given twice is already linked the second time.
        if (!layersToBind(session.document, {child}, poseLayerId).empty())
            bind = std::make_unique<BindChildCommand>(session.document, child, poseLayerId);
        else if (!session.document.part<PoseBindings>().linkedIds(child).contains(poseLayerId))
            continue;  // gone by now, or can't be beside the one before
        // Moves just this child's mesh into its step, so undoing one layer leaves the others'
        // meshes alone.
        NewMeshes own;
        own.insert(meshes->extract(child));
        // A second click has bound the layer meanwhile, without the mesh that was under way.
        if (auto step = asOneStep(std::move(own), std::move(bind))) session.commands.push(std::move(step));
    }
}

bool unbindChildLayer(EditorContext& session, int childId, int poseLayerId) {
    if (!session.document.part<PoseBindings>().linkedIds(childId).contains(poseLayerId)) return false;
    session.commands.push(std::make_unique<UnbindChildCommand>(session.document, childId, poseLayerId));
    return true;
}

// Keeps order and repeats; ids without a layer drop out before the bindings are asked.
std::vector<int> layersToBind(DocumentState& document, const std::vector<int>& layers, int poseLayerId) {
    const auto& bindings = document.part<PoseBindings>();
    std::vector<int> free;
    for (const int id : layers) {
        const bool isThere = document.layers.layerNodeById(id) != nullptr;
        if (isThere && bindings.canBind(id, poseLayerId) && !bindings.linkedIds(id).contains(poseLayerId))
            free.push_back(id);
    }
    return free;
}

}  // namespace quillo
