// What the editor shows of the running model beside its layers: costs, physics nodes, cages and directions.
#include <algorithm>
#include <array>
#include <numbers>
#include <utility>

#include "app/document/model/document_state.h"
#include "app/engine/bindings/engine_values.h"
#include "app/engine/context/frame_timings.h"
#include "app/engine/live/live_rig.h"
#include "app/engine/live/points.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/engine/session/live_model_session.h"
#include "app/rig/model/live/shown_shifts.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

// Costs and physics nodes are taken over in any case, the rest only while somebody holds the
// preview. The vertex layers are cleared before that check, so that those of an earlier read-back
// never pass for new ones.
void LiveRig::mirrorLiveState(LiveModelSession& session) {
    mirrorCosts(session);
    mirrorPhysicsNodes(session);
    mirrored_.vertexLayers.clear();
    if (!isAttached() || disposed_) return;
    mirrorRigCages(session);
    mirrorRigVertices(session);
    mirrorPoseDirections(session);
}

void LiveRig::mirrorCosts(LiveModelSession& session) {
    // The engine's stage number is the index into these names, so their order matters.
    static const std::array<QString, kCostMemberBindings + 1> kStages{QStringLiteral("solve"), QStringLiteral("pose"),
                                                                      QStringLiteral("unified")};
    double sum = 0;
    for (const LayerCost& cost : engineList(with_.engine.bindings().Live_LayerCosts, session.model())) {
        sum += cost.ms;
        // A stage without a name is left out of the records by layer, but its time is already in
        // the sum and so doesn't turn up under "core".
        if (cost.stage >= 0 && cost.stage < int(kStages.size()))
            with_.timings.recordLayerCost(kStages[cost.stage], cost.layer, cost.ms);
    }
    // What the layers don't account for: with 5 ms in the engine and layers of 1.5 and 2 ms, 1.5
    // ms remain. The sum can exceed the total, hence the floor at 0.
    with_.timings.record(QStringLiteral("core"), std::max(0.0, session.engineMs() - sum));
}

// Reads just the layers that livePhysicsNodes() was asked for, each in two calls: one without a
// buffer for the count, one to fill it. A layer without nodes loses its entry.
void LiveRig::mirrorPhysicsNodes(LiveModelSession& session) {
    const auto& read = with_.engine.bindings().Live_PhysicsNodes;
    for (const int layer : physicsReadLayers_) {
        const int count = read(session.model(), layer, nullptr, 0);
        if (count <= 0) {
            mirrored_.physicsNodes.erase(layer);
            continue;
        }
        // Two floats for each node: three nodes need six, and node 2 has its x at 4 and its y at
        // 5.
        physicsRead_.resize(2 * std::size_t(count));
        read(session.model(), layer, physicsRead_.data(), count);
        std::vector<QPointF>& nodes = mirrored_.physicsNodes[layer];
        nodes.resize(std::size_t(count));
        for (std::size_t i = 0; i < nodes.size(); ++i) {
            const QPointF place(physicsRead_[2 * i], physicsRead_[2 * i + 1]);
            // The flag is only ever raised here, so one moved node in any layer is enough. Nodes
            // added by the resize start at (0, 0) and count as moved unless that is their place.
            mirrored_.physicsNodesMoved |= std::exchange(nodes[i], place) != place;
        }
    }
}

// Collected from the document on every call. A layer can come from several of these sources, and
// the set keeps it once. Layers without a cage may be among them; mirrorRigCages() passes over
// those.
OrderedSet<int> LiveRig::rigCageLayers() const {
    OrderedSet<int> layers;
    for (const auto& [child, poses] : document_.part<PoseBindings>().posesByChild()) layers.insert(child);
    for (const Cage* cage : document_.part<MeshStore>().cagesByLayer()) {
        const LayerNode* const layer = document_.layers.layerNodeById(cage->layerId());
        // A cage can name a layer that the document doesn't have.
        if (!layer) continue;
        // Those that share a member come along with each other.
        const bool isUnified = layer->kind() == LayerKind::unifiedImage;
        if (isUnified || layer->kind() == LayerKind::pose) layers.insert(layer->id);
    }
    layers.insertAll(document_.part<EyeKeyframeStore>().eyeKeyframeLayerIds());
    // A cage that undo brings back comes as it is kept.
    for (const auto& [layer, shift] : document_.part<ShownShifts>().layers()) layers.insert(layer);
    return layers;
}

void LiveRig::mirrorRigCages(LiveModelSession& session) {
    const OrderedSet<int> layers = rigCageLayers();
    // Layers that the rig no longer moves must go first, since the loop below visits only the
    // present ones.
    std::erase_if(mirrored_.cages, [&](const auto& entry) { return !layers.contains(entry.first); });
    std::vector<float> deltas;
    for (const int layer : layers) {
        const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(layer);
        if (!cage || cage->pointCount() == 0) continue;
        // Has to match this cage exactly: the engine writes up to two floats for each point, and
        // pointsOf() converts the whole buffer. 60 points make 120 floats.
        deltas.resize(2 * std::size_t(cage->pointCount()));
        const EngineBindings& engine = with_.engine.bindings();
        // A layer that was let go is carried on until another model is there.
        const bool isCarried = engine.Live_ChildComposition(session.model(), layer, 0, deltas.data(), cage->pointCount());
        // Both engine calls write into the same buffer. The first is asked for its answer alone;
        // its deltas are either dropped here or overwritten by Live_RigCage.
        if (isCarried && !document_.part<PoseBindings>().isBound(layer)) {
            mirrored_.cages.erase(layer);
        } else if (engine.Live_RigCage(session.model(), layer, deltas.data(), cage->pointCount())) {
            mirrored_.cages[layer] = pointsOf(deltas);
        } else {
            mirrored_.cages.erase(layer);
        }
    }
}

// Vertices of layers outside this read-back stay in the map from earlier. Which ones are new is
// told by vertexLayers alone, and a layer for which the engine returns nothing isn't entered
// there.
void LiveRig::mirrorRigVertices(LiveModelSession& session) {
    for (const int layer : session.layersReadBack()) {
        const auto vertices = enginePoints(with_.engine.bindings().Live_RigVertices, session.model(), layer);
        if (vertices.empty()) continue;
        std::vector<float>& shown = mirrored_.vertices[layer];
        shown.assign(vertices.begin(), vertices.end());
        session.addMovedRest(layer, shown);
        mirrored_.vertexLayers.insert(layer);
    }
}

// Writes the directions of the running model into the document's live state. While the uploader
// looks ahead, the document keeps those it had.
void LiveRig::mirrorPoseDirections(LiveModelSession& session) {
    if (uploader_.looksAhead()) return;
    for (const Cage* cage : document_.part<MeshStore>().cagesByLayer()) {
        const int layer = cage->layerId();
        const LayerNode* const node = document_.layers.layerNodeById(layer);
        if (!node || node->kind() != LayerKind::pose) continue;
        float pose[3] = {};  // yaw, pitch, roll in radians
        // Without an answer from the engine, the layer keeps its last direction.
        if (!with_.engine.bindings().Live_PoseDirection(session.model(), layer, pose)) continue;
        // Yaw and pitch stay in radians and only roll becomes degrees: a roll of 0.5 is stored as
        // about 28.6.
        const PoseDirection direction{QPointF(pose[0], pose[1]), pose[2] * 180 / std::numbers::pi};
        if (document_.part<PoseDirectionState>().setLiveDirection(layer, direction))
            uploader_.cachePoseDirection(layer);
    }
}

}  // namespace quillo
