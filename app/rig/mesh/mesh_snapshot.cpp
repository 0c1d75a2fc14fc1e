/*
 * Copies a layer's mesh, boundary and padding into plain lists and writes them back, which is how
 * a remesh is applied and undone. RemeshCommand captures one snapshot when it is built and gets
 * the other from a finished job; both go through the same restore.
 */
#include "app/rig/mesh/mesh_snapshot.h"

#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"
#include "app/engine/context/editor_context.h"
#include "app/rig/mesh/adaptive_mesh.h"
#include "app/rig/mesh/layer_mesh_sync.h"

namespace quillo {

MeshSnapshot MeshSnapshot::capture(const EditorContext& context, int layer) {
    MeshSnapshot snapshot;
    if (const auto mesh = context.document.meshes.of(layer)) {
        snapshot.restVertices = mesh->restVertices();
        snapshot.vertices = mesh->vertices();
        snapshot.uvs = mesh->uvs();
        snapshot.indices = mesh->indices();
    }
    if (const LayerNode* node = context.document.layers.layerNodeById(layer)) {
        snapshot.boundary = node->boundaryIndices;
        snapshot.padding = node->meshPadding;
    }
    return snapshot;
}

MeshSnapshot MeshSnapshot::fromResult(AdaptiveMeshResult result, double padding) {
    // The points are copied for the rest shape before the next line moves them away, so these two
    // must keep their order.
    return {.restVertices = result.vertices,
            .vertices = std::move(result.vertices),
            .uvs = std::move(result.uvs),
            .indices = {result.indices.begin(), result.indices.end()},
            .boundary = std::move(result.boundary),
            .padding = padding};
}

void MeshSnapshot::restore(const EditorContext& context, int layer) const {
    const auto mesh = context.document.meshes.of(layer);
    LayerNode* const node = context.document.layers.layerNodeById(layer);
    // Both are looked up before anything is written, so a layer that lacks one is not left half
    // changed.
    if (!mesh || !node) return;
    node->boundaryIndices = boundary;
    node->meshPadding = padding;
    // The same mesh again stays where the rig shows it: nothing in the model changes, so no frame would bring it there.
    if (mesh->restVertices() != restVertices || mesh->uvs() != uvs || mesh->indices() != indices) {
        mesh->setVertices(vertices, uvs, indices);
        // A fresh result has equal lists and skips this; a captured pose brings its own rest
        // shape.
        if (restVertices != vertices) mesh->setRestVertices(restVertices);
    }
    applyVertexList(context.document, layer);
    LayerMeshSync(context.document, context.engine).pushMesh(layer);
    context.document.part<LayerChanges>().changed.notify(layer);
}

}  // namespace quillo
