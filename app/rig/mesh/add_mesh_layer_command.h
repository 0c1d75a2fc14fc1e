#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "app/document/model/layer_selection.h"
#include "app/rig/commands/layer_removal.h"
#include "app/rig/commands/pose_binding_commands.h"
#include "app/rig/mesh/hugging_mesh.h"
#include "app/rig/model/cage.h"

namespace quillo {

struct EditorContext;

/// Adds a layer that is nothing but a mesh on top of the document, and binds layers to it.
class AddMeshLayerCommand final : public DocumentCommand {
public:
    /// `children` follow the new layer, which follows its `parents`; `cage` is one of its own.
    AddMeshLayerCommand(EditorContext& context, std::unique_ptr<LayerNode> layer, HuggingMesh mesh,
                        const std::vector<int>& children, const OrderedSet<int>& parents = {},
                        std::optional<Cage> cage = std::nullopt);

    void apply() override;
    void undo() override;
    OrderedSet<int> affectedLayerIds() const override;

private:
    void insert();

    EditorContext& context_;
    const int layerId_;
    LayerSelection::Layers selectedBefore_;
    // Until the first apply.
    std::unique_ptr<LayerNode> layer_;
    HuggingMesh mesh_;
    std::optional<Cage> cage_;

    LayerRemoval removal_;  // holds the layer while it is undone
    std::vector<std::unique_ptr<BindChildCommand>> bindings_;
};

}  // namespace quillo
