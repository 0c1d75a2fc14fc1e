#include "app/shell/editor/rest_pose.h"

#include "app/document/model/document_state.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"

namespace quillo {

RestPose::RestPose(DocumentState& document) : document_(document) {
    const LayerDocument* tree = document.layers.document();
    if (!tree) return;
    forEachLayer(tree->rootLayers, [&](const LayerNode& layer) {
        if (layer.kind() == LayerKind::pose) rest(layer.id);
    });
    lookAhead();
}

void RestPose::rest(int poseLayer) {
    for (const int child : document_.part<PoseBindings>().ownersOf(poseLayer)) {
        rememberChild(child);
        document_.part<PoseLayerRegistry>().markChanged(child);
    }
    auto& cages = document_.part<MeshStore>();
    const Cage* const cage = cages.firstCageOfLayer(poseLayer);
    if (!cage) return;
    auto& directions = document_.part<PoseDirectionState>();
    const PoseDirection* const direction = directions.find(poseLayer);
    poseLayers_.push_back({.id = poseLayer,
                           .cageId = cage->id(),
                           .deltas = cage->controlDeltas(),
                           .direction = direction ? std::optional(*direction) : std::nullopt});
    if (anyFits(document_.part<PoseKeyframeStore>().keyframesOf(poseLayer), cage->pointCount())) directions.set(poseLayer, {});
    cages.setCageDeltas(poseLayers_.back().cageId, std::vector<QPointF>(std::size_t(cage->pointCount())));
}

void RestPose::rememberChild(int layer) {
    const auto& registry = document_.part<PoseLayerRegistry>();
    const std::vector<QPointF>* const residual = registry.residualOf(layer);
    const double baseBlend = registry.baseBlendOf(layer);
    if (!residual && baseBlend == 0) return;
    children_.push_back({.id = layer,
                         .baseBlend = baseBlend,
                         .isRelaxed = registry.relaxed().contains(layer),
                         .residual = residual ? std::optional(*residual) : std::nullopt});
}

void RestPose::lookAhead() {
    const auto& keyframes = document_.part<EyeKeyframeStore>();
    auto& queries = document_.part<EyeQueries>();
    for (const int layer : keyframes.eyeKeyframeLayerIds()) {
        const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(layer);
        if (!cage || !anyFits(keyframes.keyframesOf(layer), cage->pointCount())) continue;
        const EyeQuery* const query = queries.find(layer);
        const EyeGaze* const gaze = queries.gazeOf(layer);
        if (gaze && !gaze->isFollowed) {  // its keyframes would take the artist's work back
            eyeLayers_.push_back({.id = layer, .gaze = *gaze, .shape = *shapeOf(document_, layer)});
            setShape(document_, layer, *ownShapeOf(document_, layer));
            queries.setGaze(layer, {.query = gaze->query});
            continue;
        }
        if (query) eyeLayers_.push_back({.id = layer, .query = *query});
        queries.set(layer, {});
    }
}

void RestPose::restore(const OrderedSet<int>& editedLayers) const {
    auto& cages = document_.part<MeshStore>();
    for (const PoseLayer& layer : poseLayers_) {
        const Cage* const cage = cages.cageById(layer.cageId);
        if (editedLayers.contains(layer.id) || !cage || cage->pointCount() != int(layer.deltas.size())) continue;
        if (layer.direction) document_.part<PoseDirectionState>().set(layer.id, *layer.direction);
        cages.setCageDeltas(layer.cageId, layer.deltas);
    }
    auto& registry = document_.part<PoseLayerRegistry>();
    for (const ChildLayer& child : children_) {
        if (editedLayers.contains(child.id)) continue;
        if (child.isRelaxed) {
            registry.relax(child.id, child.baseBlend);
        } else {
            registry.setBaseBlend(child.id, child.baseBlend);
        }
        if (child.residual) registry.setResidual(child.id, *child.residual);
    }
    auto& queries = document_.part<EyeQueries>();
    for (const EyeLayer& layer : eyeLayers_) {
        if (editedLayers.contains(layer.id)) continue;
        if (layer.query) {
            queries.set(layer.id, *layer.query);
        } else {
            queries.setGaze(layer.id, layer.gaze);
            setShape(document_, layer.id, layer.shape);
        }
    }
}

}  // namespace quillo
