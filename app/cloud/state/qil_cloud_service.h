#pragma once

#include <set>

#include <QTimer>

#include "app/cloud/client/api_path.h"
#include "app/cloud/client/content_store.h"
#include "app/cloud/state/cloud_state.h"
#include "app/cloud/state/qil_events_service.h"

namespace quillo {

/// Whether a call is shown as going on.
enum class CloudCall { shown, silent };

/// The signed-in account in the cloud: its lists, which keep themselves current, and everything that can be done there.
///
/// Actions don't throw: they give false or none, and lastError() tells why in the user's words. After one that changed
/// something, the lists that show it are fetched again before it ends. What was asked for under an earlier sign-in
/// leaves no trace. Listeners hear of every change.
class QilCloudService : public ChangeNotifier {
public:
    struct Inputs {
        QilAccountService& account;
        QString product{};  // as the service knows this studio
        QString version{};
    };
    explicit QilCloudService(const Inputs& inputs);

    const CloudState& state() const { return state_; }
    /// Goes up with each refresh of the organisations.
    int organisationRevision() const { return organisationRevision_; }
    bool isBusy() const { return shownCalls_ > 0; }
    /// Of the latest call; empty after one that went well. What a silent one sets right in the background leaves the
    /// error of an action to be read.
    const QString& lastError() const { return lastError_; }

    QilAccountService& account() { return with_.account; }
    QilApiClient& api() { return with_.account.api(); }
    QilEventsService& events() { return events_; }
    ContentStore& content() { return content_; }

    /// Runs a call as one of the account's: shows that the cloud is busy and keeps what went wrong.
    template <class T>
    Task<std::optional<T>> runTask(Task<T> task, CloudCall how = CloudCall::shown);
    /// The same for a task without a value; false when it failed.
    Task<bool> runBusy(Task<> task, CloudCall how = CloudCall::shown);

    // ---- Lists: false when one could not be fetched; it then stays as it was ----

    /// After a sign-in; nothing when the lists are there or on their way. Asks again until the service tells who it is.
    Task<> refreshAll();
    Task<bool> refreshAccount(CloudCall how = CloudCall::shown);
    Task<bool> refreshLibrary(CloudCall how = CloudCall::shown);
    Task<bool> refreshConnections(CloudCall how = CloudCall::shown);
    Task<bool> refreshGroups(CloudCall how = CloudCall::shown);
    Task<bool> refreshOrganisations(CloudCall how = CloudCall::shown);
    Task<bool> refreshSupportThreads(CloudCall how = CloudCall::silent);
    Task<bool> refreshPolls(CloudCall how = CloudCall::silent);

    // ---- The account ----

    Task<bool> updateProfile(ProfileIn changes);
    Task<bool> regenerateConnectCode();
    /// Takes the user's handle, typed again. The studio is signed out afterwards.
    Task<bool> deleteAccount(QString handle);

    // ---- People ----

    /// By handle, connect code or name; exact matches first.
    Task<std::vector<PublicUserOut>> searchUsers(QString text);
    Task<bool> requestConnection(QString handle);
    Task<bool> acceptConnection(QString id);
    Task<bool> declineConnection(QString id);
    Task<bool> removeConnection(QString id);

    // ---- Projects ----

    /// Newest first. Throws what kept it from loading.
    Task<std::vector<SnapshotOut>> loadVersions(QString projectId);
    /// From whoever made it: the list of projects follows later.
    void learnVersion(const QString& projectId, qint64 seq);
    Task<bool> deleteProject(QString id);
    Task<bool> deleteSnapshot(QString projectId, qint64 seq);
    Task<std::optional<std::vector<ProjectMemberOut>>> fetchProjectMembers(QString projectId);
    Task<bool> addProjectMember(QString projectId, QString handle);
    Task<bool> removeProjectMember(QString projectId, QString userId);

    // ---- Mocap sets ----

