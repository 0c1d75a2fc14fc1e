#pragma once

#include "app/base/subscription.h"

namespace quillo {

struct EditorContext;
class ServiceLocator;
class SessionParts;

// The face tracker in the app: its services, and what each editing session has of it.

void registerTracker(ServiceLocator& services);
/// Listens for phones from now on, and lets go of rigs when their performance is over, while the result lives.
Subscription startTracker(ServiceLocator& services);

void addTrackerParts(ServiceLocator& services, SessionParts& parts);
void beginTracking(EditorContext& session);

}  // namespace quillo
