#pragma once

#include <QDeadlineTimer>
#include <QPromise>

#include "app/cloud/model/collab_records.h"
#include "app/cloud/state/qil_cloud_service.h"
#include "app/collab/session/collab_stage_port.h"
#include "app/collab/session/hosted_invites.h"
#include "app/engine/session/live_drive_request.h"

namespace quillo {

/// The first IPv4 address by which others on the network reach this machine; empty without one.
QString localNetworkAddress();

/// Runs live sessions by the cloud's invites: who is asked, who takes part, whose rigs stand on which stage. Actions
/// give false when they failed; errorText() tells why until the next one begins. Listeners hear of every change.
class CollabSessionService final : public ChangeNotifier {
public:
    struct Inputs {
        QilCloudService& cloud;
        CollabService& link;
        CollabStagePort& stage;
        AppDatabase& database;
        std::function<void(const QString&)> tell{};  // shows something in passing
        std::function<QString()> localAddress = localNetworkAddress;
    };
    explicit CollabSessionService(Inputs inputs);

    /// Begins to follow the invites. Once.
    void attach();

    // ---- Actions ----

    /// Inviting as a guest and accepting both end the session that runs: a studio is in one at a time.
    Task<bool> invite(QString handle);
    /// Lends the project in front to the host and joins the session.
    Task<bool> accept(CollabInviteOut invite);
    Task<bool> decline(QString id);
    /// Leaves as well: both sides end a session alike.
    Task<bool> end(QString id);
    Task<bool> lendAgain(CollabInviteOut invite);
    Task<bool> makeCohost(CollabInviteOut invite);
    Task<bool> dropCohost(QString id);

    /// Before the app closes: ends all that this studio takes part in, within three seconds.
    Task<> endAllOnExit();

    // ---- What there is to see ----

    bool isBusy() const { return isBusy_; }
    const QString& errorText() const { return error_; }
    /// Why the list of invites is not fresh; empty when it is.
    const QString& refreshError() const { return refreshError_; }

    /// In the cloud's order, as the next. Those that ended are left out.
    std::vector<CollabInviteOut> outgoing() const;
    std::vector<CollabInviteOut> incoming() const;
    /// The invite that this studio is a guest by; empty without one.
    const QString& joined() const { return joined_; }

    /// The stage items that came with an invite, the main model first; none while they load.
    std::vector<qint64> itemsOf(const QString& invite) const;

private:
    /// The models that somebody lent, and their items on the stage.
    struct LentModels {
        std::vector<QString> deliveries;
        std::vector<qint64> items{};
        bool isLoading = true;
        int number = 0;
        bool isOnHostsStage = false;  // moved by what the host forwards
        QString failure{};       // why they didn't load
        QDeadlineTimer retry{};  // after that
        std::optional<KernelWeightsRequest> face{};  // as it is shown
        QDeadlineTimer doubt{};  // another may have been lent: while the cloud is asked, this one keeps its face
    };

    template <class Action>
    Task<bool> runAction(Action action);
    Task<> doChange(QByteArray method, QString path, QString failure);
    Task<> doInvite(QString handle);
    Task<> doAccept(CollabInviteOut invite);
    Task<> join(CollabInviteOut invite, RigFrameSource frames);
    Task<> doEnd(QString id);
    Task<> endRunning(QString except = {});
    Task<> doLendAgain(CollabInviteOut invite);
    Task<> doMakeCohost(CollabInviteOut invite);
    /// A call that changes an invite. Throws CollabError with the cloud's words, or else with `failure`.
    Task<Json> change(QByteArray method, QString path, Json body, QString failure);

    void refresh();
    Task<> refreshInvites();
    Task<bool> fetchInvites();
    void announce();
    Task<> reconcile();
    Task<> openRelayLink(CollabInviteOut invite);
    void postCandidates(bool again);
    Task<> sendCandidates(QString id, CollabCandidatesIn candidates);
    void allowGuests();

    void syncHostsStage();
    void syncModels(const QString& key, const QString& label, std::vector<QString> deliveries, bool isOnHostsStage);
    Task<> loadModels(QString key, QString label, int number);
    void driveModels(const QString& key);
    void onGreeting(const QString& invite);
    void dropModels(const QString& key);

    Task<> endLostSessions();
    void leave(const QString& id);
    void onAccountChanged();
    void schedulePoll();
    bool isMine(const PublicUserOut& user) const;
    /// Of outgoing(), those of this studio. The user may be a host at another computer, too.
    std::vector<CollabInviteOut> hostedHere() const;
    const CollabInviteOut* findInvite(const QString& id) const;

    const Inputs with_;
    std::vector<CollabInviteOut> invites_;
    int changes_ = 0;  // of invites, by this studio: a list asked for before one is out of date
    int signIn_ = 0;
    QString handle_;  // of the user, once it is known
    bool isBusy_ = false;
    QString error_;
    QString refreshError_;
    std::shared_ptr<QPromise<void>> refreshing_;  // while a refresh runs; it ends when nothing more is wanted
    bool isRefreshWanted_ = false;
    std::set<QString> announced_;
    QString joined_;
    HostedInvites hosted_;
    std::set<QString> hosting_;               // invites of this run, pending ones too
    std::set<QString> leftBehind_;            // those hosted when the artist signed out: they end with the next sign-in
    std::set<QString> linked_;                // invites with a relay link
    std::map<QString, QString> posted_;       // candidates, by invite
    std::set<QString> unposted_;              // whose post failed
    std::map<QString, LentModels> models_;    // by invite, or by the source's hexadecimal name
    int lastLoad_ = 0;

    IntervalTimer poll_;
    std::chrono::milliseconds pollPeriod_{0};
    LifetimeGuard guard_;
    ListenerScope scope_;
};

}  // namespace quillo
