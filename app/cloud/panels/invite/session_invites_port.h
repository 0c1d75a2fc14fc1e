#pragma once

#include <set>

#include "app/base/change_notifier.h"
#include "app/base/task.h"

namespace quillo {

/// The live session, as the list of people to ask sees it. Listeners hear when any of this changes.
class SessionInvitesPort : public ChangeNotifier {
public:
    virtual ~SessionInvitesPort() = default;

    /// Handles, in lower case, of those whose invite waits or was accepted.
    virtual std::set<QString> invitedHandles() const = 0;
    virtual bool isBusy() const = 0;
    /// Of the latest action; empty after one that went well.
    virtual QString errorText() const = 0;
    virtual Task<bool> invite(QString handle) = 0;
};

}  // namespace quillo
