#pragma once

#include <set>
#include <vector>

#include <QImage>
#include <QTransform>

#include "app/stage/model/depth/depth_store.h"

namespace quillo {

class LayerNode;
class LayerViewSource;

/// In how many pixels a document is baked: at most 1024 on its longer side.
QSize bakeSizeFor(QSize document);

struct BakeLayers {
    std::vector<int> ids{};   // of all layers with pixels, as the document has them
    std::set<int> visible{};  // those that can be seen
};
BakeLayers collectBakeLayers(LayerViewSource& source);

/// Where a picture of a layer lies in a bake that is `scale` times as large as the document.
QTransform bakePlaceOf(const LayerNode& layer, QSize picture, double scale);

/// The picture alone, at its place on an otherwise clear page; straight RGBA.
QImage renderLayerForBake(const QImage& picture, const QTransform& place, QSize size);

/// A baked layer as its document keeps it. `turn` is the layer's own, in radians about `pivot`: its normals are given
/// in the layer's axes, at the places that it would have without the turn.
LayerDepth finishBakedLayer(QImage baked, double turn, QPointF pivot);

}  // namespace quillo
