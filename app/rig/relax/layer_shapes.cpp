#include "app/rig/relax/layer_shapes.h"

#include <algorithm>
#include <cmath>

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/authored_offsets.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

namespace {

constexpr double kMoved = 1e-6;  // pixels

bool isSame(const std::vector<QPointF>& before, const std::vector<QPointF>& after) {
    return std::equal(before.begin(), before.end(), after.begin(), after.end(), [](QPointF a, QPointF b) {
        return std::hypot(a.x() - b.x(), a.y() - b.y()) <= kMoved;
    });
}

class ShapeLayersCommand final : public DocumentCommand {
public:
    ShapeLayersCommand(DocumentState& document, CageShifts before, CageShifts after)
        : document_(document), before_(std::move(before)), after_(std::move(after)) {}

    void apply() override { set(after_); }
    void undo() override { set(before_); }
    OrderedSet<int> affectedLayerIds() const override {
        OrderedSet<int> layers;
        for (const auto& [layer, deltas] : after_) layers.insert(layer);
        return layers;
    }

private:
    void set(const CageShifts& shapes) {
        for (const auto& [layer, deltas] : shapes) setOwnShape(document_, layer, deltas);
    }

    DocumentState& document_;
    const CageShifts before_;
    const CageShifts after_;
};

}  // namespace

std::optional<std::vector<QPointF>> ownShapeOf(DocumentState& document, int layer) {
    const Cage* const cage = document.part<MeshStore>().firstCageOfLayer(layer);
    if (!cage) return std::nullopt;
    if (!document.part<PoseBindings>().isBound(layer)) return cage->controlDeltas();
    const std::vector<QPointF>* const own = document.part<AuthoredOffsets>().find(layer);
    const std::size_t points = std::size_t(cage->pointCount());
    return own && own->size() == points ? *own : std::vector<QPointF>(points);
}

void setOwnShape(DocumentState& document, int layer, std::vector<QPointF> deltas) {
    auto& cages = document.part<MeshStore>();
    const Cage* const cage = cages.firstCageOfLayer(layer);
    if (!cage || int(deltas.size()) != cage->pointCount()) return;
    if (document.part<PoseBindings>().isBound(layer)) {
        // The cage goes along with its own part; the rig's next frame tells exactly where to.
        const std::vector<QPointF> before = *ownShapeOf(document, layer);
        document.part<AuthoredOffsets>().set(layer, deltas);
        for (std::size_t i = 0; i < deltas.size(); ++i) deltas[i] += cage->controlDeltas()[i] - before[i];
    }
    cages.setCageDeltas(cage->id(), std::move(deltas));
}

void recordCageDeltasEdit(DocumentState& document, CommandStack& commands, const CageShifts& before) {
    CageShifts moved, after;
    for (const auto& [layer, deltas] : before) {
        std::optional<std::vector<QPointF>> present = ownShapeOf(document, layer);
        if (!present) continue;
        if (isSame(deltas, *present)) {
            document.part<PoseLayerRegistry>().markChanged(layer);
            continue;
        }
        moved.set(layer, deltas);
        after.set(layer, std::move(*present));
    }
    if (!after.empty())
        commands.push(std::make_unique<ShapeLayersCommand>(document, std::move(moved), std::move(after)));
}

}  // namespace quillo
