// How a version comes back from the cloud into a project file.

#include <algorithm>

#include <QFileInfo>
#include <QTemporaryDir>

#include "app/base/background.h"
#include "app/base/files.h"
#include "app/cloud/sync/project_sync_service.h"
#include "app/files/bundle/bundle_format.h"
#include "app/files/bundle/project_bundle.h"
#include "app/files/zip/deflate_blocks.h"
#include "app/files/zip/zip_archive.h"
#include "app/l10n/account_messages.h"

namespace quillo {

namespace {

// As many parts of one restore as can be on their way at once: each worker takes its next file
// only after the last one is done.
constexpr int kDownloadWorkers = 4;

DownloadTexts manifestTexts() {
    return {accountMessages().theVersionHasNoManifest(), accountMessages().theManifestDoesNotMatchItsHash()};
}

/// Each hash once.
std::vector<QString> hashesOf(const std::map<QString, QString>& parts) {
    std::set<QString> hashes;
    for (const auto& [path, hash] : parts) hashes.insert(hash);
    return {hashes.begin(), hashes.end()};
}

/// Puts fetched files, which are named by their hashes, together to a project.
void writeRestoredBundle(const QString& target, const std::map<QString, QString>& parts, const QString& folder) {
    ZipArchive archive;
    for (const auto& [path, hash] : parts) {
        // A hash becomes a file name here, so it must not hold parts of a path;
        // VersionManifest::read() throws on one such as "../../../a".
        const QString file = folder + QLatin1Char('/') + hash;
        // The archive may ask for the bytes after this step of the loop has ended, so the name is
        // captured by value. The folder has to stay until writeBundleFile() returns.
        archive.addLater(path, [file] { return deflateInBlocks(readFile(file)); });
    }
    writeBundleFile(target, archive);
}

/// The files still to be fetched, shared by the workers.
struct Fetch {
    DownloadTicket ticket;
    std::vector<std::pair<QString, QString>> wanted;  // a hash and a path that it stands for
    QString folder;
    // Set by the first worker that fails; the others still end the file they are at, but take no
    // further one.
    bool hasFailed = false;
};

// One of several workers that empty the same list. There is no lock: they must take turns on one
// thread, and as nothing suspends between the check for an empty list and pop_back(), no two get
// the same file.
Task<> fetchFiles(ContentStore& content, std::shared_ptr<Fetch> fetch) {
    while (!fetch->wanted.empty() && !fetch->hasFailed) {
        // A copy, because the entry is gone after pop_back() and the names are needed beyond the
        // co_await.
        const auto [hash, path] = fetch->wanted.back();
        fetch->wanted.pop_back();
        const DownloadTexts texts{accountMessages().aPartIsMissingPath(path),
                                  accountMessages().aPartDoesNotMatchItsHashPath(path)};
        try {
            co_await content.downloadToFile(fetch->ticket, hash, fetch->folder + QLatin1Char('/') + hash, texts);
        } catch (...) {
            fetch->hasFailed = true;
            throw;
        }
    }
}

}  // namespace

// Between any two co_awaits the service may have been destroyed, so members are touched only after
// another look at the guard. The parameters are values for the same reason: the caller's own may
// be gone by then.
Task<int> ProjectSyncService::restoreToFile(QString cloudProjectId, QString targetPath, qint64 seq,
                                            std::optional<QDateTime> newestSince) {
    const WeakGuard alive = guard_.watch();
    VersionManifest restored;
    std::exception_ptr failure;
    // The exception is kept until the end, so that the status is emptied after a failure as well.
    try {
        restored = co_await restoreVersion(cloudProjectId, targetPath, seq);
    } catch (...) {
        failure = std::current_exception();
    }
    if (alive && !failure && newestSince) {
        // The stamp is taken of the file that was just written, and the file is read before
        // remember(), which needs its manifest hash from known_.
        const std::optional<FileStamp> stamp = co_await runInBackground(readFileStamp, targetPath);
        if (alive) co_await readProjectFile(targetPath, restored.projectId, stamp);
    }
    // Without newestSince the sync state stays as it is: bringing back version 1 for a look
    // doesn't turn lastSeq into 1.
    if (alive && !failure && newestSince)
        remember(restored.projectId, {cloudProjectId, seq, known_[targetPath].manifestSha256, *newestSince});
    if (alive) setStatus({});
    if (failure) std::rethrow_exception(failure);
    // Counts paths, not downloads, and borrowed textures too: five for a version in which two of
    // the five pictures and files are equal.
    co_return int(restored.parts.size());
}

// Settles first which parts the project needs, its own and borrowed ones, then fetches them all
// into a folder, and only then writes the target. The manifest that it returns includes what was
// borrowed.
Task<VersionManifest> ProjectSyncService::restoreVersion(QString cloudProjectId, QString targetPath, qint64 seq) {
    const WeakGuard alive = guard_.watch();
    const auto checkAlive = [&alive] {
        if (!alive) throw SignInEndedError();
    };
    setStatus(accountMessages().fetchingVersionVersion(seq));
    VersionManifest manifest = co_await downloadManifest(cloudProjectId, seq);
    checkAlive();
    const auto fetch = std::make_shared<Fetch>();
    const std::vector<QString> ownHashes = hashesOf(manifest.parts);
    fetch->ticket = co_await requestDownload(cloudProjectId, seq, ownHashes);
    checkAlive();

    // Versions without textures take those of an earlier one, and so do older autosaves, which have only those that
    // changed.
    if (!manifest.hasTextures() || manifest.kind == QLatin1String("auto")) {
        // Asked of project.json, since the manifest lists what was sent and not what the layers
        // need.
        const LayerPictures pictures = co_await downloadPictures(manifest, fetch->ticket);
        checkAlive();
        // Also true when project.json tells of no pictures: then there is no search through
        // earlier versions.
        const bool isComplete = std::all_of(pictures.begin(), pictures.end(), [&](const auto& picture) {
            return manifest.parts.contains(picture.first);
        });
        // Stays empty when nothing is to be borrowed, and the merging below then changes nothing.
        VersionParts earlier;
        if (!isComplete) earlier = co_await texturesFromEarlierVersion(cloudProjectId, seq);
        checkAlive();
        // A layer that was painted since must not get its old picture back. If layer 3 had the
        // hash "h" in the earlier version and has "cut" in this one, its texture is dropped here,
        // while unchanged layers keep theirs.
        std::erase_if(earlier.manifest.parts,
                      [&](const auto& part) { return !canBorrow(pictures, earlier.pictures, part.first); });
        manifest.parts.insert(earlier.manifest.parts.begin(),
                              earlier.manifest.parts.end());  // keeps those that are there
        // The workers have a single ticket for the parts of both versions.
        fetch->ticket.urls.insert(earlier.ticket.urls.begin(), earlier.ticket.urls.end());
    }
    setStatus(accountMessages().fetchingCountParts(manifest.parts.size()));

    // Beside the target, where there must be room for them anyway.
    const QTemporaryDir folder(targetPath + QStringLiteral(".parts-XXXXXX"));
    if (!folder.isValid()) throw FileError(QStringLiteral("write"), targetPath, folder.errorString());
    fetch->folder = folder.path();
    // Equal parts are fetched once, and errors name the first path: when layers 1 and 2 have the
    // same picture, five parts make four downloads.
    std::set<QString> seen;
    for (const auto& [path, hash] : manifest.parts)
        if (seen.insert(hash).second) fetch->wanted.emplace_back(hash, path);

    // All workers are made before the first is awaited, so that their downloads can overlap.
    std::vector<Task<>> workers;
    for (int i = 0; i < kDownloadWorkers; ++i) workers.push_back(fetchFiles(with_.cloud.content(), fetch));
    std::exception_ptr failure;
    // Each worker is awaited even after one has failed, as the others may still be writing into
    // the folder, which is removed when this function ends. The first failure is the one that is
    // reported.
    for (Task<>& worker : workers) {
        try {
            co_await worker;
        } catch (...) {
            if (!failure) failure = std::current_exception();
        }
    }
    if (failure) std::rethrow_exception(failure);
    // The first step that touches the target: whatever failed until here has left the old file
    // alone.
    co_await runInBackground(writeRestoredBundle, targetPath, manifest.parts, fetch->folder);
    co_return VersionManifest(manifest);
}

Task<DownloadTicket> ProjectSyncService::requestDownload(QString cloudProjectId, qint64 seq,
                                                         std::vector<QString> hashes) {
    const WeakGuard alive = guard_.watch();
    const Json wish{{"part_hashes", hashes}};
    const QString path = apiPath("/projects/{}/snapshots/{}/download", cloudProjectId, QString::number(seq));
    const Json answer = co_await with_.cloud.api().post(path, wish);
    // Callers without a guard of their own, such as downloadManifest(), count on this exception to
    // stop them before they use the service again.
    if (!alive) throw SignInEndedError();
    co_return DownloadTicket::read(answer);
}

Task<VersionManifest> ProjectSyncService::downloadManifest(QString cloudProjectId, qint64 seq) {
    // The hashes of the parts are known only from the manifest, so this first ticket is asked for
    // without any; it names the manifest's own hash.
    const std::vector<QString> none;
    const DownloadTicket ticket = co_await requestDownload(cloudProjectId, seq, none);
    const QByteArray bytes = co_await with_.cloud.content().download(ticket, ticket.manifestSha256, manifestTexts());
    co_return VersionManifest::read(bytes);
}

/// What the version's own project.json tells of its pictures.
Task<LayerPictures> ProjectSyncService::downloadPictures(VersionManifest manifest, DownloadTicket ticket) {
    const QString path = bundle::kProjectEntry;
    const DownloadTexts texts{accountMessages().aPartIsMissingPath(path),
                              accountMessages().aPartDoesNotMatchItsHashPath(path)};
    // The subscript could add an entry, but only to this function's own copy of the manifest.
    const QByteArray project = co_await with_.cloud.content().download(ticket, manifest.parts[path], texts);
    co_return layerPicturesOf(project);
}

/// Those of the newest version before that the artist saved, and that has any; nothing when there is none.
Task<ProjectSyncService::VersionParts> ProjectSyncService::texturesFromEarlierVersion(QString cloudProjectId,
                                                                                      qint64 seq) {
    const WeakGuard alive = guard_.watch();
    std::vector<qint64> earlier;
    const std::vector<SnapshotOut> versions = co_await with_.cloud.loadVersions(cloudProjectId);
    for (const SnapshotOut& version : versions)
        if (version.seq < seq && !version.label.isEmpty()) earlier.push_back(version.seq);
    // Sorted through reverse iterators, so the newest comes first: 1, 4, 3 becomes 4, 3, 1.
    std::sort(earlier.rbegin(), earlier.rend());

    for (const qint64 candidate : earlier) {
        try {
            VersionParts found;
            found.manifest = co_await downloadManifest(cloudProjectId, candidate);
            if (!found.manifest.hasTextures()) continue;
            const std::vector<QString> hashes = hashesOf(found.manifest.parts);
            found.ticket = co_await requestDownload(cloudProjectId, candidate, hashes);
            // Has to come before the parts are thinned out, which also removes project.json, where
            // the pictures are told.
            found.pictures = co_await downloadPictures(found.manifest, found.ticket);
            // Only textures are lent, never the cover or project.json, and only those for which
            // the ticket has a URL.
            std::erase_if(found.manifest.parts, [&](const auto& part) {
                return !isTexturePath(part.first) || !found.ticket.urls.contains(part.second);
            });
            co_return found;
        } catch (const ApiError& error) {
            // A missing part (404) or one with another hash (409) concerns this candidate alone,
            // and the next older one gets its turn. Other errors, such as 503, end the restore.
            if (!alive || (error.status() != 404 && error.status() != 409))
                throw;  // else it is damaged and has nothing to lend
        }
    }
    const VersionParts nothing;
    co_return nothing;
}

}  // namespace quillo
