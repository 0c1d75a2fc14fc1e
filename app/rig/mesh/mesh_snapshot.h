#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "app/document/commands/document_command.h"

namespace quillo {

struct AdaptiveMeshResult;
struct EditorContext;

/// A layer's mesh at one moment. Lists of points are x, y pairs.
struct MeshSnapshot {
    std::vector<float> restVertices{};
    std::vector<float> vertices{};
    std::vector<float> uvs{};
    std::vector<std::uint16_t> indices{};
    std::optional<std::vector<int>> boundary{};
    double padding = 0;

    static MeshSnapshot capture(const EditorContext& context, int layer);
    /// Of a mesh with at most kMostMeshVertices vertices.
    static MeshSnapshot fromResult(AdaptiveMeshResult result, double padding);
    /// Nothing for a layer that has no mesh any more.
    void restore(const EditorContext& context, int layer) const;
};

/// Gives a layer another mesh.
class RemeshCommand final : public DocumentCommand {
public:
    RemeshCommand(EditorContext& context, int layerId, MeshSnapshot after)
        : context_(context),
          layerId_(layerId),
          before_(MeshSnapshot::capture(context, layerId)),
          after_(std::move(after)) {}

    void apply() override { after_.restore(context_, layerId_); }
    void undo() override { before_.restore(context_, layerId_); }
    OrderedSet<int> affectedLayerIds() const override { return {layerId_}; }

private:
    EditorContext& context_;
    const int layerId_;
    const MeshSnapshot before_;
    const MeshSnapshot after_;
};

}  // namespace quillo
