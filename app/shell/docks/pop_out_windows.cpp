/*
 * Puts a PopOutDock into the window that the window service reports for a panel. The service's
 * notification starts the filling, docks_ remembers which panels are done, and setSession() passes
 * the shown session on to them.
 */
#include "app/shell/docks/pop_out_windows.h"

#include "app/shell/docks/multi_window_service.h"
#include "app/ui/kit/roots.h"
#include "platform/host/app_host.h"

namespace quillo {

PopOutWindows::PopOutWindows(const DockServices& services, platform::AppHost& host)
    : with_(services), host_(host), windows_(services.windows.listen([this] { fillNewWindows(); })) {}

void PopOutWindows::setSession(const ShownSession& session) {
    shown_ = session;
    for (const auto& [panel, dock] : docks_) dock->setSession(session);
}

void PopOutWindows::fillNewWindows() {
    for (const QString& panel : {pop_out::kLayers, pop_out::kRight, pop_out::kControl, pop_out::kStage}) {
        const std::optional<qint64> window = with_.windows.viewId(panel);
        if (!window || docks_.contains(panel)) continue;
        auto dock = std::make_unique<PopOutDock>(with_, panel);
        // setSession() reaches only docks that exist already, so a new one gets the kept session
        // here.
        dock->setSession(shown_);
        docks_[panel] = dock.get();
        auto root = std::make_unique<PanelWindowRoot>(std::move(dock));
        // On success root gives up ownership and docks_ keeps a plain pointer. Otherwise root
        // deletes the dock at the end of this pass, so its entry has to go.
        if (host_.setRootWidget(*window, root.get())) {
            (void)root.release();
        } else {
            docks_.erase(panel);
        }
    }
}

}  // namespace quillo