    /// A new set that holds one mocap file.
    Task<std::optional<MocapSetOut>> uploadMocap(QString name, QByteArray file, qint64 durationMs);
    Task<bool> deleteMocapSet(QString id);
    /// The set that a share link leads to; pass its token on when its clips are fetched.
    Task<std::optional<MocapSetOut>> getSharedMocapSet(QString shareToken);
    /// The files of a set's clips. One that is damaged fails them all.
    Task<std::optional<std::vector<QByteArray>>> downloadMocapSet(QString id, QString shareToken = {});
    Task<std::optional<std::vector<GrantOut>>> loadMocapGrants(QString id);
    Task<bool> addMocapGrant(QString id, QString handle);
    Task<bool> removeMocapGrant(QString id, QString handle);
    enum class MocapLink { on, renewed, off };
    Task<bool> setMocapLink(QString id, MocapLink link);

    // ---- Deliveries ----

    struct Delivery {
        QByteArray runtime{};
        QString recipientHandle{};
        QString title{};
        QString message{};
        QByteArray cover{};  // PNG; may be empty
        QString kind = QStringLiteral("open");
    };
    Task<std::optional<DeliveryOut>> sendDelivery(Delivery delivery);
    Task<std::optional<QByteArray>> downloadDeliveredRuntime(QString id);
    Task<bool> acceptDelivery(QString id);
    Task<bool> declineDelivery(QString id);
    Task<bool> deleteDelivery(QString id);

    // ---- Groups ----

    Task<std::optional<GroupOut>> createGroup(QString name);
    Task<std::optional<GroupDetailOut>> fetchGroupDetail(QString id, CloudCall how = CloudCall::shown);
    Task<std::optional<std::vector<GroupFileOut>>> fetchGroupFiles(QString id, CloudCall how = CloudCall::shown);
    /// Any other change of a group, its members, invites or files.
    Task<bool> groupAction(QByteArray method, QString path, Json body = {});

    struct GroupUpload {
        QByteArray file{};
        QString kind{};  // "runtime", "mocap" or "project"
        QString title{};
        QString defaultAccess{};
        QByteArray cover{};  // PNG; may be empty
    };
    Task<std::optional<GroupFileOut>> uploadGroupFile(QString groupId, GroupUpload upload);
    Task<std::optional<QByteArray>> downloadGroupFile(QString groupId, QString fileId);

    // ---- Organisations ----

    Task<std::optional<OrganisationDetailOut>> createOrganisation(QString name);
    Task<std::optional<OrganisationDetailOut>> fetchOrganisationDetail(QString id, CloudCall how = CloudCall::shown);
    /// Any other change of an organisation, its members or invites.
    Task<bool> organisationAction(QByteArray method, QString path, Json body = {});

    // ---- Support ----

    Task<> loadSupportThread(QString id);
    Task<> markSupportThreadRead(QString id);
    Task<std::optional<SupportThreadOut>> createSupportThread(QString subject, QString body);
    Task<bool> sendSupportReply(QString threadId, QString body);
    /// An empty text among the options stands for the free answer.
    Task<bool> sendPollVote(QString pollId, std::vector<QString> options, QString otherText);
    int unreadSupportCount() const;
    /// Polls that still wait for the user's answer.
    int openPollCount() const;

    // ---- Pictures ----

    /// Fetches a picture into state().thumbnails, once for each key.
    void loadThumbnail(QString key, QString url);

private:
    /// A refresh that events ask for: any number of them meanwhile make one more.
    struct EventRefresh {
        Task<> (QilCloudService::*run)();
        bool isRunning = false;
        bool isWanted = false;
    };

    Task<Json> call(QByteArray method, QString path, Json body = {});
    template <class R>
    Task<R> fetch(QByteArray method, QString path, Json body = {});
    template <class R>
    Task<std::vector<R>> fetchList(QString path);
    /// For other waits than call(): throws when this service ended meanwhile.
    template <class T>
    Task<T> still(Task<T> task);

