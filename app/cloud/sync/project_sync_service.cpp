/*
 * Pushes saves and autosaves of linked projects to the cloud as versions, and tells whether a
 * project file is already there. A request passes the sign-in and preference checks, then starts
 * at once or waits, since one push runs at a time for each cloud project. The push opens the
 * bundle, asks which contents the server lacks, uploads those and creates the version last; its
 * result goes into the database and its error into memory. The maps of running, waiting and armed
 * pushes are keyed by cloud project id, the known files by path. The service may be destroyed
 * during a wait, so its coroutines check a guard before they use members again.
 */
#include "app/cloud/sync/project_sync_service.h"

#include <algorithm>

#include <QCoroFuture>
#include <QPromise>

#include "app/base/background.h"
#include "app/base/guarded.h"
#include "app/base/json_record.h"
#include "app/base/log.h"
#include "app/cloud/client/cloud_error_text.h"
#include "app/document/project/document_file_state.h"
#include "app/files/bundle/bundle_format.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/preferences_store.h"

namespace quillo {

namespace {

constexpr int kUploadWorkers = 4;
// The kind written into the manifest of a manual save. Reading a project file must use the same
// one, or its hash would not match that of the pushed version.
const QString kNamed = QStringLiteral("named");

/// "Save 2025-03-01 09:05"
QString versionLabelNow() {
    // The clock is read once, so the parts of the label can't come from two different minutes.
    const QDateTime now = QDateTime::currentDateTime();
    const auto part = [&](const char* format) { return now.toString(QLatin1String(format)); };
    return documentMessages().saveYearMonthDayHourMinute(now.date().year(), part("MM"), part("dd"), part("HH"),
                                                         part("mm"));
}

}  // namespace

// ---- Which saves are pushed ----

void ProjectSyncService::requestPush(const DocumentFileState& files, const QString& path, bool isManual) {
    const QString cloudProjectId = files.cloudProjectId.value().value_or(QString());
    // A save that comes while signed out is dropped here and not queued for the next sign-in.
    if (cloudProjectId.isEmpty() || !with_.cloud.account().isSignedIn()) return;
    // An armed push goes out even when the preference is off, and just once, as erase uses the
    // arming up. An autosave doesn't reach the erase, so the project stays armed for the next
    // manual save.
    const bool isArmed = isManual && armed_.erase(cloudProjectId) > 0;
    if (!isArmed && !with_.preferences.read(isManual ? preferences::kPushSaves : preferences::kPushAutosaves)) return;

    const PushRequest request{.path = path,
                              .projectPath = files.path(),
                              .cloudProjectId = cloudProjectId,
                              .projectId = files.projectId,
                              .isManual = isManual};
    if (!running_.contains(cloudProjectId)) return startPush(request);
    std::vector<PushRequest>& waiting = waiting_[cloudProjectId];
    // A manual save replaces all that waits, an autosave just the waiting autosave. The list thus
    // holds at most one manual save and one autosave after it: [save A, autosave B] becomes [A, C]
    // with autosave C, and [D] with save D.
    std::erase_if(waiting, [&](const PushRequest& earlier) { return isManual || !earlier.isManual; });
    waiting.push_back(request);
}

void ProjectSyncService::armPushOnSave(const QString& cloudProjectId) {
    armed_.insert(cloudProjectId);
    // The empty entry asks push to keep the outcome; without an entry the outcome isn't stored
    // here.
    outcomes_[cloudProjectId] = std::nullopt;
}

// Ends the arming as well, whether or not a save came. Nothing is returned both when the project
// was never armed and when its push hasn't ended; in the latter case the entry is gone, so the
// outcome won't be kept later.
std::optional<PushOutcome> ProjectSyncService::takeOutcome(const QString& cloudProjectId) {
    armed_.erase(cloudProjectId);
    const auto found = outcomes_.find(cloudProjectId);
    if (found == outcomes_.end()) return std::nullopt;
    const std::optional<PushOutcome> outcome = found->second;
    outcomes_.erase(found);
    return outcome;
}

Task<> ProjectSyncService::waitIdle() {
    const WeakGuard alive = guard_.watch();
    while (alive && !running_.empty()) {
        // The future is copied before the wait because push erases the map entry before it
        // finishes the promise. The loop then looks again, as a waiting request may have taken the
        // same place.
        const QFuture<void> push = running_.begin()->second->future();
        co_await push;
    }
}

void ProjectSyncService::startPush(const PushRequest& request) {
    const auto done = std::make_shared<QPromise<void>>();
    done->start();
    // The entry must be there before the push starts: it sends further requests for this project
    // to the waiting list, and push looks it up at its end.
    running_[request.cloudProjectId] = done;
    spawn(push(request), "ProjectSyncService");
    notifyListeners();
}

void ProjectSyncService::setStatus(const QString& text) {
    status_ = text;
    notifyListeners();
}

Task<> ProjectSyncService::push(PushRequest request) {
    const WeakGuard alive = guard_.watch();
    // Noted before the first wait, so that an error is tied to the sign-in the push began under
    // even if the account changes meanwhile.
    const int signIn = with_.cloud.account().signInNumber();
    PushOutcome outcome;
    try {
        outcome.result = co_await pushVersion(request);
    } catch (...) {
        // With the service gone there is nobody to tell, and the members below must not be
        // touched.
        if (!alive) co_return;
        outcome.error = cloudErrorText();
        logCurrentError("ProjectSyncService: push failed");
    }
    if (!alive) co_return;
    // An autosave goes when the artist saves, which is pushed in its place.
    const bool mayBeGone = !outcome.result && !request.isManual;
    // No stamp means that the autosave file is gone. The check stands after the handler because
    // C++ allows no co_await inside one, and it costs no file access after a success or for a
    // manual save.
    const bool isSuperseded = mayBeGone && !co_await runInBackground(readFileStamp, request.path);
    if (!alive) co_return;
    if (outcome.result) {
        lastResult_ = outcome.result;
        lastPushedAt_ = QDateTime::currentDateTime();
        remember(request.projectId,
                 {request.cloudProjectId, outcome.result->seq, outcome.result->manifestSha256, lastPushedAt_});
        with_.cloud.learnVersion(request.cloudProjectId, outcome.result->seq);
    }
    // A superseded autosave leaves the last error as it was. A success comes through here too, and
    // its empty error text clears the earlier failure.
    if (!isSuperseded) {
        lastError_ = outcome.error;
        lastProjectId_ = request.cloudProjectId;
        lastSignIn_ = signIn;
    }
    // An autosave that was pushed in between must not answer for the manual save that the caller
    // armed.
    if (const auto kept = outcomes_.find(request.cloudProjectId); kept != outcomes_.end() && request.isManual)
        kept->second = outcome;

    // Keeps the promise alive past the erase, so that it can be finished below.
    const std::shared_ptr<QPromise<void>> done = running_[request.cloudProjectId];
    running_.erase(request.cloudProjectId);
    if (const auto waiting = waiting_.find(request.cloudProjectId); waiting != waiting_.end()) {
        // There is a front element because a list is removed as soon as it is empty. The request
        // is copied before its place is erased.
        const PushRequest next = waiting->second.front();
        waiting->second.erase(waiting->second.begin());
        if (waiting->second.empty()) waiting_.erase(waiting);
        // The next push is entered as running before the old promise finishes, so waitIdle doesn't
        // take the gap between them for the end.
        startPush(next);
    }
    status_.clear();
    uploadTotal_ = 0;
    done->finish();
    notifyListeners();
}

// Keeps one row per local project and overwrites it with each successful push. It runs guarded
// because an exception would leave push before it clears the running entry, and later saves of the
// project would wait without end.
void ProjectSyncService::remember(const QString& projectId, const SyncState& state) {
    runGuarded("ProjectSyncService: sync state not written", [&] {
        with_.database.execute(
            "insert into sync_state(project_id, cloud_project_id, last_seq, last_manifest_sha, last_pushed_at) "
            "values(?, ?, ?, ?, ?) "
            "on conflict(project_id) do update set cloud_project_id = excluded.cloud_project_id, last_seq = "
            "excluded.last_seq, "
            "last_manifest_sha = excluded.last_manifest_sha, last_pushed_at = excluded.last_pushed_at",
            {projectId, state.cloudProjectId, state.lastSeq, state.lastManifestSha256,
             state.lastPushedAt.toMSecsSinceEpoch()});
    });
}

std::optional<SyncState> ProjectSyncService::syncStateOf(const QString& projectId) const {
    const QList<DatabaseRow> rows = with_.database.select("select * from sync_state where project_id = ?", {projectId});
    if (rows.isEmpty()) return std::nullopt;
    const DatabaseRow& row = rows.first();
    return SyncState{.cloudProjectId = row["cloud_project_id"].toString(),
                     .lastSeq = row["last_seq"].toLongLong(),
                     .lastManifestSha256 = row["last_manifest_sha"].toString(),
                     .lastPushedAt = QDateTime::fromMSecsSinceEpoch(row["last_pushed_at"].toLongLong())};
}

// There is one last error for the whole service. It is given out just for the cloud project it
// arose in and under the same sign-in, so another document or account gets an empty text.
QString ProjectSyncService::errorOf(const DocumentFileState& files) const {
    const bool isOwn = files.cloudProjectId.value() == lastProjectId_ &&
                       with_.cloud.account().signInNumber() == lastSignIn_;
    return isOwn ? lastError_ : QString();
}

// Nothing as the answer means that the file is still being read; listeners are notified afterwards
// and can ask again.
std::optional<bool> ProjectSyncService::isPushed(const DocumentFileState& files) {
    const std::optional<SyncState> state = syncStateOf(files.projectId);
    // A row left from an earlier link says nothing about the project that the file is linked to
    // now.
    if (!state || state->cloudProjectId != files.cloudProjectId.value()) return false;
    // If the server's newest version is older than the one pushed from here, that push no longer
    // counts. A project without versions counts as 0, so after a push of number 5 the answer is
    // false. A project that isn't in the list changes nothing.
    for (const ProjectOut& project : with_.cloud.state().projects)
        if (project.id == state->cloudProjectId && project.headSeq.value_or(0) < state->lastSeq) return false;
    const auto known = known_.find(files.path());
    // The stored hash holds only for the file with this stamp. An empty hash means that it hasn't
    // been worked out yet.
    if (known != known_.end() && known->second.stamp == files.fileStamp && !known->second.manifestSha256.isEmpty())
        return known->second.manifestSha256 == state->lastManifestSha256;
    // The insert succeeds for the first caller alone, so repeated questions start no second read
    // of the same path.
    if (reading_.insert(files.path()).second)
        spawn(readProjectFile(files.path(), files.projectId, files.fileStamp), "ProjectSyncService");
    return std::nullopt;
}

/// Afterwards it is known which version the file is, or that it is none: another program's, or damaged.
Task<> ProjectSyncService::readProjectFile(QString path, QString projectId, std::optional<FileStamp> stamp) {
    const WeakGuard alive = guard_.watch();
    // The word "none" can't equal a SHA-256 in hex, and it isn't empty either. A file that can't
    // be read is therefore answered with false and not read again until its stamp changes.
    KnownFile known{.stamp = stamp, .manifestSha256 = QStringLiteral("none")};
    const KnownFile nothing;
    try {
        const SavedBundle bundle = co_await runInBackground(openSavedBundle, path, nothing);
        // If the file was replaced before it was opened, its content isn't credited to the old
        // stamp. The newer stamp then leads isPushed to read again.
        if (bundle.project.stamp == stamp) {
            known = bundle.project;
            known.manifestSha256 = sha256Hex(writeVersionManifest(bundle.parts, kNamed, projectId));
        }
    } catch (...) {
        logCurrentError("ProjectSyncService: project file not read");
    }
    if (!alive) co_return;
    known_[path] = std::move(known);
    reading_.erase(path);
    notifyListeners();
}

// ---- One version ----

/// What one push sends, shared by its workers.
struct ProjectSyncService::Upload {
    SavedBundle bundle;
    QByteArray manifest;
    QString manifestSha256;
    std::vector<QString> missing;  // the next one last
    // Set by a worker that failed; from then on next hands out nothing, and the other workers stop
    // after the file they have in hand.
    bool hasFailed = false;

