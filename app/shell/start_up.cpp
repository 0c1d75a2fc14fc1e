#include "app/shell/start_up.h"

#include <QWidget>
#include <QWindow>

#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/l10n/service/locale_service.h"
#include "app/settings/theme/theme_service.h"
#include "app/shell/client_identity.h"
#include "app/shell/file_associations.h"
#include "app/shell/library_notices.h"
#include "app/shell/log_tail.h"
#include "app/shell/register_services.h"
#include "app/shell/root_screen.h"
#include "app/shell/service_locator.h"
#include "app/shell/window_close_guard.h"
#include "app/ui/kit/roots.h"
#include "platform/host/app_host.h"
#include "platform/windows/window_control.h"

namespace quillo {

namespace {

Task<> startWindowManager(AppSession& app) {
    app.window = std::make_unique<platform::WindowControl>(app.host.mainWindow());
    co_return;
}

Task<> registerAllServices(AppSession&) {
    registerServices(services());
    co_return;
}

Task<> startLog(AppSession&) {
    installLogSink(services().get<LogTail>());
    const ClientIdentity identity = clientIdentity();
    logLine("AppEntry", QStringLiteral("Quillo Studio %1 on %2").arg(identity.version, identity.operatingSystem));
    co_return;
}

Task<> loadTheme(AppSession&) {
    services().get<ThemeService>().startUp();
    co_return;
}

// The language is that of the settings from the moment the service is there.
Task<> chooseLanguage(AppSession&) {
    services().get<LocaleService>();
    co_return;
}

Task<> registerFileTypes(AppSession&) {
    registerFileAssociationsAtStart();
    co_return;
}

Task<> registerNotices(AppSession&) {
    registerLibraryNotices(services().get<NoticeRegistry>());
    co_return;
}

Task<> attachRootScreen(AppSession& app) {
    auto root = std::make_unique<AppRoot>(services().get<LocaleService>(), std::make_unique<RootScreen>());
    app.host.setRootWidget(platform::AppHost::kMainView, root.release());
    co_return;
}

Task<> installWindowCloseGuard(AppSession& app) {
    platform::WindowControl& window = *app.window;
    app.closeGuard = std::make_unique<WindowCloseGuard>(WindowCloseGuard::ShutdownStep(), [&window] { window.destroy(); });
    window.setPreventClose(true);
    QObject::connect(&window, &platform::WindowControl::closeRequested, &window,
                     [&guard = *app.closeGuard] { spawn(guard.onCloseRequested(), "WindowCloseGuard"); });
    co_return;
}

Task<> showMainWindow(AppSession& app) {
    platform::WindowControl& window = *app.window;
    window.setTitleBarHidden(true);
    window.setFullScreen(false);
    window.unmaximize();
    window.restore();
    window.setTitle(QStringLiteral("Quillo Studio"));
    window.show();
    window.focus();
    co_return;
}

struct StartUpStep {
    const char* name;
    Task<> (*run)(AppSession& app);
};

// Each step begins when the one before has ended.
constexpr StartUpStep kStartUp[] = {
    {"window management", startWindowManager},
    {"services", registerAllServices},
    {"log", startLog},
    {"theme", loadTheme},
    {"language", chooseLanguage},
    {"file types", registerFileTypes},
    {"notices", registerNotices},
    {"root screen", attachRootScreen},
    {"close guard", installWindowCloseGuard},
    {"main window", showMainWindow},
};

}  // namespace

AppSession::AppSession(platform::AppHost& host) : host(host) {}
AppSession::~AppSession() = default;

Task<> AppSession::appMain() {
    for (const StartUpStep& step : kStartUp) {
        try {
            co_await step.run(*this);
        } catch (...) {
            host.fail(QStringLiteral("the start failed at \"%1\": %2").arg(QLatin1String(step.name), currentErrorText()));
            co_return;
        }
    }
}

}  // namespace quillo
