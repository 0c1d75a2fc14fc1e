#pragma once

#include "app/base/ordered_set.h"

namespace quillo {

class DocumentState;

/// What is selected; a group stands for what it holds.
OrderedSet<int> selectedLayersOf(DocumentState& document);

/// These layers and all that go where they go: what is bound to them, and the members of unified images. Of several
/// layers, also what carries nothing else; a single one is moved within its cage.
OrderedSet<int> withCarriedLayers(DocumentState& document, const OrderedSet<int>& layers);

}  // namespace quillo
