#pragma once

#include <map>

#include "app/cloud/model/group_records.h"
#include "app/cloud/model/project_records.h"
#include "app/cloud/model/support_records.h"

namespace quillo {

/// What the studio knows of the signed-in account in the cloud; all of it is empty while nobody is signed in. Lists
/// keep the order in which the service gives them.
struct CloudState {
    std::optional<MeOut> me{};
    std::optional<QuotaOut> quota{};

    std::vector<ProjectOut> projects{};
    std::vector<MocapSetOut> mocapSets{};
    std::vector<DeliveryOut> deliveriesInbox{};
    std::vector<DeliveryOut> deliveriesOutbox{};
    bool isLibraryKnown = false;  // the lists above were fetched

    std::vector<ConnectionOut> acceptedConnections{};
    std::vector<ConnectionOut> pendingConnections{};

    std::vector<GroupOut> groups{};
    std::vector<GroupInviteOut> groupInvites{};  // to the user, as the next

    std::vector<OrganisationOut> organisations{};
    std::vector<OrgInviteOut> organisationInvites{};

    std::vector<SupportThreadSummaryOut> supportThreads{};
    std::map<QString, SupportThreadOut> openThreads{};  // those with their messages, by id
    std::vector<PollOut> polls{};

    std::map<QString, QByteArray> thumbnails{};  // PNG, by the key that a page gave
};

}  // namespace quillo
