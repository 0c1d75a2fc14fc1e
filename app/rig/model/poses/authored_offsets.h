#pragma once

#include "app/rig/model/common/layer_values.h"

namespace quillo {

/// What the artist made of bound layers, apart from what their poses add: an offset for each control
/// point of the layer's first cage.
class AuthoredOffsets {
public:
    const LayerDeltas& layers() const { return offsets_; }
    const std::vector<QPointF>* find(int layerId) const { return offsets_.get(layerId); }

    void set(int layerId, std::vector<QPointF> offsets) { offsets_.set(layerId, std::move(offsets)); }
    bool remove(int layerId) { return offsets_.erase(layerId); }
    void retainLayers(const OrderedSet<int>& layerIds) { quillo::retainLayers(offsets_, layerIds); }
    void clear() { offsets_.clear(); }

    Json toJson() const;
    /// Replaces everything; keys that are no layer ids are skipped. Throws JsonError, and changes
    /// nothing, when a list can't be read.
    void replaceFromJson(const Json& object);

private:
    LayerDeltas offsets_;
};

}  // namespace quillo
