#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "app/rig/model/live/eye_queries.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/live/shown_shifts.h"

namespace quillo {

class DocumentState;

/// What the artist made of a layer with a cage. What others add while they move the layer is never in it.
struct KeptShape {
    std::vector<QPointF> own{};                // for head and gaze ahead; zeros for pose layers, which keyframes shape
    PoseLayerRegistry::Departure departure{};  // sculpted where others had turned the layer, and in no key yet
    EyeStance eyes = EyeStance::shaped;
    QString cage{};  // that keptShapeOf() found in this shape

    /// Its eye keyframes pose it no longer then.
    void reshape(std::vector<QPointF> deltas) {
        own = std::move(deltas);
        if (eyes == EyeStance::posed) eyes = EyeStance::looking;
    }

    friend bool operator==(const KeptShape&, const KeptShape&) = default;
};
using KeptShapes = OrderedMap<int, KeptShape>;

/// None for a layer without a cage.
std::optional<KeptShape> keptShapeOf(DocumentState& document, int layer);
KeptShapes keptShapes(DocumentState& document);
/// The cage goes along; where others move it, the next frame tells exactly where. Nothing for a shape that doesn't fit.
void setKeptShape(DocumentState& document, int layer, KeptShape shape);

/// How files, copies and keys hold the layer, which have no other place for a departure.
std::vector<QPointF> wholeShapeOf(const KeptShape& shape);

/// The layers show these moments, and no others, on top of what is kept.
void showShifts(DocumentState& document, ShownShifts::Layers shifts);
/// The whole shape with the moment that is shown.
std::vector<QPointF> shapeInMoment(DocumentState& document, int layer, const KeptShape& shape);

/// Of a layer that rides on nothing: what was sculpted on it belongs to its own shape.
KeptShape aloneShapeOf(KeptShape shape);
/// For a layer whose last binding has gone.
void standAlone(DocumentState& document, int layer);

/// Adds what the hand has changed of the layer as it is shown: to its own shape or, where others have turned it and
/// for pose layers, to its departure.
void shapeByHand(DocumentState& document, int layer, const std::vector<QPointF>& change);

}  // namespace quillo
