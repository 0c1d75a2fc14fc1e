#pragma once

#include <memory>
#include <vector>

#include "app/base/subscription.h"
#include "app/base/task.h"

namespace quillo {

namespace platform {
class AppHost;
class WindowControl;
}

class PopOutWindows;
class TabManager;
class WindowCloseGuard;

/// What the start-up makes for the main window; lives as long as the app.
class AppSession {
public:
    explicit AppSession(platform::AppHost& host);
    /// Ends the documents, too: it goes before the services.
    ~AppSession();

    /// Brings the app up, one step after the other; done when the main window has been shown. A step
    /// that throws ends the program.
    Task<> appMain();

    platform::AppHost& host;
    std::unique_ptr<platform::WindowControl> window;
    std::unique_ptr<WindowCloseGuard> closeGuard;
    std::unique_ptr<PopOutWindows> windows;
    TabManager* documents = nullptr;
    Subscription windowName;
    std::vector<Subscription> domains;  // what they began
};

}  // namespace quillo
