#pragma once

namespace quillo {

struct EditorContext;

/// Gives the engine the mesh of a layer that has come into the document. Nothing for a layer without a mesh.
void uploadNewMesh(const EditorContext& context, int layer);

}  // namespace quillo
