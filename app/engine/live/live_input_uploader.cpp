/*
 * Compares the document with a per-layer record of what the running model was last told, and calls
 * the engine where the two differ. A rebuild goes through reset(), which fills that record from
 * the inputs of the new model; run() then walks the layer tree and sends each layer's look, poses,
 * direction and cage in that order, and physics last. The order matters, since poses and
 * directions clear parts of the record that the cage step reads. A missing value in the record
 * means that the model holds nothing known, which differs from an empty one. The float and payload
 * buffers are shared by the steps, so what they hold is good only until the next use.
 */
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
#include "app/rig/model/live/shown_shifts.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/point_deltas.h"
#include "app/rig/model/poses/carrying_head.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/looks_by_hand.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/runtime_builder/driver_records.h"

namespace quillo {

namespace {

// The count starts anew with each run that gets past the early return, so the layers are looked at
// on the thirtieth run after it even if nobody marked them.
constexpr int kRunsBetweenPasses = 30;

// The fields that go out with Live_SetLayerTransform. The tuple holds references, so the look must
// outlive it.
auto placeOf(const LayerChunkLook& look) {
    return std::tie(look.x, look.y, look.scale, look.scaleY, look.rotation, look.tx, look.ty);
}

// The fields that go out with Live_SetAuthoredAppearance, kept apart from the place so that a
// change of opacity does not send the transform too.
auto appearanceOf(const LayerChunkLook& look) {
    return std::tie(look.opacity, look.visible, look.blend, look.clipTargets);
}

float radians(double degrees) { return float(degrees * std::numbers::pi / 180); }

/// Empty where no point is moved.
std::vector<QPointF> emptyForNone(std::vector<QPointF> offsets) {
    // Makes a list of zeros equal to no list, so that the comparison with the residual sent last
    // sees no change between them.
    if (std::ranges::all_of(offsets, &QPointF::isNull)) offsets.clear();
    return offsets;
}

// The bytes are copied out because the next payload overwrites the buffer. They also serve as the
// record of what was sent: two physics records count as equal when their bytes are.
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
        // Once the gesture is over, only the layer that is open for editing stays in hand; with
        // none open, all are let go. This comes before the layers are sent, so that the same pass
        // lifts the hold and sends the layer's own shape.
        if (!gesture.active.value())
            std::erase_if(editedLayers_, [&](const auto& edited) { return edited.first != gesture.openLayer.value(); });
        if (const LayerDocument* tree = document_.layers.document()) sendLayers(tree->rootLayers, 1, true);
    }
    // Physics has a flag of its own. Neither force nor the thirtieth run brings it here, so a
    // change that nobody marks is not sent.
    if (std::exchange(physicsDirty_, false)) sendPhysics();
    model_ = nullptr;
    return sentAny_;
}

// Takes the inputs as already sent, so that the next run sends only what was edited since they
// were gathered.
void LiveInputUploader::reset(const LiveModelInputs& inputs) {
    sent_.clear();
    poseKeyframes_ = inputs.poseKeyframes;
    knowEyes(inputs);
    for (const LiveModelInputs::Layer& layer : inputs.layers) {
        Sent& sent = sent_[layer.id];
        sent.place = sent.look = layer.look;
        sent.pictureScale = layer.pictureScale;
        sent.cageRest = layer.cageRest;
        // A layer without cage values keeps a missing cage here, which sendShape() reads as a cage
        // at rest.
        if (!layer.cage.empty()) sent.cage = layer.cage;
    }
    // Written by the same function as later records, so that unchanged physics compares equal byte
    // for byte.
    for (const PhysicsChunk& record : inputs.physics) sent_[record.layer].physics = physicsBytes(record, payload_);
    // This makes an empty list, not a missing one. No cage with points can equal it, so
    // sendShape() is sure to send, where a missing one could pass for a cage at rest.
    for (const int layer : document_.part<EyeKeyframeStore>().eyeKeyframeLayerIds())
        sent_[layer].cage.emplace();  // to be sent anew: the model would pose eyes that the artist has shaped
    // The layers in hand are kept: a drag goes on across a rebuild, and its hold is sent again
    // because the new record has none.
    seenDeltas_.clear();
    physicsDirty_ = true;
}

