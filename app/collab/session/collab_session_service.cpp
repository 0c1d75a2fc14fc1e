/*
 * Keeps the user's invites in step with the cloud, the link to the peers and the stage. Actions go
 * through runAction(), one at a time, and end in refreshInvites(), which also runs on server
 * events, a poll, greetings and account changes. A refresh fetches the list, announces what is
 * new, ends sessions left from before and lets reconcile() fit the link and the lent models to the
 * list. hosting_ and joined_ name what this studio itself takes part in. Coroutines use a
 * WeakGuard to learn after a wait whether the service still exists.
 */
#include "app/collab/session/collab_session_service.h"

#include <algorithm>
#include <ranges>

#include <QCoroFuture>
#include <QCoroTimer>
#include <QDeadlineTimer>
#include <QNetworkInterface>

#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/cloud/client/cloud_error_text.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/collab_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/stage_messages.h"

namespace quillo {

namespace {

using namespace std::chrono_literals;

// An invite with another status is over, and reconcile() clears away what belonged to it.
bool isLive(const CollabInviteOut& invite) {
    return invite.status == QLatin1String("pending") || invite.status == QLatin1String("accepted");
}

bool isAccepted(const CollabInviteOut& invite) { return invite.status == QLatin1String("accepted"); }

QString at(const QString& handle) { return QLatin1Char('@') + handle; }

std::optional<RelayAccess> relayOf(const CollabInviteOut& invite) {
    // All four or nothing: with one missing, join() takes the direct way and openRelayLink() does
    // nothing.
    if (!invite.turnHost || !invite.turnPort || !invite.turnUsername || !invite.turnCredential) return std::nullopt;
    return RelayAccess{.link = uuidBytes(invite.id),
                       .host = *invite.turnHost,
                       .port = quint16(*invite.turnPort),
                       .username = *invite.turnUsername,
                       .credential = invite.turnCredential->text};
}

// The main model must stay first: loadModels() gives it the plain name, and driveModels() gives
// the face to it alone.
std::vector<QString> deliveriesOf(const QString& main, const std::vector<QString>& props) {
    std::vector<QString> deliveries{main};
    deliveries.insert(deliveries.end(), props.begin(), props.end());
    return deliveries;
}

// Takes nothing of the service, and shares the counter, because endAllOnExit() may stop waiting
// before this is through. A failure counts down too, or the exit would wait its full time for it.
Task<> endInvite(QilApiClient* api, QString id, std::shared_ptr<int> left) {
    try {
        co_await api->post(apiPath("/collab/invites/{}/end", id));
    } catch (...) {
        logCurrentError("CollabSessionService");
    }
    --*left;
}

}  // namespace

// The first IPv4 address that isn't loopback or link-local (169.254.x.x), or an empty string when
// there is none.
QString localNetworkAddress() {
    for (const QHostAddress& address : QNetworkInterface::allAddresses())
        if (address.protocol() == QAbstractSocket::IPv4Protocol && !address.isLoopback() && !address.isLinkLocal())
            return address.toString();
    return {};
}

// The sign-in number is noted here, so that the first notice of the account isn't taken for a new
// user. Nothing is listened to before attach().
CollabSessionService::CollabSessionService(Inputs inputs)
    : with_(std::move(inputs)),
      signIn_(with_.cloud.account().signInNumber()),
      hosted_(with_.database),
      poll_("CollabSessionService: poll", [this] { refresh(); }) {}

void CollabSessionService::attach() {
    QilEventsService& events = with_.cloud.events();
    scope_.add(events.on(QStringLiteral("collab"), [this](const QString&, const QString&) { refresh(); }));
    // The stream's connection decides the period of the poll, and what happened while it was down
    // has to be fetched.
    scope_.listen(events, [this] {
        schedulePoll();
        refresh();
    });
    // The relay's addresses can become known between two refreshes, so each notice of the link may
    // have some to post.
    scope_.listen(with_.link, [this] { postCandidates(false); });
    scope_.add(with_.link.greeted.listen([this](const QString& invite) { onGreeting(invite); }));
    scope_.listen(with_.cloud.account(), [this] { onAccountChanged(); });
    schedulePoll();
    refresh();
}

/// The event stream can outlive a break that something else met: what is missing is asked for again soon.
void CollabSessionService::schedulePoll() {
    // A failed refresh or a model that didn't load keeps the short period of 5 s, even while the
    // event stream is connected.
    const bool isComplete = refreshError_.isEmpty() && std::ranges::all_of(models_, [](const auto& entry) {
                                return entry.second.failure.isEmpty();
                            });
    const std::chrono::milliseconds period = with_.cloud.events().isConnected() && isComplete ? 60s : 5s;
    // This runs after each refresh, so a poll whose period is the same is left alone.
    if (std::exchange(pollPeriod_, period) != period) poll_.start(period);
}

/// Nothing of the earlier user stays.
void CollabSessionService::onAccountChanged() {
    const QilAccountService& account = with_.cloud.account();
    // Both values are exchanged before any return, so neither change is seen twice.
    const bool isNamed = std::exchange(handle_, account.handle()) != account.handle();
    if (std::exchange(signIn_, account.signInNumber()) == account.signInNumber()) {
        if (isNamed) refresh();  // only now it is known which invites are the user's
        return;
    }
    // The guests are told before reset() takes the link away. The loop walks a copy, since ending
    // peers may change the list.
    for (const CollabPeer& peer : std::vector(with_.link.peers())) with_.link.endPeers(peer.invite);
    with_.link.reset();
    while (!models_.empty()) dropModels(QString(models_.begin()->first));
    joined_.clear();
    // hosted_ still names these sessions, so endLostSessions() ends them when this user signs in
    // again. leftBehind_ remembers that the sign-out was the cause, and the user isn't told of a
    // lost session.
    leftBehind_.merge(hosting_);
    hosting_.clear();
    invites_.clear();
    linked_.clear();
    posted_.clear();
    unposted_.clear();
    announced_.clear();
    error_.clear();
    refreshError_.clear();
    notifyListeners();
    refresh();
}

// ---- What there is to see ----

bool CollabSessionService::isMine(const PublicUserOut& user) const {
    // Handles are compared without regard to case.
    return user.handle.toLower() == with_.cloud.account().handle().toLower();
}

std::vector<CollabInviteOut> CollabSessionService::outgoing() const {
    std::vector<CollabInviteOut> found;
    for (const CollabInviteOut& invite : invites_)
        if (isLive(invite) && isMine(invite.host)) found.push_back(invite);
    return found;
}

// Narrower than outgoing(): the same user may have sent invites from another studio, and those are
// not for this one to serve.
std::vector<CollabInviteOut> CollabSessionService::hostedHere() const {
    std::vector<CollabInviteOut> found = outgoing();
    std::erase_if(found, [this](const CollabInviteOut& invite) { return !hosting_.contains(invite.id); });
    return found;
}

std::vector<CollabInviteOut> CollabSessionService::incoming() const {
    std::vector<CollabInviteOut> found;
    for (const CollabInviteOut& invite : invites_)
        if (isLive(invite) && isMine(invite.guest)) found.push_back(invite);
    return found;
}

// Points into invites_, which the next fetch replaces, so it must not be kept across a co_await.
// Null when there is no such invite.
const CollabInviteOut* CollabSessionService::findInvite(const QString& id) const {
    const auto found = std::ranges::find(invites_, id, &CollabInviteOut::id);
    return found == invites_.end() ? nullptr : &*found;
}

// Empty while the models are loading, so nobody gets half a set.
std::vector<qint64> CollabSessionService::itemsOf(const QString& invite) const {
    const auto found = models_.find(invite);
    return found == models_.end() || found->second.isLoading ? std::vector<qint64>() : found->second.items;
}

// ---- Actions ----

template <class Action>
Task<bool> CollabSessionService::runAction(Action action) {
    // A second action is turned away, not queued, and leaves the error text of the first alone.
    if (isBusy_) co_return false;
    const WeakGuard alive = guard_.watch();
    isBusy_ = true;
    error_.clear();
    notifyListeners();
    QString error;
    try {
        Task<> running = action();
        co_await std::move(running);
    } catch (const CollabError& failure) {
        // A CollabError carries words for the user already; anything else is put into words by
        // cloudErrorText().
        error = QString::fromUtf8(failure.what());
    } catch (...) {
        error = cloudErrorText();
    }
    if (!alive) co_return false;
    if (!error.isEmpty()) logLine("CollabSessionService", error);
    // After a failure too, as the server may have done a part of it or the invite may have changed
    // meanwhile.
    co_await refreshInvites();
    if (!alive) co_return false;
    // Set only now, because the refresh can clear error_ or write its own. isBusy_ also lasts
    // through the refresh, which reconcile() takes into account.
    if (!error.isEmpty()) error_ = error;
    isBusy_ = false;
    notifyListeners();
    co_return error.isEmpty();
}

Task<bool> CollabSessionService::invite(QString handle) {
    return runAction([this, handle] { return doInvite(handle); });
}
Task<bool> CollabSessionService::accept(CollabInviteOut invite) {
    return runAction([this, invite] { return doAccept(invite); });
}
Task<bool> CollabSessionService::decline(QString id) {
    return runAction([this, id] {
        return doChange("POST", apiPath("/collab/invites/{}/decline", id), collabMessages().couldNotDecline());
    });
}
Task<bool> CollabSessionService::end(QString id) {
    return runAction([this, id] { return doEnd(id); });
}
Task<bool> CollabSessionService::lendAgain(CollabInviteOut invite) {
    return runAction([this, invite] { return doLendAgain(invite); });
}
Task<bool> CollabSessionService::makeCohost(CollabInviteOut invite) {
    return runAction([this, invite] { return doMakeCohost(invite); });
}
Task<bool> CollabSessionService::dropCohost(QString id) {
    return runAction([this, id] {
        return doChange("DELETE", apiPath("/collab/invites/{}/cohost", id), collabMessages().couldNotChangeTheCoHost());
    });
}

Task<Json> CollabSessionService::change(QByteArray method, QString path, Json body, QString failure) {
    const WeakGuard alive = guard_.watch();
    std::optional<Json> answer = co_await with_.cloud.runTask(with_.cloud.api().request(method, path, body));
    // The caller's coroutine would go on with a service that is gone, so this ends it by an
    // exception.
    if (!alive) throw SignInEndedError();
    if (!answer) {
        const QString reason = with_.cloud.lastError();
        // The server's own reason comes before the general text of the action.
        throw CollabError(reason.isEmpty() ? failure : reason);
    }
    // Tells a fetchInvites() that is under way that its answer may be older than this change.
    ++changes_;
    co_return std::move(*answer);
}

Task<> CollabSessionService::doChange(QByteArray method, QString path, QString failure) {
    co_await change(method, path, Json(), failure);
}

Task<> CollabSessionService::doInvite(QString handle) {
    // Looked up first, so that without an address no running session is ended for nothing.
    const QString address = with_.localAddress();
    if (address.isEmpty()) throw CollabError(collabMessages().noNetworkAddressToInviteTo());
    // A studio that is a host already invites one more guest and keeps its sessions. Any other
    // first ends what it takes part in, then opens as host.
    if (with_.link.role() != CollabRole::host) {
        if (with_.link.canHost()) co_await endRunning();
        if (!with_.link.startHost()) throw CollabError(with_.link.statusText());
    }
    const CollabInviteIn wish{.handle = handle, .hostAddress = address, .hostPort = with_.link.localPort()};
    const Json answer = co_await change("POST", QStringLiteral("/collab/invites"), writeApiRecord(wish),
                                        collabMessages().inviteFailed());
    const std::optional<CollabInviteOut> created = readApiRecord<CollabInviteOut>(answer);
    // The id becomes bytes of a link and part of request paths, so one that isn't a UUID is
    // refused.
    if (!created || !isUuid(created->id)) throw CollabError(collabMessages().inviteFailed());
    hosting_.insert(created->id);
    // Kept in the database as well, so that after a crash the next run knows which sessions to
    // end.
    runGuarded("CollabSessionService", [&] { hosted_.add(created->id, with_.cloud.account().handle()); });
    // A refresh may have brought it while the request was under way. Otherwise it is added here,
    // since allowGuests() reads the list and the guest should get in without waiting for the next
    // fetch.
    if (!findInvite(created->id)) invites_.push_back(*created);
    allowGuests();
    co_await openRelayLink(*created);
}

Task<> CollabSessionService::doAccept(CollabInviteOut invite) {
    // The waits below are long enough for another user to sign in, and the joining must not go on
    // under that name.
    const int signIn = signIn_;
    // Lending comes before endRunning(): if it fails, the sessions that run now are still there.
    const CollabStagePort::Lent lent = co_await with_.stage.lend(invite.host.handle);
    co_await endRunning();
    const CollabAcceptIn loan{lent.delivery, lent.props};
    co_await change("POST", apiPath("/collab/invites/{}/accept", invite.id), writeApiRecord(loan),
                    collabMessages().couldNotAcceptTheInvite());
    co_await fetchInvites();
    if (signIn_ != signIn) throw SignInEndedError();
    co_await join(invite, lent.frames);
}

Task<> CollabSessionService::join(CollabInviteOut invite, RigFrameSource frames) {
    const WeakGuard alive = guard_.watch();
    // The list was fetched after the caller got its copy and may hold newer relay access and
    // candidates.
    if (const CollabInviteOut* fresh = findInvite(invite.id)) invite = *fresh;
    // Set before the connection is tried and kept if it fails: the server counts the invite as
    // accepted, so it can still be ended or lent to again.
    joined_ = invite.id;
    const CollabService::Guest guest{
        .frames = std::move(frames), .invite = invite.id, .name = at(with_.cloud.account().handle())};
    bool isJoined = false;
    if (const std::optional<RelayAccess> relay = relayOf(invite)) {
        const CollabCandidatesOut host = invite.peerCandidates.value_or(CollabCandidatesOut{});
        // Noted before the wait, so that leave() forgets the link even when the joining fails.
        linked_.insert(invite.id);
        isJoined = co_await with_.link.joinRelayed(*relay, host.reflexive, host.relayed, guest);
    } else {
        isJoined = co_await with_.link.joinDirect(invite.hostAddress, quint16(invite.hostPort), guest);
    }
    if (!alive) throw SignInEndedError();
    // The port is kept whether or not the joining worked. endRunning() tests it after a crash to
    // tell whether another studio still uses this session.
    runGuarded("CollabSessionService", [&] { hosted_.setJoined({invite.id, with_.link.localPort()}); });
    if (isJoined) co_return;
    const QString reason = with_.link.statusText();
    throw CollabError(reason.isEmpty() ? collabMessages().couldNotReachTheHost() : reason);
}

Task<> CollabSessionService::doEnd(QString id) {
    // The server comes first: if it refuses, change() throws, leave() doesn't run, and the session
    // goes on here.
    co_await change("POST", apiPath("/collab/invites/{}/end", id), Json(), collabMessages().couldNotEndTheSession());
    leave(id);
}

Task<> CollabSessionService::endRunning(QString except) {
    // A copy, because doEnd() takes each id out of hosting_ while the loop below runs.
    std::set<QString> running = hosting_;
    if (!joined_.isEmpty()) running.insert(joined_);
    // After a crash the rig still stands where it was lent to. A second studio on this machine goes on.
    runGuarded("CollabSessionService", [&] {
        const HostedInvites::Joined last = hosted_.joined();
        const CollabInviteOut* const before = findInvite(last.invite);
        if (before && isAccepted(*before) && CollabService::isPortFree(quint16(last.port))) running.insert(before->id);
    });
    running.erase(except);
    // One after the other; the first that fails throws, so the caller doesn't begin a new session
    // beside an old one.
    for (const QString& id : running) co_await doEnd(id);
}

Task<> CollabSessionService::doLendAgain(CollabInviteOut invite) {
    const CollabStagePort::Lent lent = co_await with_.stage.lend(invite.host.handle);
    // While this studio hosts, its link is not given up: the server gets the new loan, but nothing
    // is joined. Otherwise the other sessions end first, and `invite` itself is spared.
    const bool isFree = hosting_.empty();
    if (isFree) co_await endRunning(invite.id);
    const CollabAcceptIn loan{lent.delivery, lent.props};
    co_await change("POST", apiPath("/collab/invites/{}/lend", invite.id), writeApiRecord(loan),
                    collabMessages().couldNotLendAgain());
    // A studio that lost its host, or was started again, finds back by lending again.
    if (with_.link.guestInvite() == invite.id) with_.link.setGuestFrames(lent.frames);
    else if (isFree) co_await join(invite, lent.frames);
}

Task<> CollabSessionService::doMakeCohost(CollabInviteOut invite) {
    const CollabStagePort::Lent lent = co_await with_.stage.lend(invite.guest.handle);
    const CollabAcceptIn loan{lent.delivery, lent.props};
    co_await change("POST", apiPath("/collab/invites/{}/cohost", invite.id), writeApiRecord(loan),
                    collabMessages().couldNotMakeACoHost());
    // Only once the server has agreed; before that the co-host gets no new frames.
    with_.link.setHostFrames(invite.id, lent.frames);
}

/// What this studio had of a session that is over. Its guests hear of it while there still is a way to them.
void CollabSessionService::leave(const QString& id) {
    with_.link.endPeers(id);
    // Only a link that was opened or tried is forgotten, which linked_ knows.
    if (linked_.erase(id)) with_.link.forgetLink(uuidBytes(id));
    posted_.erase(id);
    if (hosting_.erase(id)) runGuarded("CollabSessionService", [&] { hosted_.remove(id); });
    dropModels(id);
    // What follows is for the session this studio joined as a guest, not for those it hosts.
    if (joined_ != id) return;
    joined_.clear();
    // The link may serve another session by now, and that one must not be cut.
    if (with_.link.role() == CollabRole::guest && with_.link.guestInvite() == id) with_.link.reset();
    // With joined_ empty no model of the host's stage is wanted, so all of them are dropped.
    syncHostsStage();
}

Task<> CollabSessionService::endAllOnExit() {
    if (!with_.cloud.account().isSignedIn()) co_return;
    // hosted_ is left as it is: if the server doesn't hear of the end in time, the next run finds
    // the hosted sessions there and ends them.
    std::set<QString> ids = hosting_;
    if (!joined_.isEmpty()) ids.insert(joined_);
    const auto left = std::make_shared<int>(int(ids.size()));
    for (const QString& id : ids) {
        // Peers are told directly, and the requests to the server run side by side, so that one
        // slow answer doesn't hold up the others.
        with_.link.endPeers(id);
        spawn(endInvite(&with_.cloud.api(), id, left), "CollabSessionService");
    }
    if (with_.link.role() == CollabRole::guest) with_.link.reset();
    // Looks every 10 ms whether all requests are through, and gives up after 3 s so that the exit
    // isn't held up longer.
    for (const QDeadlineTimer deadline(3s); *left > 0 && !deadline.hasExpired();) co_await QCoro::sleepFor(10ms);
}

// ---- Invites ----

void CollabSessionService::refresh() { spawn(refreshInvites(), "CollabSessionService"); }

Task<> CollabSessionService::refreshInvites() {
    if (!with_.cloud.account().isSignedIn()) co_return;
    // One refresh runs at a time. A call during it sets this flag, which sends the loop below
    // round again, and waits for its end. So a caller goes on only after a fetch that began later
    // than its call.
    isRefreshWanted_ = true;
    if (refreshing_) {
        const QFuture<void> end = refreshing_->future();
        co_await end;
        co_return;
    }
    const WeakGuard alive = guard_.watch();
    // A local share of the promise, so that finish() reaches those who wait even if the service is
    // gone by then.
    const auto running = refreshing_ = std::make_shared<QPromise<void>>();
    running->start();
    while (alive && std::exchange(isRefreshWanted_, false)) {
        try {
            const bool isFresh = co_await fetchInvites();
            if (isFresh) {
                // A fetch that worked disproves this message alone; other errors stay to be read.
                if (error_ == accountMessages().cantReachQuilloCheckYourConnectionAnd())
                    error_.clear();  // no longer so
                announce();
                try {
                    // Has its own catch, so that a session that can't be ended doesn't keep
                    // reconcile() from running. The error text makes schedulePoll() choose the
                    // short period.
                    co_await endLostSessions();
                } catch (...) {
                    if (alive) refreshError_ = cloudErrorText();  // tried again soon
                    logCurrentError("CollabSessionService");
                }
                if (alive) co_await reconcile();
            }
        } catch (...) {
            logCurrentError("CollabSessionService");
        }
    }
    if (alive) {
        // Before finish(), so that a waiting caller who asks again starts a new refresh and
        // doesn't wait for this one.
        refreshing_.reset();
        schedulePoll();
        notifyListeners();
    }
    running->finish();
}

/// False when the list stays as it was.
Task<bool> CollabSessionService::fetchInvites() {
    const WeakGuard alive = guard_.watch();
    int asked = 0;
    std::optional<Json> answer;
    do {
        // If changes_ was 3 when asking and is 4 when the answer comes, the list may lack that
        // change, so it is asked for again. A failed request ends the loop.
        asked = changes_;
        answer =
            co_await with_.cloud.runTask(with_.cloud.api().get(QStringLiteral("/collab/invites")), CloudCall::silent);
        if (!alive) throw SignInEndedError();
    } while (answer && asked != changes_);
    refreshError_.clear();
    if (answer) {
        try {
            // Replaced only when the whole answer could be read; otherwise the old list stays and
            // the error is kept.
            invites_ = readApiList<CollabInviteOut>(*answer);
            std::erase_if(invites_, [](const CollabInviteOut& invite) { return !isUuid(invite.id); });
            co_return true;
        } catch (...) {
            refreshError_ = cloudErrorText();
        }
    } else if (with_.cloud.account().isSignedIn()) {
        refreshError_ = with_.cloud.lastError();
    }
    co_return false;
}

void CollabSessionService::announce() {
    std::set<QString> waiting;
    for (const CollabInviteOut& invite : incoming()) {
        if (isAccepted(invite)) continue;
        waiting.insert(invite.id);
        if (!announced_.contains(invite.id) && with_.tell)
            with_.tell(collabMessages().handleInvitesYouToTheirStageOpen(invite.host.handle));
    }
    // Replaced, not added to: what was answered or withdrawn drops out, and what still waits isn't
    // told again.
    announced_ = std::move(waiting);
}

/// A studio that crashed, or whose artist signed out, leaves sessions that look alive to their guests, though nothing
/// moves any more.
Task<> CollabSessionService::endLostSessions() {
    // Sessions this user began by the database but not by hosting_ come from an earlier run or an
    // earlier sign-in.
    std::set<QString> lost = hosted_.of(with_.cloud.account().handle());
    for (const QString& id : hosting_) lost.erase(id);
    // While another studio on this machine is a host, they may be its own.
    if (lost.empty() || (with_.link.role() != CollabRole::host && !with_.link.canHost())) co_return;
    const WeakGuard alive = guard_.watch();
    for (const QString& id : lost) {
        const CollabInviteOut* const invite = findInvite(id);
        if (invite && isLive(*invite)) {
            // Copied before the wait, after which the pointer into invites_ may no longer hold.
            const QString guest = at(invite->guest.handle);
            co_await with_.cloud.api().post(apiPath("/collab/invites/{}/end", id));
            if (!alive) co_return;
            // Taken out at once, so reconcile() already sees it as over. The count makes a fetch
            // that is under way ask again.
            std::erase_if(invites_, [&](const CollabInviteOut& each) { return each.id == id; });
            ++changes_;
            if (!leftBehind_.contains(id)) {
                error_ = collabMessages().sessionWithNameEndedWithTheStudio(guest);
                if (with_.tell) with_.tell(error_);
            }
        }
        // Also when the invite was over already. If the request above throws, the record stays and
        // the next refresh tries again.
        hosted_.remove(id);
    }
}

// Hands over the whole set each time, so an invite that has ended loses its entry without being
// named.
void CollabSessionService::allowGuests() {
    std::set<QString> allowed;
    for (const CollabInviteOut& invite : hostedHere()) allowed.insert(invite.id);
    with_.link.setAllowedInvites(std::move(allowed));
}

/// Brings the transport and the stage in line with the invites.
Task<> CollabSessionService::reconcile() {
    const auto lasts = [this](const QString& id) {
        const CollabInviteOut* const invite = findInvite(id);
        return invite && isLive(*invite);
    };
    // Every place where an invite can have left something adds its ids, and leave() runs for those
    // no longer live. They are gathered first because leave() changes these very sets.
    std::set<QString> known = linked_;
    known.insert(hosting_.begin(), hosting_.end());
    // Models of the host's stage have keys of another kind and are left to syncHostsStage().
    for (const auto& [key, models] : models_)
        if (!models.isOnHostsStage) known.insert(key);
    for (const CollabPeer& peer : with_.link.peers()) known.insert(peer.invite);
    if (!joined_.isEmpty()) known.insert(joined_);
    // The joined session must be accepted, not merely live, or it is left.
    if (const CollabInviteOut* invite = findInvite(joined_); !joined_.isEmpty() && !(invite && isAccepted(*invite))) {
        // During an action the link is that action's to handle, so it isn't ended here.
        if (!isBusy_ && with_.link.guestInvite() == joined_)
            with_.link.endAsGuest();  // its goodbye may still be on its way
        // A copy, because leave() clears joined_ and still compares the id after that.
        leave(QString(joined_));
    }
    for (const QString& id : known)
        if (!lasts(id)) leave(id);

    allowGuests();
    const std::vector<CollabInviteOut> hosted = hostedHere();
    std::set<QString> cohosts;
    for (const CollabInviteOut& invite : hosted) {
        if (!isAccepted(invite)) continue;
        if (invite.deliveryId)
            syncModels(invite.id, at(invite.guest.handle), deliveriesOf(*invite.deliveryId, invite.propDeliveryIds),
                       false);
        if (invite.isCohost) cohosts.insert(invite.id);
    }
    // Frames that doMakeCohost() set are kept; a co-host without any gets the live state of the
    // stage. This must come before the set is moved away below.
    for (const QString& cohost : cohosts)
        if (!with_.link.hasHostFrames(cohost)) with_.link.setHostFrames(cohost, with_.stage.liveState());
    with_.link.setCohostInvites(std::move(cohosts));
    syncHostsStage();

    const WeakGuard alive = guard_.watch();
    // Copies, since opening a relay waits and the list can be replaced meanwhile. A guest's invite
    // is added only if the link really belongs to it.
    std::vector<CollabInviteOut> reachable =
        with_.link.role() == CollabRole::host ? hosted : std::vector<CollabInviteOut>();
    if (const CollabInviteOut* invite = findInvite(joined_); invite && with_.link.guestInvite() == joined_)
        reachable.push_back(*invite);
    for (const CollabInviteOut& invite : reachable) {
        co_await openRelayLink(invite);
        if (!alive) co_return;
    }
    // Each refresh thus gives addresses whose posting failed another try.
    postCandidates(true);
}

Task<> CollabSessionService::openRelayLink(CollabInviteOut invite) {
    const std::optional<RelayAccess> relay = relayOf(invite);
    if (!relay) co_return;
    const WeakGuard alive = guard_.watch();
    // Called at each refresh, for links that are open already too, because the other side's
    // candidates may arrive with a later list.
    const bool isOpen = co_await with_.link.openRelay(*relay);
    if (!alive || !isOpen) co_return;
    linked_.insert(invite.id);
    if (invite.peerCandidates)
        with_.link.updateLink(relay->link, invite.peerCandidates->reflexive, invite.peerCandidates->relayed);
}

/// `again`: also those that could not be posted before.
void CollabSessionService::postCandidates(bool again) {
    const std::optional<Endpoint> relayed = with_.link.relayedAddress();
    // Nothing to tell yet; the link's next notice leads here again.
    if (!relayed) return;
    if (again)
        for (const QString& id : std::exchange(unposted_, {})) posted_.erase(id);
    const std::optional<Endpoint> mapped = with_.link.mappedAddress();
    const CollabCandidatesIn candidates{relayed->text(), mapped ? mapped->text() : QString()};
    // Both addresses in one text, to compare with what this invite was last sent: a new mapped
    // address alone is enough to post again.
    const QString text = candidates.relayed + QLatin1Char('|') + candidates.reflexive;
    std::set<QString> ids;
    for (const CollabInviteOut& invite : hostedHere()) ids.insert(invite.id);
    if (!joined_.isEmpty()) ids.insert(joined_);
    for (const QString& id : ids)
        if (std::exchange(posted_[id], text) != text) spawn(sendCandidates(id, candidates), "CollabSessionService");
}

Task<> CollabSessionService::sendCandidates(QString id, CollabCandidatesIn candidates) {
    const WeakGuard alive = guard_.watch();
    QString error;
    try {
        co_await with_.cloud.api().post(apiPath("/collab/invites/{}/candidates", id), writeApiRecord(candidates));
    } catch (...) {
        error = currentErrorText();
    }
    if (error.isEmpty() || !alive) co_return;
    logLine("QilCloudService", QStringLiteral("candidates failed (%1)").arg(error));
    // Not repeated from here: postCandidates(true) picks it up at the next refresh.
    unposted_.insert(id);
}

// ---- Models that others lent ----

/// The models of the host's stage, for its co-host.
void CollabSessionService::syncHostsStage() {
    const CollabInviteOut* const invite = findInvite(joined_);
    std::vector<CollabCohostModelOut> shown;
    // Stays empty unless this studio is an accepted co-host, and then all models of the host's
    // stage are dropped below.
    if (invite && isAccepted(*invite) && invite->isCohost) shown = invite->cohostModels;
    const QString host = invite ? invite->host.handle : QString();

    std::map<QString, CollabCohostModelOut> wanted;
    for (const CollabCohostModelOut& model : shown) {
        if (model.sourceInviteId && !isUuid(*model.sourceInviteId)) continue;
        // The key is the hex text of the source's link id: that of the invite whose guest lent the
        // model, or hostLinkId() for the host's own.
        wanted[bytesToHex(model.sourceInviteId ? uuidBytes(*model.sourceInviteId) : hostLinkId())] = model;
    }
    // Gathered first, because dropModels() erases from the map this loop walks.
    std::vector<QString> gone;
    for (const auto& [key, models] : models_)
        if (models.isOnHostsStage && !wanted.contains(key)) gone.push_back(key);
    for (const QString& key : gone) {
        dropModels(key);
        with_.link.forgetClips(uuidBytes(key));
    }
    for (const auto& [key, model] : wanted)
        syncModels(key, at(model.sourceHandle.value_or(host)), deliveriesOf(model.deliveryId, model.propDeliveryIds),
                   true);
}

void CollabSessionService::syncModels(const QString& key, const QString& label, std::vector<QString> deliveries,
                                      bool isOnHostsStage) {
    const auto found = models_.find(key);
    const bool isSame = found != models_.end() && found->second.deliveries == deliveries;
    // A failed load counts as the same until its retry time has run out, so a refresh every 5 s
    // doesn't load it anew each time.
    if (isSame && (found->second.failure.isEmpty() || !found->second.retry.hasExpired())) {
        if (!isRefreshWanted_) found->second.doubt = {};  // else the list may be older than the greeting
        return driveModels(key);
    }
    dropModels(key);
    // Tells this load from an earlier one under the same key that may still be downloading.
    const int number = ++lastLoad_;
    models_[key] = {.deliveries = std::move(deliveries), .number = number, .isOnHostsStage = isOnHostsStage};
    spawn(loadModels(key, label, number), "CollabSessionService");
}

Task<> CollabSessionService::loadModels(QString key, QString label, int number) {
    const WeakGuard alive = guard_.watch();
    // Null once these models are no longer wanted: others may be loading in their place.
    const auto record = [&]() -> LentModels* {
        // Looked up anew at each call, since a wait may have removed or replaced the entry.
        const auto found = alive ? models_.find(key) : models_.end();
        return found != models_.end() && found->second.number == number ? &found->second : nullptr;
    };
    // A copy, as the entry can vanish during the downloads.
    const std::vector<QString> deliveries = record()->deliveries;
    QString error;
    try {
        for (std::size_t i = 0; i < deliveries.size(); ++i) {
            const std::optional<QByteArray> runtime = co_await with_.cloud.downloadDeliveredRuntime(deliveries[i]);
            if (!alive || !record()) co_return;
            if (!runtime) {
                const QString reason = with_.cloud.lastError();
                throw CollabError(reason.isEmpty() ? commonMessages().downloadFailed() : reason);
            }
            const QString name = i == 0 ? label : stageMessages().namePropIndex(label, qint64(i));
            const qint64 item = co_await with_.stage.show(*runtime, name);
            if (!alive) co_return;
            if (!record()) {
                // dropModels() ran while this item was being shown and couldn't know of it, so it
                // is removed here.
                with_.stage.remove(item);
                co_return;
            }
            // Noted one by one, so that dropModels() can remove what is shown already when the
            // load is broken off.
            record()->items.push_back(item);
        }
    } catch (...) {
        error = currentErrorText();
    }
    if (!alive || !record()) co_return;
    LentModels& models = *record();
    // Must come before driveModels(), which does nothing while the models are loading.
    models.isLoading = false;
    if (error.isEmpty()) {
        // Clips that began before the models were there are started on them now.
        for (const qint64 item : models.items) with_.stage.beginLoops(item, with_.link.startedClips(uuidBytes(key)));
        driveModels(key);
    } else {
        // All or nothing: what was shown before the failure goes again.
        for (const qint64 item : std::exchange(models.items, {})) with_.stage.remove(item);
        // The same text in both places lets dropModels() clear error_ only when it speaks of these
        // models.
        error_ = models.failure = commonMessages().couldNotLoadNameError(label, error);
        // schedulePoll() now chooses 5 s, so the next try comes with the first refresh after these
        // 30 s, some 30 to 35 s from now.
        models.retry = QDeadlineTimer(30s);
        logLine("CollabSessionService", error_);
        schedulePoll();
    }
    notifyListeners();
}

void CollabSessionService::driveModels(const QString& key) {
    // The key must have an entry.
    const LentModels& models = models_.at(key);
    if (models.isLoading || models.items.empty()) return;
    RigFrameHandler handler = [this, key, items = models.items](LiveDriveRequest drive) {
        // Looked up at each frame because `face` and `doubt` change. The entry is there as long as
        // the handler is, since dropModels() takes both away.
        LentModels& driven = models_.at(key);
        // While in doubt the models keep the last face they had, until a newer list confirms them
        // or the time runs out. The rest of the frame is used as it comes.
        if (driven.doubt.hasExpired()) driven.face = drive.kernelWeights;
        else drive.kernelWeights = driven.face;
        with_.stage.drive(items.front(), drive);
        // Props don't have the face of whom they accompany.
        for (std::size_t i = 1; i < items.size(); ++i) with_.stage.drive(items[i], withoutFace(drive));
    };
    if (models.isOnHostsStage) with_.link.setSourceHandler(key, std::move(handler));
    else with_.link.setGuestHandler(key, std::move(handler));
}

void CollabSessionService::onGreeting(const QString& invite) {
    // A greeting can mean that other models were lent than those shown. The doubt ends with a
    // refresh that finds them the same, or after 10 s at the latest.
    for (auto& [key, models] : models_)
        if (models.isOnHostsStage || key == invite) models.doubt = QDeadlineTimer(10s);
    refresh();
}

void CollabSessionService::dropModels(const QString& key) {
    const auto found = models_.find(key);
    if (found == models_.end()) return;
    // Taken out of the map first, so that a load still under way finds no entry and stops.
    const LentModels models = std::move(found->second);
    models_.erase(found);
    if (error_ == models.failure) error_.clear();
    // The handler goes before the items, so that no frame drives an item that was removed.
    if (models.isOnHostsStage) with_.link.setSourceHandler(key, {});
    else with_.link.setGuestHandler(key, {});
    // The last first, so that each finds its place again.
    for (const qint64 item : models.items | std::views::reverse) with_.stage.remove(item);
}

}  // namespace quillo
