#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "app/base/layer_enums.h"
#include "app/document/commands/document_command.h"

namespace quillo {

class DocumentState;

/// How a layer looks at this moment, or what an edit makes of it. Absent values are left as they are.
struct LayerLookValues {
    std::optional<bool> visible{};
    std::optional<double> opacity{};
    std::optional<LayerBlendMode> blendMode{};
    std::optional<LayerLight> lightMode{};
    std::optional<std::vector<int>> clipTargets{};  // the layers that it is clipped to
};
LayerLookValues lookOfLayer(DocumentState& document, int layerId);
void setLayerLook(DocumentState& document, int layerId, const LayerLookValues& values);

/// What an edit makes of the look of a layer.
struct LookSwitch {
    int layer = 0;
    LayerLookValues to{};
};

/// Changes how a layer looks:
///   commands.push(std::make_unique<LayerLookCommand>(document, layer, LayerLookValues{.visible = false}));
class LayerLookCommand : public DocumentCommand {
public:
    /// Undo brings back the present look.
    LayerLookCommand(DocumentState& document, int layerId, LayerLookValues after);
    /// For values that a drag has changed already.
    LayerLookCommand(DocumentState& document, int layerId, LayerLookValues before, LayerLookValues after);

    void apply() override;
    void undo() override;
    OrderedSet<int> affectedLayerIds() const override { return {switch_->layer}; }

private:
    DocumentState& document_;
    const std::shared_ptr<const LookSwitch> switch_;
    const LayerLookValues before_;
    bool isByHand_ = true;  // until it is undone after LooksByHand was cleared
};

/// Clips a layer to others. `before` is what it was clipped to when the artist began to pick.
class SetClipTargetsCommand final : public LayerLookCommand {
public:
    SetClipTargetsCommand(DocumentState& document, int layerId, std::vector<int> before, std::vector<int> after)
        : LayerLookCommand(document, layerId, LayerLookValues{.clipTargets = std::move(before)},
                           LayerLookValues{.clipTargets = std::move(after)}) {}
};

}  // namespace quillo
