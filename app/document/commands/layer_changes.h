#pragma once

#include "app/base/signal.h"

namespace quillo {

/// Tells of layers that an edit has changed, to those who keep something of their own for a layer:
///   document.part<LayerChanges>().changed.notify(layer)
struct LayerChanges {
    Signal<int> changed;  // placed or shaped anew: what was worked out from the old place or shape is stale
    Signal<int> removed;  // taken out of the document; an undo may bring it back
};

}  // namespace quillo
