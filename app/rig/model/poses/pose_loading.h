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

/// Binds a layer to a pose layer and takes its cage as it stands for the artist's part of its shape. The
/// members of a unified image lose their own bindings to it. False where PoseBindings refuses.
bool bindChild(DocumentState& document, int childId, int poseId);

/// Older projects keep what child layers add to a pose apart from the keyframes. A correction without a
/// keyframe within 0.05 of its direction is logged and dropped.
void applyLegacyCorrection(PoseKeyframeStore& keyframes, int poseId, int childId, QPointF direction,
                           std::vector<QPointF> residual);
/// The whole list as a project holds it. Throws JsonError.
void applyLegacyCorrections(PoseKeyframeStore& keyframes, const Json& list);

/// Forgets bindings, offsets and keyframes of all other layers.
void prunePoseRecords(DocumentState& document, const OrderedSet<int>& layerIds);

}  // namespace quillo
