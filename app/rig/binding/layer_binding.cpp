#include "app/rig/binding/layer_binding.h"

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/rig/commands/pose_binding_commands.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

bool bindChildLayer(EditorContext& session, int childId, int poseLayerId) {
    const auto& bindings = session.document.part<PoseBindings>();
    if (bindings.linkedIds(childId).contains(poseLayerId) || !bindings.canBind(childId, poseLayerId)) return false;
    session.commands.push(std::make_unique<BindChildCommand>(session.document, childId, poseLayerId));
    return true;
}

bool unbindChildLayer(EditorContext& session, int childId, int poseLayerId) {
    if (!session.document.part<PoseBindings>().linkedIds(childId).contains(poseLayerId)) return false;
    session.commands.push(std::make_unique<UnbindChildCommand>(session.document, childId, poseLayerId));
    return true;
}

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
