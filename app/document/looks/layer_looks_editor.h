#pragma once

#include <optional>
#include <vector>

#include "app/base/layer_enums.h"
#include "app/base/subscription.h"
#include "app/document/commands/layer_look_command.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

struct EditorContext;

/// The opacity and blend mode of one or several image layers, as panels show and change them together.
class LayerLooksEditor final : public EditorPart {
public:
    explicit LayerLooksEditor(EditorContext& context);

    /// The image layers that a layer stands for: itself, or those that a unified image is made of.
    std::vector<int> imagesOf(int layer) const;

    double averageOpacity(const std::vector<int>& layers) const;
    /// None when they differ.
    std::optional<LayerBlendMode> commonBlendMode(const std::vector<int>& layers) const;

    // A drag shows each value at once and becomes one undo step.
    void beginOpacity(std::vector<int> layers);
    void setOpacity(double opacity);
    void commitOpacity();

    void setBlendMode(const std::vector<int>& layers, LayerBlendMode mode);

    void reset() override { drag_.clear(); }

private:
    struct Dragged {
        int layer;
        double before;
        LooksByHand::Switches switchesBefore;
    };

    LayerLookValues lookOf(int layer) const;
    void push(std::vector<std::unique_ptr<DocumentCommand>> commands);

    EditorContext& context_;
    std::vector<Dragged> drag_;
    Subscription commitWhenAsked_;
};

}  // namespace quillo
