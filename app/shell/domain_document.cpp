#include "app/document/panels/layer_section/layer_section.h"
#include "app/document/panels/layers/layers_panel.h"
#include "app/shell/docks/panel_table.h"
#include "app/shell/domains.h"
#include "app/shell/service_locator.h"

namespace quillo {

namespace {

void addDocumentPanels(ServiceLocator&, PanelTable& panels) {
    panels.add<LayersPanel>(PanelPlace::layers);
    panels.add<LayerSection>(PanelPlace::layerSection);
}

}  // namespace

const Domain kDocumentDomain{.addPanels = addDocumentPanels};

}  // namespace quillo
