// Groups and the files that they share.

#include "app/cloud/state/qil_cloud_service.h"
#include "app/l10n/account_messages.h"

namespace quillo {

Task<std::optional<GroupOut>> QilCloudService::createGroup(QString name) {
    // The service may be gone when the request returns, so the guard is taken before the first
    // wait and checked before the refresh touches any member.
    const WeakGuard alive = guard_.watch();
    const Json wish = writeApiRecord(GroupIn{name, {}});
    auto created = co_await runTask(fetch<GroupOut>("POST", QStringLiteral("/groups"), wish));
    if (created && alive) co_await refreshGroups();
    co_return created;
}

Task<std::optional<GroupDetailOut>> QilCloudService::fetchGroupDetail(QString id, CloudCall how) {
    return runTask(fetch<GroupDetailOut>("GET", apiPath("/groups/{}", id)), how);
}

Task<std::optional<std::vector<GroupFileOut>>> QilCloudService::fetchGroupFiles(QString id, CloudCall how) {
    return runTask(fetchList<GroupFileOut>(apiPath("/groups/{}/files", id)), how);
}

Task<bool> QilCloudService::groupAction(QByteArray method, QString path, Json body) {
    // The caller gives method and path, so one function serves different changes to groups; the
    // groups are then read again instead of being edited here.
    return thenRefresh(perform(method, path, std::move(body)), &QilCloudService::refreshGroups);
}

Task<std::optional<GroupFileOut>> QilCloudService::uploadGroupFile(QString groupId, GroupUpload upload) {
    // As in createGroup(), the guard is checked after the wait, and the groups are read again only
    // if the upload gave a file.
    const WeakGuard alive = guard_.watch();
    auto added = co_await runTask(doUploadGroupFile(groupId, upload));
    if (added && alive) co_await refreshGroups();
    co_return added;
}

Task<GroupFileOut> QilCloudService::doUploadGroupFile(QString groupId, GroupUpload upload) {
    std::vector<ContentStore::File> files(2);
    files[0] = {upload.file, upload.kind == QLatin1String("mocap") ? "application/zip" : "application/octet-stream"};
    files[1] = {upload.cover, "image/png"};
    // The names are read by position: names[0] belongs to the file and names[1] to the cover, as
    // they were put into the list above.
    const std::vector<QString> names = co_await still(content_.uploadMissing(files));
    FileIn file{
        .title = upload.title, .kind = upload.kind, .manifestSha256 = names[0], .defaultAccess = upload.defaultAccess};
    // The cover is entered twice, as a part and as the cover. With an empty name both fields keep
    // their defaults.
    if (!names[1].isEmpty()) {
        file.partHashes = {names[1]};
        file.coverSha256 = names[1];
    }
    // The record comes after the upload, because it refers to the contents by their hashes.
    co_return co_await fetch<GroupFileOut>("POST", apiPath("/groups/{}/files", groupId), writeApiRecord(file));
}

Task<std::optional<QByteArray>> QilCloudService::downloadGroupFile(QString groupId, QString fileId) {
    // Two failures get words of their own: a ticket that lacks the file, and contents that do not
    // match the hash.
    const DownloadTexts texts{accountMessages().theFileIsNotInTheDownload(),
                              accountMessages().theDownloadedFileDoesNotMatchItsHash()};
    return runTask(downloadNamed(apiPath("/groups/{}/files/{}/download", groupId, fileId), texts));
}

}  // namespace quillo
