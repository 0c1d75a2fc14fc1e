#pragma once

#include <QByteArray>

#include "app/base/cloud_enums.h"
#include "app/base/subscription.h"
#include "app/base/task.h"

namespace quillo {

class ServiceLocator;

/// Registers what connects the studio to its cloud account.
void addCloudServices(ServiceLocator& services);

/// Asks for feedback; `screenshot` is a PNG of the window, or nothing.
void showFeedbackDialog(ServiceLocator& services, FeedbackInKindEnum kind, QByteArray screenshot);

/// Puts what the cloud offers into the menus.
Subscription startCloudServices(ServiceLocator& services);
/// Begins to collect error reports, to show announcements and to tell when the studio is used.
void callCloud(ServiceLocator& services);

/// Lets the last save reach the cloud.
Task<> finishCloudTransfers(ServiceLocator& services);

}  // namespace quillo
