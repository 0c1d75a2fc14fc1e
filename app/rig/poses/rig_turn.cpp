/*
 * Takes a snapshot of how the rig is turned, writes such a snapshot back, and compares two of them
 * for shapes that went in between. rigTurnOf() reads the manual head pose, pose directions, eye
 * queries and kept shapes, and turnRigTo() writes the same things to the same places. The
 * comparisons work on the snapshots, except that hasLostShapes() also asks the document's
 * expressions. turnEyes() stands apart: it turns the eyes of one layer and settles which stance
 * they have afterwards.
 */
#include "app/rig/poses/rig_turn.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/poses/eye_keyframe_store.h"

namespace quillo {

namespace {

// Any change of the departure counts, but changed eyes only when they end up posed: from worn to
// posed is taken, from posed to worn is not.
bool isTaken(const KeptShape& was, const KeptShape& now) {
    return was.departure != now.departure || (was.eyes != now.eyes && now.eyes == EyeStance::posed);
}

}  // namespace

RigTurn rigTurnOf(EditorContext& session) {
    DocumentState& document = session.document;
    const auto& manual = session.part<ManualHeadPose>();
    RigTurn turn{.head = manual.angles(), .gaze = manual.gaze(), .shapes = keptShapes(document)};
    for (const auto& [layer, shape] : turn.shapes) {
        if (!layerAs<PoseLayerNode>(document.layers.layerNodeById(layer))) continue;
        const PoseDirection* const direction = document.part<PoseDirectionState>().find(layer);
        // A layer without a stored direction gets the default one, since turnRigTo() writes only
        // layers that are listed here and would otherwise leave a later turn in place.
        turn.directions.set(layer, direction ? *direction : PoseDirection());
    }
    for (const int layer : document.part<EyeKeyframeStore>().eyeKeyframeLayerIds())
        turn.eyes.set(layer, document.part<EyeQueries>().shownQueryOf(layer));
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

bool hasTakenShapes(const RigTurn& before, const RigTurn& after) {
    return std::ranges::any_of(before.shapes, [&](const auto& entry) {
        // A layer that is missing from the later snapshot does not count as taken.
        const KeptShape* const now = after.shapes.get(entry.first);
        return now && isTaken(entry.second, *now);
    });
}

bool hasLostShapes(DocumentState& document, const RigTurn& before, const RigTurn& after) {
    return std::ranges::any_of(before.shapes, [&](const auto& entry) {
        const auto& [layer, was] = entry;
        const KeptShape* const now = after.shapes.get(layer);
        if (!now || !isTaken(was, *now)) return false;
        // A changed departure is lost at once. Where only the eyes changed, their own shape is
        // lost unless an expression of that layer has it.
        return was.departure != now->departure || !document.part<ExpressionList>().hasShape(layer, was.own);
    });
}

void turnEyes(EditorContext& session, int layer, const EyeQuery& turned, bool movesGaze) {
    DocumentState& document = session.document;
    auto& queries = document.part<EyeQueries>();
    // Worked out before the query is set, because it compares with the gaze that is shown until
    // then.
    const bool looksElsewhere = movesGaze && turned.gaze != queries.shownQueryOf(layer).gaze;
    queries.set(layer, turned);
    if (looksElsewhere && queries.stanceOf(layer) != EyeStance::worn) queries.setStance(layer, EyeStance::posed);
}

}  // namespace quillo
