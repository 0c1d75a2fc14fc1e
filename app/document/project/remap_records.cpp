/*
 * Translates the ids inside copied rig records, so that the copies refer to copied layers and
 * expressions. Maps keyed by id go through remapKeys, which drops entries without a new id, while
 * a record's own id or layer falls back to the old one. The originals are never changed: each
 * function starts from a full copy and replaces only the parts that contain ids.
 */
#include "app/document/project/remap_records.h"

namespace quillo {

namespace {

// With ids {2: 20}, the values {2: a, 3: b} become {20: a}.
template <class Id, class Value>
OrderedMap<Id, Value> remapKeys(const OrderedMap<Id, Value>& values, const OrderedMap<Id, Id>& ids) {
    OrderedMap<Id, Value> remapped;
    for (const auto& [id, value] : values)
        if (const Id* copy = ids.get(id)) remapped.set(*copy, value);
    return remapped;
}

LayerAppearance remapAppearance(const LayerAppearance& appearance, const CopiedIds& ids) {
    return {.opacity = remapKeys(appearance.opacity, ids.layers),
            .visibility = remapKeys(appearance.visibility, ids.layers),
            .blendMode = remapKeys(appearance.blendMode, ids.layers)};
}

}  // namespace

AnimationClip remapClip(const AnimationClip& clip, const CopiedIds& ids) {
    AnimationClip copy = clip;
    copy.id = makeTimestampedId("ac");
    // A clip whose layer wasn't copied stays on the original layer.
    copy.layerId = ids.layers.valueOr(clip.layerId, clip.layerId);
    for (ClipKey& key : copy.keys) key = remapClipKeyLayers(key, ids);
    // Unlike the layer, a trigger expression that wasn't copied is cleared, so the copy doesn't
    // react to the original.
    copy.triggerSettings.exprId = ids.expressions.valueOr(clip.triggerSettings.exprId, {});
    return copy;
}

ClipKey remapClipKeyLayers(const ClipKey& key, const CopiedIds& ids) {
    ClipKey copy = key;
    copy.deltas = remapKeys(key.deltas, ids.layers);
    copy.appearance = remapAppearance(key.appearance, ids);
    return copy;
}

ExpressionKeyframe remapExpression(const ExpressionKeyframe& expression, const CopiedIds& ids) {
    ExpressionKeyframe copy = expression;
    copy.id = ids.expressions.valueOr(expression.id, expression.id);
    copy.deltas = remapKeys(expression.deltas, ids.layers);
    copy.appearance = remapAppearance(expression.appearance, ids);
    copy.clipTargets = remapKeys(expression.clipTargets, ids.layers);
    for (auto& [layer, targets] : copy.clipTargets) {
        // Unknown targets have to go first, because the next line dereferences the lookup. With
        // {3: 13}, the targets {3, 7} become {13}. A list that loses all its targets stays as an
        // empty entry.
        std::erase_if(targets, [&](int target) { return !ids.layers.contains(target); });
        for (int& target : targets) target = *ids.layers.get(target);
    }
    copy.pairWeightCurves = remapKeys(expression.pairWeightCurves, ids.expressions);
    copy.pairOpacityCurves = remapKeys(expression.pairOpacityCurves, ids.expressions);
    return copy;
}

PoseKeyframe remapPoseKeyframe(const PoseKeyframe& keyframe, const CopiedIds& ids) {
    // The keyframe's deltas are not keyed by layer and stay as copied.
    PoseKeyframe copy = keyframe;
    copy.overrides = remapKeys(keyframe.overrides, ids.layers);
    copy.appearance = remapAppearance(keyframe.appearance, ids);
    return copy;
}

std::vector<std::pair<int, int>> remapPoseBindings(const std::vector<std::pair<int, int>>& bindings,
                                                   const CopiedIds& ids) {
    std::vector<std::pair<int, int>> remapped;
    // A binding needs both ends; one with only its child or only its pose copied is dropped.
    for (const auto& [child, pose] : bindings)
        if (ids.layers.contains(child) && ids.layers.contains(pose))
            remapped.emplace_back(*ids.layers.get(child), *ids.layers.get(pose));
    return remapped;
}

}  // namespace quillo
