#pragma once

#include <optional>

#include <QPointF>

#include "app/base/change_notifier.h"
#include "app/base/tool_enums.h"

namespace quillo {

/// Whether edits are made on both sides of the mirror axis, and where that lies: `document.part<MirrorSwitch>()`.
struct MirrorSwitch {
    ValueNotifier<bool> on{false};
    ValueNotifier<MirrorAxis> axis{MirrorAxis::vertical};
    /// The upright axis lies at its x, the level one at its y; none before the artist has placed it: in the middle.
    ValueNotifier<std::optional<QPointF>> centre;
};

}  // namespace quillo
