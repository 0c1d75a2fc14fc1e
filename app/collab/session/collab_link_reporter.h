#pragma once

#include <map>

#include "app/cloud/client/qil_api_client.h"
#include "app/collab/transport/collab_service.h"

namespace quillo {

/// Tells the cloud when the link of an invite begins, takes another way, and ends.
class CollabLinkReporter {
public:
    CollabLinkReporter(CollabService& link, QilApiClient& api) : link_(link), api_(api) {}

    void start();

private:
    std::map<QString, CollabPath> paths() const;
    void report();

    CollabService& link_;
    QilApiClient& api_;
    std::map<QString, CollabPath> reported_;  // by invite
    Subscription changes_;
};

}  // namespace quillo
