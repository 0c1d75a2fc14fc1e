#pragma once

#include <QString>

#include "app/ui/view/view.h"

namespace quillo {

class ServiceLocator;

/// The button of the status bar that tells of unread messages and open polls.
View inboxButton(ServiceLocator& services);

/// Shows the support page over the studio, at a support thread (its id) or a poll ("poll:" and its id) if one is given.
void showInboxDialog(ServiceLocator& services, const QString& selection = {});

}  // namespace quillo
