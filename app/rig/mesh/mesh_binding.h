#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace quillo {

class EngineBindings;
class EngineSessionHolder;

/// Where points lie in a triangle mesh.
struct MeshBinding {
    std::vector<std::int32_t> indices{};  // for each point three vertices of the mesh, -1 outside of it
    std::vector<float> weights{};         // and their weights

    std::size_t pointCount() const { return indices.size() / 3; }
    bool isInside(std::size_t point) const { return indices[3 * point] >= 0; }
};

/// Lists of points are x, y pairs.
MeshBinding bindMeshVerticesToCdt(const EngineBindings& engine, std::span<const float> meshVertices,
                                  std::span<const std::uint16_t> triangles, std::span<const float> points);

/// Tells the engine how the vertices of a member layer lie in the mesh of its unified layer. Vertices that the
/// binding lacks are bound to nothing.
void bindMembersToMesh(const EngineSessionHolder& session, int unifiedLayer, int memberLayer,
                       const MeshBinding& binding, int vertexCount);

}  // namespace quillo