// sendEyes() hands a layer to its eye keyframes only while their generation is the one noted here,
// so a new generation calls for another pass.
void LiveInputUploader::knowEyes(const LiveModelInputs& inputs) {
    eyeKeyframes_ = inputs.eyeKeyframes;
    dirty_ = true;
}

// ---- Layers ----

void LiveInputUploader::sendLayers(const LayerList& layers, double opacity, bool visible) {
    // Opacities multiply on the way down: a layer of 0.5 in a group of 0.5 is sent with 0.25. A
    // hidden group hides whatever is below it, whatever the flags there say.
    for (const auto& layer : layers) {
        const bool isShown = visible && document_.layers.looks().flagOf(layer->id, layer->isVisible).value();
        if (const auto* group = layerAs<GroupLayer>(layer.get())) {
            sendLayers(group->children, opacity * group->opacity, isShown);
        } else {
            sendLayer(*layer, opacity, isShown);
        }
    }
}

// The order counts. New poses forget the direction sent, so that sendDirection() sends it again; a
// direction that is taken up forgets the cage and the residual, which sendCage() then compares
// afresh.
void LiveInputUploader::sendLayer(const LayerNode& layer, double opacity, bool visible) {
    // The reference stays good while others add layers to the map, as an unordered_map does not
    // move its elements.
    Sent& sent = sent_[layer.id];
    sendLook(layer, opacity, visible, sent);
    if (layer.kind() == LayerKind::pose) {
        sendPoses(layer.id, sent);
        sendDirection(layer.id, sent);
    }
    if (const Cage* cage = document_.part<MeshStore>().firstCageOfLayer(layer.id); cage && cage->pointCount() > 0)
        sendCage(*cage, sent);
}

void LiveInputUploader::sendLook(const LayerNode& layer, double opacity, bool visible, Sent& sent) {
    LayerLookNotifiers& looks = document_.layers.looks();
    const QPointF offset = looks.offsetOf(layer.id).value();
    // The scale sent is that of the picture the model has: a layer scale of 3 with a picture scale
    // of 2 goes out as 6.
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
        // Copied, as the appearance below still needs the look; there it is moved.
        sent.place = look;
        sentAny_ = true;
    }
    if (!sent.look || appearanceOf(*sent.look) != appearanceOf(look)) {
        engine_.Live_SetAuthoredAppearance(model_, layer.id, float(look.opacity), look.visible, int(look.blend),
                                           look.clipTargets.data(), int(look.clipTargets.size()));
        sent.look = std::move(look);
        sentAny_ = true;
    }
    const auto& byHand = document_.part<LooksByHand>();
    const std::array held{byHand.isHeld(layer.id, LayerLook::opacity), byHand.isHeld(layer.id, LayerLook::visible),
                          byHand.isHeld(layer.id, LayerLook::blendMode)};
    // The record starts with all three false, so a layer whose looks nobody holds causes no call.
    if (std::exchange(sent.heldLooks, held) != held) {
        engine_.Live_HoldLooks(model_, layer.id, held[0], held[1], held[2]);
        sentAny_ = true;
    }
}

// Sends head poses only if they changed after both the model was made and the last ones were sent.
// Each early return leaves the noted generation as it was, so the next pass tries again.
void LiveInputUploader::sendPoses(int layer, Sent& sent) {
    const qint64 changed = document_.part<PoseKeyframeStore>().changedAt(layer);
    if (changed <= std::max(poseKeyframes_, sent.poses)) return;
    const std::optional<PoseChunk> record = poseRecord(document_, layer);
    // Without a record the payload stays empty, and is sent with a size of 0.
    payload_.clear();
    if (record) {
        // Those for a cage that was drawn anew come with the next model, as it does.
        const auto movesOtherCage = [this](const auto& moved) { return hasOtherCage(moved.first); };
        const auto isForOthers = [&](const PoseChunk::Keyframe& keyframe) {
            return std::ranges::any_of(keyframe.overrides, movesOtherCage);
        };
        if (hasOtherCage(layer) || std::ranges::any_of(record->keyframes, isForOthers)) return;
        writePoseChunk(*record, payload_);
    }
    const QByteArrayView bytes = payload_.view();
    if (!engine_.Live_SetHeadPoses(model_, layer, reinterpret_cast<const std::uint8_t*>(bytes.data()),
                                   int(bytes.size())))
        return;
    sent.poses = changed;
    sent.pose.reset();  // a layer's first poses have no direction yet
    sentAny_ = true;
}

