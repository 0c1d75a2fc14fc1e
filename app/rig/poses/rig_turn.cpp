#include "app/rig/poses/rig_turn.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/engine/session/eye_shape.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/eye_keyframe_store.h"

namespace quillo {

namespace {

bool follows(EditorContext& session, int layer) {
    return followsEyeKeyframes(session.engine.bindings(), session.document, layer);
}

/// The eyes go on looking there, without a change of their shape.
void keepShapeFor(EyeQueries& queries, int layer, const EyeQuery& turned) {
    const EyeGaze* const gaze = queries.gazeOf(layer);
    queries.setGaze(layer, {.query = turned, .shift = gaze ? gaze->shift : std::vector<QPointF>()});
    queries.setLive(layer, turned);
}

}  // namespace

RigTurn rigTurnOf(EditorContext& session) {
    DocumentState& document = session.document;
    const auto& manual = session.part<ManualHeadPose>();
    RigTurn turn{.head = manual.angles(),
                 .gaze = manual.gaze(),
                 .departures = document.part<PoseLayerRegistry>().departures()};
    for (const Cage* cage : document.part<MeshStore>().cagesByLayer()) {
        const int layer = cage->layerId();
        if (!layerAs<PoseLayerNode>(document.layers.layerNodeById(layer))) continue;
        LayerStance stance = *stanceOf(document, layer);
        if (!stance.direction) stance.direction.emplace();  // it looks straight ahead
        turn.poseLayers.set(layer, std::move(stance));
    }
    const auto& queries = document.part<EyeQueries>();
    for (const int layer : document.part<EyeKeyframeStore>().eyeKeyframeLayerIds()) {
        if (const std::vector<QPointF>* const aside = queries.asideOf(layer)) {  // a tracker poses them just now
            turn.eyes.set(layer, {.shape = *aside, .gaze = EyeGaze()});
            continue;
        }
        const EyeGaze* const gaze = queries.gazeOf(layer);
        turn.eyes.set(layer, {.query = queries.shownQueryOf(layer),
                              .shape = follows(session, layer) ? std::nullopt : shapeOf(document, layer),
                              .gaze = gaze ? std::optional(*gaze) : std::nullopt});
    }
    return turn;
}

void turnRigTo(EditorContext& session, const RigTurn& turn) {
    DocumentState& document = session.document;
    auto& manual = session.part<ManualHeadPose>();
    manual.setHeadPose({}, {.yaw = turn.head.yaw, .pitch = turn.head.pitch, .roll = turn.head.roll});
    manual.setGaze(turn.gaze.x(), turn.gaze.y());
    for (const auto& [layer, stance] : turn.poseLayers) setStance(document, layer, stance);
    auto& queries = document.part<EyeQueries>();
    for (const auto& [layer, eyes] : turn.eyes) {
        queries.forgetAside(layer);
        if (eyes.shape) {
            keepShapeFor(queries, layer, eyes.query);
            if (eyes.gaze) queries.setGaze(layer, *eyes.gaze);
            setShape(document, layer, *eyes.shape);
        } else {
            queries.set(layer, eyes.query);
            queries.awaitGaze(layer);
        }
    }
    document.part<PoseLayerRegistry>().replaceAll(turn.departures);
}

bool hasLostShapes(const RigTurn& before, const RigTurn& after) {
    return before.departures != after.departures || std::ranges::any_of(before.eyes, [&](const auto& entry) {
               const RigTurn::Eyes* const now = after.eyes.get(entry.first);
               return entry.second.shape && now && !now->shape;
           });
}

void turnEyes(EditorContext& session, int layer, const EyeQuery& turned, bool movesGaze) {
    auto& queries = session.document.part<EyeQueries>();
    queries.forgetAside(layer);
    const bool isShaped = !follows(session, layer);
    if (isShaped && !(movesGaze && turned.gaze != queries.shownQueryOf(layer).gaze)) return keepShapeFor(queries, layer, turned);
    queries.set(layer, turned);
    queries.awaitGaze(layer);
}

}  // namespace quillo
