/*
 * The two kinds of performer on the stage. A StageSceneItem works through the parts of an open
 * document's context and asks isOpen() before it touches them, since the document may close while
 * the item still stands. A StageRuntimeItem owns its model and moves it with its own ticker. For
 * both, attach() starts the movement, drive() hands over what the face does, showNow() brings that
 * forward, and letGo() and release() end it.
 */
#include "app/stage/scene/stage_item.h"

#include "app/base/guarded.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_image_cache.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/file_names.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/live/editor_ticker.h"
#include "app/engine/live/live_rig.h"
#include "app/engine/session/live_drive_request.h"
#include "app/engine/session/live_model_session.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/stage/model/depth/depth_store.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/playback/mocap_controller.h"

namespace quillo {

namespace {

// Counts from 1, which leaves 0 free: the scene uses it for no selection.
qint64 nextItemId() {
    static qint64 last = 0;
    return ++last;
}

// After a pause of three seconds the model moves on by 0.1 seconds, not by three.
constexpr double kLongestStep = 0.1;  // seconds

}  // namespace

StageItem::StageItem() : id_(nextItemId()) {}

// The transform's document size is passed over, because documentSize() reads it from the layer
// tree each time.
void StageItem::setTransform(const StageItemTransform& transform) {
    position = transform.position;
    scale = transform.scale;
    rot = transform.rot;
}

const LayerDocument* StageItem::layerTree() const {
    const LayerViewSource* const shown = source();
    return shown ? shown->layerTree() : nullptr;
}

QSizeF StageItem::documentSize() const {
    const LayerDocument* const tree = layerTree();
    return tree ? QSizeF(tree->width, tree->height) : QSizeF();
}

// ---- Of a document ----

QString StageDocument::name() const { return title.isEmpty() ? commonMessages().untitled() : title; }

// The watch is taken through document_, as the parameter has been moved from; document_ is
// declared first and so is ready by then.
StageSceneItem::StageSceneItem(StageDocument document)
    : document_(std::move(document)), alive_(document_.session->watch()) {}

LayerViewSource* StageSceneItem::source() const {
    return isOpen() ? &context().part<LiveRig>().status().source() : nullptr;
}

void StageSceneItem::follow(ListenerScope& scope, const std::function<void()>& changed) const {
    if (!isOpen()) return;
    scope.listen(context().document.layers, changed);
    scope.listen(context().document.meshes, changed);
    scope.listen(context().part<LiveRig>().status(), changed);
    scope.listen(context().images, changed);
    scope.listen(context().document.part<DepthStore>(), changed);
}

void StageSceneItem::attach() {
    if (!isOpen()) return;
    // Started on each call, because the ticker may have come to rest meanwhile. The rig is
    // attached just once, to match the one detach() in release().
    context().part<EditorTicker>().start();
    if (!std::exchange(isAttached_, true)) context().part<LiveRig>().attach();
}

void StageSceneItem::release() {
    // The flag falls even when the document is closed, and a second call, such as the
    // destructor's, does nothing. The face is let go of before the last frame, so that this frame
    // already shows the rig without it.
    if (!std::exchange(isAttached_, false) || !isOpen()) return;
    letGo();
    auto& rig = context().part<LiveRig>();
    runGuarded("StageSceneItem", [&] { rig.frame(0); });  // the last one, if nobody else shows the document
    rig.detach();
}

void StageSceneItem::drive(const LiveDriveRequest& request) {
    if (!isOpen()) return;
    LiveDriveParts parts = trackedParts(context());
    // The last frame of a phone that fell silent takes nothing from the artist's hand.
    const auto& takers = context().part<LiveDriveTakers>();
    const bool isSilent = context().part<MocapController>().mode() == MocapSourceMode::live && !takers.isPhoneSending();
    // Only the parts are narrowed; the request stays as it came.
    if (isSilent) parts = takers.besidesHand(parts);
    applyLiveDrive(context(), request, parts);
}

void StageSceneItem::showNow() {
    if (isOpen()) runGuarded("StageSceneItem", [this] { context().part<LiveRig>().bringCages(); });
}

void StageSceneItem::letGo() {
    if (isOpen()) endLiveDrive(context());
}

std::optional<KernelSchema> StageSceneItem::kernelSchema() const {
    if (!isOpen()) return std::nullopt;
    const auto& takers = context().part<LiveDriveTakers>();
    // The function itself may be unset, so it is tested before it is called.
    return takers.kernelSchema ? takers.kernelSchema() : std::nullopt;
}

QString StageSceneItem::label() const {
    if (!isOpen()) return document_.name();
    const auto& files = context().document.part<DocumentFileState>();
    // The project's path comes first, then the artwork's, then the title that the document had
    // when it was added. A closed document has only the last.
    const QString source = files.path().isEmpty() ? files.artworkPath : files.path();
    return source.isEmpty() ? document_.name() : displayNameOf(source);
}

// ---- Of a runtime model ----

StageRuntimeItem::StageRuntimeItem(std::unique_ptr<LiveModelSession> model)
    : model_(std::move(model)), ticker_([this](std::chrono::microseconds elapsed) {
          runGuarded("StageRuntimeItem", [&] { tick(elapsed); });
      }) {}

// Members go in reverse order, so the ticker ends before the model that its ticks use.
StageRuntimeItem::~StageRuntimeItem() = default;

LayerViewSource* StageRuntimeItem::source() const { return model_.get(); }

void StageRuntimeItem::follow(ListenerScope& scope, const std::function<void()>& changed) const {
    if (model_) scope.listen(*model_, changed);
}

void StageRuntimeItem::attach() {
    // Were lastTick_ reset under a running ticker, the next step would span all the time elapsed
    // so far.
    if (!model_ || ticker_.running()) return;
    lastTick_ = {};
    ticker_.start();
}

void StageRuntimeItem::release() { ticker_.stop(); }

void StageRuntimeItem::tick(std::chrono::microseconds elapsed) {
    // The time is noted before the test for visibility, so a hidden item doesn't catch up on it
    // later. Ticks at 100 and 116 ms give 0.016 seconds.
    const double seconds = std::chrono::duration<double>(elapsed - std::exchange(lastTick_, elapsed)).count();
    if (!visible) return;
    const float step = float(std::clamp(seconds, 0.0, kLongestStep));
    // What came from elsewhere has waited long enough: this frame shows it.
    if (std::exchange(isDriven_, false)) model_->updateNow(step);
    else model_->beginUpdate(step);
}

void StageRuntimeItem::drive(const LiveDriveRequest& request) {
    if (!model_) return;
    model_->applyDriveRequest(request);
    // Whichever comes first, tick() or showNow(), takes the flag and shows the request.
    isDriven_ = true;
}

void StageRuntimeItem::showNow() {
    // A step of 0 shows the new pose without moving time on.
    if (model_ && std::exchange(isDriven_, false)) runGuarded("StageRuntimeItem", [this] { model_->updateNow(0); });
}

void StageRuntimeItem::letGo() {
    if (!model_) return;
    // Head and gaze go back to zero by way of drive(), which also marks the model, so the next
    // tick shows it.
    drive({.headDirection = QPointF(), .gaze = QPointF()});
    forgetFace();
}

// Needs a model; letGo() has checked for one before it calls.
void StageRuntimeItem::forgetFace() { model_->core().Core_ClearKernelSample(model_->model()); }

std::optional<KernelSchema> StageRuntimeItem::kernelSchema() const {
    return model_ ? model_->kernelSchema() : std::nullopt;
}

QString StageRuntimeItem::label() const { return stageMessages().sceneItem(); }

}  // namespace quillo
