/*
 * Maps a point by scaling, then turning, then moving it to the layer's origin, and back by undoing
 * these in reverse order. The values are taken on construction, so a placement doesn't follow
 * later changes of its layer.
 */
#include "app/rig/geometry/layer_placement.h"

#include <cmath>

#include "app/document/model/layer_model.h"

namespace quillo {

LayerPlacement::LayerPlacement(const LayerNode& layer, QPointF offset)
    : origin_(QPointF(layer.x, layer.y) + offset),
      scaleX_(layer.scale),
      scaleY_(layer.verticalScale()),
      cos_(std::cos(layer.rotation)),
      sin_(std::sin(layer.rotation)) {}

QPointF LayerPlacement::toDocument(QPointF point) const {
    const double u = point.x() * scaleX_;
    const double v = point.y() * scaleY_;
    return {origin_.x() + cos_ * u - sin_ * v, origin_.y() + sin_ * u + cos_ * v};
}

QPointF LayerPlacement::toLayer(QPointF point) const {
    const QPointF d = point - origin_;
    // Turning back uses the same cosine and sine, with the sign of the sine swapped.
    const double u = cos_ * d.x() + sin_ * d.y();
    const double v = cos_ * d.y() - sin_ * d.x();
    return {scaleX_ == 0 ? 0 : u / scaleX_, scaleY_ == 0 ? 0 : v / scaleY_};
}

}  // namespace quillo