/// Whether the model has another cage for the layer than the document.
bool LiveInputUploader::hasOtherCage(int layer) {
    // Compares exactly, as floats, with the rest points that the model was made with. A cage with
    // points that the model was made without counts as another one. The call to flat() is there
    // for what it leaves in the shared buffer.
    const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(layer);
    const auto sent = sent_.find(layer);
    if (!cage || sent == sent_.end()) return false;
    flat(cage->controlPoints());
    return floats_ != sent->second.cageRest;
}

void LiveInputUploader::sendDirection(int layer, Sent& sent) {
    const PoseDirection* const turned = document_.part<PoseDirectionState>().find(layer);
    if (!turned) return;
    // Looking ahead replaces the direction without touching the document's, so the turned one is
    // sent again afterwards.
    const PoseDirection pose = looksAhead_ ? PoseDirection() : *turned;
    if (sent.pose == pose) return;
    const bool isPosed = core_.Core_SetPoseDirection(model_, layer, float(pose.direction.x()),
                                                     float(pose.direction.y()), radians(pose.roll)) == kCoreOk;
    // Noted even when the model refused it, or each pass would repeat the call; sendPoses() clears
    // it when poses arrive.
    sent.pose = pose;
    if (isPosed) {  // else the model has no pose of it yet, and shows the same as before
        sent.cage.reset();
        sent.residual.reset();
    }
    sentAny_ = true;
}

// ---- Cages ----

void LiveInputUploader::sendCage(const Cage& cage, Sent& sent) {
    const int layer = cage.layerId();
    const std::vector<QPointF>& deltas = cage.controlDeltas();
    holdWhatIsDragged(cage);

    std::vector<QPointF> held;
    // The lead keeps the cage under the pointer: if the model had a point at 8 when it was grabbed
    // with the document at 0, a drag to 5 holds it at 13.
    if (isInHand(layer)) held = sumOf(deltas, editedLayers_[layer]);
    if (sent.heldCage != held) {
        engine_.Live_SetCageOverride(model_, layer, held.empty() ? nullptr : flat(held), int(held.size()));
        sent.heldCage = std::move(held);
        sentAny_ = true;
    }

    const bool isHeld = !sent.heldCage.empty();  // nothing else moves it
    if (!isHeld && !sendEyes(cage, sent)) sendShape(cage, sent);
    // A residual sent earlier keeps a layer in this step after it is unbound, since the model
    // would otherwise stay with the old one.
    const bool isPoseLayer = layerAs<PoseLayerNode>(document_.layers.layerNodeById(layer));
    if (isPoseLayer || document_.part<PoseBindings>().isBound(layer) || sent.residual) sendDeparture(cage, sent);
}

// With no record of the cage it assumes what the model shows: the artist's own deltas once a
// direction was sent, else zeros. Only a shape that differs from this is sent.
void LiveInputUploader::sendShape(const Cage& cage, Sent& sent) {
    // A model begins with all cages at rest that it holds nothing of. Sending one would take it from its keyframes.
    if (!sent.cage) sent.cage = sent.pose ? cage.ownDeltas() : std::vector<QPointF>(std::size_t(cage.pointCount()));
    std::vector<QPointF> shape = shapeOf(cage);
    if (sent.cage == shape) return;
    engine_.Live_SetAuthoredCage(model_, cage.layerId(), flat(shape), int(shape.size()));
    sent.cage = std::move(shape);
    // The authored cage has replaced the eye query in the model, so even the same query must be
    // sent when the eye keyframes take over again.
    sent.eyes.reset();
    sentAny_ = true;
}

