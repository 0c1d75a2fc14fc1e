/*
 * Reads and changes the shape of a layer's first cage, which is its own deltas plus the residual
 * of its departure, with shifts laid on top for the moment. A shape is taken as a value, altered,
 * and handed back; the cage is then moved by the difference between old and new, so that what
 * poses or eyes added to it stays. Changing the shifts moves cages in the same way but leaves the
 * kept shapes as they are.
 */
#include "app/rig/model/poses/own_shape.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/point_deltas.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

namespace {

bool isPoseLayer(const DocumentState& document, int layer) {
    return layerAs<PoseLayerNode>(document.layers.layerNodeById(layer));
}

// Only the direct parents are asked, and a layer without any is not turned.
bool isTurnedByOthers(DocumentState& document, int layer) {
    const auto& cages = document.part<MeshStore>();
    const OrderedSet<int>& parents = document.part<PoseBindings>().linkedIds(layer);
    return std::ranges::any_of(parents, [&](int parent) { return !cages.isLayerAtRest(parent); });
}

bool isMovedByOthers(DocumentState& document, int layer) {
    return isPoseLayer(document, layer) || document.part<PoseBindings>().isBound(layer) ||
           !document.part<EyeKeyframeStore>().keyframesOf(layer).empty();
}

/// The cage comes to stand in the second shape, or as far from it as others have it from the first.
void moveShown(DocumentState& document, const Cage& cage, const std::vector<QPointF>& from, std::vector<QPointF> to) {
    // What others added is kept: with the cage at 5, a first shape of 2 and a second of 3, the
    // cage goes to 5 - 2 + 3 = 6. A layer that nobody moves goes straight to 3.
    if (isMovedByOthers(document, cage.layerId())) to = sumOf(sumOf(cage.controlDeltas(), from, -1), to);
    document.part<MeshStore>().followRig(cage.id(), std::move(to));
}

}  // namespace

std::optional<KeptShape> keptShapeOf(DocumentState& document, int layer) {
    const Cage* const cage = document.part<MeshStore>().firstCageOfLayer(layer);
    if (!cage) return std::nullopt;
    return KeptShape{.own = cage->ownDeltas(),
                     .departure = document.part<PoseLayerRegistry>().departureOf(layer),
                     .eyes = document.part<EyeQueries>().stanceOf(layer),
                     .cage = cage->id()};
}

KeptShapes keptShapes(DocumentState& document) {
    KeptShapes shapes;
    // The list has one cage for each layer, its first, so the shape asked for below exists.
    for (const Cage* cage : document.part<MeshStore>().cagesByLayer())
        shapes.set(cage->layerId(), *keptShapeOf(document, cage->layerId()));
    return shapes;
}

void setKeptShape(DocumentState& document, int layer, KeptShape shape) {
    const std::optional<KeptShape> before = keptShapeOf(document, layer);
    // Deltas of another length belong to another cage and are refused; an unchanged shape moves
    // nothing.
    if (!before || before->own.size() != shape.own.size() || *before == shape) return;
    auto& cages = document.part<MeshStore>();
    const Cage& cage = *cages.firstCageOfLayer(layer);
    const QString id = cage.id();
    // Both shapes are worked out before the lines below move the parts out of `shape`.
    moveShown(document, cage, shapeInMoment(document, layer, *before), shapeInMoment(document, layer, shape));
    if (shape.departure != before->departure)
        document.part<PoseLayerRegistry>().setDeparture(layer, std::move(shape.departure));
    cages.setOwnDeltas(id, std::move(shape.own));
    document.part<EyeQueries>().setStance(layer, shape.eyes);  // eyes that come to be posed follow their keyframes then
}

// A residual of another length, an empty one among them, adds nothing, so the own deltas come back
// alone.
std::vector<QPointF> wholeShapeOf(const KeptShape& shape) { return sumOf(shape.own, shape.departure.residual); }

void showShifts(DocumentState& document, ShownShifts::Layers shifts) {
    auto& shown = document.part<ShownShifts>();
    if (shown.layers().empty() && shifts.empty()) return;
    const KeptShapes kept = keptShapes(document);
    // Measured before the shifts are replaced, because shapeInMoment reads the ones now shown.
    // Layers that lose their shift are included too, or their cages would stay displaced.
    OrderedMap<int, std::vector<QPointF>> before;
    for (const auto& [layer, shape] : kept)
        if (shown.layers().contains(layer) || shifts.contains(layer))
            before.set(layer, shapeInMoment(document, layer, shape));
    shown.replaceAll(std::move(shifts));
    auto& cages = document.part<MeshStore>();
    for (const auto& [layer, from] : before)
        moveShown(document, *cages.firstCageOfLayer(layer), from, shapeInMoment(document, layer, *kept.get(layer)));
    // One notice for all layers together, after the last cage has moved.
    cages.notifyListeners();
}

std::vector<QPointF> shapeInMoment(DocumentState& document, int layer, const KeptShape& shape) {
    const Cage* const cage = document.part<MeshStore>().firstCageOfLayer(layer);
    // The shift is looked up with the id of the cage, so one made for another cage of the layer
    // doesn't count.
    const ShownShifts::Shift* const shift = cage ? document.part<ShownShifts>().find(layer, cage->id()) : nullptr;
    return shift ? sumOf(sumOf(wholeShapeOf(shape), shift->own), shift->departure) : wholeShapeOf(shape);
}

KeptShape aloneShapeOf(KeptShape shape) {
    // The residual goes into the own deltas before the departure is cleared, or it would be lost:
    // own 2 and residual 1 become own 3 and no residual.
    if (!shape.departure.residual.empty()) shape.reshape(wholeShapeOf(shape));
    shape.departure = {};
    return shape;
}

void standAlone(DocumentState& document, int layer) {
    std::optional<KeptShape> shape = keptShapeOf(document, layer);
    if (!shape) return;
    shape = aloneShapeOf(std::move(*shape));
    setKeptShape(document, layer, *shape);
    auto& cages = document.part<MeshStore>();
    // setKeptShape keeps what poses or eyes added and does nothing for an unchanged shape. This
    // sets the cage to the shape itself, so those additions go in either case.
    cages.followRig(cages.firstCageOfLayer(layer)->id(), shapeInMoment(document, layer, *shape));
    cages.notifyListeners();
}

void shapeByHand(DocumentState& document, int layer, const std::vector<QPointF>& change) {
    std::optional<KeptShape> shape = keptShapeOf(document, layer);
    if (!shape || change.size() != shape->own.size()) return;
    if (isPoseLayer(document, layer) || isTurnedByOthers(document, layer)) {
        std::vector<QPointF>& residual = shape->departure.residual;
        // With a residual of 1, a change of 2 makes 3; where there is none that fits, the change
        // becomes the residual. The own deltas stay as they are.
        residual = residual.size() == change.size() ? sumOf(std::move(residual), change) : change;
    } else {
        shape->reshape(sumOf(shape->own, change));
    }
    setKeptShape(document, layer, std::move(*shape));
}

}  // namespace quillo