    // Hands the workers one file at a time from their common list, and nothing once it is used up.
    // The manifest comes from memory, the parts are streamed out of their archives.
    std::optional<ContentStore::Upload> next() {
        while (!missing.empty() && !hasFailed) {
            const QString name = missing.back();
            missing.pop_back();
            if (name == manifestSha256) return ContentStore::uploadOf(name, manifest, "application/json");
            // Parts with the same hash have the same content, so one match is enough.
            const auto part = std::find_if(bundle.parts.rbegin(), bundle.parts.rend(),
                                           [&](const BundlePart& other) { return other.sha256 == name; });
            if (part == bundle.parts.rend()) continue;
            const auto stream =
                std::make_shared<ZipEntryStream>(part->archive->stream(*part->archive->entries().get(part->path)));
            // The callback shares ownership of the stream, which therefore lives as long as the
            // upload that reads it. Each read runs in the background and goes on where the last
            // one ended.
            const auto read = [stream](qint64 size) {
                return runInBackground(
                    [](const std::shared_ptr<ZipEntryStream>& from, qint64 count) { return from->read(count); }, stream,
                    size);
            };
            const bool isJson = part->path.endsWith(QLatin1String(".json"));
            return ContentStore::Upload{name, part->size, read,
                                        isJson ? "application/json" : "application/octet-stream"};
        }
        return std::nullopt;
    }
};

Task<PushResult> ProjectSyncService::pushVersion(PushRequest request) {
    const WeakGuard alive = guard_.watch();
    // Used after the waits below. The exception leads back to push, which sees that the service is
    // gone and ends quietly.
    const auto checkAlive = [&alive] {
        if (!alive) throw SignInEndedError();
    };
    setStatus(accountMessages().checkingWhatTheServerHas());
    const QString versions = apiPath("/projects/{}/snapshots", request.cloudProjectId);
    co_await callLinked("GET", versions + QStringLiteral("?limit=1"));  // before anything is uploaded in vain
    checkAlive();
    setStatus(accountMessages().hashing());
    const auto upload = std::make_shared<Upload>();
    // A copy, because the map may change while the bundle is opened in the background.
    const KnownFile known = known_[request.projectPath];
    if (request.isManual) upload->bundle = co_await runInBackground(openSavedBundle, request.path, known);
    else upload->bundle = co_await runInBackground(openSavedAutosave, request.path, request.projectPath, known);
    checkAlive();
    // An incomplete bundle stops here, before any content is uploaded.
    if (!upload->bundle.missingPart.isEmpty())
        throw ApiError(404, accountMessages().aPartIsMissingPath(upload->bundle.missingPart));
    const std::vector<BundlePart>& parts = upload->bundle.parts;
    upload->manifest =
        writeVersionManifest(parts, request.isManual ? kNamed : QStringLiteral("auto"), request.projectId);
    upload->manifestSha256 = sha256Hex(upload->manifest);
    // An autosave's manifest describes another file and kind, so its hash must not be stored as
    // that of the project file.
    if (request.isManual) upload->bundle.project.manifestSha256 = upload->manifestSha256;
    known_[request.projectPath] = upload->bundle.project;

    setStatus(accountMessages().checkingWhatTheServerHas());
    std::vector<QString> hashes;
    for (const BundlePart& part : parts) hashes.push_back(part.sha256);
    std::vector<QString> asked = hashes;
    // The manifest is content like the parts, so the server is asked about it as well.
    asked.insert(asked.begin(), upload->manifestSha256);
    upload->missing = co_await with_.cloud.content().missingHashes(asked);
    checkAlive();
    // Counted now, since the workers empty the list.
    const int uploadedCount = int(upload->missing.size());
    // The workers take from the back, so reversing restores the order of the answer: [manifest, b]
    // becomes [b, manifest], and the manifest goes first.
    std::reverse(upload->missing.begin(), upload->missing.end());
    co_await uploadParts(upload);
    checkAlive();

    setStatus(commonMessages().creating());
    // Sent after uploadParts has returned without an error, so the version doesn't name content
    // whose upload failed. The hashes keep the order of the parts, repeats included.
    Json version{{"manifest_sha256", upload->manifestSha256},
                 {"part_hashes", hashes},
                 {"message", request.isManual ? commonMessages().save() : accountMessages().autosaved()},
                 {"label", request.isManual ? versionLabelNow() : QString()}};
    if (const BundlePart* cover = upload->bundle.part(bundle::kCoverEntry)) version["cover_sha256"] = cover->sha256;
    const Json answer = co_await callLinked("POST", versions, version);
    PushResult result{
        .manifestSha256 = upload->manifestSha256, .uploadedCount = uploadedCount, .partCount = int(parts.size())};
    // A double holds whole numbers exactly up to 2^53, far beyond a count of versions.
    result.seq = qint64(JsonRecord(answer).get<double>("seq"));
    co_return result;
}

/// A call about the linked project. One that was deleted and one of another account are the same to the service.
Task<Json> ProjectSyncService::callLinked(QByteArray method, QString path, Json body) {
    try {
        co_return co_await with_.cloud.api().request(method, path, body);
    } catch (const ApiError& error) {
        // Other failures pass unchanged, so their status still reaches the caller.
        if (error.status() != 404) throw;
        throw ApiError(404, accountMessages().theLinkedCloudProjectIsntInThisAccount());
    }
}

/// A few at a time; the first failure is that of all.
Task<int> ProjectSyncService::uploadParts(std::shared_ptr<Upload> upload) {
    const int total = int(upload->missing.size());
    if (total == 0) co_return 0;
    uploadedCount_ = 0;
    uploadTotal_ = total;
    setStatus(accountMessages().uploadingNoneOfTotal(total));
    std::vector<Task<>> workers;
    // The workers are all created before the first is awaited, which lets their uploads overlap.
    for (int i = 0; i < kUploadWorkers; ++i) workers.push_back(uploadWorker(upload));
    std::exception_ptr failure;
    for (Task<>& worker : workers) {
        try {
            co_await worker;
        } catch (...) {
            // The loop goes on after a failure, so no worker is still uploading when this returns.
            // The error kept is the first in the order of the workers, not in time: if the second
            // and the fourth fail, it is the second's.
            if (!failure) failure = std::current_exception();
        }
    }
    if (failure) std::rethrow_exception(failure);
    co_return total;
}

Task<> ProjectSyncService::uploadWorker(std::shared_ptr<Upload> upload) {
    const WeakGuard alive = guard_.watch();
    const ContentStore::Source next = [upload, alive] {
        std::optional<ContentStore::Upload> file;
        // Once the service is gone the source runs dry, which ends the worker.
        if (alive) file = upload->next();
        return file;
    };
    const auto isThere = [this, alive] {
        if (!alive) return;
        ++uploadedCount_;
        setStatus(accountMessages().uploadingDoneOfTotal(uploadedCount_, uploadTotal_));
    };
    try {
        co_await with_.cloud.content().uploadInTurn(next, isThere);
    } catch (...) {
        // Set before the error is passed on, because uploadParts may still be waiting for an
        // earlier worker and would notice it late.
        upload->hasFailed = true;
        throw;
    }
}

// ---- Links ----

Task<QString> ProjectSyncService::createCloudProject(DocumentFileState& files, QString name) {
    // Two guards, because the document can be closed during the call while the service lives on;
    // the reference to it may be used only after the second check.
    const WeakGuard alive = guard_.watch(), isOpen = files.watch();
    const Json wish{{"name", name}, {"description", ""}};
    const QString path = QStringLiteral("/projects");
    const Json answer = co_await with_.cloud.api().post(path, wish);
    if (!alive) throw SignInEndedError();
    const QString id = JsonRecord(answer).get<QString>("id");
    if (!isOpen) {  // nothing would ever be saved to it
        const QString unused = apiPath("/projects/{}", id);
        // Removes the project just created, so that no empty one stays in the account.
        co_await with_.cloud.api().remove(unused);
        throw ApiError(404, accountMessages().theProjectWasClosedBeforeItReached());
    }
    files.cloudProjectId.set(id);
    // The link is part of the document, so setting it counts as a change to be saved.
    files.markModified();
    co_return id;
}

// Changes the document alone: the cloud project and the row in sync_state stay. That row no longer
// matches the link, so isPushed answers false.
void ProjectSyncService::unlinkCloudProject(DocumentFileState& files) {
    if (!files.cloudProjectId.value()) return;
    files.cloudProjectId.set(std::nullopt);
    files.markModified();
}

}  // namespace quillo
