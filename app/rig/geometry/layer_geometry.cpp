/*
 * Builds a layer's placement from its node and its live offset; an unknown id gets the default
 * placement, which leaves points unchanged.
 */
#include "app/rig/geometry/layer_geometry.h"

#include "app/document/model/layer_model.h"

namespace quillo {

LayerPlacement LayerGeometry::placementOf(int layer) const {
    const LayerNode* node = layers_.layerNodeById(layer);
    return node ? LayerPlacement(*node, layers_.looks().offsetOf(layer).value()) : LayerPlacement();
}

}  // namespace quillo
