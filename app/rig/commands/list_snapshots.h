#pragma once

// What the undo steps of the rig's lists keep. Their controllers are ListEditController<ExpressionsSnapshot>
// and ListEditController<PoseEyeSnapshot>; each knows what is selected by its id.

#include <optional>
#include <vector>

#include "app/rig/model/expressions/expression_keyframe.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_keyframe.h"

namespace quillo {

class DocumentState;

/// The expressions with their pairs.
struct ExpressionsSnapshot {
    std::vector<ExpressionKeyframe> expressions;
    std::vector<MatchedPair> pairs;

    static ExpressionsSnapshot take(DocumentState& document);
    void restore(DocumentState& document) const;

    friend bool operator==(const ExpressionsSnapshot&, const ExpressionsSnapshot&) = default;
};

/// The eye keyframes, and the pose keyframes of the pose layer being edited, if any.
struct PoseEyeSnapshot {
    std::optional<int> poseLayerId{};
    std::vector<PoseKeyframe> poseKeyframes{};
    EyeKeyframeStore::Lists eyeKeyframes{};

    static PoseEyeSnapshot take(DocumentState& document, std::optional<int> poseLayerId);
    void restore(DocumentState& document) const;

    friend bool operator==(const PoseEyeSnapshot&, const PoseEyeSnapshot&) = default;
};

}  // namespace quillo
