#pragma once

#include "app/base/change_notifier.h"

namespace quillo {

/// Whether edits are made on both sides of the mirror axis: `document.part<MirrorSwitch>()`.
struct MirrorSwitch {
    ValueNotifier<bool> on{false};
};

}  // namespace quillo
