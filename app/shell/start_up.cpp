/*
 * Brings the app up through a fixed table of coroutine steps, which appMain() awaits one at a time
 * and abandons at the first that throws. The steps share the session, which keeps what belongs to
 * the main window, and the service locator, which the second step fills and later ones read. Their
 * order therefore matters: the window control must exist before the title bar and the close guard
 * take references to it, and the screen is attached before the window is shown. Afterwards control
 * comes back here through callbacks: the first frame, a request to close, an update that wants to
 * end the program and a change among the documents.
 */
#include "app/shell/start_up.h"

#include <QFileInfo>
#include <QWidget>
#include <QWindow>

#include "app/base/app_data.h"
#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/engine/bindings/engine_bindings.h"
#include "app/l10n/service/locale_service.h"
#include "app/l10n/settings_messages.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/notice_centre.h"
#include "app/notices/status_line.h"
#include "app/settings/database/app_database.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/settings/theme/theme_service.h"
#include "app/shell/about/client_identity.h"
#include "app/shell/about/library_notices.h"
#include "app/shell/docks/multi_window_service.h"
#include "app/shell/docks/pop_out_windows.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/domains.h"
#include "app/shell/file_associations.h"
#include "app/shell/file_drop_service.h"
#include "app/shell/log_tail.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/shell/orchestrator/keyboard_filter.h"
#include "app/shell/orchestrator/text_focus.h"
#include "app/shell/register_services.h"
#include "app/shell/screen/editor_screen.h"
#include "app/shell/screen/status_bar/memory_usage_sampler.h"
#include "app/shell/screen/status_bar/status_bar.h"
#include "app/shell/service_locator.h"
#include "app/shell/stage_services.h"
#include "app/shell/support_inbox.h"
#include "app/shell/title_bar/title_bar.h"
#include "app/shell/window_close_guard.h"
#include "app/stage/scene/stage_scene.h"
#include "app/ui/kit/prepare.h"
#include "app/ui/kit/roots.h"
#include "app/updates/update_service.h"
#include "platform/host/app_host.h"
#include "platform/windows/window_control.h"

