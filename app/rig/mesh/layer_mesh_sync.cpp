/*
 * Copies a layer's mesh between the document and the engine session, in either direction. Both
 * ways leave early when there is no mesh to copy, before anything is changed.
 */
#include "app/rig/mesh/layer_mesh_sync.h"

#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"
#include "app/engine/session/engine_session_holder.h"

namespace quillo {

void LayerMeshSync::pushMesh(int layer) {
    const auto mesh = document_.meshes.of(layer);
    if (!mesh || !document_.layers.layerNodeById(layer) || mesh->indices().empty()) return;
    // A mesh that has no rest shape yet is sent with its current vertices instead.
    const std::vector<float>& vertices = mesh->restVertices().empty() ? mesh->vertices() : mesh->restVertices();
    if (vertices.empty()) return;
    // The session's own mesh store is updated below even when no engine is running.
    if (LiveEngine* const engine = session_.engine())
        session_.bindings().Engine_SetMesh(engine, layer, vertices.data(), int(vertices.size() / 2));
    session_.meshes.setMesh(layer, vertices, mesh->uvs(), mesh->indices());
}

bool LayerMeshSync::pullMesh(int layer) {
    const auto mesh = document_.meshes.of(layer);
    if (!mesh || !session_.meshes.readMesh(layer, *mesh)) return false;
    LayerNode* const node = document_.layers.layerNodeById(layer);
    // An outline that the layer already has is kept; the engine's boundary only fills a gap.
    if (node && (!node->boundaryIndices || node->boundaryIndices->empty())) {
        std::vector<int> boundary = session_.meshes.boundaryIndices(layer);
        if (!boundary.empty()) node->boundaryIndices = std::move(boundary);
    }
    applyVertexList(document_, layer);
    // Listeners are told last, when they can read the new mesh and outline together.
    document_.meshes.notifyListeners();
    return true;
}

}  // namespace quillo
