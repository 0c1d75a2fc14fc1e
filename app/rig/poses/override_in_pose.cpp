/*
 * Collects the offsets that a pose layer's keyframes hold for one carried layer and has the engine
 * blend them for the direction the pose layer is turned to. The keyframes go over as flat float
 * arrays in matching order. Without a cage, a direction or a fitting keyframe the result is zero
 * offsets.
 */
#include "app/rig/poses/override_in_pose.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/rig/model/live/pose_direction_state.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/pose_keyframe_store.h"

namespace quillo {

std::vector<QPointF> overrideInPose(EditorContext& session, int poseLayer, const Cage& child) {
    const int points = child.pointCount();
    std::vector<QPointF> sum(child.controlDeltas().size());
    const Cage* const cage = session.document.part<MeshStore>().firstCageOfLayer(poseLayer);
    const PoseDirection* const turned = session.document.part<PoseDirectionState>().find(poseLayer);
    if (!cage || !turned) return sum;

    std::vector<float> directions, overrides;
    for (const PoseKeyframe& keyframe : session.document.part<PoseKeyframeStore>().keyframesOf(poseLayer)) {
        const std::vector<QPointF>* const offsets = keyframe.overrides.get(child.layerId());
        // A skipped keyframe adds to neither array, which keeps them in step: the engine is told
        // one point count for them all. Three keyframes of four points make 6 floats of directions
        // and 24 of overrides.
        if (!offsets || int(offsets->size()) != points || int(keyframe.deltas.size()) != cage->pointCount()) continue;
        directions.insert(directions.end(), {float(keyframe.dir.x()), float(keyframe.dir.y())});
        for (const QPointF offset : *offsets) overrides.insert(overrides.end(), {float(offset.x()), float(offset.y())});
    }
    if (directions.empty()) return sum;
    std::vector<float> interpolated(2 * sum.size());
    session.engine.bindings().Pose_InterpolateOverride(directions.data(), overrides.data(), int(directions.size() / 2),
                                                       points, float(turned->direction.x()),
                                                       float(turned->direction.y()), interpolated.data());
    for (std::size_t i = 0; i < sum.size(); ++i) sum[i] = {interpolated[2 * i], interpolated[2 * i + 1]};
    return sum;
}

}  // namespace quillo
