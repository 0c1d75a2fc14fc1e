#pragma once

#include "app/rig/geometry/layer_placement.h"

namespace quillo {

class LayerModel;

/// Maps points between the layers of a document and the document.
class LayerGeometry {
public:
    explicit LayerGeometry(LayerModel& layers) : layers_(layers) {}

    /// For many points of one layer.
    LayerPlacement placementOf(int layer) const;
    QPointF layerToDocument(int layer, QPointF point) const { return placementOf(layer).toDocument(point); }
    QPointF documentToLayer(int layer, QPointF point) const { return placementOf(layer).toLayer(point); }

private:
    LayerModel& layers_;
};

}  // namespace quillo
