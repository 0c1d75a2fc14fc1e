#pragma once

#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/notices/background_task_tracker.h"
#include "app/rig/mesh/layer_mesh_sync.h"
#include "app/rig/mesh/remesh_service.h"

namespace quillo {

/// A session to which a test adds image layers with pixels and the mesh that every layer has at first.
struct PictureSession : TestEditingSession {
    const EngineWorkerService workers{builtEnginePath()};
    BackgroundTaskTracker tasks;
    RemeshService remesh{context, workers, &tasks};

    PictureSession() { context.parts.lend(remesh); }

    /// A white disc that fills the layer, in `pixelSize` pixels along each side.
    void addDisc(int id, int size, QPoint at = {}, int pixelSize = 0) {
        add(std::make_unique<ImageLayer>(
            LayerFields{.id = id, .name = "disc", .width = size, .height = size, .x = at.x(), .y = at.y()}, true));
        engine.meshes.createGridMesh(id, size, size);
        document.meshes.create(id, size, size);
        LayerMeshSync(document, engine).pullMesh(id);

        const int side = pixelSize > 0 ? pixelSize : size;
        QByteArray rgba(qsizetype(side) * side * 4, '\0');
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x)
                if (std::hypot(x + 0.5 - side / 2.0, y + 0.5 - side / 2.0) < side / 2.0)
                    std::fill_n(rgba.data() + (qsizetype(y) * side + x) * 4, 4, '\xff');
        pixels.put(id, rgba, side, side);
    }
};

}  // namespace quillo
