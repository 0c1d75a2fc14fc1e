#pragma once

#include <map>

#include <QSizeF>

#include "app/cloud/documents/open_documents_port.h"
#include "app/cloud/state/qil_cloud_service.h"
#include "app/collab/session/collab_stage_port.h"
#include "app/collab/stage/live_state.h"

namespace quillo {

class BackgroundTaskTracker;
class CoreBindings;
class EngineWorkerService;
class StageScene;

/// Lends what this studio brings to live sessions, and shows what others lent.
class CollabLender final : public CollabStagePort {
public:
    struct Inputs {
        QilCloudService& cloud;
        OpenDocumentsPort& documents;
        StageScene& stage;
        BackgroundTaskTracker& tasks;
        const CoreBindings& core;
        const EngineWorkerService& workers;
    };
    explicit CollabLender(const Inputs& inputs) : with_(inputs) {}

    /// The rig on the stage that follows the tracked face, with the others there as its props; else the one in front.
    /// Throws CollabError when there is none.
    CollabPick pick() const;
    /// Empty without a rig to bring.
    RigFrameSource snapshotProvider() const;

    Task<Lent> lend(QString recipient) override;
    RigFrameSource liveState() override { return snapshotProvider(); }
    Task<qint64> show(QByteArray runtime, QString name) override;
    void remove(qint64 item) override;
    void beginLoops(qint64 item, const std::vector<ClipRequest>& started) override;
    void drive(qint64 item, const LiveDriveRequest& request) override;

private:
    RigFrameSource liveStateOf(const CollabPick& pick) const;
    Task<QString> lendOne(EditorSession* session, WeakGuard alive, QString recipient);

    struct ShownModel {
        qint64 item = 0;
        QSizeF size{};  // of its document
        int place = 0;  // from the back, when it left
    };
    int placeOf(qint64 item) const;

    const Inputs with_;
    std::map<QString, ShownModel> shown_;  // the last of each name, which tells whose it is
    LifetimeGuard guard_;
};

}  // namespace quillo
