/*
 * Brings pose layers, the layers riding on them and eye layers to rest on construction, and keeps
 * what they had so that restore() can write it back. The constructor handles the children first,
 * then the cages of pose layers, then the eyes, because the eye step looks up which layers the
 * child step has recorded. Each step fills a list of its own, and restore() walks these lists in
 * the order pose layers, eyes, children, leaving alone the layers it is told were edited.
 */
#include "app/shell/editor/rest_pose.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/engine/session/eye_shape.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"

namespace quillo {

RestPose::RestPose(DocumentState& document, const EngineBindings& engine) : document_(document) {
    const LayerDocument* tree = document.layers.document();
    if (!tree) return;
    for (const auto& [child, poses] : document.part<PoseBindings>().posesByChild()) restChild(child);
    forEachLayer(tree->rootLayers, [&](const LayerNode& layer) {
        if (layer.kind() == LayerKind::pose) rest(layer.id);
    });
    lookAhead(engine);
}

void RestPose::rest(int poseLayer) {
    auto& cages = document_.part<MeshStore>();
    const Cage* const cage = cages.firstCageOfLayer(poseLayer);
    if (!cage) return;
    auto& directions = document_.part<PoseDirectionState>();
    const PoseDirection* const direction = directions.find(poseLayer);
    poseLayers_.push_back({.id = poseLayer,
                           .cageId = cage->id(),
                           .deltas = cage->controlDeltas(),
                           .direction = direction ? std::optional(*direction) : std::nullopt});
    if (anyFits(document_.part<PoseKeyframeStore>().keyframesOf(poseLayer), cage->pointCount()))
        directions.setWithShape(poseLayer, {});
    // Starts with a zero for each control point, so the old deltas drop out and only what
    // addDeparture() adds is left in the cage.
    std::vector<QPointF> unkeyed(std::size_t(cage->pointCount()));
    addDeparture(document_, poseLayer, unkeyed);
    cages.setCageDeltas(poseLayers_.back().cageId, std::move(unkeyed));
}

// Moves the departure into the layer's shape. A layer without a shape, or with a departure equal
// to a default one, is not recorded, and lookAhead() then treats it as not departed.
void RestPose::restChild(int layer) {
    auto& registry = document_.part<PoseLayerRegistry>();
    const std::optional<std::vector<QPointF>> shape = shapeOf(document_, layer);
    PoseLayerRegistry::Departure departure = registry.departureOf(layer);
    if (!shape || departure == PoseLayerRegistry::Departure()) return;
    std::vector<QPointF> whole = *shape;
    addDeparture(document_, layer, whole);
    registry.markChanged(layer);
    setShape(document_, layer, std::move(whole));
    children_.push_back({.id = layer, .shape = *shape, .departure = std::move(departure)});
}

void RestPose::lookAhead(const EngineBindings& engine) {
    const auto& keyframes = document_.part<EyeKeyframeStore>();
    auto& queries = document_.part<EyeQueries>();
    for (const int layer : keyframes.eyeKeyframeLayerIds()) {
        const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(layer);
        if (!cage || !anyFits(keyframes.keyframesOf(layer), cage->pointCount())) continue;
        const EyeGaze* const gaze = queries.gazeOf(layer);
        const auto departed = std::ranges::find(children_, layer, &ChildLayer::id);
        if (const std::vector<QPointF>* const aside = queries.asideOf(layer)) {
            eyeLayers_.push_back({.id = layer, .query = queries.shownQueryOf(layer)});
            queries.setGaze(layer, {});
            // The shape set aside comes without the residual that restChild() recorded, so it is
            // added point by point: x of 10 with a residual of 2 becomes 12. Lists of different
            // length cannot be paired and are left out.
            std::vector<QPointF> shape = *aside;
            if (departed != children_.end() && departed->departure.residual.size() == shape.size())
                for (std::size_t i = 0; i < shape.size(); ++i) shape[i] += departed->departure.residual[i];
            setShape(document_, layer, std::move(shape));
            continue;
        }
        // Its keyframes would take the artist's work back.
        if (departed != children_.end() || !followsEyeKeyframes(engine, document_, layer)) {
            // For a followed gaze the query is enough, since restore() requests the gaze again
            // from it. Otherwise gaze and shape are both saved, before the own shape replaces
            // them.
            const EyeGaze before = gaze ? *gaze : EyeGaze();
            if (before.isFollowed) eyeLayers_.push_back({.id = layer, .query = before.query});
            else eyeLayers_.push_back({.id = layer, .gaze = before, .shape = *shapeOf(document_, layer)});
            setShape(document_, layer, *ownShapeOf(document_, layer));
            queries.setGaze(layer, {.query = before.query});
            continue;
        }
        if (gaze || queries.find(layer)) eyeLayers_.push_back({.id = layer, .query = queries.shownQueryOf(layer)});
        queries.set(layer, {});
        queries.awaitGaze(layer);
    }
}

void RestPose::restore(const OrderedSet<int>& editedLayers) const {
    auto& cages = document_.part<MeshStore>();
    for (const PoseLayer& layer : poseLayers_) {
        const Cage* const cage = cages.cageById(layer.cageId);
        // Deltas belong to points one to one: 9 saved deltas are not written to a cage that has 12
        // points by now.
        if (editedLayers.contains(layer.id) || !cage || cage->pointCount() != int(layer.deltas.size())) continue;
        if (layer.direction) document_.part<PoseDirectionState>().setWithShape(layer.id, *layer.direction);
        cages.setCageDeltas(layer.cageId, layer.deltas);
    }
    auto& queries = document_.part<EyeQueries>();
    for (const EyeLayer& layer : eyeLayers_) {
        if (editedLayers.contains(layer.id)) continue;
        if (layer.query) {
            queries.set(layer.id, *layer.query);
            queries.awaitGaze(layer.id);
        } else {
            queries.setGaze(layer.id, layer.gaze);
            setShape(document_, layer.id, layer.shape);
        }
    }
    // Comes after the eyes because a layer can be in both lists. The shape saved here was taken
    // before lookAhead() ran, so it has to be written last.
    for (const ChildLayer& child : children_) {
        if (editedLayers.contains(child.id)) continue;
        setShape(document_, child.id, child.shape);
        document_.part<PoseLayerRegistry>().setDeparture(child.id, child.departure);
    }
}

}  // namespace quillo
