/*
 * Brings a layer's document mesh into the engine, making the engine's grid first for image layers.
 */
#include "app/document/open/engine_meshes.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/rig/mesh/layer_mesh_sync.h"

namespace quillo {

void uploadNewMesh(const EditorContext& context, int layer) {
    const auto mesh = context.document.meshes.of(layer);
    // Each vertex needs its own texture place; a mesh where the two counts differ is not sent.
    if (!mesh || mesh->uvs().size() != mesh->vertices().size()) return;
    if (layerAs<ImageLayer>(context.document.layers.layerNodeById(layer)))
        context.engine.meshes.createGridMesh(layer, mesh->width(), mesh->height());
    LayerMeshSync(context.document, context.engine).pushMesh(layer);
}

}  // namespace quillo
