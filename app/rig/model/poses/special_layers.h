#pragma once

#include "app/base/ordered_set.h"
#include "app/document/model/layer_tree.h"

namespace quillo {

class LayerModel;

/// The layers that have no pixels of their own.
struct SpecialLayerIds {
    OrderedSet<int> poseLayers{};
    OrderedSet<int> unifiedImages{};
};
SpecialLayerIds collectSpecialLayerIds(const LayerList& layers);

/// For older projects, whose tree is read from a PSD: removes the layers that the project doesn't hold.
/// Groups stay, also empty ones.
void pruneMissingLayers(LayerModel& layers, const OrderedSet<int>& keptIds);

}  // namespace quillo