/// The artist's own with the moment that is looked at, and with the gaze of eyes that look somewhere.
std::vector<QPointF> LiveInputUploader::shapeOf(const Cage& cage) {
    const int layer = cage.layerId();
    const auto& keyframes = document_.part<EyeKeyframeStore>().keyframesOf(layer);
    const auto& queries = document_.part<EyeQueries>();
    // Looking ahead uses the default query, whatever the document says of the eyes.
    const EyeQuery query = looksAhead_ ? EyeQuery() : shownEyesOf(document_, layer);
    // With a trained face the keyframes give the whole shape and the artist's own deltas are left
    // out. Otherwise the gaze is added: own deltas of (0, 3) and a gaze of (5, 0) make (5, 3).
    if (isOfTrainedFace(layer) && anyFits(keyframes, cage.pointCount()))
        return eyeShape(engine_, keyframes, cage.pointCount(), query);
    std::vector<QPointF> shape = cage.ownDeltas();
    if (const ShownShifts::Shift* const moment = document_.part<ShownShifts>().find(layer, cage.id()))
        shape = sumOf(std::move(shape), moment->own);
    if (keyframes.empty() || !queries.addsGaze(layer)) return shape;
    return sumOf(std::move(shape), gazeOn(engine_, document_, cage, query));
}

bool LiveInputUploader::isOfTrainedFace(int layer) const {
    return followsTrainedFace_ && !looksAhead_ && document_.part<EyeQueries>().findPerformed(layer);
}

// A posed layer stops being left to its keyframes as soon as the moment that is looked at shifts
// it, as the model could not add that shift itself.
bool LiveInputUploader::isLeftToEyeKeyframes(int layer) const {
    const bool isPosed = document_.part<EyeQueries>().stanceOf(layer) == EyeStance::posed;
    return isOfTrainedFace(layer) || (isPosed && !document_.part<ShownShifts>().layers().contains(layer));
}

/// Has the eye keyframes pose the layer. False where the artist has shaped it, or the model knows other keyframes.
bool LiveInputUploader::sendEyes(const Cage& cage, Sent& sent) {
    const int layer = cage.layerId();
    const auto& keyframes = document_.part<EyeKeyframeStore>();
    if (!isLeftToEyeKeyframes(layer)) return false;
    // After an edit of the keyframes the model has old ones, so the layer goes through sendShape()
    // until knowEyes() tells of the new.
    if (keyframes.generation() != eyeKeyframes_ || !anyFits(keyframes.keyframesOf(layer), cage.pointCount()))
        return false;
    const EyeQuery query = looksAhead_ ? EyeQuery() : shownEyesOf(document_, layer);
    // True without a call, as the model poses the layer already; false would have the caller send
    // a shape over it.
    if (sent.eyes == query) return true;
    if (!engine_.Live_SetEyeQuery(model_, layer, float(query.head.x()), float(query.head.y()), float(query.gaze.x()),
                                  float(query.gaze.y())))
        return false;
    cacheEyes(layer, query);
    sentAny_ = true;
    return true;
}

// Leaves an empty cage in the record rather than none, so that the artist's shape is sent later
// even if it is at rest.
void LiveInputUploader::cacheEyes(int layer, const EyeQuery& query) {
    sent_[layer].eyes = query;
    sent_[layer].cage.emplace();  // to be sent anew when the artist has it again
}

void LiveInputUploader::holdWhatIsDragged(const Cage& cage) {
    const int layer = cage.layerId();
    // These are the deltas of the pass before. The lead is measured from them because the document
    // may already hold the first step of the drag: with the model at 0 and the document just moved
    // to 5, measuring from 5 would give a lead of -5 and hold the cage at 0.
    std::vector<QPointF>& seen = seenDeltas_.try_emplace(layer, cage.controlDeltas()).first->second;
    const auto& gesture = document_.part<CanvasGesture>();
    const bool isGrabbed = gesture.active.value() && gesture.grabbedLayer == layer;
    // The lead is taken once, when the layer comes into hand, and stays the same for as long as it
    // is held.
    if ((isGrabbed || gesture.openLayer.value() == layer) && !looksAhead_ && !editedLayers_.contains(layer))
        editedLayers_.emplace(layer, leadOf(layer, seen));
    if (seen != cage.controlDeltas()) seen = cage.controlDeltas();
}

/// How far the model has the points of a cage from where the document has them; empty for not to speak of.
std::vector<QPointF> LiveInputUploader::leadOf(int layer, const std::vector<QPointF>& deltas) {
    constexpr double kLeastLead = 0.01;  // pixels
    floats_.resize(2 * deltas.size());
    if (!engine_.Live_RigCage(model_, layer, floats_.data(), int(deltas.size()))) return {};
    std::vector<QPointF> lead = pointsOf(floats_);
    for (std::size_t i = 0; i < lead.size(); ++i) lead[i] -= deltas[i];
    const auto isNothing = [](QPointF away) { return std::hypot(away.x(), away.y()) < kLeastLead; };
    // One point that is away by 0.01 or more keeps the lead of all points, small ones included.
    return std::ranges::all_of(lead, isNothing) ? std::vector<QPointF>() : lead;
}

