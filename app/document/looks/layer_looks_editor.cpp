/*
 * Reads and changes the opacity and blend mode of layers. An opacity drag runs from beginOpacity()
 * through any number of setOpacity() calls to commitOpacity(): the document changes at once, and
 * the undo step is made at the end from the values kept in `drag_`. A blend mode is set in one go.
 * Both hand their commands to push(), which makes one step of them.
 */
#include "app/document/looks/layer_looks_editor.h"

#include <utility>

#include "app/document/commands/command_stack.h"
#include "app/document/commands/compound_command.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"

namespace quillo {

// A drag still going on is committed when open edits must end. Without one, `drag_` is empty and
// nothing is pushed.
LayerLooksEditor::LayerLooksEditor(EditorContext& context)
    : context_(context), commitWhenAsked_(context.commands.openEditsMustEnd().listen([this] { commitOpacity(); })) {}

LayerLookValues LayerLooksEditor::lookOf(int layer) const { return lookOfLayer(context_.document, layer); }

// An image stands for itself and a unified image for those of its members that are images. Other
// layers, groups among them, give an empty list.
std::vector<int> LayerLooksEditor::imagesOf(int layer) const {
    const LayerModel& layers = context_.document.layers;
    const LayerNode* node = layers.layerNodeById(layer);
    if (layerAs<ImageLayer>(node)) return {layer};
    std::vector<int> images;
    if (const auto* unified = layerAs<UnifiedImageLayer>(node)) {
        for (const int member : unified->memberLayerIds)
            if (layerAs<ImageLayer>(layers.layerNodeById(member))) images.push_back(member);
    }
    return images;
}

double LayerLooksEditor::averageOpacity(const std::vector<int>& layers) const {
    double sum = 0;
    // A layer without an opacity of its own counts as fully opaque: 0.5 and none give 0.75.
    for (const int layer : layers) sum += lookOf(layer).opacity.value_or(1);
    // Without layers it is 1, which also avoids dividing by zero.
    return layers.empty() ? 1 : sum / double(layers.size());
}

// Nothing when the layers differ, and nothing for an empty list. A layer without a mode counts as
// normal, so it agrees with one set to normal.
std::optional<LayerBlendMode> LayerLooksEditor::commonBlendMode(const std::vector<int>& layers) const {
    std::optional<LayerBlendMode> common;
    for (const int layer : layers) {
        const LayerBlendMode mode = lookOf(layer).blendMode.value_or(LayerBlendMode::normal);
        if (common && *common != mode) return std::nullopt;
        common = mode;
    }
    return common;
}

void LayerLooksEditor::beginOpacity(std::vector<int> layers) {
    // Edits still open are ended before the values to return to are read.
    context_.commands.commitOpenEdits();
    auto& byHand = context_.document.part<LooksByHand>();  // or a head pose would hide what is dragged
    // The braces are evaluated from left to right, so the opacity is read before the switch is
    // added. What add() returns is kept for commitOpacity(), which hands it back.
    for (const int layer : layers)
        drag_.push_back(
            {layer, lookOf(layer).opacity.value_or(1), byHand.add(layer, byHand.newSwitches({LayerLook::opacity}))});
}

// Gives every dragged layer the same opacity, whatever each had before. It makes no command; the
// frame is requested so that the change is seen during the drag.
void LayerLooksEditor::setOpacity(double opacity) {
    for (const Dragged& dragged : drag_) setLayerLook(context_.document, dragged.layer, {.opacity = opacity});
    context_.liveRig.requestFrame();
}

void LayerLooksEditor::commitOpacity() {
    std::vector<std::unique_ptr<DocumentCommand>> commands;
    // Empties `drag_` before the loop, so a call that comes back here during the push finds
    // nothing to commit twice.
    for (const Dragged& dragged : std::exchange(drag_, {})) {
        // Done for every dragged layer, also for one whose opacity ends where it began and gets no
        // command.
        context_.document.part<LooksByHand>().set(dragged.layer, dragged.switchesBefore);
        const double after = lookOf(dragged.layer).opacity.value_or(1);
        // If layers at 1, 0.5 and 0.8 are dragged to 0.5, the second is left out and the other two
        // make one step.
        if (after == dragged.before) continue;
        // The document already holds the new opacity, so the old one has to be given along.
        commands.push_back(std::make_unique<LayerLookCommand>(context_.document, dragged.layer,
                                                              LayerLookValues{.opacity = dragged.before},
                                                              LayerLookValues{.opacity = after}));
    }
    push(std::move(commands));
}

void LayerLooksEditor::setBlendMode(const std::vector<int>& layers, LayerBlendMode mode) {
    std::vector<std::unique_ptr<DocumentCommand>> commands;
    for (const int layer : layers) {
        // A look without a mode isn't equal to `normal` here, so choosing normal for it does make
        // a command.
        if (lookOf(layer).blendMode == mode) continue;
        commands.push_back(
            std::make_unique<LayerLookCommand>(context_.document, layer, LayerLookValues{.blendMode = mode}));
    }
    push(std::move(commands));
}

// No commands make no undo step, and a single one is pushed as it is. Several are wrapped, so that
// one undo takes all of them back.
void LayerLooksEditor::push(std::vector<std::unique_ptr<DocumentCommand>> commands) {
    if (commands.empty()) return;
    if (commands.size() == 1) context_.commands.push(std::move(commands.front()));
    else context_.commands.push(std::make_unique<CompoundCommand>(std::move(commands)));
}

}  // namespace quillo
