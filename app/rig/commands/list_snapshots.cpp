/*
 * Copies the rig's lists out of the document by value and writes them back whole, so a snapshot
 * can be restored any number of times.
 */
#include "app/rig/commands/list_snapshots.h"

#include "app/document/model/document_state.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/poses/pose_keyframe_store.h"

namespace quillo {

ExpressionsSnapshot ExpressionsSnapshot::take(DocumentState& document) {
    return {document.part<ExpressionList>().expressions(), document.part<PairList>().pairs()};
}

void ExpressionsSnapshot::restore(DocumentState& document) const {
    document.part<ExpressionList>().replaceAll(expressions);
    document.part<PairList>().replaceAll(pairs);
}

PoseEyeSnapshot PoseEyeSnapshot::take(DocumentState& document, std::optional<int> poseLayerId) {
    PoseEyeSnapshot snapshot{.poseLayerId = poseLayerId, .eyeKeyframes = document.part<EyeKeyframeStore>().lists()};
    // Without a pose layer the pose list stays empty, and restore() then leaves the pose store
    // alone.
    if (poseLayerId) snapshot.poseKeyframes = document.part<PoseKeyframeStore>().keyframesOf(*poseLayerId);
    return snapshot;
}

void PoseEyeSnapshot::restore(DocumentState& document) const {
    document.part<EyeKeyframeStore>().restore(eyeKeyframes);
    // Only this layer's poses are replaced, whereas the eye keyframes of all layers are.
    if (poseLayerId) document.part<PoseKeyframeStore>().setKeyframes(*poseLayerId, poseKeyframes);
}

}  // namespace quillo
