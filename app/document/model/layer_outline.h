#pragma once

#include <span>

#include <QPainterPath>
#include <QRectF>

#include "app/base/tool_enums.h"

namespace quillo {

class DocumentState;
class LayerNode;

/// The outline of a layer in the document, without its live offset: the loops of its boundary indices
/// through `vertices` (x, y pairs in the layer's pixels), else its rectangle.
QPainterPath layerOutlinePath(const LayerNode& layer, std::span<const float> vertices);

/// The upright box around a rectangle of the layer's own pixels, placed in the document and moved by
/// `offset`.
QRectF outlineBounds(const LayerNode& layer, QPointF offset, const QRectF& local);
/// The same for the whole layer.
QRectF outlineBounds(const LayerNode& layer, QPointF offset);

/// Makes the layer's outline follow its live mesh. Nothing when it has none.
void applyVertexList(const DocumentState& document, int layer);

}  // namespace quillo
