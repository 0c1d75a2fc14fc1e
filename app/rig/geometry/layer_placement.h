#pragma once

#include <QPointF>

namespace quillo {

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

}  // namespace quillo
