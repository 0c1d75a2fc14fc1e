/*
 * Decides which tools may be in hand where: select in any workspace, mesh with images, animation
 * with rigs and the others in either of those two.
 */
#include "app/shell/orchestrator/workspace_rules.h"

namespace quillo {

bool toolAllowedInWorkspace(AppMode workspace, AppTool tool) {
    const bool image = workspace == AppMode::image, rig = workspace == AppMode::rig;
    switch (tool) {
        case AppTool::select: return true;
        case AppTool::mesh: return image;
        case AppTool::animation: return rig;
        case AppTool::poseBindPick:
        case AppTool::poseSelect:
        case AppTool::ffd:
        case AppTool::inverseBrush:
        case AppTool::lattice:
        case AppTool::rotation:
        case AppTool::move:
        case AppTool::physics: return image || rig;
    }
    // Reached only by a value that matches no case.
    return false;
}

}  // namespace quillo
