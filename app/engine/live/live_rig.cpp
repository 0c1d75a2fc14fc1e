/*
 * Keeps a live model of the document loaded while somebody needs a preview, steps it frame by
 * frame and writes the result back into the document's meshes and cages. Attaching subscribes to
 * the document; a change then asks for a rebuild, marks an upload or just wakes the ticker.
 * Rebuilds are coroutines that check after waiting whether the rig still lives and whether a newer
 * build has overtaken them. A frame uploads edits, drives the parameters, updates the model and
 * applies what was read back, with inUpdate_ set for the last two so that the rig's own writes are
 * not taken for edits.
 */
#include "app/engine/live/live_rig.h"

#include <algorithm>
#include <utility>

#include <QCoroTimer>
#include <QScopedValueRollback>

#include "app/animation/model/physics_model_store.h"
#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/engine/context/frame_timings.h"
#include "app/engine/context/runtime_model_source.h"
#include "app/engine/live/live_drivers.h"
#include "app/engine/live/points.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/engine/session/live_model_session.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/model/live/key_values.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/live/shown_shifts.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/carrying_head.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_keyframe_store.h"

namespace quillo {

namespace {

constexpr std::chrono::milliseconds kIdleDelay{1500};
constexpr std::chrono::milliseconds kRebuildDelay{300};
constexpr std::chrono::milliseconds kRetirement{100};  // several painted frames
constexpr qint64 kRecentMs = 100;
// A frame after a stall moves the model on by no more than this: 2 s without a tick become a step
// of 0.1 s.
constexpr double kLongestStep = 0.1;  // seconds
constexpr qint64 kLongestTurnMs = 8;  // of work that can wait for the next turn of the event loop
constexpr int kQuietFrames = 60;      // after so many frames in which nothing moved, the rig rests until it is woken

}  // namespace

LiveRig::LiveRig(LiveRigSurroundings surroundings)
    : with_(std::move(surroundings)),
      document_(with_.document),
      uploader_(with_.core, with_.engine.bindings(), document_),
      status_(document_, with_.engine, with_.editor),
      drawing_(with_.editor),
      idle_("LiveRig: idle check", kIdleDelay, [this] { releaseFrameRequest(); }),
      endRetired_("LiveRig: old models", kRetirement, [this] { retired_.clear(); }),
      rebuildLater_("LiveRig: rebuild", kRebuildDelay,
                    [this] {
                        // Builds only if a change came during the delay; the one that started the
                        // delay was built by scheduleRebuild itself.
                        if (std::exchange(building_.isOwed, false)) spawn(bringUpToDate(), "LiveRig: rebuild");
                    }),
      ticker_(guarded("LiveRig: frame", [this](std::chrono::microseconds elapsed) { tick(elapsed); })) {}

LiveRig::~LiveRig() { dispose(); }

// ---- Who needs the preview ----

void LiveRig::requestFrame() {
    if (disposed_) return;
    idle_.request();
    wake();
    // However often frames are requested, they count as one attachment, which idle_ gives back.
    if (std::exchange(frameRequested_, true)) return;
    attach();
}

void LiveRig::releaseFrameRequest() {
    if (!std::exchange(frameRequested_, false)) return;
    detach();
    notifyListeners();
}

void LiveRig::attach() {
    if (disposed_ || ++attachCount_ > 1) return;
    followDocument();
    if (with_.budget) with_.budget->add(*this);
    if (model_) {
        // Nobody listened to the bases while the rig was detached. The raised count makes
        // rebuildModel load again even if the structure hash is the same.
        if (with_.bases.revision().value() != building_.basisRevisionAtRelease) ++building_.forcesAsked;
        uploader_.markDirty();
        wake();
    }
    // Asked for even when a model was kept: rebuildModel keeps that one if nothing has changed.
    scheduleRebuild();
    notifyListeners();
}

void LiveRig::detach() {
    // Whoever lets go after dispose finds the count at zero and changes nothing.
    if (attachCount_ == 0 || --attachCount_ > 0) return;
    listeners_.clear();
    // A build that is still under way finds itself overtaken and gives up.
    ++building_.generation;
    rebuildLater_.cancel();
    building_.isOwed = false;
    ticker_.stop();
    if (with_.budget) {
        building_.basisRevisionAtRelease = with_.bases.revision().value();
        // Adding the rig again puts it last in the budget's order. Without a budget nothing would
        // ever unload the model, so it goes at once.
        with_.budget->add(*this);
    } else {
        dropModel();
    }
    notifyListeners();
}

// Sorts the changes by what they cost: a rebuild where the structure may differ, an upload where
// values do, and a mere frame for key values, which driveParameters compares by itself.
void LiveRig::followDocument() {
    const auto rebuild = [this] { scheduleRebuild(); };
    const auto upload = [this] {
        // Writes of the rig's own frame arrive here as well; taken for edits, they would be
        // uploaded again and keep the rig awake.
        if (inUpdate_) return;
        uploader_.markDirty();
        wake();
    };
    const auto both = [=] {
        upload();
        rebuild();
    };
    listeners_.listen(with_.commands, both);
    listeners_.listen(document_.part<EyeKeyframeStore>(), both);
    listeners_.listen(document_.part<KeyPackageList>(), rebuild);
    listeners_.listen(document_.part<KeyValues>(), [this] { wake(); });
    // Forced, because a model with the same structure hash would otherwise be kept without the new
    // basis.
    listeners_.listen(with_.bases.revision(), [this] { forceRebuild(); });
    listeners_.listen(document_.part<PhysicsModelStore>(), [this] {
        uploader_.markPhysicsDirty();
        wake();
    });
    listeners_.listen(document_.part<MeshStore>(), upload);
    listeners_.listen(document_.part<PoseKeyframeStore>(), upload);
    listeners_.listen(document_.layers, [this, upload] {
        upload();
        onLayersChange();
    });
    listeners_.listen(document_.layers.looks().revision(), upload);
    listeners_.listen(document_.part<PoseDirectionState>().revision(), upload);
    listeners_.listen(document_.part<EyeQueries>(), upload);
    listeners_.listen(document_.part<PoseLayerRegistry>(), upload);
    listeners_.listen(document_.part<ShownShifts>(), upload);
    listeners_.listen(document_.part<CanvasGesture>().active, upload);
    listeners_.listen(document_.part<CanvasGesture>().openLayer, upload);
    for (const ChangeNotifier* source : with_.modelSources) listeners_.listen(*source, rebuild);
    for (const ChangeNotifier* source : with_.inputSources) listeners_.listen(*source, upload);
    listeners_.listen(document_.part<PlayingClips>().requested,
                      [this](const ClipRequest& request) { forwardLiveDrive({.clips = {request}}); });
}

void LiveRig::onLayersChange() {
    if (model_) status_.notifyListeners();
    // askedDocument is set when a build starts, so a revision that is being built already is not
    // forced once more.
    if (document_.layers.documentRevision() != building_.askedDocument) forceRebuild();
}

// Starts over but keeps attachments and subscriptions. The generation goes up first, so that a
// build under way cannot install its model after the drop.
void LiveRig::reset() {
    ++building_.generation;
    dropModel();
    shownCages_.clear();
    physicsReadLayers_.clear();
    mirrored_ = {};
    logOnce({});
    scheduleRebuild();
}

void LiveRig::dispose() {
    if (std::exchange(disposed_, true)) return;
    // Coroutines that wait and holds that are still out look at this guard before they touch the
    // rig.
    guard_.renew();
    listeners_.clear();
    if (with_.budget) with_.budget->remove(*this);
    attachCount_ = 0;
    frameRequested_ = false;
    idle_.cancel();
    rebuildLater_.cancel();
    ticker_.stop();
    dropModel();
    // Has to follow dropModel, which has just put the model among the retired and started this
    // timer.
    endRetired_.cancel();
    retired_.clear();
}

// ---- Rebuilding ----

void LiveRig::forceRebuild() {
    // A count and not a flag, so that a demand made during a load is not lost: if 3 was read
    // before the load and a fourth comes meanwhile, forcesDone becomes 3 and the next build loads
    // again.
    ++building_.forcesAsked;
    scheduleRebuild();
}

// The first change of a burst is built at once, the rest of it together when the burst is over.
void LiveRig::scheduleRebuild() {
    if (!isAttached() || disposed_) return;
    // Has to be read before request, which makes it true. Changes at 0, 100 and 200 ms give two
    // builds: one at 0, and one for the other two when the delay ends.
    building_.isOwed = rebuildLater_.pending();
    rebuildLater_.request();
    if (!building_.isOwed) spawn(bringUpToDate(), "LiveRig: rebuild");
}

Task<> LiveRig::bringUpToDate() {
    const WeakGuard alive = guard_.watch();
    // Of several requests that wait for bases, the newest alone goes on to build.
    const int request = ++building_.requests;
    // Taken before any waiting. With no model yet, the bases are awaited, the load is forced and
    // the time until ready is logged.
    const bool isFirst = !model_;
    QElapsedTimer watch;
    watch.start();
    // Layers that are bent would stand straight until their new bases are there; so would those that come back with undo
    // while a tracked face moves them.
    const bool isBent = std::ranges::any_of(layersWithCage(), [this](int layer) {
        return (trackedFace_ || with_.bases.generationOf(layer) != 0) && !with_.bases.isCurrent(layer);
    });
    if (isFirst || isBent) {
        co_await ensureBases();
        if (!alive || request != building_.requests) co_return;
    } else {
        spawn(ensureBases(), "LiveRig: bases");  // each that has to be made asks for another model
    }
    const bool isReady = co_await rebuildModel(isFirst);
    if (!alive || !isFirst || !isReady) co_return;
    lastReadyMs_ = double(watch.nsecsElapsed()) / 1e6;
    logLine("LiveRig", QStringLiteral("model ready in %1 ms").arg(qRound64(*lastReadyMs_)));
}

std::vector<int> LiveRig::layersWithCage() const {
    std::vector<int> layers;
    for (const Cage* cage : document_.part<MeshStore>().cagesByLayer()) layers.push_back(cage->layerId());
    return layers;
}

// Asks for all bases before it awaits the first answer, so that a slow one does not hold back the
// rest.
Task<> LiveRig::ensureBases() {
    const WeakGuard alive = guard_.watch();
    const std::vector<int> layers = layersWithCage();
    std::vector<Task<bool>> answers;
    QElapsedTimer turn;
    turn.start();
    for (const int layer : layers) {
        answers.push_back(with_.bases.ensureBasis(layer));
        if (turn.elapsed() < kLongestTurnMs) continue;
        // Asking can take long by itself; after 8 ms the event loop gets a turn.
        co_await QCoro::sleepFor(std::chrono::milliseconds(0));
        if (!alive) co_return;
        turn.start();
    }
    // Nothing of the rig is touched from here on, so alive need not be checked between the
    // answers. Each has its own try, so that one failure does not end the waiting for the others.
    for (Task<bool>& answer : answers) {
        try {
            co_await answer;
        } catch (...) {
            logCurrentError("LiveRig: basis");  // the layer is shown undeformed
        }
    }
}

// Returns whether a model built for the current state is in place, be it a new one or the one that
// was kept. Calling it overtakes a build that is under way, which then returns false.
Task<bool> LiveRig::rebuildModel(bool force) {
    if (!isAttached() || disposed_) co_return false;
    const WeakGuard alive = guard_.watch();
    const int generation = ++building_.generation, requests = building_.requests;
    const int document = building_.askedDocument = document_.layers.documentRevision();
    building_.forcesAsked += force;
    QString error;
    try {
        const std::optional<RuntimeModelBytes> made = co_await with_.models.buildLive();
        if (!alive || !isCurrent(generation) || !made) co_return false;
        const int forces = building_.forcesAsked;
        // Keeping the model spares a load and leaves its motion undisturbed. The inputs are still
        // passed on, since they come with this build and not with the loaded model.
        if (model_ && forces == building_.forcesDone && made->structureHash == building_.hash && document == building_.document) {
            uploader_.knowEyes(made->inputs);
            followTraining(made->inputs.training);
            wake();
            logOnce({});
            co_return true;
        }

        std::vector<int> layers = layersWithCage();
        // A layer without a current basis is left out of the load; when its basis arrives, the
        // change of the bases' revision forces another build.
        std::erase_if(layers, [&](int layer) { return !with_.bases.isCurrent(layer); });
        CoreModelPtr loaded = co_await loadLiveModel(with_.engine, with_.workers, made->bytes, std::move(layers));
        if (!alive || !isCurrent(generation) || !loaded) co_return false;
        // A performer's face would rest in a model of another training, and the next model is on its way.
        const int performed = trackedFace_ ? trackedFace_->training : 0, trained = made->inputs.training;
        // Another build is coming if the delay owes one or a request was made since this one
        // began. With a face of training 7, a model of training 8 is then discarded and the old
        // one stays; if no build is coming, or either number is 0, the new model is taken.
        const bool isNextOnItsWay = building_.isOwed || building_.requests != requests;
        if (model_ && isNextOnItsWay && performed != 0 && trained != 0 && performed != trained) co_return false;
        auto session =
            std::make_unique<LiveModelSession>(with_.core, std::move(loaded), with_.editor, document_.layers);
        logOnce({});
        // Noted only now that the session exists: after a failed or overtaken load the old marks
        // stand, and the next build does not take its work for done.
        building_.forcesDone = forces;
        building_.hash = made->structureHash;
        building_.document = document;
        switchModel(std::move(session), made->inputs);
        co_return true;
    } catch (...) {
        error = currentErrorText();
    }
    // The error of an overtaken build says nothing about the present state and is dropped.
    if (alive && isCurrent(generation)) logOnce(error);
    co_return false;
}

// Loads a model of its own beside model_ and takes no generation, so it does not overtake a
// rebuild. The result is null if the rig is gone, the document revision changes while it waits, or
// nothing could be built or loaded.
Task<std::unique_ptr<LiveModelSession>> LiveRig::openThumbnailSession() {
    const WeakGuard alive = guard_.watch();
    const int document = document_.layers.documentRevision();
    const auto isCurrent = [&] { return alive && document_.layers.documentRevision() == document; };
    co_await ensureBases();
    std::unique_ptr<LiveModelSession> session;
    if (!isCurrent()) co_return session;
    std::optional<RuntimeModelBytes> made = co_await with_.models.buildLive();
    if (!isCurrent() || !made) co_return session;
    std::vector<int> layers = layersWithCage();
    std::erase_if(layers, [&](int layer) { return !with_.bases.isCurrent(layer); });
    CoreModelPtr loaded = co_await loadLiveModel(with_.engine, with_.workers, made->bytes, std::move(layers));
    if (!isCurrent() || !loaded) co_return session;

    // The light on the editor's layers follows the preview alone.
    std::vector<std::pair<LayerNode*, LiveOrientation>> turned;
    forEachLayer(document_.layers.document()->rootLayers,
                 [&](LayerNode& layer) { turned.push_back({&layer, layer.liveOrientation}); });
    session = std::make_unique<LiveModelSession>(with_.core, std::move(loaded), with_.editor, document_.layers);
    session->turnsEditorLayers = false;
    for (const auto& [layer, orientation] : turned) layer->liveOrientation = orientation;
    co_return session;
}

// Swaps the models without a visible jump: the old one ends its update, its state is carried over,
// a first frame of zero seconds is applied, and only then do status_ and the listeners learn of
// the new model.
void LiveRig::switchModel(std::unique_ptr<LiveModelSession> session, const LiveModelInputs& inputs) {
    auto old = std::exchange(model_, std::move(session));
    model_->readsUndrawnLayers = true;
    model_->setCageDeltaLayers(shownCages_);
    model_->afterReadBack = [this] { mirrorLiveState(*model_); };
    // The new model has been sent no key values; with nothing remembered, driveParameters sends
    // them all.
    sentToPackages_ = {};
    mirrored_.vertexLayers.clear();
    // An update begun by the last frame may still be under way, and the carry-over below reads
    // this model.
    if (old) old->finishUpdate(false);
    uploader_.reset(inputs);
    seenReadBack_ = model_->readBackVersion();
    isNewModel_ = true;
    if (old) {
        uploader_.sendPhysicsTo(model_->model());  // first, or nodes that were dragged meanwhile would be moved on again
        with_.engine.bindings().Live_CarryOver(model_->model(), old->model());
        retire(std::move(old));
    } else {
        // There is no old model to take clips over from, so those that the document reports as
        // running are started anew.
        playRunningClips();
    }
    followTraining(inputs.training);

    // Painted from now on, the model has to stand where the last one stood.
    runGuarded("LiveRig: first frame", [this] {
        runUploads(false);
        updateAndApply();
    });
    wake();
    status_.setModel(model_.get());
    // The new model counts against the limit, so a released rig may have to give up its own.
    if (with_.budget) with_.budget->enforce();
    notifyListeners();
}

/// The face that the rig wears may have waited for a model that takes it.
void LiveRig::followTraining(int training) {
    building_.training = training;
    if (trackedFace_ && isForModel(*trackedFace_)) model_->applyDriveRequest({.kernelWeights = trackedFace_});
}

void LiveRig::playRunningClips() {
    const auto& playing = document_.part<PlayingClips>();
    // The callback that lists the clips may be unset.
    if (!playing.running) return;
    LiveDriveRequest drive;
    drive.clips = playing.running();
    if (!drive.clips.empty()) model_->applyDriveRequest(drive);
}

void LiveRig::dropModel() {
    // model_ is null before status_ tells anybody, so listeners do not find a model that is on its
    // way out.
    auto dropped = std::exchange(model_, nullptr);
    if (!dropped) return;
    trackedFace_.reset();
    uploader_.followTrainedFace(false);
    ticker_.stop();
    dropped->finishUpdate(false);
    status_.setModel(nullptr);
    retire(std::move(dropped));
}

// Keeps the session for kRetirement longer instead of destroying it under frames that may still
// paint from it.
void LiveRig::retire(std::unique_ptr<LiveModelSession> session) {
    // The callback dereferences model_, which by now is another session or null.
    session->afterReadBack = nullptr;
    retired_.push_back(std::move(session));
    endRetired_.request();
}

void LiveRig::logOnce(const QString& error) {
    // A repeated error is logged once; the empty text of a success forgets it, so the same error
    // is logged again if it comes back later.
    if (error == lastError_) return;
    lastError_ = error;
    if (!error.isEmpty()) logLine("LiveRig", error);
    notifyListeners();
}

// ---- Frames ----

void LiveRig::wake() {
    // Done even while the ticker runs, so that each change is followed by a full count of quiet
    // frames.
    pace_.quietFrames = 0;
    if (ticker_.running() || !model_ || !isAttached()) return;
    pace_.lastTick = {};
    ticker_.start();
}

// Here only movement, a playing clip or the frame request starts the count anew; being attached is
// not enough. At 60 frames a second, 60 quiet ones are about one second.
void LiveRig::restWhenQuiet(bool hasMoved) {
    if (hasMoved || frameRequested_) {
        pace_.quietFrames = 0;
    } else if (++pace_.quietFrames >= kQuietFrames) {
        // A clip may hold still for long and still go on.
        if (model_->isPlaying()) pace_.quietFrames = 0;
        else ticker_.stop();
    }
}

void LiveRig::tick(std::chrono::microseconds elapsed) {
    // elapsed is a running total, so the step is its difference to the last tick.
    const std::chrono::duration<double> step = elapsed - std::exchange(pace_.lastTick, elapsed);
    pace_.sinceTick.start();
    // Lets pushEditNow update at once one time before the next tick.
    pace_.isSynced = false;
    frame(std::clamp(step.count(), 0.0, kLongestStep));
}

void LiveRig::frame(double dt) {
    if (!model_) return;
    const bool hasChanged = runUploads(false);
    // An edit has to show in this very frame, so its update is finished on the spot; otherwise one
    // is begun, and its result is applied when it has been read back.
    const bool sync = std::exchange(syncPending_, false) || hasChanged;
    const bool isDriven = driveParameters();
    // With 59 quiet frames behind it, this one may be the 60th. It is finished at once, since no
    // later frame would collect its result.
    const bool isLast = pace_.quietFrames + 1 >= kQuietFrames;  // before a rest, in which no frame may be under way

    const QScopedValueRollback updating(inUpdate_, true);
    if (sync || isLast) {
        model_->updateNow(float(dt));
    } else {
        model_->beginUpdate(float(dt));
    }
    applyReadBack();
    const bool nodesMoved = std::exchange(mirrored_.physicsNodesMoved, false);
    const bool layersMoved = model_ && !model_->layersReadBack().empty();
    if (nodesMoved && !layersMoved) status_.notifyListeners();  // nodes that carry nothing yet swing too
    restWhenQuiet(sync || isDriven || layersMoved || nodesMoved);
}

// Shows an edit without waiting for the next tick, but while ticks come regularly only once in
// each; further edits are left to frame through syncPending_.
void LiveRig::pushEditNow() {
    if (!model_ || !runUploads(true)) return;
    wake();
    // After 100 ms without a tick the ticker is taken for stalled, and edits are shown from here.
    const bool tickedRecently = ticker_.running() && pace_.sinceTick.isValid() && pace_.sinceTick.elapsed() < kRecentMs;
    if (tickedRecently && pace_.isSynced) {
        syncPending_ = true;
    } else {
        updateAndApply();
    }
}

void LiveRig::updateAndApply() {
    syncPending_ = false;
    pace_.isSynced = true;
    const QScopedValueRollback updating(inUpdate_, true);
    // A step of zero brings the shapes up to date without time passing for physics or clips.
    model_->updateNow(0);
    applyReadBack();
}

bool LiveRig::runUploads(bool force) {
    QElapsedTimer watch;
    watch.start();
    bool hasSent = uploader_.run(model_->model(), force);
    // The bitwise form does not short-circuit: followRest has to run for every mesh, even when
    // something was sent already.
    for (const auto& [layer, mesh] : document_.meshes.all()) hasSent |= model_->followRest(layer, *mesh);
    with_.timings.record(QStringLiteral("sync"), double(watch.nsecsElapsed()) / 1e6);
    return hasSent;
}

// Sends only what differs from the values last sent to this model, and returns whether there was
// anything.
bool LiveRig::driveParameters() {
    const auto& asked = document_.part<KeyValues>();
    LiveDriveRequest drive;
    for (const KeyPackage& package : document_.part<KeyPackageList>().packages()) {
        // While the keys are released, each value is driven as 0; directions go on as asked.
        const double value = keysReleased_.expired() ? asked.valueOf(package.id) : 0;
        // try_emplace stores the value of a package that is new and leaves a known one alone. With
        // 0.5 sent before, another 0.5 sends nothing, while 0.7 replaces it and is sent.
        if (const auto [sent, isNew] = sentToPackages_.values.try_emplace(package.id, value); isNew || sent->second != value) {
            sent->second = value;
            drive.parameters.set(package.id, value);
        }
        if (!package.useDirection) continue;
        const QPointF direction = asked.directionOf(package.id);
        if (const auto [sent, isNew] = sentToPackages_.directions.try_emplace(package.id, direction);
            isNew || sent->second != direction) {
            sent->second = direction;
            drive.parameterDirections.set(package.id, direction);
        }
    }
    if (drive.parameters.empty() && drive.parameterDirections.empty()) return false;
    model_->applyDriveRequest(drive);
    return true;
}

void LiveRig::forwardLiveDrive(const LiveDriveRequest& drive) {
    // Without a model the whole request is dropped, the face included.
    if (!model_) return;
    // Remembered even if this model cannot take it: followTraining applies it once a model of the
    // right training is there.
    if (drive.kernelWeights) trackedFace_ = drive.kernelWeights;
    if (!drive.kernelWeights || isForModel(*drive.kernelWeights)) {
        model_->applyDriveRequest(drive);
    } else {  // until the next model is there, this one keeps the face that it has
        LiveDriveRequest withoutWeights = drive;
        withoutWeights.kernelWeights.reset();
        model_->applyDriveRequest(withoutWeights);
    }
    if (drive.kernelSample || drive.kernelWeights) uploader_.followTrainedFace(true);
    if (drive.headDirection || drive.gaze) {
        // What follows writes to the document, and those writes must not count as edits.
        const QScopedValueRollback updating(inUpdate_, true);
        mirrorPoseDirections(*model_);
        driveEyes(drive);
    }
    wake();
}

/// The gaze lies on top of what the artist has shaped.
void LiveRig::driveEyes(const LiveDriveRequest& drive) {
    auto& queries = document_.part<EyeQueries>();
    for (const int layer : document_.part<EyeKeyframeStore>().eyeKeyframeLayerIds()) {
        EyeQuery query = queries.shownQueryOf(layer);
        // What the request leaves out stays as it is shown.
        query.head = drive.headDirection.value_or(query.head);
        query.gaze = drive.gaze.value_or(query.gaze);
        if (drive.gaze) queries.perform(layer, query);
        else queries.turnHead(layer, query.head);
        if (!queries.addsGaze(layer)) continue;
        // Only a layer left to its eye keyframes gets the query straight away; for others the next
        // upload has to bring it.
        if (!uploader_.isLeftToEyeKeyframes(layer)) {
            uploader_.markDirty();
            continue;
        }
        query = shownEyesOf(document_, layer);
        // The uploader is told only of a query that the engine took.
        if (with_.engine.bindings().Live_SetEyeQuery(model_->model(), layer, float(query.head.x()),
                                                     float(query.head.y()), float(query.gaze.x()),
                                                     float(query.gaze.y())))
            uploader_.cacheEyes(layer, query);
    }
}

void LiveRig::forgetTrackedFace() {
    trackedFace_.reset();
    uploader_.followTrainedFace(false);
    if (!model_) return;
    with_.core.Core_ClearKernelSample(model_->model());
    wake();
}

// Callers share one hold: the first switches the state on, and it goes off when the last copy is
// released. The rig keeps a weak pointer, so it does not prolong the hold itself. A hold may
// outlive the rig, hence the guard in the deleter.
PreviewHold LiveRig::hold(std::weak_ptr<const void>& present, void (LiveRig::*show)(bool)) {
    if (PreviewHold hold = present.lock()) return hold;
    const PreviewHold hold(this, [show, alive = guard_.watch()](LiveRig* rig) {
        if (alive) (rig->*show)(false);
    });
    // Set before show runs, because the weak pointer is what the rest of the rig asks. When the
    // deleter runs it has already expired, so show(false) finds the normal state.
    present = hold;
    (this->*show)(true);
    return hold;
}

PreviewHold LiveRig::holdAtRest() { return hold(atRest_, &LiveRig::showAtRest); }

PreviewHold LiveRig::lookAhead() { return hold(ahead_, &LiveRig::showAhead); }

PreviewHold LiveRig::releaseKeys() { return hold(keysReleased_, &LiveRig::showWithoutKeys); }

// There is nothing to compute: canvasSource, liveCageDeltas and livePhysicsNodes ask atRest_
// themselves, and listeners just have to read again.
void LiveRig::showAtRest(bool) { status_.notifyListeners(); }

LayerViewSource& LiveRig::canvasSource() { return atRest_.expired() ? status_.source() : drawing_; }

void LiveRig::showNow() {
    if (!model_) return;
    runGuarded("LiveRig: hold", [this] {
        runUploads(true);
        updateAndApply();
    });
    wake();
}

void LiveRig::showAhead(bool ahead) {
    auto& cages = document_.part<MeshStore>();
    // Remembers how the cages in the artist's hand stood, so that the end of the look ahead can
    // put them back.
    if (ahead)
        for (const Cage* cage : cages.cagesByLayer())
            if (uploader_.isInHand(cage->layerId())) inHand_[cage->id()] = cage->controlDeltas();
    // Runs over an empty map on the way in; on the way out it takes inHand_ and leaves it empty.
    // Caching the restored cage tells the uploader that this was no edit.
    for (auto& [id, deltas] : ahead ? decltype(inHand_)() : std::exchange(inHand_, {}))
        if (cages.followRig(id, deltas)) uploader_.cacheCage(*cages.cageById(id));
    uploader_.lookAhead(ahead);
    showNow();
}

void LiveRig::showWithoutKeys(bool released) {
    if (!released && model_) runGuarded("LiveRig: keys", [this] { bringCages(); });  // at once where they were
}

void LiveRig::bringCages() {
    if (!isAttached()) return;
    syncPending_ = true;  // what drives the rig may be another since the last frame
    // Unlike updateAndApply, a frame also drives the parameters, which is what has changed here.
    frame(0);
}

std::optional<std::vector<QPointF>> LiveRig::childComposition(int layer, bool withPoses) {
    if (!model_) return std::nullopt;
    // pushEditNow may have put off an update, and the answer would otherwise be that of the state
    // before the edit.
    if (syncPending_) {
        runUploads(false);
        updateAndApply();
    }
    const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(layer);
    if (!cage || cage->pointCount() == 0) return std::nullopt;
    // One x and one y for each point: a cage of 16 points takes 32 floats.
    std::vector<float> deltas(2 * std::size_t(cage->pointCount()));
    if (!with_.engine.bindings().Live_ChildComposition(model_->model(), layer, withPoses, deltas.data(),
                                                       cage->pointCount()))
        return std::nullopt;
    return pointsOf(deltas);
}

std::span<const float> LiveRig::liveCageDeltas(int layer) {
    if (!atRest_.expired()) {
        const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(layer);
        // Zeros in the size of the cage, so 18 for 9 points, or nothing without a cage. The buffer
        // serves every layer, so the next call at rest overwrites the span given before.
        cageAtRest_.assign(cage ? 2 * std::size_t(cage->pointCount()) : 0, 0);
        return cageAtRest_;
    }
    // Deltas are read back just for layers that somebody has asked for. The layer is remembered
    // even without a model, and switchModel hands the set to the next one.
    if (shownCages_.insert(layer) && model_) model_->setCageDeltaLayers(shownCages_);
    const std::vector<float>* const deltas = model_ && isAttached() ? model_->cageDeltas(layer) : nullptr;
    return deltas ? std::span<const float>(*deltas) : std::span<const float>();
}

std::span<const QPointF> LiveRig::livePhysicsNodes(int layer) {
    if (!atRest_.expired()) return {};
    if (physicsReadLayers_.insert(layer) && model_) mirrorPhysicsNodes(*model_);
    const std::vector<QPointF>* const nodes = model_ && isAttached() ? mirrored_.physicsNodes.get(layer) : nullptr;
    return nodes ? std::span<const QPointF>(*nodes) : std::span<const QPointF>();
}

// ---- What a frame does to the document ----

void LiveRig::applyReadBack() {
    if (!isAttached() || disposed_) return;
    QElapsedTimer watch;
    watch.start();
    // The document still shows the old model, so the first time all layers are written, not just
    // those read back. The loop runs over a copy in case the set of meshes changes under it.
    if (std::exchange(isNewModel_, false)) {
        for (const auto& [layer, mesh] : std::vector(document_.meshes.all().begin(), document_.meshes.all().end()))
            applyVertices(layer);
    }
    for (const int layer : model_->layersReadBack()) applyVertices(layer);
    applyRigCages();
    with_.timings.record(QStringLiteral("mirror"), model_->readBackMs() + double(watch.nsecsElapsed()) / 1e6);

    // Counts only when a new read-back has come: 4 seen and 5 now adds one, while an update still
    // under way adds nothing.
    if (std::exchange(seenReadBack_, model_->readBackVersion()) != model_->readBackVersion())
        frameCounter_.set(frameCounter_.value() + 1);
}

void LiveRig::applyVertices(int layer) {
    const std::span<const float> final = model_->vertices(layer);
    const auto mesh = document_.meshes.of(layer);
    if (final.empty() || !mesh || mesh->uvs().empty() || mesh->indices().empty()) return;
    // The artist edits the layer as it is before physics.
    const bool hasPhysics = mirrored_.vertexLayers.contains(layer);
    const std::span<const float> painted = hasPhysics ? std::span<const float>(mirrored_.vertices[layer]) : final;
    // A mesh edited since the model was built can differ in size; positions of the old shape do
    // not fit it.
    if (painted.size() != mesh->vertices().size()) return;
    mesh->moveVertices(painted);
    // The outline takes the final vertices, physics included, unlike the mesh above.
    if (LayerNode* node = document_.layers.layerNodeById(layer)) node->setOutlineVertices({final.begin(), final.end()});
}

void LiveRig::applyRigCages() {
    auto& cages = document_.part<MeshStore>();
    for (const int layer : rigCageLayers()) {
        const auto found = mirrored_.cages.find(layer);
        const Cage* const cage = cages.firstCageOfLayer(layer);
        if (found == mirrored_.cages.end() || !cage || uploader_.isInHand(layer)) continue;
        // Another size means that the cage was changed since the model was built, and equal deltas
        // would tell listeners of nothing.
        if (found->second.size() != cage->controlDeltas().size() || found->second == cage->controlDeltas()) continue;
        // Copied, because followRig may replace the cage; it is looked up again afterwards for the
        // same reason.
        const QString id = cage->id();
        cages.followRig(id, found->second);
        if (const Cage* moved = cages.cageById(id)) uploader_.cacheCage(*moved);
    }
}

}  // namespace quillo
