#pragma once

#include <optional>

#include "app/base/change_notifier.h"

namespace quillo {

/// Whether the artist drags something on the canvas right now: `document.part<CanvasGesture>()`. The tool
/// manager sets it. What is dragged is held by the hand, not by what else drives it.
struct CanvasGesture {
    ValueNotifier<bool> active{false};
    /// Whose cage was grabbed; it stands still until the artist lets go.
    std::optional<int> grabbedLayer;
    /// Whose cage is in an edit that goes on after a drag.
    ValueNotifier<std::optional<int>> openLayer;
};

}  // namespace quillo
