#pragma once

#include <map>
#include <optional>
#include <set>
#include <vector>

#include <QFuture>

#include "app/base/lifetime_guard.h"
#include "app/base/task.h"
#include "app/rig/commands/edit_cage_command.h"
#include "app/rig/mesh/hugging_mesh.h"

namespace quillo {

class EngineWorkerService;
class RemeshService;
struct EditorContext;

/// Makes layers that move other layers: a new layer whose mesh hugs those that it is made of. Each is one undo
/// step, in which these get meshes of their own, too. False when no layer was made; the log tells why.
class MeshLayerBuilder {
public:
    /// Borrows all.
    MeshLayerBuilder(EditorContext& context, const EngineWorkerService& workers, RemeshService& remesh)
        : context_(context), workers_(workers), remesh_(remesh) {}

    /// A pose layer to which two or more image layers are bound. A member of a unified image is moved by that
    /// image alone, which is bound in its place.
    Task<bool> buildPoseLayer(std::vector<int> layers, MeshSpacing spacing);
    /// One image made of two or more image layers. `cage` is in document pixels. What the layers rode on carries the
    /// image from now on. While one is being made of the same layers, it only waits for that one.
    Task<bool> createUnifiedImage(std::vector<int> members, CageShape cage = {});
    bool isUniting(const std::vector<int>& members) const;

    struct VerifiedMesh {
        HuggingMesh mesh;
        double padding = 0;
    };
    /// The mesh that a unified image of these layers would have. None when there is nothing to enclose.
    Task<std::optional<VerifiedMesh>> buildVerifiedMesh(std::vector<int> members);

private:
    Task<bool> unite(std::vector<int> members, CageShape cage);
    std::vector<QPainterPath> outlinesOf(const std::vector<int>& layers) const;
    QPainterPath cornersOf(int layer) const;
    std::vector<float> verticesFrom(QPoint topLeft, const std::vector<int>& layers) const;
    bool canBuild(const char* what, const std::vector<int>& layers) const;
    bool areStillThere(const std::vector<int>& layers) const;

    EditorContext& context_;
    const EngineWorkerService& workers_;
    RemeshService& remesh_;
    std::map<std::set<int>, QFuture<void>> uniting_;  // by the layers that become one image
    LifetimeGuard guard_;
};

}  // namespace quillo
