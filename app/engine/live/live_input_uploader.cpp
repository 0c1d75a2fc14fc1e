#include "app/engine/live/live_input_uploader.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <tuple>
#include <utility>

#include "app/animation/model/physics_model_store.h"
#include "app/animation/runtime/physics_payload.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/engine/context/live_model_inputs.h"
#include "app/engine/live/points.h"
#include "app/engine/session/eye_shape.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/authored_offsets.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"

namespace quillo {

namespace {

constexpr int kRunsBetweenPasses = 30;

auto placeOf(const LayerChunkLook& look) {
    return std::tie(look.x, look.y, look.scale, look.scaleY, look.rotation, look.tx, look.ty);
}

auto appearanceOf(const LayerChunkLook& look) {
    return std::tie(look.opacity, look.visible, look.blend, look.clipTargets);
}

float radians(double degrees) { return float(degrees * std::numbers::pi / 180); }

QByteArray physicsBytes(const PhysicsChunk& record, RuntimeBlobWriter& out) {
    out.clear();
    writePhysicsChunk(record, out);
    return out.view().toByteArray();
}

}  // namespace

bool LiveInputUploader::run(CoreModel* model, bool force) {
    const bool isTime = ++runsSincePass_ >= kRunsBetweenPasses;
    if (!force && !isTime && !dirty_ && !physicsDirty_) return false;
    runsSincePass_ = 0;
    model_ = model;
    sentAny_ = false;
    if (force || isTime || dirty_) {
        dirty_ = false;
        const auto& gesture = document_.part<CanvasGesture>();
        if (!gesture.active.value())
            std::erase_if(editedLayers_, [&](const auto& edited) { return edited.first != gesture.openLayer.value(); });
        if (const LayerDocument* tree = document_.layers.document()) sendLayers(tree->rootLayers, 1, true);
        isFresh_ = false;
    }
    if (std::exchange(physicsDirty_, false)) sendPhysics();
    model_ = nullptr;
    return sentAny_;
}

void LiveInputUploader::reset(const LiveModelInputs& inputs, bool carriedOver) {
    const auto before = std::exchange(sent_, {});
    const auto& poses = document_.part<PoseKeyframeStore>();
    for (const LiveModelInputs::Layer& layer : inputs.layers) {
        Sent& sent = sent_[layer.id];
        sent.place = sent.look = layer.look;
        sent.pictureScale = layer.pictureScale;
        if (!layer.cage.empty()) sent.cage = layer.cage;

        // The new model is turned where the old one was, as far as both know of it.
        const auto found = before.find(layer.id);
        if (!carriedOver || !layer.isPosed || found == before.end()) continue;
        const Sent& was = found->second;
        if (was.pose && was.pose->taken) sent.pose = was.pose;
        if (was.eyes && was.eyes->taken) sent.eyes = was.eyes;
        // Without the pose that had moved it there, the cage stays as it is.
        if (was.posedBy != poses.changedAt(layer.id) || was.cage != shapeOf(document_, layer.id)) continue;
        sent.cage = was.cage;  // which has moved on since the model was begun
        sent.posedBy = was.posedBy;
    }
    if (carriedOver) {
        for (const int layer : document_.part<EyeKeyframeStore>().eyeKeyframeLayerIds()) {
            const EyeGaze* const gaze = document_.part<EyeQueries>().gazeOf(layer);
            const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(layer);
            if (!gaze || gaze->isAwaited() || !cage) continue;
            if (!gaze->isFollowed) {
                sent_[layer].cage.emplace();  // to be sent anew: the model would pose eyes that the artist has shaped
                continue;
            }
            sent_[layer].cage = *shapeOf(document_, layer);  // it has moved on since the model was begun
            followGaze(layer, EyeQuery(gaze->query));
        }
    }
    for (const PhysicsChunk& record : inputs.physics) sent_[record.layer].physics = physicsBytes(record, payload_);
    seenDeltas_.clear();
    dirty_ = physicsDirty_ = true;
    isFresh_ = !carriedOver;
}

// ---- Layers ----

void LiveInputUploader::sendLayers(const LayerList& layers, double opacity, bool visible) {
    for (const auto& layer : layers) {
        const bool isShown = visible && document_.layers.looks().flagOf(layer->id, layer->isVisible).value();
        if (const auto* group = layerAs<GroupLayer>(layer.get())) {
            sendLayers(group->children, opacity * group->opacity, isShown);
        } else {
            sendLayer(*layer, opacity, isShown);
        }
    }
}

void LiveInputUploader::sendLayer(const LayerNode& layer, double opacity, bool visible) {
    Sent& sent = sent_[layer.id];
    sendLook(layer, opacity, visible, sent);
    sendDirections(layer, sent);
    if (const Cage* cage = document_.part<MeshStore>().firstCageOfLayer(layer.id); cage && cage->pointCount() > 0)
        sendCage(*cage, sent);
    followAgain(layer.id);
}

void LiveInputUploader::sendLook(const LayerNode& layer, double opacity, bool visible, Sent& sent) {
    LayerLookNotifiers& looks = document_.layers.looks();
    const QPointF offset = looks.offsetOf(layer.id).value();
    LayerChunkLook look{
        .x = layer.x,
        .y = layer.y,
        .scale = layer.scale * sent.pictureScale.width(),
        .scaleY = layer.verticalScale() * sent.pictureScale.height(),
        .rotation = layer.rotation,
        .opacity = std::clamp(opacity * looks.opacityOf(layer.id, layer.opacity).value(), 0.0, 1.0),
        .visible = visible,
        .blend = looks.blendModeOf(layer.id, layer.blendMode()).value(),
        .tx = offset.x(),
        .ty = offset.y(),
        .clipTargets = looks.clipTargetsOf(layer.id).value(),
    };
    if (!sent.place || placeOf(*sent.place) != placeOf(look)) {
        engine_.Live_SetLayerTransform(model_, layer.id, look.x, look.y, float(look.scale), float(look.scaleY),
                                       float(look.rotation), float(look.tx), float(look.ty));
        sent.place = look;
        sentAny_ = true;
    }
    if (!sent.look || appearanceOf(*sent.look) != appearanceOf(look)) {
        engine_.Live_SetAuthoredAppearance(model_, layer.id, float(look.opacity), look.visible, int(look.blend),
                                           look.clipTargets.data(), int(look.clipTargets.size()));
        sent.look = std::move(look);
        sentAny_ = true;
    }
}

void LiveInputUploader::sendDirections(const LayerNode& layer, Sent& sent) {
    const PoseDirection* const pose =
        layer.kind() == LayerKind::pose ? document_.part<PoseDirectionState>().find(layer.id) : nullptr;
    if (pose && (!sent.pose || sent.pose->value != *pose)) {
        // A fresh model shows the cage as the document has it, which may depart from the pose.
        const float yaw = float(pose->direction.x()), pitch = float(pose->direction.y()), roll = radians(pose->roll);
        const bool taken = isFresh_ ? engine_.Live_SetPoseContext(model_, layer.id, yaw, pitch, roll) != 0
                                    : core_.Core_SetPoseDirection(model_, layer.id, yaw, pitch, roll) == kCoreOk;
        sent.pose = {*pose, taken};
        sent.posedBy.reset();
        if (taken && !isFresh_) sent.posedBy = document_.part<PoseKeyframeStore>().changedAt(layer.id);
        if (taken && document_.part<PoseDirectionState>().isWithShape(layer.id)) sent.cage.emplace();  // to be sent anew
        sentAny_ = true;
    }
    const EyeQuery* const eyes = document_.part<EyeQueries>().find(layer.id);
    const EyeGaze* const gaze = document_.part<EyeQueries>().gazeOf(layer.id);
    // Another model must not take back what the artist has made of the eyes.
    const bool isShapedSince = eyes && gaze && !gaze->isFollowed && gaze->query == *eyes;
    const bool isAwaited = gaze && gaze->isAwaited();
    if (eyes && !isShapedSince && (isAwaited || !sent.eyes || sent.eyes->value != *eyes)) {
        const bool taken = engine_.Live_SetEyeQuery(model_, layer.id, float(eyes->head.x()), float(eyes->head.y()),
                                                    float(eyes->gaze.x()), float(eyes->gaze.y()));
        sent.eyes = {*eyes, taken};
        sentAny_ = true;
        if (isAwaited) {
            document_.part<EyeQueries>().forgetGaze(layer.id);
            if (taken) sent.cage = *shapeOf(document_, layer.id);
        }
        const auto modelCage = sent.cage;
        followGaze(layer.id, *eyes);
        if (!taken) sent.cage = modelCage;  // it lacks keyframes that the next model will know, and is given their shape
    }
}

void LiveInputUploader::followGaze(int layer, const EyeQuery& query) {
    const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(layer);
    if (!cage || editedLayers_.contains(layer)) return;
    const auto& keyframes = document_.part<EyeKeyframeStore>().keyframesOf(layer);
    std::vector<QPointF> shape = eyeShape(engine_, keyframes, cage->pointCount(), query);
    if (shape.empty()) return;
    std::vector<QPointF> shift = eyeShape(engine_, keyframes, cage->pointCount(), {});
    for (std::size_t i = 0; i < shift.size(); ++i) shift[i] = shape[i] - shift[i];
    document_.part<EyeQueries>().setGaze(layer, {query, std::move(shift), true});
    if (!document_.part<PoseBindings>().isBound(layer)) return;  // its cage follows the rig
    sent_[layer].cage = shape;
    document_.part<AuthoredOffsets>().set(layer, std::move(shape));
}

/// Eyes that are as their keyframes have them, such as after a key or undo, go with what becomes of those. This model
/// may know other ones and is not asked.
void LiveInputUploader::followAgain(int layer) {
    auto& queries = document_.part<EyeQueries>();
    const EyeGaze* const gaze = queries.gazeOf(layer);
    if (!gaze || gaze->isFollowed || !followsEyeKeyframes(engine_, document_, layer)) return;
    const EyeQuery query = gaze->query;
    queries.setLive(layer, query);
    sent_[layer].eyes = {query, false};
    followGaze(layer, query);
}

void LiveInputUploader::followLiveGaze(int layer, const EyeQuery& query) {
    putEyesAside(engine_, document_, layer);
    document_.part<EyeQueries>().setLive(layer, query);
    sent_[layer].eyes = {query, true};
    followGaze(layer, query);
}

// ---- Cages ----

void LiveInputUploader::sendCage(const Cage& cage, Sent& sent) {
    const int layer = cage.layerId();
    const std::vector<QPointF>& deltas = cage.controlDeltas();
    holdWhatIsDragged(cage);

    // A model begins with all cages at rest that it holds nothing of. Sending one would take it from its eye keyframes.
    if (!sent.cage) sent.cage.emplace(deltas.size());
    if (std::vector<QPointF> authored = *shapeOf(document_, layer); sent.cage != authored) {
        engine_.Live_SetAuthoredCage(model_, layer, flat(authored), int(authored.size()));
        sent.cage = std::move(authored);
        sent.posedBy.reset();
        letGazeGo(layer);
        sentAny_ = true;
    }

    std::vector<QPointF> held;
    if (isAtRest_) {
        held.resize(deltas.size());
    } else if (const auto edited = editedLayers_.find(layer); edited != editedLayers_.end()) {
        held = deltas;
        for (std::size_t i = 0; i < std::min(held.size(), edited->second.size()); ++i) held[i] += edited->second[i];
    }
    if (sent.heldCage != held) {
        engine_.Live_SetCageOverride(model_, layer, held.empty() ? nullptr : flat(held), int(held.size()));
        sent.heldCage = std::move(held);
        sentAny_ = true;
    }
    if (document_.part<PoseBindings>().isBound(layer)) sendDeparture(cage, sent);
}

void LiveInputUploader::holdWhatIsDragged(const Cage& cage) {
    const int layer = cage.layerId();
    std::vector<QPointF>& seen = seenDeltas_.try_emplace(layer, cage.controlDeltas()).first->second;
    const bool hasChanged = seen != cage.controlDeltas();
    const auto& gesture = document_.part<CanvasGesture>();
    const bool isOpen = gesture.openLayer.value() == layer;
    const bool isDragged = gesture.active.value() && (hasChanged || gesture.grabbedLayer == layer);
    if ((isOpen || isDragged) && !isAtRest_ && !editedLayers_.contains(layer)) {
        std::vector<QPointF> lead = leadOf(layer, seen);
        if (hasChanged || !lead.empty()) editedLayers_.emplace(layer, std::move(lead));
    }
    if (hasChanged) seen = cage.controlDeltas();
}

/// How far the model has the points of a cage from where the document has them; empty for not to speak of.
std::vector<QPointF> LiveInputUploader::leadOf(int layer, const std::vector<QPointF>& deltas) {
    constexpr double kLeastLead = 0.01;  // pixels
    floats_.resize(2 * deltas.size());
    if (!engine_.Live_RigCage(model_, layer, floats_.data(), int(deltas.size()))) return {};
    std::vector<QPointF> lead = pointsOf(floats_);
    for (std::size_t i = 0; i < lead.size(); ++i) lead[i] -= deltas[i];
    const auto isNothing = [](QPointF away) { return std::hypot(away.x(), away.y()) < kLeastLead; };
    return std::ranges::all_of(lead, isNothing) ? std::vector<QPointF>() : lead;
}

/// Eyes stay as the artist has shaped them until they are asked for a gaze again.
void LiveInputUploader::letGazeGo(int layer) {
    if (document_.part<EyeKeyframeStore>().keyframesOf(layer).empty()) return;
    auto& queries = document_.part<EyeQueries>();
    const EyeGaze* const gaze = queries.gazeOf(layer);
    EyeGaze kept = gaze ? *gaze : EyeGaze();
    kept.isFollowed = false;
    queries.setGaze(layer, std::move(kept));
}

void LiveInputUploader::sendDeparture(const Cage& cage, Sent& sent) {
    const int layer = cage.layerId();
    const auto& registry = document_.part<PoseLayerRegistry>();
    const double blend = registry.baseBlendOf(layer);
    if (sent.baseBlend ? *sent.baseBlend != blend : blend > 0) {
        engine_.Live_SetChildBaseBlend(model_, layer, float(blend));
        sent.baseBlend = blend;
        sentAny_ = true;
    }

    const std::vector<QPointF>* const stored = registry.residualOf(layer);
    const bool counts = stored && int(stored->size()) == cage.pointCount();
    std::vector<QPointF> residual = counts ? *stored : std::vector<QPointF>();
    if (sent.residual == residual) return;
    engine_.Live_SetChildResidual(model_, layer, counts ? flat(residual) : nullptr, int(residual.size()));
    sent.residual = std::move(residual);
    sentAny_ = true;
}

const float* LiveInputUploader::flat(std::span<const QPointF> points) {
    floats_.clear();
    for (const QPointF& point : points) floats_.insert(floats_.end(), {float(point.x()), float(point.y())});
    return floats_.data();
}

void LiveInputUploader::cacheCage(const Cage& cage) {
    seenDeltas_[cage.layerId()] = cage.controlDeltas();
    sent_[cage.layerId()].cage = *shapeOf(document_, cage.layerId());
}

void LiveInputUploader::cachePoseDirection(int layer) {
    const PoseDirection* const pose = document_.part<PoseDirectionState>().find(layer);
    if (!pose) return;
    sent_[layer].pose = {*pose, true};
    sent_[layer].posedBy = document_.part<PoseKeyframeStore>().changedAt(layer);
}

// ---- Physics ----

void LiveInputUploader::sendPhysics() {
    std::vector<int> layers;
    for (const auto& [layer, model] : document_.part<PhysicsModelStore>().models()) layers.push_back(layer);
    for (const auto& [layer, sent] : sent_)
        if (!sent.physics.isEmpty() && std::ranges::find(layers, layer) == layers.end()) layers.push_back(layer);
    for (const int layer : layers) sentAny_ |= sendPhysics(layer);
}

bool LiveInputUploader::sendPhysics(int layer) {
    const PhysicsModel* const model = isAtRest_ ? nullptr : document_.part<PhysicsModelStore>().modelOfLayer(layer);
    const auto record = model ? buildLivePhysicsPayload(*model, document_.part<MeshStore>()) : std::nullopt;
    QByteArray& sent = sent_[layer].physics;
    if (!record) {
        if (sent.isEmpty()) return false;
        sent.clear();
        engine_.Live_SetPhysics(model_, layer, nullptr, 0);
        return true;
    }
    QByteArray bytes = physicsBytes(*record, payload_);
    if (bytes == sent) return false;
    // A refused record is offered again.
    if (!engine_.Live_SetPhysics(model_, layer, reinterpret_cast<const std::uint8_t*>(bytes.constData()),
                                 int(bytes.size())))
        return false;
    sent = std::move(bytes);
    return true;
}

}  // namespace quillo
