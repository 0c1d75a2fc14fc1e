#include "app/rig/relax/relax_slider.h"

#include <algorithm>

#include <QScopedValueRollback>

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"

namespace quillo {

RelaxSlider::RelaxSlider(EditorContext& session, std::function<std::vector<int>()> layers)
    : session_(session), layers_(std::move(layers)) {
    listeners_.listen(session.commands, [this] { onEdit(); });
    listeners_.listen(session.document.part<PoseDirectionState>().revision(), [this] {
        const auto isTurned = [](const auto& entry) { return entry.second.direction.has_value(); };
        const bool isDragged = !beforeDrag_.empty();  // a frame under way tells of the turn before
        if (!isDragged && std::any_of(start_.begin(), start_.end(), isTurned)) onEdit();
    });
}

void RelaxSlider::begin() {
    session_.commands.commitOpenEdits();
    beforeDrag_.clear();
    for (const int id : layers_())
        if (std::optional<LayerStance> stance = stanceOf(session_.document, id)) beforeDrag_.set(id, std::move(*stance));
    if (continues(beforeDrag_)) return;
    start_ = beforeDrag_;
    amount_ = 0;
}

/// Whether these are the layers, and the cages, of the drag before.
bool RelaxSlider::continues(const LayerStances& layers) const {
    return !start_.empty() && std::all_of(layers.begin(), layers.end(), [&](const auto& entry) {
        const LayerStance* const begun = start_.get(entry.first);
        return begun && begun->shape.own.size() == entry.second.shape.own.size();
    });
}

void RelaxSlider::set(double amount) {
    if (start_.empty()) return;
    const QScopedValueRollback moving(isMoving_, true);
    amount_ = std::clamp(amount, 0.0, 1.0);
    for (const auto& [id, begun] : start_) setStance(session_.document, id, relaxed(begun, amount_));
    session_.liveRig.pushEditNow();
    notifyListeners();
}

void RelaxSlider::end() {
    const QScopedValueRollback moving(isMoving_, true);
    recordStances(session_.document, session_.commands, std::exchange(beforeDrag_, {}));
    notifyListeners();
}

void RelaxSlider::onEdit() {
    if (!isMoving_ && !start_.empty()) reset();
}

void RelaxSlider::reset() {
    start_.clear();
    beforeDrag_.clear();
    amount_ = 0;
    notifyListeners();
}

}  // namespace quillo