namespace quillo {

namespace {

// Nothing is awaited here; the co_return makes it a coroutine, so that it fits the signature of
// the step table.
Task<> startWindowManager(AppSession& app) {
    app.window = std::make_unique<platform::WindowControl>(app.host.mainWindow());
    co_return;
}

Task<> registerAllServices(AppSession&) {
    registerServices(services());
    co_return;
}

Task<> startLog(AppSession&) {
    // The sink goes in before the first line is written, so that the line with version and system
    // reaches it too.
    installLogSink(services().get<LogTail>());
    const ClientIdentity identity = clientIdentity();
    logLine("AppEntry", QStringLiteral("Quillo Studio %1 on %2").arg(identity.version, identity.operatingSystem));
    co_return;
}

// From here on a crash leaves its report beside the app's database.
Task<> installCrashHandler(AppSession&) {
    runGuarded("crash handler", [] {
        const QString folder = appDataFilePath(QStringLiteral("crashes"));
        // A false result becomes an exception, so that a refusal takes the same way through
        // runGuarded() as a throw. The pointer from utf16() leads into the string's own buffer and
        // is valid only while folder lives, here to the end of the lambda.
        if (!services().get<EngineBindings>().Crash_InstallHandler(folder.utf16())) throw std::runtime_error("not installed");
    });
    co_return;
}

Task<> loadTheme(AppSession&) {
    services().get<ThemeService>().startUp();
    co_return;
}

// The language is that of the settings from the moment the service is there.
Task<> chooseLanguage(AppSession&) {
    // The result isn't used: asking for the service is the whole step. It must come before
    // attachEditorScreen(), which builds widgets that show translated texts.
    services().get<LocaleService>();
    co_return;
}

Task<> registerFileTypes(AppSession&) {
    registerFileAssociationsAtStart();
    co_return;
}

Task<> registerNotices(AppSession&) {
    registerModelNotices(services().get<NoticeRegistry>());
    registerLibraryNotices(services().get<NoticeRegistry>());
    co_return;
}

// Hands the bar functions instead of finished lists, so that menus, account entries and status are
// fetched anew whenever the bar calls them. The menus keep references to the window control and
// the tab manager, which must outlive the bar.
std::unique_ptr<QWidget> makeTitleBar(platform::WindowControl& window, TabManager& documents) {
    const auto menus = [&window, &documents](QWidget* owner) {
        return mainMenus(owner, documents, window, services().get<NoticeRegistry>(), services().get<MenuCommands>());
    };
    const auto account = [](QWidget* owner) {
        const MenuCommands& commands = services().get<MenuCommands>();
        // Without an accountMenu the list is empty, and TitleBar::accountButton() then leaves its
        // button out.
        return commands.accountMenu ? commands.accountMenu(owner) : std::vector<KMenuItem>();
    };
    const auto status = [] {
        Views views;
        for (const Domain* domain : kDomains)
            views.add(domain->titleBarStatus ? domain->titleBarStatus(services()) : View());
        return views;
    };
    auto bar = std::make_unique<TitleBar>(TitleBar::Parts{
        .window = window, .documents = documents, .menus = menus, .status = status, .accountMenu = account});
    new TypedTextKeeper(*bar);
    return bar;
}

// The second wave of the domains' work: startSeen runs when the screen reports its first frame, so
// that it doesn't delay that frame as work in start would.
void goOnAfterFirstFrame(const platform::AppHost& host) {
    const std::chrono::nanoseconds age = std::chrono::steady_clock::now() - host.startTime();
    // Dividing a duration by a duration gives a plain number, cut to whole milliseconds:
    // 1,234,567,890 ns is logged as 1234.
    logLine("AppEntry", QStringLiteral("first frame after %1 ms").arg(age / std::chrono::milliseconds(1)));
    for (const Domain* domain : kDomains)
        if (domain->startSeen) domain->startSeen(services());
}

// Builds from the inside out: services, pop-out windows, status bar, title bar, screen and root.
// Only the finished tree goes to the host, and the domains start after that.
Task<> attachEditorScreen(AppSession& app) {
    prepareKit();  // before there are controls that it would have to dress
    ServiceLocator& all = services();
    // This service needs the host's messenger and engine id, which registerServices() isn't given.
    // It has to be added before DockServices asks for it below.
    all.add(std::make_unique<MultiWindowService>(app.host.messenger(), app.host.engineId()));
    TabManager& documents = all.get<TabManager>();
    // From here on the session's destructor ends the documents. If the start fails earlier, the
    // pointer is still null and there is nothing to end.
    app.documents = &documents;
    const DockServices docks{.panels = all.get<PanelTable>(),
                             .orchestrator = all.get<AppOrchestrator>(),
                             .documents = documents,
                             .windows = all.get<MultiWindowService>()};
    app.windows = std::make_unique<PopOutWindows>(docks, app.host);
    auto statusBar = std::make_unique<StatusBar>(StatusBar::Inputs{.line = all.get<StatusLine>(),
                                                                   .notices = all.get<NoticeCentre>(),
                                                                   .tasks = all.get<BackgroundTaskTracker>(),
                                                                   .memory = all.get<MemoryUsageSampler>(),
                                                                   .documents = documents,
                                                                   .document = [&documents] { return statusOf(documents); },
                                                                   .stage = &all.get<StageScene>(),
                                                                   .stageLoad = [&all] { return stageLoad(all); },
                                                                   .inbox = [&all] { return inboxButton(all); }});
    // The status bar moves into the screen. The first-frame callback holds the session by
    // reference, so the session must still exist when it is called.
    auto screen = std::make_unique<EditorScreen>(EditorScreen::Parts{.docks = docks,
                                                                     .bindings = all.get<InputMappingService>(),
                                                                     .windows = *app.windows,
                                                                     .titleBar = makeTitleBar(*app.window, documents),
                                                                     .statusBar = std::move(statusBar),
                                                                     .onFirstFrame = [&app] { goOnAfterFirstFrame(app.host); }});
    new QuickMenuHost(docks.orchestrator.quickMenu(), docks.orchestrator, *screen);
    auto root = std::make_unique<AppRoot>(all.get<LocaleService>(), std::move(screen));
    new KeyboardFilter(all.get<AppOrchestrator>(), root.get());
    new FileDropService(app.host.messenger(), documents, root.get());
    // release() hands the raw pointer to the host and leaves root null, so whatever needs
    // root.get() has to be made above this line.
    app.host.setRootWidget(platform::AppHost::kMainView, root.release());
    documents.autosaves().start();
    // A temporary database doesn't stop the start; the user is only warned.
    if (all.get<AppDatabase>().isTemporary())
        all.get<NoticeCentre>().showNotice({.message = settingsMessages().theSettingsCantBeKept(), .level = AppNoticeKind::warning});
    // The subscriptions move into the session and so last until it is destroyed. A domain without
    // a start function adds nothing.
    for (const Domain* domain : kDomains)
        if (domain->start) app.domains.push_back(domain->start(all));
    co_return;
}

// The window stays while the user wants to save something first.
Task<> closeMainWindow(WindowCloseGuard& guard) {
    // The guard is used again after this wait, so it must live until the coroutine ends. On a
    // false answer nothing has been ended yet, and a later request asks anew.
    const bool mayClose = co_await services().get<TabManager>().prepareToClose();
    if (mayClose) co_await guard.onCloseRequested();
}

// Collects the ending tasks of the domains, then awaits them one by one.
Task<> endDomains() {
    std::vector<Task<>> ends;
    for (const Domain* domain : kDomains)
        if (domain->end) ends.push_back(domain->end(services()));
    for (Task<>& end : ends) {
        // The try stands inside the loop so that one domain's failure is logged and the next is
        // still awaited. Around the loop, it would let the first failure skip the rest.
        try {
            co_await end;
        } catch (...) {
            logCurrentError("AppEntry: the end");
        }
    }
}

Task<> installWindowCloseGuard(AppSession& app) {
    platform::WindowControl& window = *app.window;
    // The callback refers to the window control, which the session declares before the guard and
    // therefore destroys after it.
    app.closeGuard = std::make_unique<WindowCloseGuard>(endDomains, [&window] { window.destroy(); });
    window.setPreventClose(true);
    // A signal handler can't await, so the coroutine is spawned. With the window as context
    // object, the connection ends with it.
    QObject::connect(&window, &platform::WindowControl::closeRequested, &window,
                     [&guard = *app.closeGuard] { spawn(closeMainWindow(guard), "WindowCloseGuard"); });
    // An update asks the same question about the documents and ends through the same guard as a
    // close by the user, so the domains get their ending in both cases.
    services().get<UpdateService>().setEnding({.mayEnd = [] { return services().get<TabManager>().prepareToClose(); },
                                               .end = [&guard = *app.closeGuard] { return guard.onCloseRequested(); }});
    co_return;
}

// Where the desktop lists its windows, it shows which document is open.
void nameWindow(platform::WindowControl& window, const TabManager& documents) {
    const DocumentTabPtr& tab = documents.front();
    const QString program = QStringLiteral("Quillo Studio");
    // A document with the heading "Intro" gives "Intro – Quillo Studio", an empty one just the
    // program's name. The arg() with two arguments fills both places in one pass, so a "%2" inside
    // a heading stays as it is.
    window.setTitle(tab->isEmpty() ? program : QStringLiteral("%1 – %2").arg(tab->heading(), program));
}

Task<> showMainWindow(AppSession& app) {
    platform::WindowControl& window = *app.window;
    // The window is brought to its normal state before show(), so that these changes aren't seen
    // one after the other.
    window.setTitleBarHidden(true);
    window.setFullScreen(false);
    window.unmaximize();
    window.restore();
    const TabManager& documents = services().get<TabManager>();
    nameWindow(window, documents);
    // The title was set once by hand above; from now on the listener renews it. Its subscription
    // is declared after the window in the session, so it goes before the window that the lambda
    // refers to.
    app.windowName = documents.listen([&window, &documents] { nameWindow(window, documents); });
    window.show();
    window.focus();
    co_return;
}

// Files that the program was started with.
Task<> openArguments(AppSession& app) {
    QStringList paths;
    // Arguments that begin with "-" count as options and are skipped. The rest are resolved
    // against the current directory: started in /home/u with "--x a.txt", this yields
    // /home/u/a.txt.
    for (const QString& argument : app.host.arguments())
        if (!argument.isEmpty() && !argument.startsWith(u'-')) paths += QFileInfo(argument).absoluteFilePath();
    // Spawned and not awaited, so that opening large files doesn't hold up the end of the start.
    if (!paths.isEmpty()) spawn(services().get<TabManager>().openPaths(paths), "AppEntry: arguments");
    co_return;
}

// The name appears only in the message about a failed start. As run is a plain function pointer, a
// step can carry no state of its own and must keep its results in the session or the services.
struct StartUpStep {
    const char* name;
    Task<> (*run)(AppSession& app);
};

// Each step begins when the one before has ended.
constexpr StartUpStep kStartUp[] = {
    {"window management", startWindowManager},
    {"services", registerAllServices},
    {"log", startLog},
    {"crash handler", installCrashHandler},
    {"theme", loadTheme},
    {"language", chooseLanguage},
    {"file types", registerFileTypes},
    {"notices", registerNotices},
    {"editor screen", attachEditorScreen},
    {"close guard", installWindowCloseGuard},
    {"main window", showMainWindow},
    {"files", openArguments},
};

}  // namespace

// The host is only referred to and must outlive the session.
AppSession::AppSession(platform::AppHost& host) : host(host) {}

// The body runs before the members are destroyed, so the documents end while window, guard and
// pop-out windows still exist. The members then go in reverse order of declaration: the domains'
// subscriptions first, the window control last.
AppSession::~AppSession() {
    if (documents) documents->end();
}

Task<> AppSession::appMain() {
    for (const StartUpStep& step : kStartUp) {
        try {
            co_await step.run(*this);
        } catch (...) {
            // currentErrorText() is called inside the handler, where the exception is still the
            // current one. What earlier steps made isn't undone here; it stays with the session.
            host.fail(QStringLiteral("the start failed at \"%1\": %2").arg(QLatin1String(step.name), currentErrorText()));
            co_return;
        }
    }
}

}  // namespace quillo
