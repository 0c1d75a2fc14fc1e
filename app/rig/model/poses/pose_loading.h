#pragma once

// What concerns the pose records of a document together. The steps of a load, in order: bindChild() for
// each binding, the keyframes of the poses and of the eyes, the corrections of older projects, the
// authored offsets, prunePoseRecords().

#include <vector>

#include <QPointF>

#include "app/base/json_fwd.h"
#include "app/base/ordered_set.h"

namespace quillo {

class DocumentState;
class PoseKeyframeStore;

/// Binds a layer to a pose layer. It keeps its own shape, whatever it rides on already. The members of a unified image
/// lose their own bindings to it. False where PoseBindings refuses.
bool bindChild(DocumentState& document, int childId, int poseId);
/// A layer that rides on nothing any more stands in its own shape. False where it isn't bound to the pose layer.
bool unbindChild(DocumentState& document, int childId, int poseId);

/// Older projects keep what child layers add to a pose apart from the keyframes. A correction without a
/// keyframe within 0.05 of its direction is logged and dropped.
void applyLegacyCorrection(PoseKeyframeStore& keyframes, int poseId, int childId, QPointF direction,
                           std::vector<QPointF> residual);
/// The whole list as a project holds it. Throws JsonError.
void applyLegacyCorrections(PoseKeyframeStore& keyframes, const Json& list);

/// What a project says of its pose layers: `document.part<PoseRecordsForm>()`.
struct PoseRecordsForm {
    /// Their cages hold only what was sculpted and taken into no keyframe, and each keyframe only the looks that it
    /// changes. Older autosaves may have been written with a turned head, older projects with looks that count for nothing.
    bool isCurrent = false;
};
/// What was sculpted on pose layers and taken into no keyframe stays so. Those of an older autosave are laid at rest.
void completePoseLayers(DocumentState& document, bool isAutosave);

/// Forgets bindings, offsets and keyframes of all other layers. What rode on these alone stands in its own shape.
void prunePoseRecords(DocumentState& document, const OrderedSet<int>& layerIds);

}  // namespace quillo
