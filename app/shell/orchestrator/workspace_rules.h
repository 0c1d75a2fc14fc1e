#pragma once

#include "app/base/shell_enums.h"

namespace quillo {

bool toolAllowedInWorkspace(AppMode workspace, AppTool tool);

inline AppTool allowedToolOrSelect(AppMode workspace, AppTool tool) {
    return toolAllowedInWorkspace(workspace, tool) ? tool : AppTool::select;
}

/// Whether the artist sees there which layers are selected.
constexpr bool showsLayers(AppMode workspace) { return workspace == AppMode::image || workspace == AppMode::rig; }

/// Whether a tracker drives the rigs there.
constexpr bool isPerformingWorkspace(AppMode workspace) {
    return workspace == AppMode::stage || workspace == AppMode::physical;
}

}  // namespace quillo
