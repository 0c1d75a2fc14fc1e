/*
 * Drags the selected layers by changing their offsets live, and turns the whole drag into one
 * command at the end. press() settles the selection and stores the starting offsets, move() writes
 * new offsets from those, and release() commits the edit, which calls commit(); a cancelled edit
 * calls restore() instead.
 */
#include "app/tools/select/layer_move_tool.h"

#include "app/animation/commands/move_layers_command.h"
#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_picker.h"
#include "app/engine/context/editor_context.h"
#include "app/rig/geometry/pick_points.h"
#include "app/tools/common/carried_layers.h"
#include "app/tools/layer_pick_tool.h"

namespace quillo {

/// Whether one of several selected layers lies under the point.
bool LayerMoveTool::pressesSelected(QPointF document) const {
    if (session_.document.selection.selectedIds().size() < 2) return false;
    const OrderedSet<int> selected = selectedLayersOf(session_.document);
    const std::vector<int> under = LayerPicker(session_.document).layersAt(document);
    return std::any_of(under.begin(), under.end(), [&](int layer) { return selected.contains(layer); });
}

void LayerMoveTool::press(const CanvasPointer& pointer) {
    const std::optional<QPointF> at = documentPointUnder(session_.viewport, pointer.position);
    if (!at) return;
    const bool adds = pointer.keys.testFlag(Qt::ShiftModifier);
    // A press on one of several selected layers leaves the selection alone for now; commit()
    // narrows it if no layer moved.
    keepsSelection_ = !adds && pressesSelected(*at);
    if (!keepsSelection_) picker_.selectAt(pointer.position, 1, adds);
    edit().begin([this] { commit(); }, [this] { restore(); });
    start_ = at;
    releasedAt_ = pointer.position;
    for (const int layer : withCarriedLayers(session_.document, selectedLayersOf(session_.document)))
        offsets_[layer] = session_.document.layers.looks().offsetOf(layer).value();
}

void LayerMoveTool::move(const CanvasPointer& pointer) {
    const std::optional<QPointF> at = documentPointUnder(session_.viewport, pointer.position);
    if (!start_ || !at) return;
    // Counted from the press rather than from the last move, so that errors do not add up over
    // many moves.
    for (const auto& [layer, offset] : offsets_) session_.document.layers.looks().offsetOf(layer).set(offset + *at - *start_);
}

void LayerMoveTool::release(const CanvasPointer& pointer) {
    // commit() reads this place, so it is stored first.
    releasedAt_ = pointer.position;
    edit().commit();
}

void LayerMoveTool::commit() {
    OrderedMap<int, MoveLayersCommand::Move> moves;
    for (const auto& [layer, before] : offsets_) {
        // A layer may have gone since the press.
        if (!session_.document.layers.layerNodeById(layer)) continue;
        ValueNotifier<QPointF>& offset = session_.document.layers.looks().offsetOf(layer);
        if (offset.value() != before) moves[layer] = {.before = before, .after = offset.value()};
    }
    const bool wasClick = moves.empty();
    const bool picksOne = std::exchange(keepsSelection_, false) && wasClick;
    // The old offsets go back before the command is pushed, so that pushing it makes the change.
    // This also clears offsets_ and keepsSelection_, which is why both are read above.
    restore();
    if (picksOne) picker_.selectAt(releasedAt_);
    if (!wasClick)
        session_.commands.push(std::make_unique<MoveLayersCommand>(session_.document, std::move(moves)));
}

void LayerMoveTool::restore() {
    for (const auto& [layer, offset] : offsets_)
        if (session_.document.layers.layerNodeById(layer)) session_.document.layers.looks().offsetOf(layer).set(offset);
    forget();
}

void LayerMoveTool::forget() {
    start_.reset();
    offsets_.clear();
    keepsSelection_ = false;
}

}  // namespace quillo
