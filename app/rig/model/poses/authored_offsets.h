#pragma once

#include "app/rig/model/common/layer_values.h"

namespace quillo {

class DocumentState;

/// How files tell the artist's shape of bound layers: an offset for each control point of the layer's first cage. In a
/// document it lies in the cages; as a part of one, this holds what was read until they are there.
class AuthoredOffsets {
public:
    static AuthoredOffsets of(DocumentState& document);

    Json toJson() const { return layerDeltasToJson(offsets_); }
    /// Replaces everything; keys that are no layer ids are skipped. Throws JsonError, and changes
    /// nothing, when a list can't be read.
    void replaceFromJson(const Json& object);

    /// Gives the cages of the bound layers these shapes; others stood as their poses had them.
    void giveToCages(DocumentState& document);

private:
    LayerDeltas offsets_;
};

}  // namespace quillo
