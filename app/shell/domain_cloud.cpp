#include "app/cloud/pages/frame/cloud_page_table.h"
#include "app/cloud/pages/frame/cloud_tree.h"
#include "app/shell/cloud_pages.h"
#include "app/shell/cloud_services.h"
#include "app/shell/docks/panel_table.h"
#include "app/shell/domains.h"
#include "app/shell/service_locator.h"

namespace quillo {

namespace {

void addCloudHub(ServiceLocator& services) {
    addCloudServices(services);
    services.addLazy<CloudNavigation>([] { return std::make_unique<CloudNavigation>(); });
    services.addLazy<CloudPageTable>([&services] {
        auto pages = std::make_unique<CloudPageTable>();
        addCloudPages(services, *pages);
        return pages;
    });
}

void addCloudPanels(ServiceLocator& services, PanelTable& panels) {
    panels.addLasting(PanelPlace::cloudTree, [&services] {
        return std::make_unique<CloudTree>(services.get<QilCloudService>(), services.get<CloudNavigation>());
    });
    panels.addLasting(PanelPlace::cloudPage, [&services] {
        return std::make_unique<CloudPageHost>(services.get<CloudPageTable>(), services.get<CloudNavigation>());
    });
}

}  // namespace

const Domain kCloudDomain{.addServices = addCloudHub, .addPanels = addCloudPanels,
                          .start = startCloudServices, .startSeen = callCloud, .end = finishCloudTransfers};

}  // namespace quillo
