/*
 * Finds the triangle and weights for points in a mesh, and hands such a binding to the engine for
 * a member layer. Both use three entries for a point, with -1 as the index of a point that is
 * bound to nothing.
 */
#include "app/rig/mesh/mesh_binding.h"

#include "app/engine/session/engine_session_holder.h"

namespace quillo {

MeshBinding bindMeshVerticesToCdt(const EngineBindings& engine, std::span<const float> meshVertices,
                                  std::span<const std::uint16_t> triangles, std::span<const float> points) {
    // The engine takes 32-bit indices, so the 16-bit ones are widened into a list that lives
    // through the call.
    const std::vector<std::int32_t> indices(triangles.begin(), triangles.end());
    const std::size_t pointCount = points.size() / 2;
    MeshBinding binding{.indices = std::vector<std::int32_t>(3 * pointCount, -1),
                        .weights = std::vector<float>(3 * pointCount)};
    engine.BindMeshVerticesToCDTFFI(meshVertices.data(), int(meshVertices.size() / 2), indices.data(),
                                    int(indices.size()), points.data(), int(pointCount), binding.indices.data(),
                                    binding.weights.data());
    return binding;
}

void bindMembersToMesh(const EngineSessionHolder& session, int unifiedLayer, int memberLayer,
                       const MeshBinding& binding, int vertexCount) {
    if (!session.engine() || vertexCount <= 0) return;
    MeshBinding whole = binding;
    // The engine is told vertexCount, so both lists must have exactly three entries for each
    // vertex. A binding of one point for two vertices grows from 3 to 6 entries, the new ones -1
    // with weight 0; surplus entries are cut off.
    whole.indices.resize(std::size_t(3) * vertexCount, -1);
    whole.weights.resize(std::size_t(3) * vertexCount, 0);
    session.bindings().Members_UploadBinding(session.engine(), unifiedLayer, memberLayer, whole.indices.data(),
                                             whole.weights.data(), vertexCount);
}

}  // namespace quillo
