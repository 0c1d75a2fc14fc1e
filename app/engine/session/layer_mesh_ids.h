#pragma once

#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

#include "app/engine/bindings/engine_bindings.h"

namespace quillo {

class LiveMeshRecord;

/// The engine's mesh of each layer.
class LayerMeshIds {
public:
    explicit LayerMeshIds(const EngineBindings& bindings) : bindings_(bindings) {}
    ~LayerMeshIds() { destroyAll(); }
    LayerMeshIds(const LayerMeshIds&) = delete;
    LayerMeshIds& operator=(const LayerMeshIds&) = delete;

    /// 0 when the layer has none.
    std::uint64_t of(int layer) const;

    /// Two triangles that reach 32 pixels beyond the layer, in place of what it had.
    void createGridMesh(int layer, double width, double height);
    /// Nothing when the layer has no mesh. Points are x, y pairs; as many texture coordinates as vertices.
    void setMesh(int layer, std::span<const float> vertices, std::span<const float> uvs,
                 std::span<const std::uint16_t> indices);
    /// Gives the record the layer's mesh, also as its rest mesh. False, with the record as it was, when the
    /// layer has none, or one with more than 65,535 vertices.
    bool readMesh(int layer, LiveMeshRecord& record) const;
    /// Loops of vertices, -1 between two loops; empty when the mesh doesn't know them.
    std::vector<int> boundaryIndices(int layer) const;

    void destroy(int layer);
    void destroyAll();

private:
    const EngineBindings& bindings_;
    std::unordered_map<int, std::uint64_t> ids_;
};

}  // namespace quillo
