#pragma once

#include <QPointF>

namespace quillo {

class LayerModel;
class LayerNode;

/// How a layer stands in the document at one moment, its live offset included. Points of a layer are in its
/// own pixels: mesh vertices, cage points, physics nodes.
class LayerPlacement {
public:
    /// Of a layer that isn't there: points stay as they are.
    LayerPlacement() = default;
    LayerPlacement(const LayerNode& layer, QPointF offset);

    QPointF toDocument(QPointF point) const;
    /// A layer that is scaled to nothing along an axis has 0 there for every point.
    QPointF toLayer(QPointF point) const;

private:
    QPointF origin_;
    double scaleX_ = 1;
    double scaleY_ = 1;
    double cos_ = 1;
    double sin_ = 0;
};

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
