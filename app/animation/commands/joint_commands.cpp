#include "app/animation/commands/joint_commands.h"

#include <algorithm>
#include <map>
#include <numbers>

#include <QTransform>

#include "app/animation/model/joint_rig_store.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

namespace {

/// From document coordinates to a layer's pixels.
QTransform documentToLayer(DocumentState& document, int layerId) {
    const LayerNode* layer = document.layers.layerNodeById(layerId);
    if (!layer) return {};
    const QPointF corner = layer->toDocument({}) + document.layers.looks().offsetOf(layerId).value();
    return QTransform::fromTranslate(corner.x(), corner.y())
        .rotateRadians(layer->rotation)
        .scale(layer->scale, layer->verticalScale())
        .inverted();
}

std::vector<QPointF> difference(const std::vector<QPointF>& to, const std::vector<QPointF>& from) {
    std::vector<QPointF> shifts = to;
    for (std::size_t i = 0; i < std::min(from.size(), to.size()); ++i) shifts[i] -= from[i];
    return shifts;
}

}  // namespace

OrderedSet<int> applyJointPoseToCages(DocumentState& document, const JointRig& rig) {
    auto& meshes = document.part<MeshStore>();
    std::map<QString, std::vector<std::pair<int, QPointF>>> posedPoints;
    for (const auto& [ref, position] : rig.poseCageNodes(document.part<JointRigStore>().restPositions()))
        posedPoints[ref.cage].emplace_back(ref.node, position);

    OrderedSet<int> layerIds;
    for (const auto& [cageId, points] : posedPoints) {
        const Cage* cage = meshes.cageById(cageId);
        if (!cage) continue;
        layerIds.insert(cage->layerId());
        const QTransform toLayer = documentToLayer(document, cage->layerId());
        std::vector<QPointF> deltas = cage->controlDeltas();
        for (const auto& [node, position] : points)
            if (node >= 0 && node < cage->pointCount())
                deltas[std::size_t(node)] = toLayer.map(position) - cage->controlPoints()[std::size_t(node)];
        meshes.setCageDeltas(cageId, std::move(deltas));
    }
    return layerIds;
}

void RotateJointCommand::apply() {
    shifts_.clear();
    const JointRig* rig = setAngle(turn_.angleAfter);
    if (!rig) return;
    applyJointPoseToCages(document_, *rig);
    const auto& meshes = document_.part<MeshStore>();
    for (const auto& [layerId, before] : turn_.deltasBefore)
        if (const auto* now = meshes.firstCageDeltasOfLayer(layerId)) shifts_.set(layerId, difference(*now, before));
}

// First cages get their saved deltas back, not the pose of the old angle: the artist may have moved bound points
// by hand.
void RotateJointCommand::undo() {
    shifts_.clear();
    const auto& meshes = document_.part<MeshStore>();
    CageShifts turned;
    for (const auto& [layerId, before] : turn_.deltasBefore)
        if (const auto* now = meshes.firstCageDeltasOfLayer(layerId)) turned.set(layerId, *now);

    const JointRig* rig = setAngle(turn_.angleBefore);
    if (!rig) return;
    applyJointPoseToCages(document_, *rig);
    for (const auto& [layerId, deltas] : turned) {
        const auto& before = *turn_.deltasBefore.get(layerId);
        if (document_.part<MeshStore>().setCageDeltas(meshes.firstCageOfLayer(layerId)->id(), before))
            shifts_.set(layerId, difference(before, deltas));
    }
}

const JointRig* RotateJointCommand::setAngle(double angle) {
    auto& joints = document_.part<JointRigStore>();
    const JointRig* rig = joints.rig(turn_.rigId);
    if (!rig || !rig->joint(turn_.jointId)) return nullptr;
    joints.put(rig->withJointAngle(turn_.jointId, angle));
    return joints.rig(turn_.rigId);
}

OrderedSet<int> RotateJointCommand::affectedLayerIds() const {
    OrderedSet<int> layerIds;
    for (const auto& [layerId, shifts] : shifts_) layerIds.insert(layerId);
    return layerIds;
}

}  // namespace quillo
