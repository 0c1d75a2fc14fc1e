#pragma once

#include "app/cloud/documents/open_documents_port.h"
#include "app/cloud/state/qil_cloud_service.h"

namespace quillo {

class BackgroundTaskTracker;
class DocumentFileState;
class NoticeCentre;
class ProjectSyncService;

/// What travels between the open documents and the cloud. Each function takes its artist all the way: it asks what it
/// must know, shows what is going on and tells by a notice that it is done. What went wrong comes back as a text for
/// the page or dialog that began it; an empty one means done, or given up.
class CloudTransfers {
public:
    struct Inputs {
        QilCloudService& cloud;
        ProjectSyncService& sync;
        OpenDocumentsPort& documents;
        BackgroundTaskTracker& tasks;
        NoticeCentre& notices;
    };
    explicit CloudTransfers(const Inputs& inputs) : with_(inputs) {}

    /// Tells by a notice what went wrong, for pages that nobody looks at any more; also after the end of this.
    std::function<void(const QString& text)> failureTeller();

    // ---- Projects ----

    /// The command of the menu: signs in, asks what to save, and makes the saved document a new version. Its failures
    /// are notices.
    Task<> saveToCloud();
    /// The same from the page of the open project, without questions.
    Task<QString> pushOpenProject();
    /// One of the two is under way.
    bool isSaving() const { return saves_ > 0; }
    Task<> finishSaves();
    /// Brings a version into a file that the artist chooses, the latest one unless `seq` says otherwise.
    Task<QString> openCloudVersion(ProjectOut project, std::optional<qint64> seq = {}, bool opensAfterwards = true);
    /// Open documents that were linked to it no longer are.
    Task<QString> deleteCloudProject(QString id);

    // ---- Runtime models ----

    struct Message {
        QString title{};
        QString text{};
    };
    Task<QString> sendOpenRuntime(QString recipientHandle, Message message);
    /// One where the artist wants it, several into a folder. Nothing that is there is replaced unasked.
    Task<QString> saveDeliveredRuntimes(std::vector<DeliveryOut> deliveries);

    // ---- Mocap ----

    Task<QString> uploadOpenMocap();
    Task<QString> importMocapSet(MocapSetOut set, QString shareToken = {});

    // ---- Groups ----

    struct GroupFileChoice {
        QString kind{};  // "runtime" or "mocap"
        QString title{};
        QString defaultAccess{};
    };
    Task<QString> addToGroup(GroupOut group, GroupFileChoice choice);
    /// Puts mocap into the open project; saves any other file where the artist wants it.
    Task<QString> openGroupFile(QString groupId, GroupFileOut file);

private:
    Task<QString> pushLinked(EditorSession& session, BundleSaveOptions options);
    Task<QString> linkToCloud(EditorSession& session);
    Task<QString> saveRuntimeFile(QString title, std::function<Task<std::optional<QByteArray>>()> download);
    bool isOpenHere(const QString& projectId) const;
    QString lastErrorOr(const QString& text) const;
    void tell(const QString& key, const QString& text, bool isWarning = false);
    void tellSaved(const QString& path);

    const Inputs with_;
    int saves_ = 0;  // on their way to the cloud
    LifetimeGuard guard_;
};

/// The name of a project file without its folder and ending; "Untitled" for an empty path.
QString projectTitleFromPath(const QString& path);
/// What an open document is called: after its project file, or after its artwork while it has none.
QString projectTitle(const DocumentFileState& files);

/// A title as a file name, without what file systems don't take; the ending follows.
QString fileNameFromTitle(const QString& title);

}  // namespace quillo
