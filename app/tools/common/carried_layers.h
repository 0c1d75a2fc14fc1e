#pragma once

#include "app/base/ordered_set.h"

namespace quillo {

class DocumentState;

/// These layers and all that go where they go: what is bound to them, and the members of unified images.
OrderedSet<int> withCarriedLayers(DocumentState& document, const OrderedSet<int>& layers);

/// Those of the layers that another one among them moves.
OrderedSet<int> layersMovedByOthers(DocumentState& document, const OrderedSet<int>& layers);

}  // namespace quillo
