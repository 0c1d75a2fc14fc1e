/*
 * Makes commands out of changes to layer shapes by comparing the shapes from before an edit with
 * the present ones. withShapes() runs the edit between the two looks and, when both gave a
 * command, joins them into one step.
 */
#include "app/rig/commands/kept_shapes_command.h"

#include "app/document/commands/compound_command.h"

namespace quillo {

OrderedSet<int> KeptShapesCommand::affectedLayerIds() const {
    OrderedSet<int> layers;
    for (const auto& [layer, shape] : after_) layers.insert(layer);
    return layers;
}

std::unique_ptr<DocumentCommand> shapesSince(DocumentState& document, const KeptShapes& before) {
    KeptShapes from, to;
    for (const auto& [layer, shape] : before) {
        std::optional<KeptShape> present = keptShapeOf(document, layer);
        // A layer that has no shape any more is left out, like one that is as it was.
        if (!present || *present == shape) continue;
        from.set(layer, shape);
        to.set(layer, std::move(*present));
    }
    if (to.empty()) return nullptr;
    return std::make_unique<KeptShapesCommand>(document, std::move(from), std::move(to));
}

std::unique_ptr<DocumentCommand> withShapes(DocumentState& document, const ShapingEdit& edit) {
    const KeptShapes before = keptShapes(document);
    std::unique_ptr<DocumentCommand> made = edit();
    std::unique_ptr<DocumentCommand> shapes = shapesSince(document, before);
    // The edit came to nothing, so shapes that it moved on the way go back.
    if (!made && shapes) shapes->undo();
    if (!made || !shapes) return made;
    std::vector<std::unique_ptr<DocumentCommand>> step;
    step.push_back(std::move(shapes));  // undone last: eyes that their keyframes pose follow those
    step.push_back(std::move(made));
    return std::make_unique<CompoundCommand>(std::move(step));
}

}  // namespace quillo
