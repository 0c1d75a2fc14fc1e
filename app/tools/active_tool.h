#pragma once

#include "app/base/change_notifier.h"
#include "app/base/shell_enums.h"

namespace quillo {

/// The tool that the artist has chosen. One for the whole app; only the orchestrator sets it.
class ActiveTool : public ValueNotifier<AppTool> {};

}  // namespace quillo
