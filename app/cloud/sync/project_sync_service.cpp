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

/// "Save 2025-03-01 09:05"
QString versionLabelNow() {
    const QDateTime now = QDateTime::currentDateTime();
    const auto part = [&](const char* format) { return now.toString(QLatin1String(format)); };
    return documentMessages().saveYearMonthDayHourMinute(now.date().year(), part("MM"), part("dd"), part("HH"), part("mm"));
}

}  // namespace

// ---- Which saves are pushed ----

void ProjectSyncService::requestPush(const DocumentFileState& files, const QString& path, bool isManual) {
    const QString cloudProjectId = files.cloudProjectId.value().value_or(QString());
    if (cloudProjectId.isEmpty() || !with_.cloud.account().isSignedIn()) return;
    const bool isArmed = isManual && armed_.erase(cloudProjectId) > 0;
    if (!isArmed && !with_.preferences.read(isManual ? preferences::kPushSaves : preferences::kPushAutosaves)) return;

    const PushRequest request{.path = path, .cloudProjectId = cloudProjectId, .projectId = files.projectId, .isManual = isManual};
    if (running_.contains(cloudProjectId)) waiting_[cloudProjectId] = request;
    else startPush(request);
}

void ProjectSyncService::armPushOnSave(const QString& cloudProjectId) {
    armed_.insert(cloudProjectId);
    outcomes_[cloudProjectId] = std::nullopt;
}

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
        const QFuture<void> push = running_.begin()->second->future();
        co_await push;
    }
}

void ProjectSyncService::startPush(const PushRequest& request) {
    const auto done = std::make_shared<QPromise<void>>();
    done->start();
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
    PushOutcome outcome;
    bool isSuperseded = false;
    try {
        outcome.result = co_await pushVersion(request);
    } catch (...) {
        if (!alive) co_return;
        // An autosave goes when the artist saves, which is pushed in its place.
        isSuperseded = !request.isManual && !QFile::exists(request.path);
        outcome.error = cloudErrorText();
        logCurrentError("ProjectSyncService: push failed");
    }
    if (!alive) co_return;
    if (outcome.result) remember(request, *outcome.result);
    if (!isSuperseded) lastError_ = outcome.error;
    if (const auto kept = outcomes_.find(request.cloudProjectId); kept != outcomes_.end() && request.isManual) kept->second = outcome;

    const std::shared_ptr<QPromise<void>> done = running_[request.cloudProjectId];
    running_.erase(request.cloudProjectId);
    if (auto next = waiting_.extract(request.cloudProjectId)) startPush(next.mapped());
    status_.clear();
    uploadTotal_ = 0;
    done->finish();
    notifyListeners();
}

