#pragma once

#include <optional>

#include <QPointF>

#include "app/document/commands/document_command.h"

namespace quillo {

class DocumentState;

/// How a layer is placed in the document.
struct LayerTransform {
    QPointF offset{};  // its live offset, in document pixels
    double scale = 1;
    std::optional<double> scaleY{};  // absent: the same as `scale`
    double rotation = 0;  // radians

    double verticalScale() const { return scaleY.value_or(scale); }
    LayerTransform scaledBy(double x, double y) const;

    friend bool operator==(const LayerTransform&, const LayerTransform&) = default;
};
using LayerTransforms = OrderedMap<int, LayerTransform>;  // by layer id

LayerTransform transformOf(DocumentState& document, int layer);
/// The canvas is told by LayerModel's listeners; call them once for several layers.
void setTransform(DocumentState& document, int layer, const LayerTransform& transform);

/// Places layers anew, and their joints with them. The drag that ends with this command has moved the layers already.
class TransformLayersCommand final : public DocumentCommand {
public:
    TransformLayersCommand(DocumentState& document, LayerTransforms before, LayerTransforms after)
        : document_(document), before_(std::move(before)), after_(std::move(after)) {}

    void apply() override { set(before_, after_); }
    void undo() override { set(after_, before_); }
    OrderedSet<int> affectedLayerIds() const override;

private:
    void set(const LayerTransforms& from, const LayerTransforms& to);

    DocumentState& document_;
    const LayerTransforms before_;
    const LayerTransforms after_;
};

}  // namespace quillo
