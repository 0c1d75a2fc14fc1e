#pragma once

namespace quillo {

class DocumentState;
class EngineSessionHolder;

/// Keeps a layer's mesh in the document and the engine's copies of it in step.
class LayerMeshSync {
public:
    LayerMeshSync(DocumentState& document, EngineSessionHolder& session) : document_(document), session_(session) {}

    /// To the engine: the mesh at rest. Nothing for a layer without a mesh.
    void pushMesh(int layer);
    /// From the engine's mesh of the layer; it becomes the mesh at rest, and gives the layer an outline if it
    /// has none. False, and no change, when either side has no mesh.
    bool pullMesh(int layer);

private:
    DocumentState& document_;
    EngineSessionHolder& session_;
};

}  // namespace quillo
