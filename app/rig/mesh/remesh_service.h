#pragma once

#include <optional>
#include <vector>

#include "app/base/lifetime_guard.h"
#include "app/base/ordered_set.h"
#include "app/base/task.h"
#include "app/rig/mesh/adaptive_mesh.h"

namespace quillo {

class EngineWorkerService;
struct EditorContext;

/// What is absent is taken from the layer's settings.
struct RemeshValues {
    std::optional<int> padding{};
    std::optional<double> minSpacing{};
    std::optional<double> maxSpacing{};
};

/// Gives layers new meshes, made from their pixels.
class RemeshService {
public:
    /// Borrows both.
    RemeshService(EditorContext& context, const EngineWorkerService& workers) : context_(context), workers_(workers) {}

    /// Image layers with pixels.
    bool canRemesh(int layer) const;
    /// By the layer's size and how much of it is opaque.
    AdaptiveMeshSettings settingsOf(int layer) const;

    /// True when the layer has a new mesh, as one undo step. False while another one is being made, for a layer
    /// that was edited meanwhile, and for a mesh that is too fine: MeshNotices tells of that.
    Task<bool> remeshLayer(int layer, RemeshValues values = {});
    /// One after the other, each with its own settings.
    Task<> remeshLayers(std::vector<int> layers);

private:
    EditorContext& context_;
    const EngineWorkerService& workers_;
    OrderedSet<int> inFlight_;
    LifetimeGuard guard_;
};

}  // namespace quillo
