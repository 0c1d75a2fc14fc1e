/*
 * Enters factories for the connections, groups, company and support pages, and gives these pages
 * callbacks into the rest of the app. The pages thus send files, read the title of the open
 * project or ask for a sign-in without knowing the locator. Both factories and callbacks refer to
 * it, so it must outlive the pages.
 */
#include "app/shell/cloud_people_pages.h"

#include "app/cloud/pages/business/business_page.h"
#include "app/cloud/pages/connections/connections_page.h"
#include "app/cloud/pages/frame/cloud_page_table.h"
#include "app/cloud/pages/groups/groups_page.h"
#include "app/cloud/pages/sending/send_runtime_dialog.h"
#include "app/cloud/pages/support/support_page.h"
#include "app/cloud/panels/account/sign_in_dialog.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/context/editor_session.h"
#include "app/shell/cloud_documents.h"
#include "app/shell/service_locator.h"

namespace quillo {

namespace {

// Empty when the front tab holds no document, or one that is still opening.
QString openProjectTitle(ServiceLocator& services) {
    EditorSession* const session = services.get<CloudDocuments>().front();
    return session ? projectTitle(session->context().document.part<DocumentFileState>()) : QString();
}

void sendRuntimeTo(ServiceLocator& services, const PublicUserOut& person) {
    const SendRuntimeDialog::Inputs inputs{services.get<CloudTransfers>(), services.get<CloudDocuments>()};
    // The title is read at the moment of sending, so it belongs to the document then in front.
    openDialog<SendRuntimeDialog>(nullptr, inputs, person.handle, false, openProjectTitle(services));
}

}  // namespace

void addCloudPeoplePages(ServiceLocator& services) {
    CloudPageTable& pages = services.get<CloudPageTable>();
    // The page reports the chosen person, and the dialog for sending is opened from here.
    pages.add(CloudView::connections, [&services] {
        return std::make_unique<ConnectionsPage>(
            services.get<QilCloudService>(),
            [&services](const PublicUserOut& person) { sendRuntimeTo(services, person); });
    });
    pages.add(CloudView::groups, [&services] {
        // Fetched once for the page; the callbacks below share this reference. `openTitle` instead
        // asks anew at each call, as another document may have come to the front since the page
        // was made.
        CloudTransfers& transfers = services.get<CloudTransfers>();
        return std::make_unique<GroupsPage>(GroupsPage::Inputs{
            .cloud = services.get<QilCloudService>(),
            .navigation = services.get<CloudNavigation>(),
            .openTitle = [&services] { return openProjectTitle(services); },
            .addFile = [&transfers](GroupOut group, CloudTransfers::GroupFileChoice choice) { return transfers.addToGroup(group, choice); },
            .openFile = [&transfers](QString group, GroupFileOut file) { return transfers.openGroupFile(group, file); },
            .tellAway = transfers.failureTeller()});
    });
    pages.add(CloudView::company, [&services] {
        return std::make_unique<BusinessPage>(services.get<QilCloudService>(), services.get<CloudNavigation>());
    });
    // Selection and drafts come from the locator, so they can outlast a page that is closed and
    // made again.
    pages.add(CloudView::support, [&services] {
        return std::make_unique<SupportPage>(
            SupportPage::Inputs{.cloud = services.get<QilCloudService>(),
                                .announcements = services.get<AnnouncementService>(),
                                .selection = services.get<SupportSelection>(),
                                .drafts = services.get<SupportDrafts>(),
                                .signIn = [&services] { openDialog<SignInDialog>(nullptr, services.get<QilAccountService>()); }});
    });
}

}  // namespace quillo
