/*
 * Keeps one engine mesh per layer and moves geometry between the host's lists and that mesh. The
 * map owns the handles: createGridMesh fills it, the destroy methods free what it names, and the
 * rest look a handle up through of(), where 0 stands for no mesh.
 */
#include "app/engine/session/layer_mesh_ids.h"

#include <limits>
#include <stdexcept>

#include "app/document/model/live_mesh.h"
#include "app/engine/bindings/engine_values.h"

namespace quillo {

std::uint64_t LayerMeshIds::of(int layer) const {
    const auto found = ids_.find(layer);
    return found == ids_.end() ? 0 : found->second;
}

void LayerMeshIds::createGridMesh(int layer, double width, double height) {
    constexpr float kPadding = 32;
    // The old mesh has to go first, since its handle is lost once the entry is overwritten.
    destroy(layer);
    const std::uint64_t mesh = bindings_.MeshCreate();
    ids_[layer] = mesh;
    bindings_.MeshSetupGrid(mesh, float(width), float(height), kPadding, 1, 1);
}

void LayerMeshIds::setMesh(int layer, std::span<const float> vertices, std::span<const float> uvs,
                           std::span<const std::uint16_t> indices) {
    const std::uint64_t mesh = of(layer);
    if (!mesh) return;
    // The engine is told only one count, taken from the vertices, so a shorter list of texture
    // coordinates would be read beyond its end.
    if (uvs.size() != vertices.size())
        throw std::invalid_argument("A mesh needs as many texture coordinates as vertices.");
    // The engine takes 32-bit indices, while the host keeps 16-bit ones.
    const std::vector<std::int32_t> wide(indices.begin(), indices.end());
    bindings_.MeshSet(mesh, vertices.data(), int(vertices.size() / 2), uvs.data(), wide.data(), int(wide.size()));
}

bool LayerMeshIds::readMesh(int layer, LiveMeshRecord& record) const {
    const std::uint64_t mesh = of(layer);
    if (!mesh) return false;
    const auto vertices = enginePoints(bindings_.MeshGetVertices, mesh);
    const auto uvs = enginePoints(bindings_.MeshGetUVs, mesh);
    const auto indices = engineList(bindings_.MeshGetIndices, mesh);
    constexpr std::size_t kMostVertices = std::numeric_limits<std::uint16_t>::max();
    // Everything is checked before the record is touched, so a refusal leaves it as it was. The
    // lists hold two floats per vertex, hence the halving.
    if (vertices.empty() || uvs.empty() || indices.empty() || vertices.size() / 2 > kMostVertices) return false;
    record.setVertices(copied(vertices), copied(uvs), {indices.begin(), indices.end()});
    return true;
}

std::vector<int> LayerMeshIds::boundaryIndices(int layer) const {
    const std::uint64_t mesh = of(layer);
    return mesh ? copied(engineList(bindings_.MeshGetBoundaryIndices, mesh)) : std::vector<int>();
}

void LayerMeshIds::destroy(int layer) {
    if (const std::uint64_t mesh = of(layer)) bindings_.MeshDestroy(mesh);
    ids_.erase(layer);
}

void LayerMeshIds::destroyAll() {
    for (const auto& [layer, mesh] : ids_) bindings_.MeshDestroy(mesh);
    // Clearing makes a second call do nothing, as when the destructor runs after an explicit
    // destroyAll().
    ids_.clear();
}

}  // namespace quillo
