#pragma once

#include <algorithm>
#include <vector>

#include "app/rig/model/poses/pose_keyframe.h"

namespace quillo {

/// How a layer that rides on a pose looks in each of its keyframes: `own` where a keyframe says nothing. Empty where that
/// is the same in all: then the look is the layer's own, and the artist, expressions and clips may change it.
template <class Value>
std::vector<Value> looksInPoses(const std::vector<PoseKeyframe>& keyframes, OrderedMap<int, Value> LayerAppearance::*values,
                                int layer, const Value& own) {
    std::vector<Value> looks;
    for (const PoseKeyframe& keyframe : keyframes) looks.push_back((keyframe.appearance.*values).valueOr(layer, own));
    if (std::ranges::all_of(looks, [&](const Value& look) { return look == looks.front(); })) looks.clear();
    return looks;
}

}  // namespace quillo
