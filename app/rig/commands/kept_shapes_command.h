#pragma once

#include <functional>
#include <memory>

#include "app/document/commands/document_command.h"
#include "app/rig/model/poses/own_shape.h"

namespace quillo {

/// Gives layers other shapes. The drag that ends with this command may have done so already.
class KeptShapesCommand final : public DocumentCommand {
public:
    KeptShapesCommand(DocumentState& document, KeptShapes before, KeptShapes after)
        : document_(document), before_(std::move(before)), after_(std::move(after)) {}

    void apply() override { set(after_); }
    void undo() override { set(before_); }
    OrderedSet<int> affectedLayerIds() const override;

private:
    void set(const KeptShapes& shapes) {
        for (const auto& [layer, shape] : shapes) setKeptShape(document_, layer, shape);
    }

    DocumentState& document_;
    const KeptShapes before_;
    const KeptShapes after_;
};

/// From these shapes to the present ones, of the layers that have changed; null for none.
std::unique_ptr<DocumentCommand> shapesSince(DocumentState& document, const KeptShapes& before);

using ShapingEdit = std::function<std::unique_ptr<DocumentCommand>()>;
/// The edit that `edit` makes, to be pushed, with what it has done to the shapes of layers. Null for no edit; then the
/// shapes are as before.
std::unique_ptr<DocumentCommand> withShapes(DocumentState& document, const ShapingEdit& edit);

}  // namespace quillo
