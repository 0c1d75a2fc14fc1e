/*
 * Runs a slider that takes layers from a captured beginning towards their rest. A drag is begin(),
 * any number of set() and then end(). start_ outlives the drag and is what set() computes from,
 * while beforeDrag_ holds how the layers stood when this drag began and becomes the undo side of
 * its command. Edits from elsewhere arrive through the two listeners and make the slider forget
 * both.
 */
#include "app/rig/relax/relax_slider.h"

#include <algorithm>

#include <QScopedValueRollback>

#include "app/document/commands/command_stack.h"
#include "app/document/commands/value_change_command.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/rig/model/point_deltas.h"

namespace quillo {

RelaxSlider::RelaxSlider(EditorContext& session, std::function<std::vector<int>()> layers)
    : session_(session), layers_(std::move(layers)) {
    listeners_.listen(session.commands, [this] { onEdit(); });
    listeners_.listen(session.document.part<PoseDirectionState>().revision(), [this] {
        const auto isTurned = [](const auto& entry) { return entry.second.direction.has_value(); };
        const bool isDragged = !beforeDrag_.empty();  // a frame under way tells of the turn before
        // Turns matter only if a captured layer has a direction; otherwise the beginning still
        // holds.
        if (!isDragged && std::any_of(start_.begin(), start_.end(), isTurned)) onEdit();
    });
}

void RelaxSlider::begin() {
    // Has to come before the capture: if this tells the listener of the command stack, onEdit()
    // clears both maps.
    session_.commands.commitOpenEdits();
    beforeDrag_.clear();
    for (const int id : layers_())
        if (std::optional<Layer> layer = present(id)) beforeDrag_.set(id, std::move(*layer));
    // Keeps the old beginning and amount. After a drag to 0.5, one to 0.2 gives 0.2 of the way
    // from start_, not from the half relaxed shape.
    if (continues(beforeDrag_)) return;
    start_ = beforeDrag_;
    amount_ = 0;
}

/// None for a layer without a cage.
std::optional<RelaxSlider::Layer> RelaxSlider::present(int layer) const {
    std::optional<KeptShape> shape = keptShapeOf(session_.document, layer);
    if (!shape) return std::nullopt;
    const PoseDirection* const direction = session_.document.part<PoseDirectionState>().find(layer);
    return Layer{std::move(*shape), direction ? std::optional(*direction) : std::nullopt};
}

void RelaxSlider::put(int id, Layer layer) const {
    if (layer.direction) session_.document.part<PoseDirectionState>().set(id, *layer.direction);
    setKeptShape(session_.document, id, std::move(layer.shape));
}

/// That much nearer to its rest, 0 to 1.
RelaxSlider::Layer RelaxSlider::relaxed(Layer layer, double amount) {
    if (amount <= 0) return layer;
    KeptShape& shape = layer.shape;
    std::vector<QPointF>& sculpted = shape.departure.residual;
    // Scales the turn towards the front: a roll of 20 at 0.25 becomes 15.
    if (auto& turn = layer.direction) *turn = {turn->direction * (1 - amount), turn->roll * (1 - amount)};
    // `sculpted` refers into the departure, so this changes the shape in place and leaves the rest
    // of the departure alone.
    if (amount < 1) sculpted = sumOf(sculpted, sculpted, -amount);
    else shape.departure = {};
    if (!std::ranges::all_of(shape.own, &QPointF::isNull)) shape.reshape(sumOf(shape.own, shape.own, -amount));
    return layer;
}

/// Whether these are the layers, and the cages, of the drag before.
bool RelaxSlider::continues(const Layers& layers) const {
    return !start_.empty() && std::all_of(layers.begin(), layers.end(), [&](const auto& entry) {
        const Layer* const begun = start_.get(entry.first);
        // A cage with another number of points cannot go on from the offsets that were captured.
        return begun && begun->shape.own.size() == entry.second.shape.own.size();
    });
}

void RelaxSlider::set(double amount) {
    if (start_.empty()) return;
    // Holds onEdit() off until the function returns. A reset in here would clear start_ while the
    // loop below runs over it.
    const QScopedValueRollback moving(isMoving_, true);
    amount_ = std::clamp(amount, 0.0, 1.0);
    // Computed from the beginning each time, so that calls don't add up: 0.5 twice is still half
    // way, not three quarters.
    for (const auto& [id, begun] : start_) put(id, relaxed(begun, amount_));
    session_.liveRig.pushEditNow();
    notifyListeners();
}

void RelaxSlider::end() {
    const QScopedValueRollback moving(isMoving_, true);
    Layers before, after;  // of those that have changed
    // Emptying beforeDrag_ ends the drag: the listener for directions reacts again, and a second
    // end() finds nothing to record.
    for (const auto& [id, layer] : std::exchange(beforeDrag_, {})) {
        std::optional<Layer> now = present(id);
        if (!now || *now == layer) continue;
        before.set(id, layer);
        after.set(id, std::move(*now));
    }
    if (!after.empty())
        session_.commands.push(std::make_unique<ValueChangeCommand<Layers>>(
            ValueChange<Layers>{.before = std::move(before),
                                .after = std::move(after),
                                .setValue =
                                    [this](const Layers& layers) {
                                        for (const auto& [id, layer] : layers) put(id, layer);
                                    },
                                .onChanged = [this] { session_.liveRig.pushEditNow(); }}));
    notifyListeners();
}

void RelaxSlider::onEdit() {
    // With no beginning there is nothing to forget, and nobody is notified.
    if (!isMoving_ && !start_.empty()) reset();
}

void RelaxSlider::reset() {
    // Leaves the layers as they stand; the next begin() finds start_ empty and captures them anew.
    start_.clear();
    beforeDrag_.clear();
    amount_ = 0;
    notifyListeners();
}

}  // namespace quillo
