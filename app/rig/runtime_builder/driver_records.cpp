/*
 * Turns what moves a document's rig into the chunks of a runtime model: head poses, eye poses,
 * expressions, parameters and clips. Each function reads one store of the document and builds its
 * records in a single pass, without changing what it reads. Opacity, visibility and blend mode go
 * through GroupLooks::shown on their way, so a record holds them as that gives them for the layer.
 * Maps of the document become std::map, so their entries are written by ascending key. Poses
 * follow ascending layer ids, whereas clips keep the order of the layers they are given.
 */
#include "app/rig/runtime_builder/driver_records.h"

#include <algorithm>

#include "app/animation/model/clips/clip_store.h"
#include "app/document/commands/layer_look_command.h"
#include "app/document/model/document_state.h"
#include "app/document/model/group_looks.h"
#include "app/files/runtime/layer_chunks.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/expression_looks.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/model/poses/pose_looks.h"

namespace quillo {

namespace {

template <class Key, class Value>
std::map<Key, Value> sorted(const OrderedMap<Key, Value>& values) {
    return {values.begin(), values.end()};
}

// A chunk has no separate mark for an absent curve: it is written as an empty list.
std::vector<QPointF> curvePointsOrEmpty(const std::optional<TimingCurve>& curve) {
    return curve ? curve->stops : std::vector<QPointF>{};
}

std::map<QString, std::vector<QPointF>> curvePoints(const OrderedMap<QString, TimingCurve>& curves) {
    std::map<QString, std::vector<QPointF>> points;
    for (const auto& [source, curve] : curves) points[source] = curve.stops;
    return points;
}

template <class Value>
std::map<int, Value> shown(const OrderedMap<int, Value>& values, const GroupLooks& groups) {
    std::map<int, Value> shown;
    for (const auto& [layer, value] : values) shown[layer] = groups.shown(layer, value);
    return shown;
}

// Keeps "this key says nothing about the layer" (nullopt) apart from a value that happens to equal
// the usual one.
template <class Value>
std::optional<Value> shown(const OrderedMap<int, Value>& values, int layer, const GroupLooks& groups) {
    const Value* const value = values.get(layer);
    return value ? std::optional(groups.shown(layer, *value)) : std::nullopt;
}

/// What one of the keyframes changes of the layers that ride on its pose.
template <class Value, class OwnLook>
std::map<int, Value> changedByPose(const std::vector<PoseKeyframe>& keyframes, std::size_t index,
                                   OrderedMap<int, Value> LayerAppearance::*values, const OwnLook& ownLook,
                                   const GroupLooks& groups) {
    // Goes through all keyframes, not just the one at the index, so a layer that another keyframe
    // changes gets a value here too. If keyframe 1 alone holds an opacity for layer 7, keyframe 0
    // also gets an entry for layer 7, unless looksInPoses returns nothing for it.
    std::map<int, Value> changed;
    for (const PoseKeyframe& keyframe : keyframes)
        for (const auto& [layer, value] : keyframe.appearance.*values) {
            // The first keyframe that yields looks for a layer settles it. This matters where
            // ownLook has no value, because the fallback is then the value of that very keyframe.
            if (changed.contains(layer)) continue;
            const std::vector<Value> looks = looksInPoses(keyframes, values, layer, ownLook(layer).value_or(value));
            // looksInPoses has to return either nothing or one look for each keyframe, since the
            // index of the keyframe is used on its result.
            if (!looks.empty()) changed[layer] = groups.shown(layer, looks[index]);
        }
    return changed;
}

std::vector<int> ascendingIds(const std::vector<LayerChunk>& layers) {
    std::vector<int> ids;
    for (const LayerChunk& layer : layers) ids.push_back(layer.id);
    std::sort(ids.begin(), ids.end());
    return ids;
}

ClipChunk::Key clipKeyRecord(const ClipKey& key, const GroupLooks& groups) {
    ClipChunk::Key record{key.t, key.easing, {}};
    // A layer that the key touches by its look alone still gets a lane, with empty deltas. Looks
    // that the key doesn't set stay nullopt in it.
    for (const int layer : key.touchedLayers()) {
        record.lanes[layer] = {key.deltas.valueOr(layer, {}), shown(key.appearance.opacity, layer, groups),
                               shown(key.appearance.visibility, layer, groups),
                               shown(key.appearance.blendMode, layer, groups)};
    }
    return record;
}

}  // namespace

std::optional<PoseChunk> poseRecord(DocumentState& document, int layer) {
    // These three give changedByPose the layer's own look, which it needs for keyframes that don't
    // set one.
    const auto opacity = [&](int child) { return lookOfLayer(document, child).opacity; };
    const auto visible = [&](int child) { return lookOfLayer(document, child).visible; };
    const auto blendMode = [&](int child) { return lookOfLayer(document, child).blendMode; };
    const std::vector<PoseKeyframe>& keyframes = document.part<PoseKeyframeStore>().keyframesOf(layer);
    if (keyframes.empty()) return std::nullopt;
    const GroupLooks groups(document.layers);
    PoseChunk record{layer, {}};
    // Each keyframe is compared with all the others, once for each of the three looks, so the work
    // grows with the square of the number of keyframes.
    for (std::size_t i = 0; i < keyframes.size(); ++i)
        record.keyframes.push_back({keyframes[i].dir, keyframes[i].roll, keyframes[i].deltas,
                                    sorted(keyframes[i].overrides),
                                    changedByPose(keyframes, i, &LayerAppearance::opacity, opacity, groups),
                                    changedByPose(keyframes, i, &LayerAppearance::visibility, visible, groups),
                                    changedByPose(keyframes, i, &LayerAppearance::blendMode, blendMode, groups)});
    return record;
}

std::vector<PoseChunk> poseRecords(DocumentState& document, const std::vector<LayerChunk>& layers) {
    std::vector<PoseChunk> records;
    // Layers without keyframes leave no record, so the result can be shorter than the list of
    // layers and its indices don't match.
    for (const int layer : ascendingIds(layers))
        if (auto record = poseRecord(document, layer)) records.push_back(std::move(*record));
    return records;
}

std::vector<EyePoseChunk> eyePoseRecords(const EyeKeyframeStore& poses, const std::vector<LayerChunk>& layers) {
    std::vector<EyePoseChunk> records;
    for (const int layer : ascendingIds(layers)) {
        EyePoseChunk record{layer, {}};
        for (const EyeKeyframe& keyframe : poses.keyframesOf(layer))
            record.keyframes.push_back({keyframe.head, keyframe.gaze, keyframe.deltas});
        if (!record.keyframes.empty()) records.push_back(std::move(record));
    }
    return records;
}

std::vector<ExpressionChunk> expressionRecords(DocumentState& document) {
    const std::vector<ExpressionKeyframe>& expressions = document.part<ExpressionList>().expressions();
    const std::vector<ExpressionLooks> looks = looksOfExpressions(expressions);
    const GroupLooks groups(document.layers);
    std::vector<ExpressionChunk> records;
    for (const ExpressionKeyframe& expression : expressions) {
        // The number of records is the index of the current expression as long as the new record
        // hasn't been added: 2 for the third expression. Below emplace_back it would pick the
        // looks of the next expression, and for the last one read past the end. looksOfExpressions
        // has to keep the order of the expressions.
        const ExpressionLooks& own = looks[records.size()];
        ExpressionChunk& record = records.emplace_back();
        record.id = expression.id;
        record.name = expression.name;
        record.deltas = sorted(expression.deltas);
        record.opacity = shown(own.appearance.opacity, groups);
        record.visible = shown(own.appearance.visibility, groups);
        record.blend = shown(own.appearance.blendMode, groups);
        record.clips = sorted(own.clipTargets);
        record.weightCurve = curvePointsOrEmpty(expression.weightCurve);
        record.opacityCurve = curvePointsOrEmpty(expression.opacityCurve);
        // The record is fresh here, so a threshold that the expression doesn't set keeps the
        // default of ExpressionChunk. The same holds for the next two.
        record.visibilityThreshold = expression.visibilityThreshold.value_or(record.visibilityThreshold);
        record.blendThreshold = expression.blendThreshold.value_or(record.blendThreshold);
        record.clipThreshold = expression.clipThreshold.value_or(record.clipThreshold);
        record.pairWeight = curvePoints(expression.pairWeightCurves);
        record.pairOpacity = curvePoints(expression.pairOpacityCurves);
    }
    return records;
}

std::vector<ParameterChunk> parameterRecords(const KeyPackageList& packages) {
    std::vector<ParameterChunk> records;
    for (const KeyPackage& package : packages.packages()) {
        // The name is asked for before the record is added, because the number of records serves
        // as the index of the package.
        const QString name =
            packages.displayName(int(records.size()), [](const QString& key) { return key.toUpper(); });
        ParameterChunk& record = records.emplace_back();
        record.id = package.id;
        record.name = name;
        // -1 stands for a package without a region.
        record.region = package.region.value_or(-1);
        record.easeMs = package.easeMs;
        // A sample without an expression is kept with an empty id, so its position isn't lost.
        for (const KeyPackageSample& sample : package.samples)
            record.samples.push_back({sample.exprId.value_or(QString()), sample.pos});
    }
    return records;
}

std::vector<ClipChunk> clipRecords(DocumentState& document, const std::vector<LayerChunk>& layers) {
    const GroupLooks groups(document.layers);
    std::vector<ClipChunk> records;
    // Goes by the given layers, so clips of a layer that isn't among them stay out of the model.
    for (const LayerChunk& layer : layers) {
        for (const AnimationClip& clip : document.part<ClipStore>().clipsOfLayer(layer.id)) {
            ClipChunk& record = records.emplace_back();
            record.id = clip.id;
            record.name = clip.name;
            record.layer = clip.layerId;
            record.loop = clip.loop;
            record.timing = curvePointsOrEmpty(clip.timing);
            for (const ClipKey& key : clip.keys) record.keys.push_back(clipKeyRecord(key, groups));
        }
    }
    return records;
}

}  // namespace quillo
