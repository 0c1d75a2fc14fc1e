/*
 * Turns a joint and carries the bound cage points along. JointTurn first captures the shapes as
 * the artist has them and, where a moment is looked at, as they are seen. turnJoint() calculates
 * from these captured shapes and not from the present ones, so repeated calls during a drag don't
 * add up and a return to the old angle restores the capture. It stores the rig, then the artist's
 * shapes, and last the shifts that the moment adds to them.
 */
#include "app/animation/commands/joint_commands.h"

#include <algorithm>
#include <map>

#include "app/animation/model/joint_rig_store.h"
#include "app/document/model/document_state.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/point_deltas.h"

namespace quillo {

namespace {

bool isPoseLayer(const DocumentState& document, int layer) {
    return layerAs<PoseLayerNode>(document.layers.layerNodeById(layer));
}

void setShape(DocumentState& document, const JointTurn& before, const QString& cageId, std::vector<QPointF> carried) {
    auto& cages = document.part<MeshStore>();
    const Cage* const cage = cages.cageById(cageId);
    if (!cage) return;
    const int layer = cage->layerId();
    if (cages.firstCageOfLayer(layer) != cage) return void(cages.setCageDeltas(cageId, std::move(carried)));
    // Starts from the layer's whole kept shape before the turn. If the points haven't moved, it
    // goes back unchanged, which is how an undo restores it.
    KeptShape shape = *before.layers.get(layer);
    const bool isMoved = carried != *before.own.shapes.get(cageId);
    if (isMoved && isPoseLayer(document, layer)) shape.departure.residual = std::move(carried);
    else if (isMoved) shape.reshape(std::move(carried));
    setKeptShape(document, layer, std::move(shape));
}

/// Of a pose layer, whose keyframes have the rest, it is what was sculpted on it.
std::vector<QPointF> artistsShapeOf(DocumentState& document, const Cage& cage) {
    const int layer = cage.layerId();
    // Only the first cage of a pose layer is read through the kept shape; further cages have their
    // own offsets, matching the way setShape() writes them.
    if (!isPoseLayer(document, layer) || document.part<MeshStore>().firstCageOfLayer(layer) != &cage)
        return cage.ownDeltas();
    return wholeShapeOf(*keptShapeOf(document, layer));
}

/// The same with what the moment adds that is looked at; none for a cage that it leaves alone.
std::optional<std::vector<QPointF>> shapeSeen(DocumentState& document, const Cage& cage) {
    const ShownShifts::Shift* const moment = document.part<ShownShifts>().find(cage.layerId(), cage.id());
    return moment ? std::optional(sumOf(artistsShapeOf(document, cage), moment->own)) : std::nullopt;
}

/// The points of a layer's cages as the artist has them, or in these shapes.
JointPlaces::CagePoints pointsIn(DocumentState& document, int layer,
                                 const OrderedMap<QString, std::vector<QPointF>>& shapes) {
    return jointCagePoints(document, layer, [&](const Cage& cage) {
        const std::vector<QPointF>* const shape = shapes.get(cage.id());
        return sumOf(cage.controlPoints(), shape ? *shape : artistsShapeOf(document, cage));
    });
}

/// Moves the bound points in these shapes as the joints move from one pose to the other.
JointTurn::Carried carriedOn(DocumentState& document, const JointRig& from, const JointRig& to, JointTurn::Carried carried) {
    // These names refer into the by-value parameter, so writing to `shapes` changes what is
    // returned, not the caller's capture.
    auto& [shapes, away] = carried;
    const LayerGeometry geometry(document.layers);
    const auto& cages = document.part<MeshStore>();
    std::map<JointCageRef, QPointF> rest;
    for (const auto& [joint, refs] : from.bindings) {
        if (!from.joint(joint)) continue;
        for (const JointCageRef& ref : refs) {
            const Cage* const cage = cages.cageById(ref.cage);
            const std::vector<QPointF>* const shape = shapes.get(ref.cage);
            // Bindings may name a cage that is gone or wasn't captured, or a node outside the cage
            // or the captured shape. Such points are left where they are.
            if (!cage || !shape || ref.node < 0 || ref.node >= std::min(cage->pointCount(), int(shape->size()))) continue;
            const QPointF place = cage->controlPoints()[std::size_t(ref.node)] + (*shape)[std::size_t(ref.node)];
            // Goes to document pixels, then into the rig's frame, and takes out the old pose. With
            // a layer at (100, 0) and scale 2, the place (12, 1) becomes (124, 2), and an `away`
            // of (4, 2) leaves (120, 0).
            rest[ref] = from.restOf(joint, geometry.layerToDocument(cage->layerId(), place) - away);
        }
    }
    for (const auto& [ref, position] : to.poseCageNodes(rest)) {
        const Cage& cage = *cages.cageById(ref.cage);
        // The same way back: a posed (100, 20) plus (4, 2) is (104, 22), in the layer (2, 11), and
        // less the laid point (10, 0) the offset is (-8, 11).
        shapes[ref.cage][std::size_t(ref.node)] =
            geometry.documentToLayer(cage.layerId(), position + away) - cage.controlPoints()[std::size_t(ref.node)];
    }
    return carried;
}

}  // namespace

JointPlaces::CagePoints jointCagePoints(DocumentState& document, int layer,
                                        const std::function<std::vector<QPointF>(const Cage&)>& placesOf) {
    JointPlaces::CagePoints points;
    const LayerPlacement placement = LayerGeometry(document.layers).placementOf(layer);
    for (const Cage* cage : document.part<MeshStore>().cagesOfLayer(layer)) {
        const std::vector<QPointF>& laid = cage->controlPoints();
        const std::vector<QPointF> now = placesOf(*cage);
        // placesOf() must not return more points than the cage has, as `laid` is read at the same
        // index.
        for (std::size_t i = 0; i < now.size(); ++i)
            points[{cage->id(), int(i)}] = {placement.toDocument(laid[i]), placement.toDocument(now[i])};
    }
    return points;
}

JointPlaces::CagePoints jointCagePoints(DocumentState& document, int layer) { return pointsIn(document, layer, {}); }

// The joint must exist in the rig. Each bound cage is captured once, however many of its points
// are bound.
JointTurn::JointTurn(DocumentState& document, const JointRig& rig, int joint)
    : rigId(rig.id), joint(joint), angle(rig.joint(joint)->angle) {
    const auto& cages = document.part<MeshStore>();
    for (const auto& [id, refs] : rig.bindings)
        for (const JointCageRef& ref : refs)
            if (const Cage* cage = cages.cageById(ref.cage); cage && !own.shapes.contains(ref.cage)) {
                own.shapes.set(ref.cage, artistsShapeOf(document, *cage));
                if (auto shape = shapeSeen(document, *cage)) seen.shapes.set(ref.cage, std::move(*shape));
                layers.set(cage->layerId(), *keptShapeOf(document, cage->layerId()));
            }
    const std::optional<int> parent = rig.joint(joint)->parent;
    // A joint without a parent keeps an `away` of zero.
    if (!parent) return;
    const auto& rest = document.part<JointRigStore>().restPositions();
    // If the rig has the parent at (100, 0) but the sculpted shape has taken it to (104, 2),
    // `away` is (4, 2). It is worked out separately for both shapes, as a moment may have moved
    // the parent further.
    for (Carried* const carried : {&own, &seen})
        carried->away = JointPlaces(rig, rest, pointsIn(document, rig.layerId, carried->shapes)).of(*parent) -
                        rig.jointPosition(*parent);
}

void turnJoint(DocumentState& document, const JointTurn& before, double angle) {
    auto& joints = document.part<JointRigStore>();
    const JointRig* const present = joints.rig(before.rigId);
    if (!present || !present->joint(before.joint)) return;
    // A drag may have turned the stored joint already, so the old angle is put back in for the
    // start. From 0 by way of 0.5 to 1, the points still turn by 1 in all.
    const JointRig from = present->withJointAngle(before.joint, before.angle);
    const JointRig to = present->withJointAngle(before.joint, angle);
    const bool isTurned = angle != before.angle;
    const JointTurn::Carried own = isTurned ? carriedOn(document, from, to, before.own) : before.own;
    joints.put(to);
    for (const auto& [cageId, shape] : own.shapes) setShape(document, before, cageId, shape);
    if (before.seen.shapes.empty()) return;

    ShownShifts::Layers shifts = document.part<ShownShifts>().layers();
    const JointTurn::Carried seen = isTurned ? carriedOn(document, from, to, before.seen) : before.seen;
    // The shift is what is seen less the artist's new shape, so that both together give the seen
    // shape again. Each cage in `seen` was captured in `own` too, so the lookup finds it.
    for (const auto& [cageId, shape] : seen.shapes)
        if (const Cage* const cage = document.part<MeshStore>().cageById(cageId))
            shifts[cage->layerId()].own = sumOf(shape, *own.shapes.get(cageId), -1);
    showShifts(document, std::move(shifts));
}

// Cages that are gone by now contribute no layer, and several cages of one layer count once.
OrderedSet<int> RotateJointCommand::affectedLayerIds() const {
    OrderedSet<int> layerIds;
    for (const auto& [cageId, shape] : before_.own.shapes)
        if (const Cage* cage = document_.part<MeshStore>().cageById(cageId)) layerIds.insert(cage->layerId());
    return layerIds;
}

}  // namespace quillo