void LiveInputUploader::sendDeparture(const Cage& cage, Sent& sent) {
    const int layer = cage.layerId();
    const double blend = document_.part<PoseLayerRegistry>().baseBlendOf(layer);
    // A blend not sent yet counts as 0, so only a greater one is worth the first call; after that
    // any change is, back to 0 too.
    if (sent.baseBlend ? *sent.baseBlend != blend : blend > 0) {
        engine_.Live_SetChildBaseBlend(model_, layer, float(blend));
        sent.baseBlend = blend;
        sentAny_ = true;
    }

    // On the first pass the record is missing, which differs even from an empty residual. So one
    // call goes out that clears what the model may have.
    std::vector<QPointF> residual = emptyForNone(departureOf(cage));
    if (sent.residual == residual) return;
    engine_.Live_SetChildResidual(model_, layer, residual.empty() ? nullptr : flat(residual), int(residual.size()));
    sent.residual = std::move(residual);
    sentAny_ = true;
}

/// With the moment that is looked at.
std::vector<QPointF> LiveInputUploader::departureOf(const Cage& cage) {
    const int layer = cage.layerId();
    std::vector<QPointF> departure = document_.part<PoseLayerRegistry>().departureOf(layer).residual;
    // A residual of another size belongs to no points of this cage. Zeros take its place, so that
    // the moment's departure can be added point by point.
    if (int(departure.size()) != cage.pointCount()) departure.assign(std::size_t(cage.pointCount()), {});
    if (const ShownShifts::Shift* const moment = document_.part<ShownShifts>().find(layer, cage.id()))
        departure = sumOf(std::move(departure), moment->departure);
    return departure;
}

// The pointer is into the shared buffer and holds until the next call of this, of hasOtherCage()
// or of leadOf().
const float* LiveInputUploader::flat(std::span<const QPointF> points) {
    floats_.clear();
    for (const QPointF& point : points) floats_.insert(floats_.end(), {float(point.x()), float(point.y())});
    return floats_.data();
}

// Moves only the base from which the next grab measures its lead; what was sent stays as noted.
void LiveInputUploader::cacheCage(const Cage& cage) { seenDeltas_[cage.layerId()] = cage.controlDeltas(); }

void LiveInputUploader::cachePoseDirection(int layer) {
    const PoseDirection* const pose = document_.part<PoseDirectionState>().find(layer);
    if (!pose) return;
    // With the direction noted and the cage forgotten, sendShape() assumes that the model shows
    // the artist's own deltas.
    sent_[layer].pose = *pose;
    sent_[layer].cage.reset();
}

// ---- Physics ----

void LiveInputUploader::sendPhysicsTo(CoreModel* model) {
    model_ = model;
    // Cleared first, so that the next run() does not go through the same physics again.
    physicsDirty_ = false;
    sendPhysics();
    model_ = nullptr;
}

void LiveInputUploader::sendPhysics() {
    // Includes layers whose physics was sent but has since been removed, so that the model drops
    // it. They are gathered first because sending adds to the map, which must not happen while it
    // is walked.
    std::vector<int> layers;
    for (const auto& [layer, model] : document_.part<PhysicsModelStore>().models()) layers.push_back(layer);
    for (const auto& [layer, sent] : sent_)
        if (!sent.physics.isEmpty() && std::ranges::find(layers, layer) == layers.end()) layers.push_back(layer);
    for (const int layer : layers) sentAny_ |= sendPhysics(layer);
}

bool LiveInputUploader::sendPhysics(int layer) {
    const PhysicsModel* const model = document_.part<PhysicsModelStore>().modelOfLayer(layer);
    const auto record = model ? buildLivePhysicsPayload(*model, document_.part<MeshStore>()) : std::nullopt;
    QByteArray& sent = sent_[layer].physics;
    if (!record) {
        // Nothing was sent, so there is nothing to take away.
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
