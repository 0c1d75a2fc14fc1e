#pragma once

#include "app/base/subscription.h"

namespace quillo {

class PanelTable;
class ServiceLocator;

// The stage in the app: its services, its panels, and what other parts of the app tell it.

void registerStage(ServiceLocator& services);
void addStagePanels(ServiceLocator& services, PanelTable& panels);
Subscription startStage(ServiceLocator& services);

}  // namespace quillo
