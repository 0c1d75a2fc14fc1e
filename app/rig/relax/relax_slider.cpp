#include "app/rig/relax/relax_slider.h"

#include <algorithm>

#include <QScopedValueRollback>

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/rig/relax/layer_shapes.h"

namespace quillo {

RelaxSlider::RelaxSlider(EditorContext& session, std::function<std::vector<int>()> layers)
    : session_(session), layers_(std::move(layers)) {
    listeners_.listen(session.commands, [this] { onEdit(); });
    listeners_.listen(session.document.part<PoseDirectionState>().revision(), [this] {
        const auto isTurned = [](const auto& entry) { return entry.second.direction.has_value(); };
        if (std::any_of(start_.begin(), start_.end(), isTurned)) onEdit();
    });
}

void RelaxSlider::begin() {
    OrderedMap<int, Layer> layers;
    beforeDrag_.clear();
    for (const int id : layers_()) {
        std::optional<std::vector<QPointF>> shape = ownShapeOf(session_.document, id);
        if (!shape) continue;
        const PoseDirection* const direction = session_.document.part<PoseDirectionState>().find(id);
        beforeDrag_.set(id, *shape);
        layers.set(id, {std::move(*shape), direction ? std::optional(*direction) : std::nullopt});
    }
    if (continues(layers)) return;
    start_ = std::move(layers);
    amount_ = 0;
}

/// Whether these are the layers, and the cages, of the drag before.
bool RelaxSlider::continues(const OrderedMap<int, Layer>& layers) const {
    return !start_.empty() && std::all_of(layers.begin(), layers.end(), [&](const auto& entry) {
        const Layer* const begun = start_.get(entry.first);
        return begun && begun->shape.size() == entry.second.shape.size();
    });
}

void RelaxSlider::set(double amount) {
    if (start_.empty()) return;
    const QScopedValueRollback moving(isMoving_, true);
    amount_ = std::clamp(amount, 0.0, 1.0);
    const double kept = 1 - amount_;
    for (const auto& [id, layer] : start_) {
        if (const auto& turn = layer.direction)
            session_.document.part<PoseDirectionState>().set(id, {turn->direction * kept, turn->roll * kept});
        std::vector<QPointF> shape = layer.shape;
        for (QPointF& delta : shape) delta *= kept;
        setOwnShape(session_.document, id, std::move(shape));
    }
    session_.liveRig.pushEditNow();
    notifyListeners();
}

void RelaxSlider::end() {
    const QScopedValueRollback moving(isMoving_, true);
    recordCageDeltasEdit(session_.document, session_.commands, std::exchange(beforeDrag_, {}));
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
