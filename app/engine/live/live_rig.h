#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include <QElapsedTimer>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/ordered_map.h"
#include "app/base/ordered_set.h"
#include "app/base/task.h"
#include "app/base/timers.h"
#include "app/engine/context/drawing_at_rest.h"
#include "app/engine/context/editor_part.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/live/live_input_uploader.h"
#include "app/engine/live/live_model_budget.h"
#include "app/engine/live/live_status_notifier.h"
#include "app/engine/session/live_drive_request.h"
#include "platform/ticker/frame_ticker.h"

namespace quillo {

class CommandStack;
class EngineWorkerService;
class FfdBasisCache;
class FrameTimings;
class LiveModelSession;
class RuntimeModelSource;
struct LiveModelInputs;

/// What a live rig works with. All of it outlives the rig.
struct LiveRigSurroundings {
    DocumentState& document;
    CommandStack& commands;
    EngineSessionHolder& engine;
    const CoreBindings& core;
    LayerViewSource& editor;  // shows the document
    RuntimeModelSource& models;
    FfdBasisCache& bases;
    FrameTimings& timings;

    const EngineWorkerService* workers = nullptr;  // null: models are loaded on the UI thread
    LiveModelBudget* budget = nullptr;             // null: a released rig drops its model at once
    /// Beside the document: a change of these needs another model, or only an upload.
    std::vector<const ChangeNotifier*> modelSources{};
    std::vector<const ChangeNotifier*> inputSources{};
};

/// Keeps a runtime model in step with the document that is being edited, runs it frame by frame, and shows
/// in the document's meshes where it brings the layers.
///
/// It does so while somebody holds the preview: an open document by attach(), tools and timers for a moment
/// by requestFrame(). Edits of places, looks and cages go to the running model; what changes its structure
/// has another model built, which goes on where the last one stood.
///
/// Listeners are told of a new model, of attach and detach, and of errors.
class LiveRig final : public ChangeNotifier, public LiveRigPort, public EditorPart, private LiveModelHolder {
public:
    explicit LiveRig(LiveRigSurroundings surroundings);
    ~LiveRig() override;

    void attach();
    void detach();

    // LiveRigPort
    void requestFrame() override;
    void pushEditNow() override;
    void bringCages() override;
    void scheduleRebuild() override;
    PreviewHold holdAtRest() override;
    PreviewHold lookAhead() override;
    /// No key package moves the rig for as long as the result is kept.
    [[nodiscard]] PreviewHold releaseKeys();
    std::optional<std::vector<QPointF>> childComposition(int layer, bool withPoses) override;
    std::span<const float> liveCageDeltas(int layer) override;
    std::span<const QPointF> livePhysicsNodes(int layer) override;
    void forwardLiveDrive(const LiveDriveRequest& drive) override;
    void forgetTrackedFace() override;
    /// The face that it wears until then.
    const std::optional<KernelWeightsRequest>& trackedFace() const { return trackedFace_; }

    /// A model of the document as it is now, beside the preview, for pictures of it. Null without a document or an
    /// engine. The rig must outlive it. Throws LiveRigError and RuntimeBlobError.
    Task<std::unique_ptr<LiveModelSession>> openThumbnailSession();

    /// Makes another model; without `force` only when the document's structure has changed. True when the
    /// model is up to date afterwards, false also when a later rebuild overtook this one.
    Task<bool> rebuildModel(bool force);

    /// One frame; `dt` in seconds. The rig's own ticker calls it, as long as something moves.
    void frame(double dt);

    /// Null while there is none. Replaced by each rebuild: keep it for one call only. What drives it here, the rig
    /// may sleep through: see forwardLiveDrive().
    LiveModelSession* model() const { return model_.get(); }
    bool isAttached() const { return attachCount_ > 0; }
    /// What painters draw.
    LiveStatusNotifier& status() { return status_; }
    /// What the canvas draws in place of status().source(): the same, or the drawing at rest.
    LayerViewSource& canvasSource();
    /// Rises with every frame that brought something to read.
    const ValueNotifier<int>& frameCounter() const { return frameCounter_; }
    /// Why the last rebuild failed; null when it didn't.
    const QString& lastError() const { return lastError_; }
    /// How long the first model took.
    std::optional<double> lastReadyMs() const { return lastReadyMs_; }

    /// Another document: nothing of the present model is shown any more.
    void reset() override;
    void dispose() override;

private:
    // LiveModelHolder
    bool hasModel() const override { return model_ != nullptr; }
    bool isReleased() const override { return attachCount_ == 0; }
    void dropModel() override;

    // Holding
    void followDocument();
    void onLayersChange();
    void releaseFrameRequest();
    void forceRebuild();