void ProjectSyncService::remember(const PushRequest& request, const PushResult& result) {
    lastResult_ = result;
    lastPushedAt_ = QDateTime::currentDateTime();
    runGuarded("ProjectSyncService: sync state not written", [&] {
        with_.database.execute(
            "insert into sync_state(project_id, cloud_project_id, last_seq, last_manifest_sha, last_pushed_at) values(?, ?, ?, ?, ?) "
            "on conflict(project_id) do update set cloud_project_id = excluded.cloud_project_id, last_seq = excluded.last_seq, "
            "last_manifest_sha = excluded.last_manifest_sha, last_pushed_at = excluded.last_pushed_at",
            {request.projectId, request.cloudProjectId, result.seq, result.manifestSha256, lastPushedAt_.toMSecsSinceEpoch()});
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

// ---- One version ----

/// What one push sends, shared by its workers.
struct ProjectSyncService::Upload {
    SavedBundle bundle;
    QByteArray manifest;
    QString manifestSha256;
    std::vector<QString> missing;  // the next one last
    bool hasFailed = false;
};

Task<PushResult> ProjectSyncService::pushVersion(PushRequest request) {
    const WeakGuard alive = guard_.watch();
    const auto checkAlive = [&alive] {
        if (!alive) throw SignInEndedError();
    };
    setStatus(accountMessages().hashing());
    const auto upload = std::make_shared<Upload>();
    upload->bundle = co_await runInBackground(openSavedBundle, request.path);
    checkAlive();
    const std::vector<BundlePart>& parts = upload->bundle.parts;
    QString kind = QStringLiteral("auto");
    if (request.isManual) kind = QStringLiteral("named");
    upload->manifest = writeVersionManifest(parts, kind, request.projectId);
    upload->manifestSha256 = sha256Hex(upload->manifest);

    setStatus(accountMessages().checkingWhatTheServerHas());
    std::vector<QString> hashes;
    for (const BundlePart& part : parts) hashes.push_back(part.sha256);
    std::vector<QString> asked = hashes;
    asked.insert(asked.begin(), upload->manifestSha256);
    upload->missing = co_await with_.cloud.content().missingHashes(asked);
    checkAlive();
    const int uploadedCount = int(upload->missing.size());
    std::reverse(upload->missing.begin(), upload->missing.end());
    co_await uploadParts(upload);
    checkAlive();

    setStatus(commonMessages().creating());
    Json version{{"manifest_sha256", upload->manifestSha256},
                 {"part_hashes", hashes},
                 {"message", request.isManual ? commonMessages().save() : accountMessages().autosaved()},
                 {"label", request.isManual ? versionLabelNow() : QString()}};
    if (const BundlePart* cover = upload->bundle.part(bundle::kCoverEntry)) version["cover_sha256"] = cover->sha256;
    Json answer;
    try {
        answer = co_await with_.cloud.api().post(apiPath("/projects/{}/snapshots", request.cloudProjectId), version);
    } catch (const ApiError& error) {
        if (error.status() == 404) throw ApiError(404, accountMessages().theLinkedCloudProjectNoLongerExists());
        throw;
    }
    PushResult result{.manifestSha256 = upload->manifestSha256, .uploadedCount = uploadedCount, .partCount = int(parts.size())};
    result.seq = qint64(JsonRecord(answer).get<double>("seq"));
    co_return result;
}

/// A few at a time; the first failure is that of all.
Task<int> ProjectSyncService::uploadParts(std::shared_ptr<Upload> upload) {
    const int total = int(upload->missing.size());
    if (total == 0) co_return 0;
    uploadedCount_ = 0;
    uploadTotal_ = total;
    setStatus(accountMessages().uploadingNoneOfTotal(total));
    std::vector<Task<>> workers;
    for (int i = 0; i < kUploadWorkers; ++i) workers.push_back(uploadWorker(upload));
    std::exception_ptr failure;
    for (Task<>& worker : workers) {
        try {
            co_await worker;
        } catch (...) {
            if (!failure) failure = std::current_exception();
        }
    }
    if (failure) std::rethrow_exception(failure);
    co_return total;
}

Task<> ProjectSyncService::uploadWorker(std::shared_ptr<Upload> upload) {
    const WeakGuard alive = guard_.watch();
    while (!upload->missing.empty() && !upload->hasFailed) {
        const QString name = upload->missing.back();
        upload->missing.pop_back();
        try {
            if (name == upload->manifestSha256) {
                co_await with_.cloud.content().contentUpload(name, upload->manifest, "application/json");
            } else {
                const auto& parts = upload->bundle.parts;
                const auto part = std::find_if(parts.rbegin(), parts.rend(), [&](const BundlePart& other) { return other.sha256 == name; });
                if (part == parts.rend()) continue;
                const auto stream = std::make_shared<ZipEntryStream>(upload->bundle.archive->stream(*upload->bundle.archive->entries().get(part->path)));
                const ContentStore::Reader read = [stream](qint64 size) {
                    return runInBackground([](const std::shared_ptr<ZipEntryStream>& from, qint64 count) { return from->read(count); }, stream, size);
                };
                QByteArray type("application/octet-stream");
                if (part->path.endsWith(QLatin1String(".json"))) type = "application/json";
                co_await with_.cloud.content().contentUpload(name, part->size, read, type);
            }
        } catch (...) {
            upload->hasFailed = true;
            throw;
        }
        if (!alive) co_return;
        ++uploadedCount_;
        setStatus(accountMessages().uploadingDoneOfTotal(uploadedCount_, uploadTotal_));
    }
}

// ---- Links ----

Task<QString> ProjectSyncService::createCloudProject(DocumentFileState& files, QString name) {
    const WeakGuard alive = guard_.watch();
    const Json wish{{"name", name}, {"description", ""}};
    const QString path = QStringLiteral("/projects");
    const Json answer = co_await with_.cloud.api().post(path, wish);
    if (!alive) throw SignInEndedError();
    const QString id = JsonRecord(answer).get<QString>("id");
    files.cloudProjectId.set(id);
    files.markModified();
    co_return id;
}

void ProjectSyncService::unlinkCloudProject(DocumentFileState& files) {
    if (!files.cloudProjectId.value()) return;
    files.cloudProjectId.set(std::nullopt);
    files.markModified();
}

}  // namespace quillo
