/*
 * Keeps a local copy of the account's cloud lists and fetches them again after a sign-in, on
 * events and on request. Requests pass through call(), and runTask() wraps them between begin()
 * and end(), which count the calls under way and keep the last error. The fetch functions write
 * into state_ as answers arrive and throw on failure; the refresh functions around them give false
 * instead. Another sign-in number empties everything through clear(), and calls begun before it no
 * longer touch the count or the error.
 */
#include "app/cloud/state/qil_cloud_service.h"

#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/cloud/client/cloud_error_text.h"
#include "app/cloud/state/back_off.h"

namespace quillo {

QilCloudService::QilCloudService(const Inputs& inputs)
    : with_(inputs), signIn_(inputs.account.signInNumber()), content_(inputs.account.api()), events_(inputs.account) {
    scope_.listen(with_.account, [this] { onAccountChanged(); });
    askAgain_.setSingleShot(true);
    QObject::connect(&askAgain_, &QTimer::timeout, [this] { spawn(refreshAll(), "QilCloudService"); });

    // These three kinds share one fetch function and therefore one EventRefresh, so a burst of
    // mixed events doesn't fetch the library once for each.
    for (const char* kind : {"delivery", "project", "mocap"})
        refreshOnEvent(QString::fromLatin1(kind), &QilCloudService::fetchLibrary);
    refreshOnEvent(QStringLiteral("group"), &QilCloudService::fetchGroups);
    refreshOnEvent(QStringLiteral("organisation"), &QilCloudService::fetchOrganisations);
    refreshOnEvent(QStringLiteral("connection"), &QilCloudService::fetchConnections);
    refreshOnEvent(QStringLiteral("account"), &QilCloudService::fetchAccount);
    refreshOnEvent(QStringLiteral("poll"), &QilCloudService::fetchPolls);
    scope_.add(events_.on(QStringLiteral("support"), [this](const QString&, const QString& ref) {
        spawn(onSupportEvent(ref), "QilCloudService");
    }));
    scope_.add(events_.onStreamConnected([this] { spawn(onStreamConnected(), "QilCloudService"); }));
    // Started after the subscriptions above, so that they miss neither the first connection nor
    // its events.
    events_.start();
    if (with_.account.isSignedIn()) spawn(refreshAll(), "QilCloudService");
}

// ---- How calls run ----

int QilCloudService::begin(CloudCall how) {
    // end() compares this number with the one it finds, to learn whether another call failed
    // meanwhile.
    const int errorsBefore = errors_;
    if (how == CloudCall::silent) return errorsBefore;
    ++shownCalls_;
    notifyListeners();
    return errorsBefore;
}

/// A call of an earlier sign-in ends unseen: clear() has put everything in order. What went wrong beside a call that
/// went well stays in view.
void QilCloudService::end(int signIn, CloudCall how, int errorsBefore, std::exception_ptr failure) {
    // clear() has set shownCalls_ to 0, so counting down for an older call would make it negative.
    if (signIn != with_.account.signInNumber()) return;
    const bool isSilent = how == CloudCall::silent;
    if (failure) {
        ++errors_;
        lastError_ = cloudErrorText(failure);
        isErrorSilent_ = isSilent;
        logLine("QilCloudService", errorText(failure));
    } else if (errorsBefore == errors_ && (!isSilent || isErrorSilent_)) {
        lastError_.clear();
    }
    if (!isSilent) --shownCalls_;
    notifyListeners();
}

Task<bool> QilCloudService::runBusy(Task<> task, CloudCall how) {
    // runTask() gives its result as an optional, which can't hold void, so the task is wrapped to
    // yield true.
    const auto withValue = [](Task<> given) -> Task<bool> {
        co_await std::move(given);
        co_return true;
    };
    const std::optional<bool> done = co_await runTask<bool>(withValue(std::move(task)), how);
    co_return done.has_value();
}

Task<Json> QilCloudService::call(QByteArray method, QString path, Json body) {
    const WeakGuard alive = guard_.watch();
    Json answer = co_await api().request(method, path, body);
    // The caller is usually a fetch function about to write into state_. The exception unwinds it
    // before it can touch a service that is gone.
    if (!alive) throw SignInEndedError();
    co_return answer;
}

Task<> QilCloudService::perform(QByteArray method, QString path, Json body) { co_await call(method, path, body); }

/// What the action changed is fetched again; a failure there isn't the action's.
Task<bool> QilCloudService::thenRefresh(Task<> action, Task<bool> (QilCloudService::*refresh)(CloudCall)) {
    const WeakGuard alive = guard_.watch();
    const bool isDone = co_await runBusy(std::move(action));
    // Runs as a shown call, so its failure appears in lastError() although the action itself gives
    // true.
    if (isDone && alive) co_await (this->*refresh)(CloudCall::shown);
    co_return isDone;
}

// ---- Signing in and out ----

void QilCloudService::onAccountChanged() {
    // Stores the new number and compares the old one in one step; a notification under the same
    // sign-in leaves the lists alone.
    if (std::exchange(signIn_, with_.account.signInNumber()) == with_.account.signInNumber()) return;
    clear();
    if (with_.account.isSignedIn()) spawn(refreshAll(), "QilCloudService");
}

void QilCloudService::clear() {
    state_ = {};
    // Goes up rather than back to 0, so whoever remembers the number notices that the
    // organisations are gone.
    ++organisationRevision_;
    shownCalls_ = 0;
    lastError_.clear();
    // Lets refreshAll() run again for the next sign-in; it does nothing while this is set.
    isLoaded_ = false;
    pause_ = {};
    askAgain_.stop();
    loadingThumbnails_.clear();
    notifyListeners();
}

// ---- Lists: each is kept as soon as it is there ----

Task<bool> QilCloudService::refreshAccount(CloudCall how) { return runBusy(fetchAccount(), how); }
Task<bool> QilCloudService::refreshLibrary(CloudCall how) { return runBusy(fetchLibrary(), how); }
Task<bool> QilCloudService::refreshConnections(CloudCall how) { return runBusy(fetchConnections(), how); }
Task<bool> QilCloudService::refreshGroups(CloudCall how) { return runBusy(fetchGroups(), how); }
Task<bool> QilCloudService::refreshOrganisations(CloudCall how) { return runBusy(fetchOrganisations(), how); }
Task<bool> QilCloudService::refreshSupportThreads(CloudCall how) { return runBusy(fetchSupportThreads(), how); }
Task<bool> QilCloudService::refreshPolls(CloudCall how) { return runBusy(fetchPolls(), how); }

// Loads the lists one after the other once the account is known. isLoaded_ is set before the first
// wait, so a second caller returns at once instead of fetching in parallel. Groups and
// organisations aren't part of this round.
Task<> QilCloudService::refreshAll() {
    if (!with_.account.isSignedIn() || std::exchange(isLoaded_, true)) co_return;
    const WeakGuard alive = guard_.watch();
    const int signIn = signIn_;
    // Needed after each wait: the service may have ended, or another sign-in may have begun a
    // round of its own.
    const auto mayGoOn = [this, alive, signIn] { return alive && signIn_ == signIn; };
    askAgain_.stop();
    // A pause of 0 means the first attempt. Later ones come from the background and don't show as
    // busy.
    co_await refreshAccount(pause_.count() == 0 ? CloudCall::shown : CloudCall::silent);
    if (!mayGoOn()) co_return;
    // Looks at the record, not at the result of the refresh: when just the quota fails, me is
    // already there and the round goes on.
    if (!state_.me) {
        isLoaded_ = false;
        pause_ = longerPause(pause_);
        askAgain_.start(pause_);
        co_return;
    }
    with_.account.learnHandle(state_.me->handle);
    co_await refreshLibrary();
    if (mayGoOn()) co_await refreshConnections();
    if (mayGoOn()) co_await refreshSupportThreads();
    if (mayGoOn()) co_await refreshPolls();
}

Task<> QilCloudService::fetchAccount() {
    state_.me = co_await fetch<MeOut>("GET", QStringLiteral("/users/me"));
    state_.quota = co_await fetch<QuotaOut>("GET", QStringLiteral("/storage/quota"));
}

Task<> QilCloudService::fetchLibrary() {
    state_.projects = co_await fetchList<ProjectOut>(QStringLiteral("/projects"));
    state_.mocapSets = co_await fetchList<MocapSetOut>(QStringLiteral("/mocap"));
    state_.deliveriesInbox = co_await fetchList<DeliveryOut>(QStringLiteral("/deliveries/inbox"));
    state_.deliveriesOutbox = co_await fetchList<DeliveryOut>(QStringLiteral("/deliveries/outbox"));
    // Set after all four lists have come. If a later one fails, the earlier ones are already
    // replaced and the rest stay as they were.
    state_.isLibraryKnown = true;
}

Task<> QilCloudService::fetchConnections() {
    state_.acceptedConnections = co_await fetchList<ConnectionOut>(QStringLiteral("/connections?status=accepted"));
    state_.pendingConnections = co_await fetchList<ConnectionOut>(QStringLiteral("/connections?status=pending"));
}

Task<> QilCloudService::fetchGroups() {
    state_.groups = co_await fetchList<GroupOut>(QStringLiteral("/groups"));
    state_.groupInvites = co_await fetchList<GroupInviteOut>(QStringLiteral("/groups/invites"));
}

Task<> QilCloudService::fetchOrganisations() {
    state_.organisations = co_await fetchList<OrganisationOut>(QStringLiteral("/organisations"));
    state_.organisationInvites = co_await fetchList<OrgInviteOut>(QStringLiteral("/organisations/invites"));
    ++organisationRevision_;
}

Task<> QilCloudService::fetchSupportThreads() {
    std::vector<SupportThreadSummaryOut> threads;
    // Starts at -1 so that the loop runs at least once. If threadsRead_ goes from 2 to 3 during
    // the request, the answer may be outdated and is fetched again.
    for (int read = -1; read != threadsRead_;) {
        read = threadsRead_;
        threads = co_await fetchList<SupportThreadSummaryOut>(QStringLiteral("/support/threads"));
    }
    state_.supportThreads = std::move(threads);
}

Task<> QilCloudService::fetchPolls() {
    const QString query = QStringLiteral("/support/polls?product=%1&version=%2")
                              .arg(apiQueryText(with_.product), apiQueryText(with_.version));
    // A single arg() call fills in both values, so a "%2" inside the first isn't taken for a
    // placeholder.
    state_.polls = co_await fetchList<PollOut>(query);
}

// ---- Events ----

void QilCloudService::refreshOnEvent(const QString& kind, Task<> (QilCloudService::*run)()) {
    EventRefresh* refresh = nullptr;
    for (const auto& other : eventRefreshes_)
        if (other->run == run) refresh = other.get();
    if (!refresh) refresh = eventRefreshes_.emplace_back(std::make_unique<EventRefresh>(EventRefresh{run})).get();
    scope_.add(events_.on(kind, [this, refresh](const QString&, const QString&) {
        refresh->isWanted = true;
        if (!refresh->isRunning) spawn(runEventRefresh(*refresh), "QilCloudService");
    }));
}

Task<> QilCloudService::runEventRefresh(EventRefresh& refresh) {
    const WeakGuard alive = guard_.watch();
    refresh.isRunning = true;
    // The wish is cleared before the fetch, so an event during it asks for another round. One
    // event and three more while its fetch runs make two fetches in all.
    while (std::exchange(refresh.isWanted, false)) {
        co_await runBusy((this->*refresh.run)(), CloudCall::silent);
        // The EventRefresh belongs to the service, so it mustn't be touched once that is gone.
        if (!alive) co_return;
    }
    refresh.isRunning = false;
}

// Takes the id by value, because the coroutine may outlast the event that named it. A thread's
// content is loaded again just when it is among the open ones.
Task<> QilCloudService::onSupportEvent(QString threadId) {
    const WeakGuard alive = guard_.watch();
    co_await refreshSupportThreads();
    if (alive && state_.openThreads.contains(threadId)) co_await loadSupportThread(threadId);
}

Task<> QilCloudService::onStreamConnected() {
    // A connection shows that the service can be reached, so the lists are asked for without
    // waiting for askAgain_. While a first round is still waiting for the account, nothing is done
    // here: that round fetches the polls itself.
    if (!isLoaded_) co_await refreshAll();
    else if (state_.me) co_await refreshPolls();
}

}  // namespace quillo
