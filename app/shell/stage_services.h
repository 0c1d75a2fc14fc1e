#pragma once

#include <optional>

#include "app/base/shell_enums.h"
#include "app/base/subscription.h"
#include "app/shell/screen/status_bar/status_bar.h"

namespace quillo {

class EditorSession;
class PanelTable;
class ServiceLocator;
class StageScene;

// The stage in the app: its services, its panels, and what other parts of the app tell it.

void registerStage(ServiceLocator& services);
void addStagePanels(ServiceLocator& services, PanelTable& panels);
Subscription startStage(ServiceLocator& services);
/// The document in front, whose packages and clips hear keys; null when a key means the stage, and
/// it doesn't stand there.
EditorSession* documentOfRigKeys(ServiceLocator& services);
/// Switches off what keys have switched on of all rigs that they don't reach in the workspace, nor on the stage.
void letGoOfKeys(const StageScene& scene, AppMode workspace);
/// What the rigs on the stage cost together; nothing while it is empty.
std::optional<StageLoad> stageLoad(ServiceLocator& services);

}  // namespace quillo
