#include "app/rig/model/poses/own_shape.h"

#include "app/document/model/document_state.h"
#include "app/rig/model/live/eye_queries.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/authored_offsets.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

namespace {

/// What is kept for a cage that others move.
std::vector<QPointF> keptShape(DocumentState& document, const Cage& cage) {
    const std::vector<QPointF>* const kept = document.part<AuthoredOffsets>().find(cage.layerId());
    const std::size_t points = std::size_t(cage.pointCount());
    return kept && kept->size() == points ? *kept : std::vector<QPointF>(points);
}

void addGaze(DocumentState& document, int layer, double times, std::vector<QPointF>& deltas) {
    const EyeGaze* const gaze = document.part<EyeQueries>().gazeOf(layer);
    if (!gaze || gaze->shift.size() != deltas.size()) return;
    for (std::size_t i = 0; i < deltas.size(); ++i) deltas[i] += gaze->shift[i] * times;
}

}  // namespace

std::optional<std::vector<QPointF>> shapeOf(DocumentState& document, int layer) {
    const Cage* const cage = document.part<MeshStore>().firstCageOfLayer(layer);
    if (!cage) return std::nullopt;
    return document.part<PoseBindings>().isBound(layer) ? keptShape(document, *cage) : cage->controlDeltas();
}

std::optional<std::vector<QPointF>> ownShapeOf(DocumentState& document, int layer) {
    std::optional<std::vector<QPointF>> shape = shapeOf(document, layer);
    const std::vector<QPointF>* const aside = document.part<EyeQueries>().asideOf(layer);
    if (shape && aside && aside->size() == shape->size()) return *aside;
    if (shape) addGaze(document, layer, -1, *shape);
    return shape;
}

void addDeparture(DocumentState& document, int layer, std::vector<QPointF>& shape) {
    const std::vector<QPointF> residual = document.part<PoseLayerRegistry>().departureOf(layer).residual;
    if (residual.size() != shape.size()) return;
    for (std::size_t i = 0; i < shape.size(); ++i) shape[i] += residual[i];
}

void setShape(DocumentState& document, int layer, std::vector<QPointF> deltas) {
    auto& cages = document.part<MeshStore>();
    const Cage* const cage = cages.firstCageOfLayer(layer);
    if (!cage || int(deltas.size()) != cage->pointCount()) return;
    if (document.part<PoseBindings>().isBound(layer)) {
        // The rig's next frame tells exactly where to.
        const std::vector<QPointF> before = keptShape(document, *cage);
        document.part<AuthoredOffsets>().set(layer, deltas);
        for (std::size_t i = 0; i < deltas.size(); ++i) deltas[i] += cage->controlDeltas()[i] - before[i];
    }
    cages.setCageDeltas(cage->id(), std::move(deltas));
}

void setOwnShape(DocumentState& document, int layer, std::vector<QPointF> deltas) {
    if (auto& queries = document.part<EyeQueries>(); queries.asideOf(layer)) queries.putAside(layer, deltas);
    addGaze(document, layer, 1, deltas);
    setShape(document, layer, std::move(deltas));
}

void bringBackEyes(DocumentState& document, int layer) {
    auto& queries = document.part<EyeQueries>();
    if (!queries.asideOf(layer)) return;
    queries.setGaze(layer, {});
    setShape(document, layer, *queries.asideOf(layer));
    queries.forgetAside(layer);
}

void keepOwnShape(DocumentState& document, int layer, std::vector<QPointF> deltas) {
    if (auto& queries = document.part<EyeQueries>(); queries.asideOf(layer)) queries.putAside(layer, deltas);
    addGaze(document, layer, 1, deltas);
    document.part<AuthoredOffsets>().set(layer, std::move(deltas));
}

void standInShape(DocumentState& document, int layer) {
    auto& cages = document.part<MeshStore>();
    if (const Cage* cage = cages.firstCageOfLayer(layer)) {
        std::vector<QPointF> shape = keptShape(document, *cage);
        addDeparture(document, layer, shape);
        cages.setCageDeltas(cage->id(), std::move(shape));
    }
    document.part<PoseLayerRegistry>().markChanged(layer);
    document.part<AuthoredOffsets>().remove(layer);
}

}  // namespace quillo
