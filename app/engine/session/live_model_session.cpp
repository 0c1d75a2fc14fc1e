/*
 * Runs a model frame by frame and keeps what painters need of it on the host's side. A frame goes
 * either through beginUpdate and finishUpdate, between which the engine can work on its own, or
 * through updateNow in one call. Both ways end in takeOver, which copies vertices, looks and cage
 * deltas of the changed layers and then tells the callback and the listeners. Pictures, layer
 * nodes and selection come from the editor if there is one, otherwise from a BareModel read once
 * at the start.
 */
#include "app/engine/session/live_model_session.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <limits>
#include <utility>

#include <QScopeGuard>

#include "app/base/log.h"
#include "app/document/model/layer_model.h"
#include "app/document/model/live_mesh.h"
#include "app/engine/bindings/engine_values.h"
#include "app/engine/session/bare_model.h"

namespace quillo {

namespace {

using Clock = std::chrono::steady_clock;

double millisecondsSince(Clock::time_point start) {
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

}  // namespace

LiveModelSession::LiveModelSession(const CoreBindings& core, CoreModelPtr model)
    : LiveModelSession(core, std::move(model), nullptr, nullptr) {}

LiveModelSession::LiveModelSession(const CoreBindings& core, CoreModelPtr model, LayerViewSource& editor,
                                   LayerModel& layers)
    : LiveModelSession(core, std::move(model), &editor, &layers) {}

// The public constructors pass both editor and layers or neither. The accessors rely on it: where
// these are null, they use bare_ without a check.
LiveModelSession::LiveModelSession(const CoreBindings& core, CoreModelPtr model, LayerViewSource* editor,
                                   LayerModel* layers)
    : core_(core), model_(std::move(model)), editor_(editor), editorLayers_(layers) {
    core_.Core_DocumentSize(this->model(), &documentSize_.rwidth(), &documentSize_.rheight());
    // Has to come before the first read-back, because readLook asks node(), which looks into bare_
    // when there is no editor.
    if (!editor_) bare_ = std::make_unique<const BareModel>(readBareModel(core_, this->model()));
    for (const int layer : copied(engineList(core_.Core_DrawOrder, this->model()))) createMesh(layer);
    kernelSchema_ = readKernelSchema(core_, this->model());
    catalogue_ = buildCatalogue(core_, this->model());
    // Takes over every layer with a mesh, not just those the engine lists as changed, so that all
    // start with their current look.
    readBack(true);
}

LiveModelSession::~LiveModelSession() = default;

void LiveModelSession::createMesh(int layer) {
    const auto rest = enginePoints(core_.Core_LayerRestVertices, model(), layer);
    const auto uvs = enginePoints(core_.Core_LayerUvs, model(), layer);
    const auto indices = engineList(core_.Core_LayerIndices, model(), layer);
    // A layer without complete geometry gets no entry in meshes_. takeOver then treats it as
    // undrawn and reads its points only when readsUndrawnLayers is set.
    if (rest.empty() || uvs.size() != rest.size() || indices.empty()) return;
    constexpr std::size_t kMostVertices = std::numeric_limits<std::uint16_t>::max();
    if (rest.size() / 2 > kMostVertices)
        throw LiveRigError(
            QStringLiteral("layer %1 has %2 vertices; the host draws with 16-bit indices (65535 at most)")
                .arg(layer)
                .arg(rest.size() / 2));

    int width = 0, height = 0, textureWidth = 0, textureHeight = 0;
    core_.Core_LayerDocumentSize(model(), layer, &width, &height);
    core_.Core_LayerTextureSize(model(), layer, &textureWidth, &textureHeight);
    // A model that gives no document size for the layer falls back to the size of its texture,
    // each side on its own.
    if (width < 1) width = textureWidth;
    if (height < 1) height = textureHeight;
    // The engine's texture coordinates are fractions, the record's are pixels: 0.5 across a layer
    // 200 wide becomes 100.
    std::vector<float> pixels = copied(uvs);
    for (std::size_t i = 0; i < pixels.size(); i += 2) {
        pixels[i] *= float(width);
        pixels[i + 1] *= float(height);
    }
    auto mesh = std::make_shared<LiveMeshRecord>(width, height);
    mesh->setVertices(copied(rest), std::move(pixels), {indices.begin(), indices.end()});
    meshes_.set(layer, std::move(mesh));
}

// ---- Frames ----

void LiveModelSession::beginUpdate(float dt) {
    // Takes over a frame still under way, so that its changes aren't lost; does nothing when there
    // is none.
    finishUpdate();
    const int status = core_.Core_UpdateBegin(model(), dt);
    // The engine tells a failure of the frame before, and begins this one all the same.
    updating_ = status == kCoreOk || status == kCoreFailed;
    logFailure(status);
}

void LiveModelSession::finishUpdate(bool readBack) {
    if (!updating_) return;
    // Cleared before the read-back, so a listener that calls finishUpdate() from there returns at
    // once instead of ending the same frame twice.
    updating_ = false;
    float milliseconds = 0;
    logFailure(core_.Core_UpdateEnd(model(), &milliseconds));
    engineMs_ = milliseconds;
    addFrameTime(engineMs_);
    if (readBack) this->readBack();
}

void LiveModelSession::updateNow(float dt) {
    // What the frame under way changes is taken over together with this one.
    std::vector<int> changed;
    if (updating_) {
        finishUpdate(false);
        // Asked for before the next update, after which the engine's list is about that newer
        // frame.
        changed = changedLayers();
    }
    const Clock::time_point start = Clock::now();
    logFailure(core_.Core_Update(model(), dt));
    engineMs_ = millisecondsSince(start);
    const std::size_t before = changed.size();
    // Joins the two lists without duplicates: 1, 2 and then 2, 3 give 1, 2, 3. Only the first
    // `before` entries are searched, and the span is made anew each time because push_back may
    // move the storage.
    for (const int layer : changedLayers())
        if (std::ranges::count(std::span(changed).first(before), layer) == 0) changed.push_back(layer);
    takeOver(std::move(changed));
    // Counts the read-back and its listeners too, whereas finishUpdate() adds the engine's time
    // alone.
    addFrameTime(millisecondsSince(start));
}

void LiveModelSession::addFrameTime(double milliseconds) {
    // A running average in which 0 means that nothing was measured yet. The first frame counts in
    // full, later ones by 15 percent: 10 ms followed by 20 ms gives 11.5 ms.
    frameMs_ = frameMs_ == 0 ? milliseconds : frameMs_ + (milliseconds - frameMs_) * 0.15;
}

// A model that fails does so sixty times a second.
void LiveModelSession::logFailure(int status) {
    if (status == kCoreOk) return;
    const QString text = engineText(core_.Core_LastError(model()));
    // Only a text that differs from the last one logged gets through. Success doesn't reset it, so
    // the same failure stays silent even after good frames in between.
    if (text == loggedFailure_) return;
    loggedFailure_ = text;
    logLine("LiveModelSession", text);
}

// ---- Read-back ----

void LiveModelSession::readBack(bool all) {
    if (!all) return takeOver(changedLayers());
    std::vector<int> layers;
    for (const auto& [layer, mesh] : meshes_) layers.push_back(layer);
    takeOver(std::move(layers));
}

std::vector<int> LiveModelSession::changedLayers() const {
    return copied(engineList(core_.Core_LayersChanged, model()));
}

void LiveModelSession::takeOver(std::vector<int> layers) {
    const Clock::time_point start = Clock::now();
    // Adds layers whose rest mesh was edited, which the engine doesn't know about. The list is
    // emptied first, so what followRest() queues during the callbacks below waits for the next
    // pass.
    for (const int layer : std::exchange(layersToShow_, {}))
        if (std::ranges::count(layers, layer) == 0) layers.push_back(layer);
    // Written on leaving, so the time includes the callback and the listeners; while they run,
    // readBackMs_ still tells the pass before.
    const auto timed = qScopeGuard([&] { readBackMs_ = millisecondsSince(start); });
    // Counts passes, not changes: it also rises when no layer changed.
    ++readBackVersion_;
    layersReadBack_ = std::move(layers);
    // Holds points of this pass only; for other undrawn layers vertices() asks the engine.
    undrawnVertices_.clear();
    for (const int layer : layersReadBack_) {
        if (const auto* mesh = meshes_.get(layer)) {
            readVertices(layer, **mesh);
            readLook(layer);
        } else if (readsUndrawnLayers) {
            if (const auto points = enginePoints(core_.Core_LayerVertices, model(), layer); !points.empty())
                undrawnVertices_[layer] = withMovedRest(layer, points);
        }
    }
    readCageDeltas();
    // Runs after everything is copied and before the listeners, so it can still adjust what they
    // will see. It is called even when no layer changed, the listeners are not.
    if (afterReadBack) afterReadBack();
    if (!layersReadBack_.empty()) notifyListeners();
}

void LiveModelSession::readVertices(int layer, LiveMeshRecord& mesh) {
    const auto points = enginePoints(core_.Core_LayerVertices, model(), layer);
    // Points that don't match the mesh in number are ignored, and the mesh keeps its last shape.
    if (points.size() == mesh.vertices().size()) mesh.moveVertices(withMovedRest(layer, points));
}

// Keeps how far the editor's rest mesh lies from the model's, so that edits show before the model
// is built anew. If a coordinate rests at 10 in the model and at 12 in the editor, 2 is kept, and
// a vertex the engine poses at 15 is shown at 17. Returns whether that difference changed.
bool LiveModelSession::followRest(int layer, const LiveMeshRecord& edited) {
    MovedRest& moved = movedRest_[layer];
    if (std::exchange(moved.version, edited.restVersion()) == edited.restVersion()) return false;
    const auto rest = enginePoints(core_.Core_LayerRestVertices, model(), layer);
    std::vector<float> by;
    // The difference stays empty when both rest meshes agree, or when their sizes differ and no
    // vertex can be matched to another.
    if (rest.size() == edited.restVertices().size() && !std::ranges::equal(rest, edited.restVertices())) {
        by = edited.restVertices();
        std::ranges::transform(by, rest, by.begin(), std::minus());
    }
    if (by == moved.by) return false;
    moved.by = std::move(by);
    // The engine won't report this layer as changed, so it is queued for the next read-back.
    layersToShow_.push_back(layer);
    return true;
}

void LiveModelSession::addMovedRest(int layer, std::span<float> vertices) const {
    const auto found = movedRest_.find(layer);
    if (found == movedRest_.end() || found->second.by.size() != vertices.size()) return;
    std::ranges::transform(vertices, found->second.by, vertices.begin(), std::plus());
}

// Returns the points given when there is nothing to add, otherwise a view of a sum kept with the
// layer. The next call for the same layer overwrites that sum.
std::span<const float> LiveModelSession::withMovedRest(int layer, std::span<const float> vertices) {
    const auto found = movedRest_.find(layer);
    if (found == movedRest_.end() || found->second.by.empty()) return vertices;
    std::vector<float>& sum = found->second.sum;
    sum.assign(vertices.begin(), vertices.end());
    addMovedRest(layer, sum);
    return sum;
}

void LiveModelSession::readLook(int layer) {
    CoreLayerAppearance look{};
    if (core_.Core_LayerAppearance(model(), layer, &look) == kCoreOk) {
        LayerNode* const node = this->node(layer);
        // Painters want the shift from the layer's place in the document: a node at 30 that the
        // model shows at 35 gets 5. Without a node the whole position is the shift.
        looks_.offsetOf(layer).set(node ? QPointF(look.x - node->x, look.y - node->y) : QPointF(look.x, look.y));
        looks_.flagOf(layer, true).set(look.visible != 0);
        looks_.opacityOf(layer, 1).set(look.opacity);
        // A value outside the enum leaves the blend mode as it was.
        if (const auto blend = enumAt<LayerBlendMode>(look.blend)) looks_.blendModeOf(layer).set(*blend);
        if (node && turnsEditorLayers) {
            node->liveOrientation.degrees = {look.poseDx, look.poseDy, look.poseRoll};
            // Without a pose context the centre means nothing, so the earlier anchor stays.
            if (look.poseContextSet) node->liveOrientation.anchor = {look.poseCentreX, look.poseCentreY};
        }
    }
    const auto clipTargets = engineList(core_.Core_LayerClipTargets, model(), layer);
    auto& shown = looks_.clipTargetsOf(layer);
    // Compared first, so that an unchanged list is neither copied nor set again.
    if (!std::ranges::equal(shown.value(), clipTargets)) shown.set(copied(clipTargets));
}

void LiveModelSession::readCageDeltas() {
    for (const int layer : cageDeltaLayers_) {
        const auto deltas = enginePoints(core_.Core_LayerCageDeltas, model(), layer);
        // An empty answer keeps the deltas read before.
        if (deltas.empty()) continue;
        std::vector<float>& stored = cageDeltas_[layer];
        if (std::ranges::equal(stored, deltas)) continue;
        stored.assign(deltas.begin(), deltas.end());
        // Rises once for each layer whose deltas differ, so comparing versions tells whether
        // anything has to be redone.
        ++cageDeltasVersion_;
    }
}

// Drawn layers answer from their mesh, undrawn ones from the last pass or else directly from the
// engine. The result is empty when undrawn layers aren't read.
std::span<const float> LiveModelSession::vertices(int layer) const {
    if (const auto* mesh = meshes_.get(layer)) return (*mesh)->vertices();
    const auto found = undrawnVertices_.find(layer);
    if (found != undrawnVertices_.end()) return found->second;
    return readsUndrawnLayers ? enginePoints(core_.Core_LayerVertices, model(), layer) : std::span<const float>();
}

void LiveModelSession::setCageDeltaLayers(OrderedSet<int> layers) {
    cageDeltaLayers_ = std::move(layers);
    // Deltas of layers no longer asked for are dropped, so cageDeltas() gives null for them;
    // layers newly asked for have theirs after the next read-back.
    std::erase_if(cageDeltas_, [&](const auto& entry) { return !cageDeltaLayers_.contains(entry.first); });
}

const std::vector<float>* LiveModelSession::cageDeltas(int layer) const {
    const auto found = cageDeltas_.find(layer);
    return found == cageDeltas_.end() ? nullptr : &found->second;
}

// ---- What painters see ----

LayerNode* LiveModelSession::node(int layer) const {
    if (editorLayers_) return editorLayers_->layerNodeById(layer);
    const auto found = bare_->layers.find(layer);
    return found == bare_->layers.end() ? nullptr : found->second;
}

const LayerDocument* LiveModelSession::layerTree() const { return editor_ ? editor_->layerTree() : &bare_->document; }

const LayerNode* LiveModelSession::layerById(int layer) const { return node(layer); }

ValueNotifier<bool>& LiveModelSession::layerFlag(int layer, bool initial) {
    // The model's layers already look as their groups make them.
    const LayerNode* const asked = node(layer);
    // A group's flag therefore starts out true whatever the caller proposes.
    return looks_.flagOf(layer, initial || (asked && asked->kind() == LayerKind::group));
}

ValueNotifier<LayerLight>& LiveModelSession::layerLightingMode(int layer) {
    if (editor_) return editor_->layerLightingMode(layer);
    // Without an editor a layer can be lit only if the model brought a baked picture for it.
    return looks_.lightModeOf(layer, bare_->bakedPictures.contains(layer) ? LayerLight::lit : LayerLight::flat);
}

const QImage* LiveModelSession::layerImage(int layer) const {
    if (editor_) return editor_->layerImage(layer);
    const auto found = bare_->pictures.find(layer);
    return found == bare_->pictures.end() ? nullptr : &found->second;
}

void LiveModelSession::ensureLayerImage(int layer) {
    // Without an editor there is nothing to fetch: the pictures were read together with the model.
    if (editor_) editor_->ensureLayerImage(layer);
}

const QImage* LiveModelSession::bakedImage(int layer) const {
    if (editor_) return editor_->bakedImage(layer);
    const auto found = bare_->bakedPictures.find(layer);
    return found == bare_->bakedPictures.end() ? nullptr : &found->second;
}

std::optional<int> LiveModelSession::primarySelectedLayer() const {
    // A model without an editor has no selection, and the methods below answer in the same way.
    return editor_ ? editor_->primarySelectedLayer() : std::nullopt;
}

const OrderedSet<int>& LiveModelSession::selectedLayerIds() const {
    return editor_ ? editor_->selectedLayerIds() : noLayers();
}

bool LiveModelSession::collectModeActive() const { return editor_ && editor_->collectModeActive(); }

const OrderedSet<int>& LiveModelSession::collectedLayerIds() const {
    return editor_ ? editor_->collectedLayerIds() : noLayers();
}

}  // namespace quillo