    // Rebuilding
    Task<> bringUpToDate();
    Task<> ensureBases();
    std::vector<int> layersWithCage() const;
    bool isCurrent(int generation) const { return generation == building_.generation && isAttached() && !disposed_; }
    void switchModel(std::unique_ptr<LiveModelSession> session, const LiveModelInputs& inputs);
    void playRunningClips();
    void followTraining(int training);
    /// Not those of another training than the model's.
    bool isForModel(const KernelWeightsRequest& weights) const {
        return weights.training == 0 || weights.training == building_.training;
    }
    void retire(std::unique_ptr<LiveModelSession> session);
    void logOnce(const QString& error);

    // Frames
    void tick(std::chrono::microseconds elapsed);
    void wake();
    void restWhenQuiet(bool hasMoved);
    bool runUploads(bool force);
    bool driveParameters();
    void driveEyes(const LiveDriveRequest& drive);
    void updateAndApply();
    PreviewHold hold(std::weak_ptr<const void>& present, void (LiveRig::*show)(bool));
    void showAtRest(bool hold);
    void showAhead(bool ahead);
    void showWithoutKeys(bool released);
    void showNow();
    void applyReadBack();
    void applyVertices(int layer);
    void applyRigCages();

    // After each read-back: what the editor shows beside the layers (live_state_mirror.cpp)
    void mirrorLiveState(LiveModelSession& session);
    void mirrorCosts(LiveModelSession& session);
    void mirrorPhysicsNodes(LiveModelSession& session);
    void mirrorRigCages(LiveModelSession& session);
    void mirrorRigVertices(LiveModelSession& session);
    void mirrorPoseDirections(LiveModelSession& session);
    /// The layers whose cage the rig moves by itself.
    OrderedSet<int> rigCageLayers() const;

    /// Which model there is, and which one is wanted.
    struct Building {
        quint64 hash = 0;       // of the model's structure
        int document = 0;       // LayerModel::documentRevision() that the model shows
        int training = 0;       // LiveModelInputs::training of the model
        int askedDocument = 0;  // the same of the last rebuild
        int generation = 0;     // rises with each rebuild and with the last detach: what was begun before counts no longer
        int requests = 0;
        int forcesAsked = 0;  // a rebuild is forced while these differ
        int forcesDone = 0;
        bool isOwed = false;
        int basisRevisionAtRelease = -1;
    };
    struct Pace {
        std::chrono::microseconds lastTick{};
        QElapsedTimer sinceTick{};
        int quietFrames = 0;    // one after another
        bool isSynced = false;  // since the last tick
    };
    /// What the last read-back brought beside the layers, by layer.
    struct Mirrored {
        OrderedMap<int, std::vector<QPointF>> physicsNodes{};
        bool physicsNodesMoved = false;                          // in this frame
        std::unordered_map<int, std::vector<float>> vertices{};  // before physics
        OrderedSet<int> vertexLayers{};                          // those of the last read-back
        std::unordered_map<int, std::vector<QPointF>> cages{};
    };
    struct SentToPackages {
        std::unordered_map<QString, double> values{};
        std::unordered_map<QString, QPointF> directions{};
    };

    const LiveRigSurroundings with_;
    DocumentState& document_;
    LiveInputUploader uploader_;
    LiveStatusNotifier status_;
    DrawingAtRest drawing_;

    int attachCount_ = 0;
    std::weak_ptr<const void> atRest_;
    std::weak_ptr<const void> ahead_;
    std::weak_ptr<const void> keysReleased_;
    std::unordered_map<QString, std::vector<QPointF>> inHand_;  // how the hand has cages that came along ahead
    bool disposed_ = false;
    bool frameRequested_ = false;
    Debouncer idle_;

    std::unique_ptr<LiveModelSession> model_;
    std::vector<std::unique_ptr<LiveModelSession>> retired_;  // a frame under way may still be painted from them
    Debouncer endRetired_;
    Building building_;
    Debouncer rebuildLater_;
    QString lastError_;
    std::optional<double> lastReadyMs_;

    platform::FrameTicker ticker_;
    Pace pace_;
    bool inUpdate_ = false;     // what changes now comes from the model
    bool isNewModel_ = false;   // no layer shows it yet
    bool syncPending_ = false;  // the next frame is not left to the engine's thread
    ValueNotifier<int> frameCounter_;
    int seenReadBack_ = 0;

    OrderedSet<int> shownCages_;  // layers that liveCageDeltas() was asked for
    std::vector<float> cageAtRest_;
    OrderedSet<int> physicsReadLayers_;  // that livePhysicsNodes() was asked for
    std::vector<float> physicsRead_;
    Mirrored mirrored_;
    SentToPackages sentToPackages_;
    std::optional<KernelWeightsRequest> trackedFace_;

    LifetimeGuard guard_;
    ListenerScope listeners_;  // while attached
};

}  // namespace quillo
