#include "app/rig/relax/layer_shapes.h"

#include <algorithm>
#include <cmath>

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/live/pose_layer_registry.h"

namespace quillo {

namespace {

constexpr double kMoved = 1e-6;  // pixels

bool isSame(const LayerStance& before, const LayerStance& after) {
    return before.direction == after.direction &&
           std::equal(before.shape.begin(), before.shape.end(), after.shape.begin(), after.shape.end(),
                      [](QPointF a, QPointF b) { return std::hypot(a.x() - b.x(), a.y() - b.y()) <= kMoved; });
}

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
    std::optional<std::vector<QPointF>> shape = ownShapeOf(document, layer);
    if (!shape) return std::nullopt;
    const PoseDirection* const direction = document.part<PoseDirectionState>().find(layer);
    return LayerStance{std::move(*shape), direction ? std::optional(*direction) : std::nullopt};
}

void setStance(DocumentState& document, int layer, LayerStance stance) {
    if (stance.direction) document.part<PoseDirectionState>().set(layer, *stance.direction);
    setOwnShape(document, layer, std::move(stance.shape));
}

void recordStances(DocumentState& document, CommandStack& commands, const LayerStances& before) {
    LayerStances moved, after;
    for (const auto& [layer, stance] : before) {
        std::optional<LayerStance> present = stanceOf(document, layer);
        if (!present) continue;
        if (isSame(stance, *present)) {
            document.part<PoseLayerRegistry>().markChanged(layer);
            continue;
        }
        moved.set(layer, stance);
        after.set(layer, std::move(*present));
    }
    if (!after.empty())
        commands.push(std::make_unique<StandLayersCommand>(document, std::move(moved), std::move(after)));
}

void recordCageDeltasEdit(DocumentState& document, CommandStack& commands, const CageShifts& before) {
    LayerStances stances;
    for (const auto& [layer, shape] : before) {
        std::optional<LayerStance> stance = stanceOf(document, layer);
        if (!stance) continue;
        stance->shape = shape;
        stances.set(layer, std::move(*stance));
    }
    recordStances(document, commands, stances);
}

}  // namespace quillo
