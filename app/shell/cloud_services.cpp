/*
 * Wires the studio to its account, to sync, transfers, support, announcements and updates.
 * addCloudServices enters the factories, which fetch what they depend on from the locator.
 * startCloudServices then fills the pages and menu commands, and callCloud starts the services
 * that work unasked. finishCloudTransfers waits for saves and sync that are still under way.
 * Nearly all the lambdas hold the locator by reference, so it must outlive the services and menus.
 */
#include "app/shell/cloud_services.h"

#include "app/base/app_data.h"
#include "app/base/capitalise.h"
#include "app/base/files.h"
#include "app/base/guarded.h"
#include "app/base/json_record.h"
#include "app/cloud/account/web_links.h"
#include "app/cloud/client/api_address.h"
#include "app/cloud/documents/cloud_transfers.h"
#include "app/cloud/pages/frame/cloud_navigation.h"
#include "app/cloud/pages/support/support_page.h"
#include "app/cloud/panels/account/error_report_dialog.h"
#include "app/cloud/panels/account/feedback_dialog.h"
#include "app/cloud/panels/account/sign_in_dialog.h"
#include "app/cloud/support/announcement_service.h"
#include "app/cloud/support/heartbeat_service.h"
#include "app/cloud/support/support_service.h"
#include "app/cloud/sync/project_sync_service.h"
#include "app/document/panels/file_dialogs.h"
#include "app/document/saving/project_saver.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/notice_centre.h"
#include "app/notices/status_line.h"
#include "app/settings/assets/asset_path.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/preferences_store.h"
#include "app/shell/about/client_identity.h"
#include "app/shell/cloud_documents.h"
#include "app/shell/cloud_people_pages.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/log_tail.h"
#include "app/shell/menus/main_menus.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/shell/service_locator.h"
#include "app/shell/support_inbox.h"
#include "app/updates/panels/update_dialog.h"

