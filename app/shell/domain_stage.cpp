/*
 * Registers the stage's services, panels and start hook; the others stay null.
 */
#include "app/shell/domains.h"
#include "app/shell/stage_services.h"

namespace quillo {

const Domain kStageDomain{.addServices = registerStage, .addPanels = addStagePanels, .start = startStage};

}  // namespace quillo
