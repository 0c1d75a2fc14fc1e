/*
 * Builds an editing session out of its parts and drives it through loading, running, resting and
 * ending. Commands and changes of the document flow through listeners into redraws, the modified
 * mark and the rig. The rig runs while the session is active, has a document and isn't loading;
 * each change of these goes through updateRunning(). Whoever needs the drawing without a
 * performance holds the handle of putAtRest() or putOthersAside(), and letting go of it brings the
 * performance back. Reset and disposal keep a strict order, because the parts borrow from each
 * other.
 */
#include "app/shell/editor/editor_controller.h"

#include <utility>

#include "app/base/guarded.h"
#include "app/document/commands/layer_changes.h"
#include "app/document/model/selection_collector.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/context/canvas_guides.h"
#include "app/engine/context/canvas_marks.h"
#include "app/engine/context/looked_at.h"
#include "app/engine/context/mirror_switch.h"
#include "app/engine/session/eye_shape.h"
#include "app/files/bundle/project_sections.h"
#include "app/rig/model/live/eye_queries.h"
#include "app/rig/model/live/pose_direction_state.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/poses/take_shape.h"
#include "app/rig/poses/pose_eye_controller.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/stage/model/depth/depth_store.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

EditorController::EditorController(const EditorServices& services)
    : with_(services),
      pixels_(document_.layers),
      images_(pixels_),
      view_(document_, images_),
      engine_(services.engine),
      bases_(document_, engine_, &services.workers),
      models_(document_, pixels_, engine_, bases_),
      rig_({.document = document_,
            .commands = commands_,
            .engine = engine_,
            .core = services.core,
            .editor = view_,
            .models = models_,
            .bases = bases_,
            .timings = timings_,
            .workers = &services.workers,
            .budget = services.budget}),
      ticker_(rig_),
      context_{document_, pixels_, images_, commands_, engine_, rig_, viewport_, services.workspace},
      lifecycle_(context_, bases_),
      cageFitter_(document_, engine_, bases_),
      cageRetrofit_(document_, cageFitter_),
      remesh_(context_, services.workers, services.tasks),
      meshLayers_(context_, services.workers, remesh_),
      layerEdits_(context_, services.clipboard),
      tools_(context_, services.tool),
      pointer_(context_, tools_) {
    // Comes before the first part() call below, since a domain's controller may ask for a lent
    // part as soon as it is made.
    lendParts();
    document_.part<ShapeTaking>().putOthersAside = [this](const void* shown) { return putOthersAside(shown); };
    // True tells the edit service that a tool took the deletion, so no layer goes. Listeners are
    // told here because a tool's selection needn't be a command.
    layerEdits_.deleteInTools = [this] {
        if (!tools_.deleteSelection()) return false;
        notifyListeners();
        return true;
    };
    models_.trainedKernel = [this] { return context_.part<KernelTrainer>().forModels(); };
    models_.putAside = [this] { return context_.part<LookedAt>().putAside(); };
    commands_.setCommandHook([this](const DocumentCommand& command) { onCommand(command); });

    const auto tell = [this] { notifyListeners(); };
    listeners_.listen(commands_, tell);
    listeners_.listen(document_.layers, tell);
    listeners_.listen(document_.selection, tell);
    listeners_.listen(document_.part<SelectionCollector>(), tell);
    listeners_.listen(document_.meshes, tell);
    listeners_.listen(images_, tell);
    listeners_.listen(viewport_, tell);
    listeners_.listen(document_.part<LayerChanges>().removed, [this](int layer) {
        // The engine still has this layer's vertices; clearFrame() overwrites them before another
        // document can reuse the id.
        removedLayers_.insert(layer);
        timings_.forgetLayer(layer);
    });
    // Takes, captured frames and reliefs come without a command.
    listeners_.listen(document_.part<MocapLibrary>().edited,
                      [this] { document_.part<DocumentFileState>().markMocapModified(); });
    listeners_.listen(document_.part<DepthStore>().edited, [this] { document_.part<DocumentFileState>().markModified(); });
    // Last, so that controllers that start now find the hooks, the listeners and the lent parts in
    // place.
    if (with_.begin) with_.begin(context_);
}

EditorController::~EditorController() {
    dispose();
    context_.parts.clear();  // while everything that was lent to them is there
}

void EditorController::lendParts() {
    SessionParts& parts = context_.parts;
    parts.lend(timings_);
    parts.lend(bases_);
    parts.lend(models_);
    parts.lend(rig_);
    parts.lend(ticker_);
    parts.lend(cageRetrofit_);
    parts.lend(remesh_);
    parts.lend(meshLayers_);
    parts.lend(layerEdits_);
    parts.lend(tools_);
    if (with_.addParts) with_.addParts(parts);
}

void EditorController::onCommand(const DocumentCommand& command) {
    document_.part<DocumentFileState>().markModified();
    // Pushed at once, not with the next tick. Commands that touch no layer leave the rig alone.
    if (!command.affectedLayerIds().empty()) rig_.pushEditNow();
}

// ---- At rest ----

SessionRestorer EditorController::putAtRest() {
    // The looks go first, then the head; the restorer gives them back in reverse.
    auto aside = context_.part<LookedAt>().putAside();
    PreviewHold ahead = rig_.lookAhead();
    // The restorer may outlive the session, so `alive` is asked before anything of it is touched.
    return SessionRestorer([this, alive = watch(), aside = std::move(aside), ahead = std::move(ahead)]() mutable {
        ahead.reset();
        aside.reset();
        if (alive) showRig();  // an audience is not to see the resting face, not even for one picture
    });
}

