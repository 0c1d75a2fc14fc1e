#pragma once

#include "app/base/subscription.h"
#include "app/base/task.h"
#include "app/ui/view/view.h"

namespace quillo {

struct EditorContext;
class PanelTable;
class ServiceLocator;
class SessionParts;

/// What a domain brings to the studio. Each stands in a file of its own, domain_<name>.cpp.
struct Domain {
    /// Services of the whole run.
    void (*addServices)(ServiceLocator& services) = nullptr;
    /// Controllers of a session that need more than its context; all others make themselves.
    void (*addSessionParts)(ServiceLocator& services, SessionParts& parts) = nullptr;
    /// Its panels, each at its place.
    void (*addPanels)(ServiceLocator& services, PanelTable& panels) = nullptr;
    /// What it tells in the title bar, before the window's buttons; made anew with the bar.
    View (*titleBarStatus)(ServiceLocator& services) = nullptr;
    /// Wakes the controllers of a new session that work before anybody asks for them.
    void (*beginSession)(EditorContext& session) = nullptr;
    /// What begins with the studio, once the main window's screen is there; the result lives as long as the studio.
    Subscription (*start)(ServiceLocator& services) = nullptr;
    /// What may wait until the artist sees the screen.
    void (*startSeen)(ServiceLocator& services) = nullptr;
    /// What must still leave when the window closes; all domains side by side have four seconds.
    Task<> (*end)(ServiceLocator& services) = nullptr;
};

extern const Domain kDocumentDomain;
extern const Domain kCanvasDomain;
extern const Domain kRigDomain;
extern const Domain kMotionDomain;
extern const Domain kStageDomain;
extern const Domain kTrackerDomain;
extern const Domain kCloudDomain;
extern const Domain kCollabDomain;
extern const Domain kSettingsDomain;

/// All of them.
inline const Domain* const kDomains[] = {&kDocumentDomain, &kCanvasDomain, &kRigDomain,
                                         &kMotionDomain,   &kStageDomain,  &kTrackerDomain,
                                         &kCloudDomain,    &kCollabDomain, &kSettingsDomain};

}  // namespace quillo