namespace quillo {

namespace {

// Support and announcements get these facts whole, the cloud client only product and version. The
// system is the one meant for services, not the readable one of the About dialog.
ClientFacts clientFacts() {
    const ClientIdentity identity = clientIdentity();
    return {.product = identity.product, .version = identity.version, .operatingSystem = identity.systemForServices};
}

/// What the account file is sealed with, beside the user's own key.
QByteArray accountEntropy() {
    QString entropy;
    runGuarded("QilAccountService: cloud.json", [&] {
        // An account file opens only with the bytes it was sealed with, so a change of this entry
        // makes files saved before unreadable.
        const Json settings = parseJson(readFile(assetPath(QStringLiteral("config/cloud.json"))));
        entropy = JsonRecord(settings).get<QString>("accountEntropy");
    });
    return entropy.toUtf8();
}

void showErrorReportDialog(ServiceLocator& services) {
    auto* dialog = new ErrorReportDialog(services.get<SupportService>(), services.get<QilAccountService>());
    // Spawned, not awaited: the function returns while the dialog is still open.
    spawn(runDialog(nullptr, dialog), "ErrorReportDialog");
}

std::vector<std::pair<QString, QString>> aboutCloud(const QilAccountService& account) {
    const AccountMessages say = accountMessages();
    // There are three states, because the handle can arrive later than the sign-in. With the
    // handle `mira` the row reads `@mira`; signed in without one, it says that the handle isn't
    // known yet.
    const QString state = !account.isSignedIn()        ? capitalise(say.notSignedInLower())
                          : account.handle().isEmpty() ? say.signedInHandleNotKnownYet()
                                                       : QLatin1Char('@') + account.handle();
    return {{hubMessages().cloud(), builtInApiUrl()}, {say.account(), state}};
}

// Drops the answer of askToSignIn, as the menu has no use for it. The QPointer turns null if the
// owner is destroyed before the dialog is asked for.
Task<> signInFrom(QPointer<QWidget> owner, QilAccountService& account) { co_await askToSignIn(owner, account); }

void openCloudPlace(ServiceLocator& services, CloudView view) {
    // The place is set before the workspace is entered, so that the cloud comes up on this view
    // and not on the one shown last.
    services.get<CloudNavigation>().go(CloudPlace::ofView(view));
    services.get<AppOrchestrator>().enterWorkspace(AppMode::cloud);
}

// Built from the state at the time of the call, so a menu has to be asked for again after a
// sign-in, a sign-out or a change of workspace.
std::vector<KMenuItem> accountMenu(QWidget* owner, ServiceLocator& services) {
    const AccountMessages say = accountMessages();
    QilAccountService& account = services.get<QilAccountService>();
    // Signed out, the menu has this one entry, since the others need an account.
    if (!account.isSignedIn()) {
        const auto signIn = [owner = QPointer<QWidget>(owner), &account] { spawn(signInFrom(owner, account), "sign-in"); };
        return {{.label = say.signInDots(), .onTap = signIn}};
    }
    // The navigation keeps its place while another workspace is shown, so the view alone doesn't
    // tell whether an entry is the current one.
    const bool isInCloud = services.get<AppOrchestrator>().workspace() == AppMode::cloud;
    // Captures by reference and is used only within this function. The `onTap` it makes outlives
    // the call, so that one copies `view`.
    const auto place = [&](QString label, CloudView view) {
        return KMenuItem{.label = std::move(label),
                         .marked = isInCloud && services.get<CloudNavigation>().place().view == view,
                         .onTap = [&services, view] { openCloudPlace(services, view); }};
    };
    return {place(say.account(), CloudView::account),
            place(hubMessages().cloud(), CloudView::files),
            place(hubMessages().connections(), CloudView::connections),
            menuSeparator(),
            {.label = say.logOut(), .onTap = [&account] { account.signOut(); }}};
}

}  // namespace

void showFeedbackDialog(ServiceLocator& services, FeedbackInKindEnum kind, QByteArray screenshot) {
    const FeedbackDialog::Inputs inputs{services.get<SupportService>(), services.get<QilAccountService>(), services.get<NoticeCentre>()};
    spawn(runDialog(nullptr, new FeedbackDialog(inputs, kind, std::move(screenshot))), "FeedbackDialog");
}

// The factories look up other services by type when they run, so they can name services that this
// function doesn't register, such as the database, the notices and the tabs. Those must be
// registered by the time a factory runs.
void addCloudServices(ServiceLocator& services) {
    // Needs no other service, so the many that depend on the account can't form a circle through
    // it.
    services.addLazy<QilAccountService>([] {
        return std::make_unique<QilAccountService>(
            QilAccountService::Inputs{.file = SecretFile(appDataFilePath(QStringLiteral("account.json")), accountEntropy()),
                                      .openUrl = openUrlInBrowser,
                                      .clientVersion = clientIdentity().version});
    });
    services.addLazy<QilCloudService>([&services] {
        const ClientFacts facts = clientFacts();
        return std::make_unique<QilCloudService>(QilCloudService::Inputs{
            .account = services.get<QilAccountService>(), .product = facts.product, .version = facts.version});
    });
    services.addLazy<ProjectSyncService>([&services] {
        return std::make_unique<ProjectSyncService>(ProjectSyncService::Inputs{.cloud = services.get<QilCloudService>(),
                                                                               .database = services.get<AppDatabase>(),
                                                                               .preferences = services.get<PreferencesStore>()});
    });
    // The dialogs are reached through callbacks that go to the locator when they are called. The
    // error report dialog needs this very service, which can't be fetched while it is still being
    // made.
    services.addLazy<SupportService>([&services] {
        return std::make_unique<SupportService>(SupportService::Inputs{
            .cloud = services.get<QilCloudService>(),
            .database = services.get<AppDatabase>(),
            .notices = services.get<NoticeCentre>(),
            .facts = clientFacts(),
            .crashFolder = appDataFilePath(QStringLiteral("crashes")),
            .logTail = [&tail = services.get<LogTail>()] { return tail.lines().join(QLatin1Char('\n')); },
            .openErrorReportDialog = [&services] { showErrorReportDialog(services); },
            .openSupportPage = [&services](const QString& selection) { showInboxDialog(services, selection); }});
    });
    // Services of their own, not parts of the support page, so that what is selected or half
    // written doesn't depend on the life of a page.
    services.addLazy<SupportSelection>([] { return std::make_unique<SupportSelection>(); });
    services.addLazy<SupportDrafts>(
        [&services] { return std::make_unique<SupportDrafts>(services.get<QilAccountService>()); });
    // Entered under its own type; CloudTransfers below receives it as its `documents`.
    services.addLazy<CloudDocuments>([&services] {
        return std::make_unique<CloudDocuments>(CloudDocuments::Inputs{.tabs = services.get<TabManager>(),
                                                                       .saver = services.get<ProjectSaver>(),
                                                                       .dialogs = services.get<FileDialogs>(),
                                                                       .account = services.get<QilAccountService>()});
    });
    services.addLazy<CloudTransfers>([&services] {
        return std::make_unique<CloudTransfers>(CloudTransfers::Inputs{.cloud = services.get<QilCloudService>(),
                                                                       .sync = services.get<ProjectSyncService>(),
                                                                       .documents = services.get<CloudDocuments>(),
                                                                       .tasks = services.get<BackgroundTaskTracker>(),
                                                                       .notices = services.get<NoticeCentre>()});
    });
    // Takes the client and the event source out of the cloud service at creation, so the cloud
    // service has to live at least as long.
    services.addLazy<AnnouncementService>([&services] {
        QilCloudService& cloud = services.get<QilCloudService>();
        return std::make_unique<AnnouncementService>(AnnouncementService::Inputs{.api = cloud.api(),
                                                                                 .events = cloud.events(),
                                                                                 .database = services.get<AppDatabase>(),
                                                                                 .notices = services.get<NoticeCentre>(),
                                                                                 .facts = clientFacts(),
                                                                                 .openUrl = openUrlInBrowser});
    });
    // Takes neither account nor cloud client, so updates don't depend on being signed in.
    services.addLazy<UpdateService>([] {
        return std::make_unique<UpdateService>(UpdateService::Inputs{.host = updateHost(),
                                                                     .keys = updateKeys(),
                                                                     .version = clientIdentity().version,
                                                                     .product = clientIdentity().product,
                                                                     .platform = platform::releasePlatform(),
                                                                     .installer = platform::findInstaller(),
                                                                     .downloadFolder = appDataFilePath(QStringLiteral("updates"))});
    });
    services.addLazy<HeartbeatService>([&services] {
        return std::make_unique<HeartbeatService>(
            HeartbeatService::Inputs{.account = services.get<QilAccountService>(), .database = services.get<AppDatabase>()});
    });
}

// Needs the menu commands, the page table and the services of addCloudServices to be registered.
// The caller gets the subscription that reports a sign-out and has to keep it for as long as the
// message is wanted.
Subscription startCloudServices(ServiceLocator& services) {
    addCloudPeoplePages(services);

    MenuCommands& menus = services.get<MenuCommands>();
    // The commands fetch their service on use, so filling the menus doesn't create it.
    menus.saveToCloud = [&services] { spawn(services.get<CloudTransfers>().saveToCloud(), "CloudTransfers"); };
    menus.openCloudFiles = [&services] { openCloudPlace(services, CloudView::files); };
    // From the menu the form opens as a bug report; showFeedbackDialog lets other callers choose
    // the kind.
    menus.sendFeedback = [&services](QByteArray screenshot) {
        showFeedbackDialog(services, FeedbackInKindEnum::bug, std::move(screenshot));
    };
    menus.accountMenu = [&services](QWidget* owner) { return accountMenu(owner, services); };
    menus.checkForUpdates = [&services] { openDialog<UpdateDialog>(nullptr, services.get<UpdateService>()); };
    menus.accountSite = webAppBaseUrl();
    // A function, unlike the site address above it, since the sign-in state can change between two
    // openings of the About dialog.
    menus.aboutRows = [&services] { return aboutCloud(services.get<QilAccountService>()); };
    // Fetches the account service and the status line at once, not at the first sign-out.
    return services.get<QilAccountService>().wasSignedOut().listen(
        [&status = services.get<StatusLine>()] { status.show(accountMessages().youWereSignedOutOfQuillo(), AppNoticeKind::warning); });
}

// Kept apart from startCloudServices, which only connects menus and pages, so the app can choose
// when this work begins.
void callCloud(ServiceLocator& services) {
    services.get<SupportService>().start();
    services.get<AnnouncementService>().start();
    services.get<HeartbeatService>().start();
    // Runs on after this function returns. Until it has finished, the About dialog may show an
    // account without its handle.
    spawn(services.get<QilAccountService>().refreshHandle(), "QilAccountService");
}

Task<> finishCloudTransfers(ServiceLocator& services) {
    // The saves come first: CloudTransfers works with the sync service and may still hand it
    // something, which an earlier wait for idleness would miss.
    co_await services.get<CloudTransfers>().finishSaves();
    co_await services.get<ProjectSyncService>().waitIdle();
}

}  // namespace quillo
