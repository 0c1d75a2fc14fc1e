/*
 * Enters factories for the account and files pages in the page table. A factory fetches its
 * services from the locator when it is run, not when it is entered, and holds the locator by
 * reference, so the locator must outlive the table.
 */
#include "app/shell/cloud_pages.h"

#include "app/cloud/pages/account/account_page.h"
#include "app/cloud/pages/files/files_page.h"
#include "app/cloud/pages/frame/cloud_page_table.h"
#include "app/shell/cloud_documents.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/service_locator.h"

namespace quillo {

void addCloudPages(ServiceLocator& services, CloudPageTable& pages) {
    pages.add(CloudView::account, [&services] { return std::make_unique<AccountPage>(services.get<QilCloudService>()); });
    pages.add(CloudView::files, [&services] {
        // The page works with the same shared services as the menus, not with instances of its
        // own.
        return std::make_unique<FilesPage>(FilesPage::Inputs{.cloud = services.get<QilCloudService>(),
                                                             .transfers = services.get<CloudTransfers>(),
                                                             .sync = services.get<ProjectSyncService>(),
                                                             .documents = services.get<CloudDocuments>(),
                                                             .tabs = services.get<TabManager>()});
    });
}

}  // namespace quillo
