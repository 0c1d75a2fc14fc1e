#pragma once

// What keyframes, expressions and clips hold for the layers that they touch. Their maps keep the order
// in which layers were added.

#include <vector>

#include <QPointF>

#include "app/base/json_fwd.h"
#include "app/base/ordered_map.h"
#include "app/base/ordered_set.h"
#include "app/base/layer_enums.h"

namespace quillo {

/// By layer id, an offset for each control point of the layer's first cage, in the cage's order.
using LayerDeltas = OrderedMap<int, std::vector<QPointF>>;

/// How layers are to look, by layer id. A layer that a map lacks keeps that look as it is.
struct LayerAppearance {
    OrderedMap<int, double> opacity{};
    OrderedMap<int, bool> visibility{};
    OrderedMap<int, LayerBlendMode> blendMode{};

    friend bool operator==(const LayerAppearance&, const LayerAppearance&) = default;
};

/// Drops the entries of all other layers; true when there were any.
template <class Value>
bool retainLayers(OrderedMap<int, Value>& values, const OrderedSet<int>& layerIds) {
    return values.eraseIf([&](int id, const Value&) { return !layerIds.contains(id); }) > 0;
}
bool retainLayers(LayerAppearance& appearance, const OrderedSet<int>& layerIds);

Json layerDeltasToJson(const LayerDeltas& deltas);  // {"7": [[x, y], …]}

/// Writes the maps under "opacity", "visible" and "blendMode".
enum class EmptyMaps { write, omit };
void appearanceToJson(const LayerAppearance& appearance, Json& record, EmptyMaps emptyMaps);

// The readers throw JsonError for a key that is no layer id and for a value of the wrong type. Null is
// an empty map.
LayerDeltas layerDeltasFromJson(const Json& json);
LayerAppearance appearanceFromJson(const Json& record);

/// The layer id that an object's key spells; throws JsonError for another text.
int layerIdFromKey(const std::string& key);

}  // namespace quillo
