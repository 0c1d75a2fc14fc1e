/*
 * Reads and writes how layers are placed, and replays a finished transform in both directions.
 * Apply and undo share set() with the two maps exchanged; it also carries the joints along, and
 * tells the layer listeners once at the end.
 */
#include "app/tools/transform/transform_layers_command.h"

#include "app/animation/model/joint_rig_store.h"
#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"
#include "app/rig/geometry/layer_geometry.h"

namespace quillo {

LayerTransform LayerTransform::scaledBy(double x, double y) const {
    LayerTransform scaled = *this;
    scaled.scale = scale * x;
    // `scaleY` stays absent as long as both axes scale alike. From a scale of 2, factors 1 and 1.5
    // give `scaleY` 3; verticalScale() still reads the old scale here.
    if (scaleY || x != y) scaled.scaleY = verticalScale() * y;
    return scaled;
}

LayerTransform transformOf(DocumentState& document, int id) {
    const LayerNode* const layer = document.layers.layerNodeById(id);
    if (!layer) return {};
    return {document.layers.looks().offsetOf(id).value(), layer->scale, layer->scaleY, layer->rotation};
}

void setTransform(DocumentState& document, int id, const LayerTransform& transform) {
    LayerNode* const layer = document.layers.layerNodeById(id);
    if (!layer) return;
    const bool isOnlyMoved = layer->scale == transform.scale && layer->scaleY == transform.scaleY &&
                             layer->rotation == transform.rotation;
    // A mere move leaves the vertices alone and skips applyVertexList().
    if (!isOnlyMoved) {
        layer->scale = transform.scale;
        layer->scaleY = transform.scaleY;
        layer->rotation = transform.rotation;
        applyVertexList(document, id);
    }
    document.layers.looks().offsetOf(id).set(transform.offset);
}

void TransformLayersCommand::set(const LayerTransforms& from, const LayerTransforms& to) {
    const LayerGeometry geometry(document_.layers);
    for (const auto& [layer, transform] : to) {
        if (!document_.layers.layerNodeById(layer)) continue;
        // After a drag the layer already stands at its new place. Without this step back, `before`
        // would equal `after` and the joints would not move. `from` must hold every layer of `to`.
        setTransform(document_, layer, *from.get(layer));
        const LayerPlacement before = geometry.placementOf(layer);
        setTransform(document_, layer, transform);
        const LayerPlacement after = geometry.placementOf(layer);
        // A joint goes back into the layer's own pixels by the old placement and out again by the
        // new one.
        document_.part<JointRigStore>().mapRigsOfLayer(
            layer, [&](QPointF point) { return after.toDocument(before.toLayer(point)); });
        document_.part<LayerChanges>().changed.notify(layer);
    }
    document_.layers.notifyListeners();
}

OrderedSet<int> TransformLayersCommand::affectedLayerIds() const {
    OrderedSet<int> layers;
    for (const auto& [layer, transform] : after_) layers.insert(layer);
    return layers;
}

}  // namespace quillo