void EditorController::showRig() {
    runGuarded("EditorController: shape", [this] { rig_.bringCages(); });
}

// Edits are committed first, while the rig still shows what they were made on. The result hides
// its type, but frees both handles when the last owner lets go: the keys first, then the looks.
std::shared_ptr<const void> EditorController::putOthersAside(const void* shown) {
    commands_.commitOpenEdits();
    auto looks = context_.part<LookedAt>().putAside(shown);
    PreviewHold keys = rig_.releaseKeys();
    showRig();
    using Aside = std::pair<std::shared_ptr<const void>, PreviewHold>;
    return std::make_shared<const Aside>(std::move(looks), std::move(keys));
}

// ---- Another document ----

void EditorController::resetSession() {
    isNewDocument_ = true;
    stopRunning();
    pointer_.reset();
    tools_.reset();
    context_.parts.reset();
    // Needs the old document, so it comes before clearRecords(); the steps it makes are dropped
    // with commands_.clear() below.
    commands_.commitOpenEdits();  // of gestures that would else go on in the next document
    // Reads the meshes of the old document and the engine, so it must run before both are emptied.
    clearFrame();
    clearRecords();

    models_.reset();
    bases_.reset();
    engine_.reset();
    rig_.reset();
    commands_.clear();
    viewport_.fitted = false;
    timings_.clear();
}

/// Layers of the next document may have the same ids, and would be shown where the present ones stand.
void EditorController::clearFrame() {
    LiveEngine* const engine = engine_.engine();
    if (!engine) return;
    with_.engine.Members_ClearAll(engine);
    // Those removed earlier are in the set already; the present ones join them. The exchange below
    // empties it for the next document.
    for (const auto& [layer, mesh] : document_.meshes.all()) removedLayers_.insert(layer);
    constexpr float kPoint[2]{};  // the engine gives up vertices only for others; a single one fits no mesh
    for (const int layer : std::exchange(removedLayers_, {})) with_.engine.Engine_SetMesh(engine, layer, kPoint, 1);
}

void EditorController::clearRecords() {
    document_.selection.select(std::nullopt);
    document_.selection.setPoints({}, {});
    document_.layers.setDocument(std::nullopt);
    document_.meshes.clear();
    images_.clear();
    pixels_.clear();

    with_.sections.read(document_, Json::object());
    document_.part<MocapLibrary>().replaceAll({});
    document_.part<DepthStore>().clear();
    document_.part<PoseDirectionState>().clear();
    document_.part<PoseLayerRegistry>().clear();
    document_.part<EyeQueries>().clear();
    document_.part<CanvasMarks>().highlighted.set({});
    document_.part<MirrorSwitch>().centre.set({});
    document_.part<CanvasGuides>().lines.set({});
}

void EditorController::fitDocumentInView() {
    const LayerDocument* document = document_.layers.document();
    // Without a size there is no scale to compute; `fitted` stays false then, so a later call can
    // still do it.
    if (!document || viewport_.size().isEmpty()) return;
    viewport_.fitted = true;
    viewport_.fitToView(QSizeF(document->width, document->height));
}

// ---- Whether it plays ----

void EditorController::setActive(bool active) {
    // Only on the way from active to inactive. Edits are committed and looks ended while the rig
    // is still attached, as updateRunning() detaches it.
    if (isActive_ && !active) {
        commands_.commitOpenEdits();
        context_.part<LookedAt>().endAll();
    }
    isActive_ = active;
    updateRunning();
}

void EditorController::onLoaded() {
    // Once for each new document: eyes are recognised before the head is posed ahead. The kernel
    // is restored after every load.
    if (std::exchange(isNewDocument_, false)) {
        recogniseEyes(engine_.bindings(), document_);
        context_.part<PoseEyeController>().shapeAhead();
    }
    context_.part<KernelTrainer>().restore();
    // Loading held the start back; isLoading() has to be false by now, or nothing starts.
    updateRunning();
}

void EditorController::updateRunning() {
    if (!isActive_ || !document_.layers.document()) return stopRunning();
    // The exchange stands last on purpose: it marks the session as running only if the other two
    // let it start.
    if (isDisposed_ || isLoading() || std::exchange(isRunning_, true)) return;
    rig_.attach();
    ticker_.start();
}

void EditorController::stopRunning() {
    if (!std::exchange(isRunning_, false)) return;
    // The ticker drives the rig, so it stops before the rig is detached.
    ticker_.stop();
    rig_.detach();
}

// ---- The end ----

void EditorController::dispose() {
    if (std::exchange(isDisposed_, true)) return;
    guard_.renew();
    // Before the parts end, so that their last changes notify nobody.
    listeners_.clear();
    isRunning_ = false;

    ticker_.dispose();
    tools_.dispose();
    // The former function asks for a part, and part() would make it anew after the parts were
    // disposed of.
    models_.trainedKernel = [] { return std::nullopt; };
    context_.parts.dispose();
    rig_.dispose();
    lifecycle_.dispose();
    models_.dispose();
    bases_.dispose();
    engine_.dispose();
    commands_.setCommandHook({});
    commands_.clear();
}

}  // namespace quillo
