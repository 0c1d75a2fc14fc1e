#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "app/base/lifetime_guard.h"
#include "app/base/ordered_set.h"
#include "app/base/task.h"
#include "app/document/commands/document_command.h"
#include "app/rig/mesh/adaptive_mesh.h"

namespace quillo {

class BackgroundTaskTracker;
class EngineWorkerService;
struct EditorContext;

/// What is absent is taken from the layer's settings.
struct RemeshValues {
    std::optional<int> padding{};
    std::optional<double> minSpacing{};
    std::optional<double> maxSpacing{};
};

/// By layer, the command that gives it its new mesh.
using NewMeshes = std::map<int, std::unique_ptr<DocumentCommand>>;
/// `last` may be null, unless there are no meshes.
std::unique_ptr<DocumentCommand> asOneStep(NewMeshes meshes, std::unique_ptr<DocumentCommand> last = nullptr);

/// Gives layers new meshes, made from their pixels.
class RemeshService {
public:
    /// Borrows all. `tasks` tell the artist how far it is.
    RemeshService(EditorContext& context, const EngineWorkerService& workers, BackgroundTaskTracker* tasks = nullptr)
        : context_(context), workers_(workers), tasks_(tasks) {}

    /// Image layers with pixels.
    bool canRemesh(int layer) const;
    /// By the layer's size and how much of it is opaque.
    AdaptiveMeshSettings settingsOf(int layer) const;

    /// A few side by side, then all as one undo step. Left out are layers that get a new mesh already, those that were
    /// edited meanwhile, and meshes that are too fine: MeshNotices tells of that.
    Task<> remeshLayers(std::vector<int> layers, RemeshValues values = {});
    /// The same for one. True when it has a new mesh.
    Task<bool> remeshLayer(int layer, RemeshValues values = {});

    /// For layers that are about to be bound: the two triangles that each layer begins with can't bend with what carries
    /// them. Those that still have them get a mesh with the adaptive defaults; push it at once, in the step that binds the
    /// layer. None when the document has gone meanwhile.
    Task<std::optional<NewMeshes>> firstMeshes(std::vector<int> layers);

private:
    struct Entry;
    struct Batch;

    Task<bool> remesh(std::vector<int> layers, RemeshValues values);
    Task<std::optional<NewMeshes>> makeMeshes(std::vector<int> layers, RemeshValues values);
    Task<> work(std::shared_ptr<Batch> batch);
    Task<> makeMesh(std::shared_ptr<Entry> entry, RemeshValues values);
    bool isUnchanged(const Entry& entry) const;
    void tellProgress(Batch& batch) const;

    EditorContext& context_;
    const EngineWorkerService& workers_;
    BackgroundTaskTracker* const tasks_;
    OrderedSet<int> inFlight_;
    LifetimeGuard guard_;
};

}  // namespace quillo