    /// Answers how many errors there were until now.
    int begin(CloudCall how);
    void end(int signIn, CloudCall how, int errorsBefore, std::exception_ptr failure);
    void onAccountChanged();
    void clear();
    void refreshOnEvent(const QString& kind, Task<> (QilCloudService::*run)());
    Task<> runEventRefresh(EventRefresh& refresh);
    Task<> onSupportEvent(QString threadId);
    Task<> onStreamConnected();

    Task<> fetchAccount();
    Task<> fetchLibrary();
    Task<> fetchConnections();
    Task<> fetchGroups();
    Task<> fetchOrganisations();
    Task<> fetchSupportThreads();
    Task<> fetchPolls();

    Task<bool> thenRefresh(Task<> action, Task<bool> (QilCloudService::*refresh)(CloudCall));
    Task<> perform(QByteArray method, QString path, Json body = {});
    Task<> replaceMe(QByteArray method, QString path, Json body);
    Task<std::vector<PublicUserOut>> findUsers(QString text);
    Task<> lookUpUser(const char* key, QString text, std::vector<PublicUserOut>& found);
    Task<MocapSetOut> doUploadMocap(QString name, QByteArray file, qint64 durationMs);
    Task<std::vector<QByteArray>> doDownloadMocapSet(QString id, QString shareToken);
    Task<> doSetMocapLink(QString id, MocapLink link);
    Task<DeliveryOut> doSendDelivery(Delivery delivery);
    Task<GroupFileOut> doUploadGroupFile(QString groupId, GroupUpload upload);
    Task<QByteArray> downloadNamed(QString path, DownloadTexts texts);
    Task<> fetchThread(QString id);
    Task<> doMarkRead(QString id);
    Task<SupportThreadOut> doCreateThread(QString subject, QString body);
    Task<> doReply(QString threadId, QString body);
    Task<> doVote(QString pollId, Json vote);
    Task<> fetchThumbnail(QString key, QString url);

    const Inputs with_;
    CloudState state_;
    int organisationRevision_ = 0;
    int shownCalls_ = 0;  // now under way
    QString lastError_;
    bool isErrorSilent_ = false;  // a silent call set it
    int errors_ = 0;
    int signIn_ = 0;
    int threadsRead_ = 0;  // an answer from before would have a thread unread again
    bool isLoaded_ = false;  // by refreshAll(), which may still be at it
    std::chrono::milliseconds pause_{0};
    QTimer askAgain_;
    std::set<QString> loadingThumbnails_;
    std::vector<std::unique_ptr<EventRefresh>> eventRefreshes_;
    ContentStore content_;
    QilEventsService events_;
    LifetimeGuard guard_;
    ListenerScope scope_;
};

// ---- How calls run ----

template <class T>
Task<std::optional<T>> QilCloudService::runTask(Task<T> task, CloudCall how) {
    const WeakGuard alive = guard_.watch();
    const int signIn = with_.account.signInNumber();
    const int errorsBefore = begin(how);
    std::optional<T> value;
    std::exception_ptr failure;
    try {
        value = co_await std::move(task);
    } catch (...) {
        failure = std::current_exception();
    }
    if (!alive) co_return std::nullopt;
    end(signIn, how, errorsBefore, failure);
    co_return value;
}

template <class T>
Task<T> QilCloudService::still(Task<T> task) {
    const WeakGuard alive = guard_.watch();
    T value = co_await std::move(task);
    if (!alive) throw SignInEndedError();
    co_return value;
}

template <class R>
Task<R> QilCloudService::fetch(QByteArray method, QString path, Json body) {
    const Json answer = co_await call(method, path, body);
    std::optional<R> record = readApiRecord<R>(answer);
    if (!record) throw JsonError("the answer is no " + std::string(R::recordName));
    co_return std::move(*record);
}

template <class R>
Task<std::vector<R>> QilCloudService::fetchList(QString path) {
    const Json answer = co_await call("GET", path);
    co_return readApiList<R>(answer);
}

}  // namespace quillo
