#pragma once

#include <map>
#include <set>

#include "app/cloud/state/qil_cloud_service.h"
#include "app/cloud/sync/version_manifest.h"

template <class T>
class QPromise;

namespace quillo {

class AppDatabase;
class DocumentFileState;
class PreferencesStore;

/// A saved project that is to become a version in the cloud.
struct PushRequest {
    QString path{};         // of the project file or an autosave
    QString projectPath{};  // of the project file
    QString cloudProjectId{};
    QString projectId{};
    bool isManual = false;  // the artist saved, not the studio by itself
};

struct PushResult {
    qint64 seq = 0;
    QString manifestSha256{};
    int uploadedCount = 0;
    int partCount = 0;
};

/// How the latest push of one project ended.
struct PushOutcome {
    std::optional<PushResult> result{};
    QString error{};
};

/// What the studio remembers of the latest push of a project.
struct SyncState {
    QString cloudProjectId{};
    qint64 lastSeq = 0;
    QString lastManifestSha256{};
    QDateTime lastPushedAt{};
};

/// Keeps versions of local projects in the cloud, each with all its pictures. Pushes of one project follow each other;
/// of those that were asked for meanwhile the newest save runs, and the newest autosave since. A failed one is tried
/// again with the next save. Listeners hear of each step.
class ProjectSyncService : public ChangeNotifier {
public:
    struct Inputs {
        QilCloudService& cloud;
        AppDatabase& database;
        const PreferencesStore& preferences;
    };
    explicit ProjectSyncService(const Inputs& inputs) : with_(inputs) {}

    // ---- Pushing ----

    /// After each save and autosave. Pushes a linked project as far as the preferences want it.
    void requestPush(const DocumentFileState& files, const QString& path, bool isManual);
    /// The next save by the artist is pushed whatever the preferences say, and its outcome is kept for takeOutcome().
    void armPushOnSave(const QString& cloudProjectId);
    /// None when the project wasn't pushed since it was armed.
    std::optional<PushOutcome> takeOutcome(const QString& cloudProjectId);
    /// Done when no push is under way.
    Task<> waitIdle();

    bool isPushing() const { return !running_.empty(); }
    /// How much of what is being sent is there, from 0 to 1.
    double progress() const { return uploadTotal_ == 0 ? 0 : double(uploadedCount_) / uploadTotal_; }
    /// What is being done; empty when nothing is.
    const QString& status() const { return status_; }
    void setStatus(const QString& text);

    /// Of the latest push, whichever project it was; the error is empty after one that went well.
    const QString& lastError() const { return lastError_; }
    /// The same, when it was the document's own and under the present sign-in: another account may have the project.
    QString errorOf(const DocumentFileState& files) const;
    const std::optional<PushResult>& lastResult() const { return lastResult_; }
    const QDateTime& lastPushedAt() const { return lastPushedAt_; }
    /// None for a project that was never pushed from here.
    std::optional<SyncState> syncStateOf(const QString& projectId) const;
    /// Whether the file of a document is what was pushed last, and is still there. None while that is being found out; listeners hear of
    /// it.
    std::optional<bool> isPushed(const DocumentFileState& files);

    // ---- Projects in the cloud ----

    /// Makes a project there and links the document to it; the next save writes the link down. Throws, also when the
    /// document was closed meanwhile: no project is left behind then.
    Task<QString> createCloudProject(DocumentFileState& files, QString name);
    static void unlinkCloudProject(DocumentFileState& files);

    /// Writes a version into a project file and gives the number of its entries. Throws, and leaves the file that was
    /// there, when something is missing or damaged. The newest version counts as pushed, at the time that is given for
    /// it.
    Task<int> restoreToFile(QString cloudProjectId, QString targetPath, qint64 seq,
                            std::optional<QDateTime> newestSince = {});

private:
    struct Upload;
    struct VersionParts {
        VersionManifest manifest{};
        DownloadTicket ticket{};
        LayerPictures pictures{};
    };

    void startPush(const PushRequest& request);
    Task<> push(PushRequest request);
    Task<PushResult> pushVersion(PushRequest request);
    Task<Json> callLinked(QByteArray method, QString path, Json body = {});
    Task<int> uploadParts(std::shared_ptr<Upload> upload);
    Task<> uploadWorker(std::shared_ptr<Upload> upload);
    void remember(const QString& projectId, const SyncState& state);
    Task<> readProjectFile(QString path, QString projectId, std::optional<FileStamp> stamp);

    Task<VersionManifest> restoreVersion(QString cloudProjectId, QString targetPath, qint64 seq);
    Task<DownloadTicket> requestDownload(QString cloudProjectId, qint64 seq, std::vector<QString> hashes);
    Task<VersionManifest> downloadManifest(QString cloudProjectId, qint64 seq);
    Task<LayerPictures> downloadPictures(VersionManifest manifest, DownloadTicket ticket);
    Task<VersionParts> texturesFromEarlierVersion(QString cloudProjectId, qint64 seq);

    const Inputs with_;
    std::map<QString, std::shared_ptr<QPromise<void>>> running_;  // by cloud project, as the next
    std::map<QString, std::vector<PushRequest>> waiting_;  // a save, an autosave or both
    std::set<QString> armed_;
    std::map<QString, std::optional<PushOutcome>> outcomes_;  // of those that were armed
    std::map<QString, KnownFile> known_;                      // project files, by path
    std::set<QString> reading_;                               // those of which isPushed() wants to know more
    QString status_;
    int uploadedCount_ = 0;
    int uploadTotal_ = 0;
    QString lastProjectId_;  // in the cloud
    int lastSignIn_ = 0;
    QString lastError_;
    std::optional<PushResult> lastResult_;
    QDateTime lastPushedAt_;
    LifetimeGuard guard_;
};

}  // namespace quillo
