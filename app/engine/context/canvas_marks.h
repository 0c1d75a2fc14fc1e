#pragma once

#include "app/base/change_notifier.h"
#include "app/base/ordered_set.h"

namespace quillo {

/// What the canvas marks over the open document: `document.part<CanvasMarks>()`.
struct CanvasMarks {
    /// Outline the layer that was selected first.
    ValueNotifier<bool> outlinesSelection{true};
    /// Outline it in the warning colour when it is one of `highlighted`.
    ValueNotifier<bool> highlights{false};
    ValueNotifier<OrderedSet<int>> highlighted;
};

}  // namespace quillo
