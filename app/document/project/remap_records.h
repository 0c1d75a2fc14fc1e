#pragma once

// Copies of rig records that name the copies of the layers and expressions that the originals name. What was not
// copied along is left out.

#include <utility>
#include <vector>

#include "app/animation/model/clips/animation_clip.h"
#include "app/rig/model/expressions/expression_keyframe.h"
#include "app/rig/model/poses/pose_keyframe.h"

namespace quillo {

/// Old id to new id.
struct CopiedIds {
    OrderedMap<int, int> layers{};
    OrderedMap<QString, QString> expressions{};
};

/// The clip gets an id of its own.
AnimationClip remapClip(const AnimationClip& clip, const CopiedIds& ids);
ClipKey remapClipKeyLayers(const ClipKey& key, const CopiedIds& ids);
ExpressionKeyframe remapExpression(const ExpressionKeyframe& expression, const CopiedIds& ids);
PoseKeyframe remapPoseKeyframe(const PoseKeyframe& keyframe, const CopiedIds& ids);
std::vector<std::pair<int, int>> remapPoseBindings(const std::vector<std::pair<int, int>>& bindings,
                                                   const CopiedIds& ids);

}  // namespace quillo
