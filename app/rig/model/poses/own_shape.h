#pragma once

#include <optional>
#include <vector>

#include <QPointF>

namespace quillo {

class DocumentState;

// How the first cage of a layer is shaped, apart from what the layers that it rides on make of it. Of that, the artist's
// own part is all but the gaze of an eye.

// While a tracker has eyes look elsewhere, their own shape is the one that was put aside.

/// None for a layer without a cage.
std::optional<std::vector<QPointF>> shapeOf(DocumentState& document, int layer);
std::optional<std::vector<QPointF>> ownShapeOf(DocumentState& document, int layer);

/// Adds what was sculpted while others moved the layer and is in no key: at the front it belongs to the layer's shape.
void addDeparture(DocumentState& document, int layer, std::vector<QPointF>& shape);

/// The cage goes along. Nothing for a list that doesn't fit it.
void setShape(DocumentState& document, int layer, std::vector<QPointF> deltas);
void setOwnShape(DocumentState& document, int layer, std::vector<QPointF> deltas);

/// Nobody else poses the eyes any more: they get the shape back that was put aside. Nothing for others.
void bringBackEyes(DocumentState& document, int layer);

/// For a layer that rides on others and whose cage has been moved to its new shape already.
void keepOwnShape(DocumentState& document, int layer, std::vector<QPointF> deltas);
/// For a layer whose last binding has gone: nothing else moves its cage any more.
void standInShape(DocumentState& document, int layer);

}  // namespace quillo
