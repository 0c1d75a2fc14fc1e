#include "app/rig/poses/rig_turn.h"

#include <algorithm>
#include <numbers>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/tracker/drive/live_drive.h"

namespace quillo {

namespace {

HeadAngles headAnglesOf(const PoseDirection& turned) {
    return {.yaw = turned.direction.x() * kDirectionRadians,
            .pitch = turned.direction.y() * kDirectionRadians,
            .roll = turned.roll * std::numbers::pi / 180};
}

}  // namespace

RigTurn rigTurnOf(EditorContext& session) {
    DocumentState& document = session.document;
    const auto& manual = session.part<ManualHeadPose>();
    RigTurn turn{.head = manual.angles(), .gaze = manual.gaze(), .shapes = keptShapes(document)};
    for (const auto& [layer, shape] : turn.shapes) {
        if (!layerAs<PoseLayerNode>(document.layers.layerNodeById(layer))) continue;
        const PoseDirection* const direction = document.part<PoseDirectionState>().find(layer);
        turn.directions.set(layer, direction ? *direction : PoseDirection());
    }
    for (const int layer : document.part<EyeKeyframeStore>().eyeKeyframeLayerIds())
        turn.eyes.set(layer, document.part<EyeQueries>().shownQueryOf(layer));

    // A phone turns them without the pads: all heads that have poses.
    const auto& takers = session.part<LiveDriveTakers>();
    const auto& poses = document.part<PoseKeyframeStore>();
    const auto head = std::ranges::find_if(
        turn.directions, [&](const auto& turned) { return !poses.keyframesOf(turned.first).empty(); });
    if (takers.isHeadDriven && !takers.isHeadByHand && head != turn.directions.end())
        turn.head = headAnglesOf(head->second);
    if (takers.isGazeDriven && !takers.isGazeByHand && !turn.eyes.empty()) turn.gaze = turn.eyes.begin()->second.gaze;
    return turn;
}

void turnRigTo(EditorContext& session, const RigTurn& turn) {
    DocumentState& document = session.document;
    auto& manual = session.part<ManualHeadPose>();
    manual.setHeadPose({}, {.yaw = turn.head.yaw, .pitch = turn.head.pitch, .roll = turn.head.roll});
    manual.setGaze(turn.gaze.x(), turn.gaze.y());
    for (const auto& [layer, direction] : turn.directions) document.part<PoseDirectionState>().set(layer, direction);
    for (const auto& [layer, query] : turn.eyes) document.part<EyeQueries>().set(layer, query);
    for (const auto& [layer, shape] : turn.shapes) setKeptShape(document, layer, shape);
}

bool hasLostShapes(const RigTurn& before, const RigTurn& after) {
    return std::ranges::any_of(before.shapes, [&](const auto& entry) {
        const KeptShape &was = entry.second, *const now = after.shapes.get(entry.first);
        return now && (was.departure != now->departure || (was.eyes != now->eyes && now->eyes == EyeStance::posed));
    });
}

void turnEyes(EditorContext& session, int layer, const EyeQuery& turned, bool movesGaze) {
    DocumentState& document = session.document;
    auto& queries = document.part<EyeQueries>();
    const bool looksElsewhere = movesGaze && turned.gaze != queries.shownQueryOf(layer).gaze;
    queries.set(layer, turned);
    if (looksElsewhere) queries.setStance(layer, EyeStance::posed);
}

}  // namespace quillo
