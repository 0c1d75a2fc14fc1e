#pragma once

#include "app/engine/bindings/engine_bindings.h"
#include "app/engine/context/editor_part.h"
#include "app/engine/session/layer_mesh_ids.h"

namespace quillo {

/// What one editing session holds in the engine: its solvers and the meshes of its layers.
class EngineSessionHolder : public EditorPart {
public:
    explicit EngineSessionHolder(const EngineBindings& bindings)
        : meshes(bindings), bindings_(bindings), engine_(bindings.Engine_Create()) {}
    ~EngineSessionHolder() override { destroy(); }

    const EngineBindings& bindings() const { return bindings_; }
    /// Null when the engine could not make it, and after destroy(): steps that need it then do nothing.
    LiveEngine* engine() const { return engine_; }
    LayerMeshIds meshes;

    /// Everything that lives in the solvers has to be released before.
    void destroy();

    void reset() override { meshes.destroyAll(); }
    void dispose() override { destroy(); }

private:
    const EngineBindings& bindings_;
    LiveEngine* engine_;
};

}  // namespace quillo
