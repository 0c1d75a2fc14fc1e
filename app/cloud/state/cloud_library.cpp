// Projects, mocap sets, deliveries and the pictures of all of them.

#include <algorithm>

#include "app/base/guarded.h"
#include "app/base/json_record.h"
#include "app/cloud/state/qil_cloud_service.h"
#include "app/l10n/account_messages.h"

namespace quillo {

// ---- Projects ----

Task<std::vector<SnapshotOut>> QilCloudService::loadVersions(QString projectId) {
    // This is not wrapped in runTask() as its neighbours are, so a failure reaches the caller as
    // an exception and not as an empty optional.
    return fetchList<SnapshotOut>(apiPath("/projects/{}/snapshots?limit=200", projectId));
}

void QilCloudService::learnVersion(const QString& projectId, qint64 seq) {
    // The head only moves forward: with 7 known, learning of 5 leaves 7, and learning of 9 gives
    // 9. An unknown head counts as 0.
    for (ProjectOut& project : state_.projects)
        if (project.id == projectId) project.headSeq = std::max(project.headSeq.value_or(0), seq);
    // Listeners are told even when no project has this id or the number stayed the same.
    notifyListeners();
}

Task<bool> QilCloudService::deleteProject(QString id) {
    // The project leaves the state through the list that is fetched again, not by an edit here.
    return thenRefresh(perform("DELETE", apiPath("/projects/{}", id)), &QilCloudService::refreshLibrary);
}

Task<bool> QilCloudService::deleteSnapshot(QString projectId, qint64 seq) {
    const WeakGuard alive = guard_.watch();
    const bool isDeleted =
        co_await runBusy(perform("DELETE", apiPath("/projects/{}/snapshots/{}", projectId, QString::number(seq))));
    // Unlike the deletions that use thenRefresh(), this one asks for a silent refresh.
    if (isDeleted && alive) co_await refreshLibrary(CloudCall::silent);
    co_return isDeleted;
}

Task<std::optional<std::vector<ProjectMemberOut>>> QilCloudService::fetchProjectMembers(QString projectId) {
    return runTask(fetchList<ProjectMemberOut>(apiPath("/projects/{}/members", projectId)));
}

Task<bool> QilCloudService::addProjectMember(QString projectId, QString handle) {
    // The cloud state has no list of members, so nothing is refreshed; whoever shows them has to
    // call fetchProjectMembers() again.
    return runBusy(perform("POST", apiPath("/projects/{}/members", projectId), writeApiRecord(ProjectShareIn{handle})));
}

Task<bool> QilCloudService::removeProjectMember(QString projectId, QString userId) {
    return runBusy(perform("DELETE", apiPath("/projects/{}/members/{}", projectId, userId)));
}

// ---- Mocap sets ----

Task<std::optional<MocapSetOut>> QilCloudService::uploadMocap(QString name, QByteArray file, qint64 durationMs) {
    // The guard is taken before the wait, since refreshLibrary() may only be called on a service
    // that still exists.
    const WeakGuard alive = guard_.watch();
    auto created = co_await runTask(doUploadMocap(name, file, durationMs));
    if (created && alive) co_await refreshLibrary();
    co_return created;
}

// The order is fixed by what the clip needs: the hash of the uploaded file and the id of the new
// set. So the contents go first, then the set is made, and the clip is attached last.
Task<MocapSetOut> QilCloudService::doUploadMocap(QString name, QByteArray file, qint64 durationMs) {
    std::vector<ContentStore::File> files(1);
    files[0] = {file, "application/zip"};
    const std::vector<QString> names = co_await still(content_.uploadMissing(files));
    const Json wish = writeApiRecord(MocapSetIn{name, {}});
    const MocapSetOut set = co_await fetch<MocapSetOut>("POST", QStringLiteral("/mocap"), wish);
    const ClipIn clip{
        .sha256 = names[0], .name = QStringLiteral("library"), .formatVersion = 1, .durationMs = durationMs};
    co_await call("POST", apiPath("/mocap/{}/clips", set.id), writeApiRecord(clip));
    // This is the set as it was answered before the clip was attached; the refresh in
    // uploadMocap() fetches the later state.
    co_return set;
}

Task<bool> QilCloudService::deleteMocapSet(QString id) {
    return thenRefresh(perform("DELETE", apiPath("/mocap/{}", id)), &QilCloudService::refreshLibrary);
}

Task<std::optional<MocapSetOut>> QilCloudService::getSharedMocapSet(QString shareToken) {
    return runTask(fetch<MocapSetOut>("GET", apiPath("/mocap/shared/{}", shareToken)));
}

Task<std::optional<std::vector<QByteArray>>> QilCloudService::downloadMocapSet(QString id, QString shareToken) {
    return runTask(doDownloadMocapSet(id, shareToken));
}

Task<std::vector<QByteArray>> QilCloudService::doDownloadMocapSet(QString id, QString shareToken) {
    // The same query goes with both requests below. An empty token leaves the paths bare.
    const QString query = shareToken.isEmpty() ? QString() : QStringLiteral("?share_token=") + apiQueryText(shareToken);
    const std::vector<ClipOut> clips = co_await fetchList<ClipOut>(apiPath("/mocap/{}/clips", id) + query);
    const Json answer = co_await call("GET", apiPath("/mocap/{}/download", id) + query);
    const DownloadTicket ticket = DownloadTicket::read(answer);
    // The first text stays empty because clips without an address are passed over before any
    // download.
    const DownloadTexts texts{{}, accountMessages().aDownloadedClipDoesNotMatchItsHash()};
    std::vector<QByteArray> files;
    for (const ClipOut& clip : clips) {
        const auto url = ticket.urls.find(clip.id);
        // A clip that the ticket has no address for is left out, so there can be fewer files than
        // clips. Those returned keep the order of the clips.
        if (url == ticket.urls.end()) continue;
        // The ticket lists addresses by clip id, but the download is asked for by hash. Each clip
        // therefore gets a small ticket of its own: a clip "c1" with hash "ab" turns urls["c1"]
        // into urls["ab"].
        DownloadTicket clipTicket;
        clipTicket.urls[clip.sha256] = url->second;
        files.push_back(co_await still(content_.download(clipTicket, clip.sha256, texts)));
    }
    co_return files;
}

Task<std::optional<std::vector<GrantOut>>> QilCloudService::loadMocapGrants(QString id) {
    return runTask(fetchList<GrantOut>(apiPath("/mocap/{}/grants", id)));
}

Task<bool> QilCloudService::addMocapGrant(QString id, QString handle) {
    const GrantIn grant{.handle = handle};
    return thenRefresh(perform("POST", apiPath("/mocap/{}/grants", id), writeApiRecord(grant)),
                       &QilCloudService::refreshLibrary);
}

Task<bool> QilCloudService::removeMocapGrant(QString id, QString handle) {
    return thenRefresh(perform("DELETE", apiPath("/mocap/{}/grants/{}", id, handle)), &QilCloudService::refreshLibrary);
}

Task<bool> QilCloudService::setMocapLink(QString id, MocapLink link) { return runBusy(doSetMocapLink(id, link)); }

Task<> QilCloudService::doSetMocapLink(QString id, MocapLink link) {
    // Turning the link off is a DELETE on "/sharing". Both other cases are a POST on "/link", and
    // a renewed link adds "?rotate=true" to it.
    const bool isOff = link == MocapLink::off;
    QString path = apiPath(isOff ? "/mocap/{}/sharing" : "/mocap/{}/link", id);
    if (link == MocapLink::renewed) path += QStringLiteral("?rotate=true");
    QByteArray method("POST");
    if (isOff) method = "DELETE";
    const MocapSetOut changed = co_await fetch<MocapSetOut>(method, path);
    // The answer takes the place of the old set, which keeps the order of the list. If the set is
    // no longer listed, nothing is added.
    std::replace_if(
        state_.mocapSets.begin(), state_.mocapSets.end(), [&](const MocapSetOut& set) { return set.id == changed.id; },
        changed);
}

// ---- Deliveries ----

Task<std::optional<DeliveryOut>> QilCloudService::sendDelivery(Delivery delivery) {
    const WeakGuard alive = guard_.watch();
    auto sent = co_await runTask(doSendDelivery(delivery));
    if (sent && alive) co_await refreshLibrary();
    co_return sent;
}

Task<DeliveryOut> QilCloudService::doSendDelivery(Delivery delivery) {
    std::vector<ContentStore::File> files(2);
    files[0] = {delivery.runtime, "application/octet-stream"};
    files[1] = {delivery.cover, "image/png"};
    // As with group files, names[0] is the runtime and names[1] the cover, by their places in the
    // list.
    const std::vector<QString> names = co_await still(content_.uploadMissing(files));
    DeliveryCreateIn wish{.kind = delivery.kind,
                          .title = delivery.title,
                          .manifestSha256 = names[0],
                          .recipientHandle = delivery.recipientHandle,
                          .message = delivery.message};
    // Without a name for the cover the delivery is sent with neither parts nor cover.
    if (!names[1].isEmpty()) {
        wish.partHashes = {names[1]};
        wish.coverSha256 = names[1];
    }
    const DeliveryCreatedOut created =
        co_await fetch<DeliveryCreatedOut>("POST", QStringLiteral("/deliveries"), writeApiRecord(wish));
    co_return created.delivery;
}

Task<std::optional<QByteArray>> QilCloudService::downloadDeliveredRuntime(QString id) {
    const DownloadTexts texts{accountMessages().theRuntimeIsNotInTheDownload(),
                              accountMessages().theDownloadedRuntimeDoesNotMatchItsHash()};
    return runTask(downloadNamed(apiPath("/deliveries/{}/download", id), texts));
}

/// The one file that a ticket is for.
Task<QByteArray> QilCloudService::downloadNamed(QString path, DownloadTexts texts) {
    // It takes two steps: the service answers with a ticket, and the ticket's own manifest hash
    // then says which file to fetch and what it must match. Group files and deliveries both come
    // this way.
    const Json answer = co_await call("GET", path);
    const DownloadTicket ticket = DownloadTicket::read(answer);
    co_return co_await still(content_.download(ticket, ticket.manifestSha256, texts));
}

Task<bool> QilCloudService::acceptDelivery(QString id) {
    // Accepting, declining and deleting change nothing locally; the inbox and outbox follow from
    // the refresh.
    return thenRefresh(perform("POST", apiPath("/deliveries/{}/accept", id)), &QilCloudService::refreshLibrary);
}

Task<bool> QilCloudService::declineDelivery(QString id) {
    return thenRefresh(perform("POST", apiPath("/deliveries/{}/decline", id)), &QilCloudService::refreshLibrary);
}

Task<bool> QilCloudService::deleteDelivery(QString id) {
    return thenRefresh(perform("DELETE", apiPath("/deliveries/{}", id)), &QilCloudService::refreshLibrary);
}

// ---- Pictures ----

void QilCloudService::loadThumbnail(QString key, QString url) {
    // The insertion stands last so that a key is marked as loading only when a load really starts.
    // A second call for the same key stops here, be the picture held or on its way, even if its
    // address differs.
    if (url.isEmpty() || state_.thumbnails.contains(key) || !loadingThumbnails_.insert(key).second) return;
    spawn(fetchThumbnail(key, url), "QilCloudService");
}

Task<> QilCloudService::fetchThumbnail(QString key, QString url) {
    const WeakGuard alive = guard_.watch();
    // Remembers which sign-in the picture is fetched for, to compare after the wait.
    const int signIn = signIn_;
    QByteArray picture;
    try {
        picture = co_await content_.downloadSignedUrl(url);
    } catch (...) {
        // Nobody waits for this task, so a failure is logged here and goes on as an empty picture.
        logCurrentError("QilCloudService: thumbnail failed");
    }
    // The guard is tested first, because signIn_ is a member and must not be read once the service
    // is gone. A picture from an earlier sign-in is dropped, so that it does not end up in the
    // state of the next one.
    if (!alive || signIn_ != signIn) co_return;
    // The mark is removed after a failure too, so a later loadThumbnail() can try again.
    loadingThumbnails_.erase(key);
    if (picture.isEmpty()) co_return;
    state_.thumbnails[key] = picture;
    notifyListeners();
}

}  // namespace quillo
