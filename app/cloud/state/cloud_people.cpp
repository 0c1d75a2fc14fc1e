// The account itself, other people, connections and organisations.

#include "app/base/failures.h"
#include "app/cloud/state/qil_cloud_service.h"

namespace quillo {

// ---- The account ----

Task<> QilCloudService::replaceMe(QByteArray method, QString path, Json body) {
    // The answer replaces the whole record. If the request throws, the assignment does not happen
    // and the former record stays.
    state_.me = co_await fetch<MeOut>(method, path, body);
}

Task<bool> QilCloudService::updateProfile(ProfileIn changes) {
    return runBusy(replaceMe("PATCH", QStringLiteral("/users/me"), writeApiRecord(changes)));
}

Task<bool> QilCloudService::regenerateConnectCode() {
    return runBusy(replaceMe("POST", QStringLiteral("/users/me/connect-code"), {}));
}

Task<bool> QilCloudService::deleteAccount(QString handle) {
    const WeakGuard alive = guard_.watch();
    const Json confirmation = writeApiRecord(DeleteAccountIn{handle});
    const bool isDeleted = co_await runBusy(perform("POST", QStringLiteral("/users/me/delete"), confirmation));
    // Signing out follows only a deletion that succeeded. The guard comes first here as well,
    // since with_ belongs to the service.
    if (isDeleted && alive) with_.account.signOut();
    co_return isDeleted;
}

// ---- Finding people ----

Task<std::vector<PublicUserOut>> QilCloudService::searchUsers(QString text) {
    text = text.trimmed();
    // Blank text gives an empty list without a request.
    if (text.isEmpty()) co_return std::vector<PublicUserOut>();
    std::optional<std::vector<PublicUserOut>> found = co_await runTask(findUsers(text));
    // A search that failed also ends as an empty list, so the result alone does not tell it from
    // one without matches.
    co_return std::move(found).value_or(std::vector<PublicUserOut>());
}

Task<std::vector<PublicUserOut>> QilCloudService::findUsers(QString text) {
    std::vector<PublicUserOut> found;
    // The exact lookups run before the search so that their matches lead the list. Both append to
    // the local vector, which lives on in this frame while they are awaited.
    co_await lookUpUser("handle", text, found);
    co_await lookUpUser("connect_code", text, found);
    try {
        const std::vector<PublicUserOut> listed =
            co_await fetchList<PublicUserOut>(QStringLiteral("/users/search?q=") + apiQueryText(text));
        found.insert(found.end(), listed.begin(), listed.end());
    } catch (const ApiError& error) {
        // With nothing found so far even a 422 is passed on, as is any other status.
        if (error.status() != 422 || found.empty()) throw;  // no text to search by, but an exact match
    }
    std::vector<PublicUserOut> unique;
    // The first entry for a handle wins, whatever its case. Someone found by handle and again by
    // the search is listed once, in the earlier place. The handle is read before the user is moved
    // away.
    std::set<QString> handles;
    for (PublicUserOut& user : found)
        if (handles.insert(user.handle.toLower()).second) unique.push_back(std::move(user));
    co_return unique;
}

Task<> QilCloudService::lookUpUser(const char* key, QString text, std::vector<PublicUserOut>& found) {
    try {
        const Json answer =
            co_await call("GET", QStringLiteral("/users/lookup?%1=%2").arg(QLatin1String(key), apiQueryText(text)));
        if (auto user = readApiRecord<PublicUserOut>(answer)) found.push_back(std::move(*user));
    } catch (const ApiError& error) {
        // For a lookup these two statuses count as no match, so findUsers() goes on to its next
        // step. Other errors end the whole search.
        if (error.status() != 404 && error.status() != 422) throw;
    }
}

// ---- Connections ----

Task<bool> QilCloudService::requestConnection(QString handle) {
    const ConnectIn wish{.handle = handle, .note = QString()};
    return thenRefresh(perform("POST", QStringLiteral("/connections"), writeApiRecord(wish)),
                       &QilCloudService::refreshConnections);
}

Task<bool> QilCloudService::acceptConnection(QString id) {
    // Accepting concerns both the pending and the accepted list, so the connections are read again
    // instead of moving an entry by hand.
    return thenRefresh(perform("POST", apiPath("/connections/{}/accept", id)), &QilCloudService::refreshConnections);
}

Task<bool> QilCloudService::declineConnection(QString id) {
    return thenRefresh(perform("POST", apiPath("/connections/{}/decline", id)), &QilCloudService::refreshConnections);
}

Task<bool> QilCloudService::removeConnection(QString id) {
    return thenRefresh(perform("DELETE", apiPath("/connections/{}", id)), &QilCloudService::refreshConnections);
}

// ---- Organisations ----

Task<std::optional<OrganisationDetailOut>> QilCloudService::createOrganisation(QString name) {
    // Taken before the wait, so that the refresh is skipped if the service has gone in the
    // meantime.
    const WeakGuard alive = guard_.watch();
    const Json body = writeApiRecord(OrganisationIn{name});
    auto created = co_await runTask(fetch<OrganisationDetailOut>("POST", QStringLiteral("/organisations"), body));
    if (created && alive) co_await refreshOrganisations();
    co_return created;
}

Task<std::optional<OrganisationDetailOut>> QilCloudService::fetchOrganisationDetail(QString id, CloudCall how) {
    // The detail goes to the caller only and is not put into the state.
    return runTask(fetch<OrganisationDetailOut>("GET", apiPath("/organisations/{}", id)), how);
}

Task<bool> QilCloudService::organisationAction(QByteArray method, QString path, Json body) {
    // The shared way for changes to organisations: the caller names the request, and the list is
    // read again afterwards.
    return thenRefresh(perform(method, path, std::move(body)), &QilCloudService::refreshOrganisations);
}

}  // namespace quillo
