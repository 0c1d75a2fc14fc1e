#pragma once

#include <optional>
#include <vector>

#include "app/base/layer_enums.h"
#include "app/document/commands/document_command.h"
#include "app/rig/model/poses/looks_by_hand.h"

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
    OrderedSet<int> affectedLayerIds() const override { return {layerId_}; }

private:
    DocumentState& document_;
    const int layerId_;
    const LayerLookValues before_, after_;
    const LooksByHand::Switches switches_;
    LooksByHand::Switches switchesBefore_;
};

/// Clips a layer to others. `before` is what it was clipped to when the artist began to pick.
class SetClipTargetsCommand final : public LayerLookCommand {
public:
    SetClipTargetsCommand(DocumentState& document, int layerId, std::vector<int> before, std::vector<int> after)
        : LayerLookCommand(document, layerId, LayerLookValues{.clipTargets = std::move(before)},
                           LayerLookValues{.clipTargets = std::move(after)}) {}
};

}  // namespace quillo
