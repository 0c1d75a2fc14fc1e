/*
 * Uploads the picked rigs as runtime models for a recipient, and puts models received from others
 * on the stage, where incoming requests drive them. To lend, pick chooses the sessions and lend
 * takes them one by one through lendOne, which leaves a LentTraining in each session for the frame
 * source to read later. To show, the item id that show returns is what drive, beginLoops and
 * remove work with. A record per name in shown_ outlives the item, so a model that returns gets
 * back its old state and place.
 */
#include "app/collab/stage/collab_lender.h"

#include <algorithm>

#include "app/base/guarded.h"
#include "app/collab/messages/rig_frame.h"
#include "app/document/model/document_state.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/file_names.h"
#include "app/engine/bindings/engine_values.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/live/live_rig.h"
#include "app/engine/session/live_drive_request.h"
#include "app/engine/session/live_model_session.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/collab_messages.h"
#include "app/l10n/common_messages.h"
#include "app/notices/background_task_tracker.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/rig/training/merge_regions.h"
#include "app/stage/scene/stage_scene.h"

namespace quillo {

namespace {

struct LoadedRuntime {
    CoreModelPtr model;
    QString error;  // why there is none
};

// Runs on a worker, through show. The engine's error text is read in the same call as the load,
// and the deleter unloads the model even if show throws before using it.
LoadedRuntime loadRuntime(const EngineBindings& engine, const QByteArray& file) {
    const auto* const bytes = reinterpret_cast<const std::uint8_t*>(file.constData());
    CoreModelPtr model(engine.Core_LoadLiveModel(bytes, std::uint64_t(file.size()), nullptr, nullptr),
                       {engine.Core_Unload.pointer()});
    const QString error = model ? QString() : engineText(engine.Core_LastError(nullptr));
    return {std::move(model), error};
}

bool isLive(EditorSession& session) { return session.context().part<LiveRig>().model() != nullptr; }

// False for an id that the catalogue lacks, so an unknown clip is treated like one that plays
// once.
bool loopsIn(const LiveModelSession& model, const ClipRequest& clip) {
    const auto& clips = model.catalogue().clips;
    const auto found = std::ranges::find(clips, clip.clipId, &ModelCatalogue::Clip::id);
    return found != clips.end() && found->loops;
}

QString nameOf(EditorSession& session) {
    const auto& files = session.context().document.part<DocumentFileState>();
    const QString path = files.path().isEmpty() ? files.artworkPath : files.path();
    return path.isEmpty() ? commonMessages().untitled() : displayNameOf(path);
}

}  // namespace

// ---- What this studio brings ----

CollabPick CollabLender::pick() const {
    CollabPick pick;
    for (const auto& item : with_.stage.items()) {
        auto* const rig = dynamic_cast<StageSceneItem*>(item.get());
        if (!rig || !rig->isOpen() || !isLive(rig->session())) continue;
        // The first rig with mocap is the main one and later ones join the props: if A has none
        // but B and C do, main is B and the props are A and C.
        if (rig->mocap && !pick.main) pick.main = &rig->session();
        else pick.props.push_back(&rig->session());
    }
    // Without a mocap rig, the props gathered so far are dropped and the front document goes
    // alone.
    if (!pick.main) {
        pick.props.clear();
        EditorSession* const front = with_.documents.front();
        if (!front || !isLive(*front)) throw CollabError(collabMessages().openTheProjectYouWantToBringFirst());
        pick.main = front;
    }
    return pick;
}

RigFrameSource CollabLender::liveStateOf(const CollabPick& pick) const {
    // Qualified, because the member of the same name hides the free function. The lambdas hold
    // this, so the source must not be called after the lender is gone.
    return quillo::liveStateOf(
        pick, [this] { return with_.stage.trackedFace(); }, [this] { return with_.documents.front() != nullptr; });
}

RigFrameSource CollabLender::snapshotProvider() const {
    try {
        return liveStateOf(pick());
    } catch (const CollabError&) {
        return {};
    }
}

Task<CollabStagePort::Lent> CollabLender::lend(QString recipient) {
    const CollabPick picked = pick();
    Lent lent{.frames = liveStateOf(picked)};
    // Watches are taken for the whole pick before the first co_await, since a prop's session can
    // close while the rigs ahead of it upload.
    std::vector<std::pair<EditorSession*, WeakGuard>> rigs{{picked.main, picked.main->watch()}};
    for (EditorSession* prop : picked.props) rigs.emplace_back(prop, prop->watch());
    for (const auto& [session, alive] : rigs) {
        const QString delivery = co_await lendOne(session, alive, recipient);
        // The main rig goes first, so its id becomes delivery and the next ones follow in the
        // order of the pick. A throw from lendOne ends the loop.
        if (lent.delivery.isEmpty()) lent.delivery = delivery;
        else lent.props.push_back(delivery);
    }
    co_return std::move(lent);
}

Task<QString> CollabLender::lendOne(EditorSession* session, WeakGuard alive, QString recipient) {
    if (!alive) throw CollabError(collabMessages().openTheProjectYouWantToBringFirst());
    const QString name = nameOf(*session);
    // Made while the session is known to be alive, so that the error can still name it after a
    // co_await.
    const CollabError failure(collabMessages().couldNotLendName(name));
    QilCloudService::Delivery delivery{.recipientHandle = recipient, .title = name, .kind = QStringLiteral("collab")};
    LentTraining lent(session->context());
    // Merges the kernel's regions down to what a frame can carry with that many keyframes, and
    // keeps the result so that live frames can be cut to the same regions.
    const auto fitIntoFrames = [&lent](TrainedKernel& kernel) {
        lent.regions = mergeRegions(kernel, mostRegionsInFrame(kernel.keyframes.size()));
    };
    {
        const BusyTask busy(with_.tasks, accountMessages().buildingRuntime());
        // The uploaded file must match the fit noted in lent. If the fit goes from A to B during
        // the build, the comparison fails and the next pass notes B, clears A's regions and builds
        // again.
        do {
            lent.kernel = session->context().part<KernelTrainer>().fit();
            lent.regions.clear();
            delivery.runtime = co_await with_.documents.buildRuntime(*session, fitIntoFrames);
            // Has to come before the loop condition, which reads the session.
            if (!alive) throw failure;
        } while (session->context().part<KernelTrainer>().fit() != lent.kernel);  // a training ended meanwhile
        delivery.cover = co_await with_.documents.renderCover(*session);
    }
    const BusyTask busy(with_.tasks, commonMessages().uploading());
    const auto sent = co_await with_.cloud.sendDelivery(delivery);
    // Stored only after a successful upload, so a failed one leaves the training noted earlier as
    // it was.
    if (sent && alive) session->context().part<LentTraining>() = std::move(lent);
    if (sent) co_return QString(sent->id);
    const QString reason = with_.cloud.lastError();
    throw reason.isEmpty() ? failure : CollabError(reason);
}

// ---- What others lent ----

Task<qint64> CollabLender::show(QByteArray runtime, QString name) {
    const WeakGuard alive = guard_.watch();
    LoadedRuntime loaded = co_await with_.workers.runWithEngineInWorker(loadRuntime, std::move(runtime));
    // The lender may have been destroyed during the load, so no member may be used before this
    // check.
    if (!alive) throw CollabError(QString());
    if (!loaded.model) throw CollabError(loaded.error);
    with_.stage.addCurrentDocument();
    auto item =
        std::make_unique<StageRuntimeItem>(std::make_unique<LiveModelSession>(with_.core, std::move(loaded.model)));
    ShownModel& shown = shown_[name];
    const StageItemState* const before = with_.stage.lastStateOf({.model = shown.item});
    // The old state is reused only for a document of the same size; another size is fitted anew.
    const bool isBack = before && shown.size == item->documentSize();
    if (isBack) {
        item->setState(*before);
    } else {
        const FittedContent fitted = with_.stage.placeFor(item->documentSize());
        item->name = name;
        item->position = fitted.offset;
        item->scale = fitted.scale;
    }
    shown.item = item->id();
    shown.size = item->documentSize();
    with_.stage.addItem(std::move(item), true);
    // Shifts by the old index minus the one just given: from index 1 back to place 0 is a move of
    // -1. The item must already be on the stage for placeOf to find it.
    if (isBack) with_.stage.moveItem(shown.item, shown.place - placeOf(shown.item));
    co_return shown.item;
}

void CollabLender::remove(qint64 item) {
    // The index has to be noted before endModel takes the item away.
    for (auto& [name, shown] : shown_)
        if (shown.item == item) shown.place = placeOf(item);
    with_.stage.endModel(item);
}

// An id that is not on the stage gives the number of items.
int CollabLender::placeOf(qint64 item) const {
    const auto& items = with_.stage.items();
    return int(std::ranges::find(items, item, [](const auto& each) { return each->id(); }) - items.begin());
}

void CollabLender::beginLoops(qint64 item, const std::vector<ClipRequest>& started) {
    const auto* const shown = dynamic_cast<StageRuntimeItem*>(with_.stage.item(item));
    if (!shown) return;
    LiveDriveRequest loops{.clips = started};
    std::erase_if(loops.clips, [&](const ClipRequest& clip) { return !loopsIn(*shown->model(), clip); });
    drive(item, loops);
}

void CollabLender::drive(qint64 item, const LiveDriveRequest& request) {
    auto* const shown = dynamic_cast<StageRuntimeItem*>(with_.stage.item(item));
    if (!shown) return;
    LiveDriveRequest drive = shown->followsFace ? withoutFace(request) : request;
    // Whoever begins to lend tells again what runs, and a loop that is started twice ends.
    const LiveModelSession& model = *shown->model();
    std::erase_if(drive.clips, [&](const ClipRequest& clip) {
        return clip.kind == ClipEventKind::play && loopsIn(model, clip) && model.isPlaying(clip.clipId);
    });
    // Without new kernel weights the last face would stay on the model. An item that follows the
    // face tracked here keeps its own.
    if (!shown->followsFace && !drive.kernelWeights) shown->forgetFace();
    shown->drive(drive);
}

}  // namespace quillo
