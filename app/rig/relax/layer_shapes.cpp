/*
 * Reads and writes how a layer stands, moves a stance towards rest, and records changes of stances
 * for undo. A caller keeps the result of stanceOf() for its layers, changes them, for instance
 * with relaxed() and setStance(), and then hands the earlier stances to recordStances(), which
 * compares them with the present ones.
 */
#include "app/rig/relax/layer_shapes.h"

#include <algorithm>

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/point_deltas.h"

namespace quillo {

namespace {

// Puts whole stances back rather than differences. Both maps hold the same layers, as
// recordStances() fills them in pairs, so the affected layers can be read from either.
class StandLayersCommand final : public DocumentCommand {
public:
    StandLayersCommand(DocumentState& document, LayerStances before, LayerStances after)
        : document_(document), before_(std::move(before)), after_(std::move(after)) {}

    void apply() override { set(after_); }
    void undo() override { set(before_); }
    OrderedSet<int> affectedLayerIds() const override {
        OrderedSet<int> layers;
        for (const auto& [layer, stance] : after_) layers.insert(layer);
        return layers;
    }

private:
    void set(const LayerStances& stances) {
        for (const auto& [layer, stance] : stances) setStance(document_, layer, stance);
    }

    DocumentState& document_;
    const LayerStances before_;
    const LayerStances after_;
};

}  // namespace

std::optional<LayerStance> stanceOf(DocumentState& document, int layer) {
    std::optional<KeptShape> shape = keptShapeOf(document, layer);
    if (!shape) return std::nullopt;
    const PoseDirection* const direction = document.part<PoseDirectionState>().find(layer);
    return LayerStance{std::move(*shape), direction ? std::optional(*direction) : std::nullopt};
}

void setStance(DocumentState& document, int layer, LayerStance stance) {
    if (stance.direction) document.part<PoseDirectionState>().set(layer, *stance.direction);
    setKeptShape(document, layer, std::move(stance.shape));
}

LayerStance relaxed(LayerStance stance, double amount) {
    // The amount is not clamped here. Above 1 the own shape would go past its rest to the other
    // side.
    if (amount <= 0) return stance;
    KeptShape& shape = stance.shape;
    std::vector<QPointF>& sculpted = shape.departure.residual;
    if (auto& turn = stance.direction) *turn = {turn->direction * (1 - amount), turn->roll * (1 - amount)};
    // Takes off a share of itself: at 0.25 an offset of 8 becomes 6. At 1 the whole departure
    // goes, not just its residual.
    if (amount < 1) sculpted = sumOf(sculpted, sculpted, -amount);
    else shape.departure = {};
    // An own shape without any offset is already at rest and is not reshaped.
    if (!std::ranges::all_of(shape.own, &QPointF::isNull)) shape.reshape(sumOf(shape.own, shape.own, -amount));
    return stance;
}

void recordStances(DocumentState& document, CommandStack& commands, const LayerStances& before) {
    LayerStances moved, after;
    for (const auto& [layer, stance] : before) {
        std::optional<LayerStance> present = stanceOf(document, layer);
        // A layer that has lost its cage since then is left out as well, as there is no present
        // stance to go with the earlier one.
        if (!present || *present == stance) continue;
        moved.set(layer, stance);
        after.set(layer, std::move(*present));
    }
    if (!after.empty())
        commands.push(std::make_unique<StandLayersCommand>(document, std::move(moved), std::move(after)));
}

}  // namespace quillo
