/*
 * Reads and writes the look of a layer, and builds the undoable command on top of that. A set of
 * optional values runs through it all: one that is absent is neither written nor restored, so an
 * undo leaves alone what the edit didn't touch. Along with the look, the command records in
 * LooksByHand which looks were switched, and undo puts that record back too.
 */
#include "app/document/commands/layer_look_command.h"

#include "app/document/model/document_state.h"

namespace quillo {

namespace {

template <class T>
void setIfPresent(ValueNotifier<T>& notifier, const std::optional<T>& value) {
    if (value) notifier.set(*value);
}

/// Takes from the present look what an edit is about to change.
LayerLookValues presentValuesOf(DocumentState& document, int layerId, const LayerLookValues& edited) {
    // Reads the whole look, then drops what the edit doesn't set. For an edit of {.visible =
    // false} on a visible layer with opacity 0.5, just visible = true is left, and undo won't
    // write the opacity.
    LayerLookValues values = lookOfLayer(document, layerId);
    if (!edited.visible) values.visible.reset();
    if (!edited.opacity) values.opacity.reset();
    if (!edited.blendMode) values.blendMode.reset();
    if (!edited.lightMode) values.lightMode.reset();
    if (!edited.clipTargets) values.clipTargets.reset();
    return values;
}

/// Those of the values that head poses may change.
std::vector<LayerLook> posedLooksOf(const LayerLookValues& values) {
    // Light mode and clip targets are left out, so an edit of those alone gives an empty list.
    std::vector<LayerLook> looks;
    if (values.visible) looks.push_back(LayerLook::visible);
    if (values.opacity) looks.push_back(LayerLook::opacity);
    if (values.blendMode) looks.push_back(LayerLook::blendMode);
    return looks;
}

}  // namespace

// Gives no values at all when the layer is gone. The present values come from the notifiers in
// looks(), not straight from the layer's fields.
LayerLookValues lookOfLayer(DocumentState& document, int layerId) {
    const LayerNode* layer = document.layers.layerNodeById(layerId);
    if (!layer) return {};
    auto& looks = document.layers.looks();
    return {.visible = looks.flagOf(layerId, layer->isVisible).value(),
            .opacity = looks.opacityOf(layerId, layer->opacity).value(),
            .blendMode = looks.blendModeOf(layerId, layer->blendMode()).value(),
            .lightMode = looks.lightModeOf(layerId).value(),
            .clipTargets = looks.clipTargetsOf(layerId).value()};
}

// Writes to the notifiers and leaves the fields of the layer node as they are. Does nothing when
// the layer is gone.
void setLayerLook(DocumentState& document, int layerId, const LayerLookValues& values) {
    const LayerNode* layer = document.layers.layerNodeById(layerId);
    if (!layer) return;
    auto& looks = document.layers.looks();
    setIfPresent(looks.flagOf(layerId, layer->isVisible), values.visible);
    setIfPresent(looks.opacityOf(layerId, layer->opacity), values.opacity);
    setIfPresent(looks.blendModeOf(layerId, layer->blendMode()), values.blendMode);
    setIfPresent(looks.lightModeOf(layerId), values.lightMode);
    setIfPresent(looks.clipTargetsOf(layerId), values.clipTargets);
}

// `after` is copied, not moved, into the last argument: presentValuesOf() reads it too, and the
// order in which arguments are evaluated isn't fixed.
LayerLookCommand::LayerLookCommand(DocumentState& document, int layerId, LayerLookValues after)
    : LayerLookCommand(document, layerId, presentValuesOf(document, layerId, after), after) {}

// switches_ is worked out from after_, so after_ has to stay declared ahead of it.
LayerLookCommand::LayerLookCommand(DocumentState& document, int layerId, LayerLookValues before, LayerLookValues after)
    : document_(document),
      layerId_(layerId),
      before_(std::move(before)),
      after_(std::move(after)),
      switches_(document.part<LooksByHand>().newSwitches(posedLooksOf(after_))) {}

void LayerLookCommand::apply() {
    setLayerLook(document_, layerId_, after_);
    // Kept anew at each redo, so that undo() puts back the switches from just before the latest
    // apply().
    switchesBefore_ = document_.part<LooksByHand>().add(layerId_, switches_);
}

void LayerLookCommand::undo() {
    setLayerLook(document_, layerId_, before_);
    document_.part<LooksByHand>().set(layerId_, switchesBefore_);
}

}  // namespace quillo
