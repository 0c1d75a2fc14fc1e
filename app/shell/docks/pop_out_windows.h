#pragma once

#include <map>

#include "app/shell/docks/dock_panels.h"

namespace quillo::platform {
class AppHost;
}

namespace quillo {

/// Fills the windows that docks have for themselves.
class PopOutWindows {
public:
    PopOutWindows(const DockServices& services, platform::AppHost& host);

    void setSession(const ShownSession& session);

private:
    void fillNewWindows();

    const DockServices with_;
    platform::AppHost& host_;
    std::map<QString, PopOutDock*> docks_;
    ShownSession shown_;
    Subscription windows_;
};

}  // namespace quillo
