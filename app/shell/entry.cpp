// What the host program finds in the app's library.
#include <algorithm>
#include <optional>

#include <QCoreApplication>

#include "app/base/background.h"
#include "app/shell/file_associations.h"
#include "app/shell/service_locator.h"
#include "app/shell/start_up.h"
#include "platform/host/hosted_app.h"

namespace quillo {

namespace {

// How long the end of the program waits for work in the background.
constexpr std::chrono::milliseconds kPatience(500);

class QuilloApp final : public platform::HostedApp {
public:
    bool handleInstallerHooks(const QStringList& arguments) override {
        const auto isHook = [](const QString& argument) { return argument.startsWith(QLatin1String("--veloapp-")); };
        if (std::none_of(arguments.begin(), arguments.end(), isHook)) return false;
        if (arguments.contains(QLatin1String("--veloapp-uninstall"))) {
            int count = 0;
            QCoreApplication application(count, nullptr);  // for the process that updates the desktop
            runInstallerUninstallHook();
        }
        return true;
    }

    void start(platform::AppHost& host) override {
        session_.emplace(host);
        spawn(session_->appMain(), "AppEntry");
    }

    bool finish() override {
        const bool idle = finishBackgroundWork(kPatience);
        if (!idle) return false;
        session_.reset();
        services().disposeAll();
        return true;
    }

private:
    std::optional<AppSession> session_;
};

}  // namespace

}  // namespace quillo

extern "C" __attribute__((visibility("default"))) quillo::platform::HostedApp* quilloApp() {
    static auto* app = new quillo::QuilloApp;
    return app;
}
