#include "app/rig/relax/layer_shapes.h"

#include <algorithm>
#include <cmath>

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/relax/keyed_shapes.h"

namespace quillo {

namespace {

constexpr double kMoved = 1e-6;  // pixels

bool isSame(const LayerStance& before, const LayerStance& after) {
    return before.direction == after.direction &&
           std::equal(before.shape.begin(), before.shape.end(), after.shape.begin(), after.shape.end(),
                      [](QPointF a, QPointF b) { return std::hypot(a.x() - b.x(), a.y() - b.y()) <= kMoved; });
}

bool isPoseLayer(DocumentState& document, int layer) {
    return layerAs<PoseLayerNode>(document.layers.layerNodeById(layer));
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
    LayerStance stance{std::move(*shape), direction ? std::optional(*direction) : std::nullopt};
    if (isPoseLayer(document, layer)) stance.unkeyed = document.part<PoseLayerRegistry>().departureOf(layer).residual;
    return stance;
}

void setStance(DocumentState& document, int layer, LayerStance stance) {
    if (stance.direction) document.part<PoseDirectionState>().setWithShape(layer, *stance.direction);
    setOwnShape(document, layer, std::move(stance.shape));
    if (isPoseLayer(document, layer))
        document.part<PoseLayerRegistry>().setDeparture(layer, {.residual = std::move(stance.unkeyed)});
}

void recordStances(DocumentState& document, CommandStack& commands, const LayerStances& before) {
    auto& registry = document.part<PoseLayerRegistry>();
    const PoseLayerRegistry::Departures departures = registry.departures();
    auto edit = withDepartures(document, [&]() -> std::unique_ptr<DocumentCommand> {
        LayerStances moved, after;
        for (const auto& [layer, stance] : before) {
            std::optional<LayerStance> present = stanceOf(document, layer);
            if (!present) continue;
            if (isSame(stance, *present)) {
                if (!isPoseLayer(document, layer)) registry.markChanged(layer);
                continue;
            }
            moved.set(layer, stance);
            after.set(layer, std::move(*present));
        }
        if (after.empty() && registry.departures() == departures) return nullptr;
        return std::make_unique<StandLayersCommand>(document, std::move(moved), std::move(after));
    });
    if (edit) commands.push(std::move(edit));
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
