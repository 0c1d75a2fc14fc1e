/*
 * Pastes once and afterwards only takes the result out and puts it back. The first apply builds a
 * compound removal of what it added; undo applies that removal and redo undoes it, so layer ids
 * stay the same for later steps.
 */
#include "app/document/clipboard/paste_layers_command.h"

#include <utility>

#include "app/document/commands/closure_command.h"
#include "app/document/commands/compound_command.h"
#include "app/document/model/document_state.h"
#include "app/document/open/engine_meshes.h"
#include "app/engine/context/editor_context.h"
#include "app/rig/commands/layer_removal.h"
#include "app/rig/model/expressions/expression_list.h"

namespace quillo {

void PasteLayersCommand::apply() { removal_ ? removal_->undo() : paste(); }

void PasteLayersCommand::paste() {
    DocumentState& document = context_.document;
    selectedBefore_ = document.selection.layers();
    auto& expressions = document.part<ExpressionList>();
    const std::vector<ExpressionKeyframe> expressionsBefore = expressions.expressions();

    // Empties the member, since redo works from removal_; the local copy is still needed below.
    const LayerClipboard clipboard = std::exchange(clipboard_, {});
    const std::vector<int> layers = pasteLayerClipboard(document, context_.pixels, clipboard);
    layerIds_ = OrderedSet<int>(layers.begin(), layers.end());
    for (const int layer : layers) uploadNewMesh(context_, layer);

    std::vector<std::unique_ptr<DocumentCommand>> removals;
    // Part of a removal, so its directions are swapped: applying restores the old expressions,
    // undoing the new ones.
    removals.push_back(std::make_unique<ClosureCommand>(
        [&expressions, expressionsBefore] { expressions.replaceAll(expressionsBefore); },
        [&expressions, after = expressions.expressions()] { expressions.replaceAll(after); }));
    // The last goes first, so that all come back in their order. What a group holds goes with it.
    for (std::size_t i = clipboard.isOneTree ? 1 : layers.size(); i-- > 0;)
        removals.push_back(std::make_unique<DeleteLayerCommand>(document, context_.pixels, layers[i]));
    // Separate layers 4, 5, 6 are removed as 6, 5, 4; for one tree, removing the first is enough.
    removal_ = std::make_unique<CompoundCommand>(std::move(removals));
}

void PasteLayersCommand::undo() {
    removal_->apply();
    context_.document.selection.restore(selectedBefore_);
}

}  // namespace quillo
