/*
 * Reads the offset lists that one layer has across the document's stores into a flat vector, and
 * writes such a vector back. Each list is copied along with its holder and ids, which together are
 * the address that leads it back to its place. On the way back, expression, unkeyed and authored
 * lists are written straight from the loop; the others go through an index by place, from which
 * one helper per store takes its own. The helpers leave a keyframe without a list as it is.
 */
#include "app/rig/commands/stored_deltas.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "app/animation/model/clips/clip_store.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/tracker/library/calibration_pairs.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

using Holder = StoredDeltas::Holder;

bool has(std::span<const StoredDeltas> lists, Holder holder) {
    return std::any_of(lists.begin(), lists.end(), [&](const StoredDeltas& list) { return list.holder == holder; });
}

/// Finds the list for a place.
class ListsByPlace {
public:
    // Holds pointers into the given lists, so these must outlive the index. If two lists share a
    // place, emplace keeps the first.
    explicit ListsByPlace(std::span<const StoredDeltas> lists) {
        for (const StoredDeltas& list : lists) lists_.emplace(placeOf(list), &list.deltas);
    }
    const std::vector<QPointF>* find(const StoredDeltas& place) const {
        const auto found = lists_.find(placeOf(place));
        return found == lists_.end() ? nullptr : found->second;
    }

private:
    using Place = std::tuple<Holder, QString, QString, int>;
    // An id alone is not enough: keyframe k1 may have a pose list and an override list. Fields
    // that a holder doesn't use stay at their defaults both here and in storedDeltasOfLayer, so a
    // pose is stored and sought with pose layer -1.
    static Place placeOf(const StoredDeltas& list) { return {list.holder, list.id, list.clipId, list.poseLayerId}; }

    std::map<Place, const std::vector<QPointF>*> lists_;
};

void putPoseDeltas(PoseKeyframeStore& poses, int layerId, const ListsByPlace& lists) {
    // Overrides for this layer sit on the keyframes of other layers, so the walk isn't limited to
    // its own. For layer 4, keyframe k1 of pose layer 7 fails the first test, is then sought as an
    // override with poseLayerId 7, and gets the deltas in its overrides under 4.
    poses.updateAll([&](int poseLayerId, PoseKeyframe& keyframe) {
        bool isChanged = false;
        if (poseLayerId == layerId) {
            if (const auto* deltas = lists.find({.holder = Holder::pose, .id = keyframe.id})) {
                keyframe.deltas = *deltas;
                isChanged = true;
            }
        }
        if (const auto* deltas =
                lists.find({.holder = Holder::poseOverride, .id = keyframe.id, .poseLayerId = poseLayerId})) {
            keyframe.overrides.set(layerId, *deltas);
            isChanged = true;
        }
        return isChanged;
    });
}

void putEyeDeltas(EyeKeyframeStore& eyes, int layerId, const ListsByPlace& lists) {
    std::vector<EyeKeyframe> keyframes = eyes.keyframesOf(layerId);
    for (EyeKeyframe& keyframe : keyframes)
        if (const auto* deltas = lists.find({.holder = Holder::eye, .id = keyframe.id})) keyframe.deltas = *deltas;
    eyes.setKeyframes(layerId, std::move(keyframes));
}

void putClipDeltas(ClipStore& clips, int layerId, const ListsByPlace& lists) {
    clips.updateKeys([&](AnimationClip& clip, ClipKey& key) {
        // The clip's id is part of the match, so equal key ids in two clips stay apart.
        const auto* deltas = lists.find({.holder = Holder::clipKey, .id = key.id, .clipId = clip.id});
        if (deltas) key.deltas.set(layerId, *deltas);
        return deltas != nullptr;
    });
}

void putFaceDeltas(MocapLibrary& library, int layerId, const ListsByPlace& lists) {
    library.update([&](TrackerDataSet& data) {
        // A face that has no cagePose is passed over, even when a list names it.
        for (TrackedKeyframe& face : data.keyframes)
            if (const auto* deltas = lists.find({.holder = Holder::face, .id = face.id}); deltas && face.cagePose)
                face.cagePose->layerCageDeltas.set(layerId, *deltas);
    });
}

void putCalibrationDeltas(CalibrationPairs& calibration, int layerId, const ListsByPlace& lists) {
    // A pair is addressed by its position as text: the third has the id "2". The pairs must
    // therefore stand in the same order as when the lists were read.
    std::vector<CalibrationPair> pairs = calibration.pairs();
    for (std::size_t i = 0; i < pairs.size(); ++i)
        if (const auto* deltas = lists.find({.holder = Holder::calibration, .id = QString::number(i)}))
            pairs[i].layerCageDeltas.set(layerId, *deltas);
    calibration.replaceAll(std::move(pairs));
}

}  // namespace

QString StoredDeltas::key() const {
    // Neither the clip nor the pose layer goes into the key, so different lists can share one;
    // placeOf tells them apart.
    switch (holder) {
        case Holder::expression: return "expr:" + id;
        case Holder::pose: return "pose:" + id;
        case Holder::poseOverride: return "override:" + id;
        case Holder::eye: return "eye:" + id;
        case Holder::clipKey: return "anim:" + id;
        case Holder::face:
        case Holder::calibration: return {};
        case Holder::authored:
        case Holder::unkeyed: break;
    }
    return QStringLiteral("baseline");
}

std::vector<StoredDeltas> storedDeltasOfLayer(DocumentState& document, int layerId) {
    std::vector<StoredDeltas> lists;
    for (const ExpressionKeyframe& expression : document.part<ExpressionList>().expressions())
        if (const auto* deltas = expression.deltas.get(layerId))
            lists.push_back({.holder = Holder::expression, .id = expression.id, .deltas = *deltas});

    // The layer's own keyframes are listed even if their deltas are empty, an override only where
    // the keyframe has one for this layer.
    const auto& poses = document.part<PoseKeyframeStore>();
    for (const PoseKeyframe& keyframe : poses.keyframesOf(layerId))
        lists.push_back({.holder = Holder::pose, .id = keyframe.id, .deltas = keyframe.deltas});
    for (const auto& [poseLayerId, keyframes] : poses.lists())
        for (const PoseKeyframe& keyframe : keyframes)
            if (const auto* deltas = keyframe.overrides.get(layerId))
                lists.push_back(
                    {.holder = Holder::poseOverride, .id = keyframe.id, .poseLayerId = poseLayerId, .deltas = *deltas});

    for (const EyeKeyframe& keyframe : document.part<EyeKeyframeStore>().keyframesOf(layerId))
        lists.push_back({.holder = Holder::eye, .id = keyframe.id, .deltas = keyframe.deltas});

    for (const AnimationClip* clip : document.part<ClipStore>().allClips())
        for (const ClipKey& key : clip->keys)
            if (const auto* deltas = key.deltas.get(layerId))
                lists.push_back({.holder = Holder::clipKey, .id = key.id, .clipId = clip->id, .deltas = *deltas});

    for (const TrackedKeyframe& face : document.part<MocapLibrary>().data().keyframes)
        if (const auto* deltas = face.cagePose ? face.cagePose->layerCageDeltas.get(layerId) : nullptr)
            lists.push_back({.holder = Holder::face, .id = face.id, .deltas = *deltas});
    const auto& calibration = document.part<CalibrationPairs>().pairs();
    for (std::size_t i = 0; i < calibration.size(); ++i)
        if (const auto* deltas = calibration[i].layerCageDeltas.get(layerId))
            lists.push_back({.holder = Holder::calibration, .id = QString::number(i), .deltas = *deltas});

    // An unbound layer gets no authored entry, so putting its lists back doesn't touch the cage's
    // own shape. The entry names no holder because authored is the default.
    const Cage* const cage = document.part<MeshStore>().firstCageOfLayer(layerId);
    if (cage && document.part<PoseBindings>().isBound(layerId)) lists.push_back({.deltas = cage->ownDeltas()});
    if (const auto* unkeyed = document.part<PoseLayerRegistry>().residualOf(layerId))
        lists.push_back({.holder = Holder::unkeyed, .deltas = *unkeyed});
    return lists;
}

void putStoredDeltas(DocumentState& document, int layerId, std::span<const StoredDeltas> lists) {
    // Gathered first, so that mergeDeltas runs once for all expressions.
    OrderedMap<QString, std::vector<QPointF>> expressionDeltas;
    for (const StoredDeltas& list : lists) {
        if (list.holder == Holder::expression) expressionDeltas.set(list.id, list.deltas);
        if (list.holder == Holder::unkeyed) document.part<PoseLayerRegistry>().setResidual(layerId, list.deltas);
        if (list.holder != Holder::authored) continue;
        auto& cages = document.part<MeshStore>();
        // The cage is looked up anew, as the layer may have lost it since the lists were read.
        if (const Cage* cage = cages.firstCageOfLayer(layerId)) cages.setCageDeltas(cage->id(), list.deltas);
    }
    if (!expressionDeltas.empty()) document.part<ExpressionList>().mergeDeltas(layerId, expressionDeltas);

    const ListsByPlace byPlace(lists);
    // Poses and overrides live in the same keyframes, so one pass serves both. The checks spare
    // stores that no list concerns: without them putEyeDeltas would call setKeyframes with nothing
    // altered.
    if (has(lists, Holder::pose) || has(lists, Holder::poseOverride))
        putPoseDeltas(document.part<PoseKeyframeStore>(), layerId, byPlace);
    if (has(lists, Holder::eye)) putEyeDeltas(document.part<EyeKeyframeStore>(), layerId, byPlace);
    if (has(lists, Holder::clipKey)) putClipDeltas(document.part<ClipStore>(), layerId, byPlace);
    if (has(lists, Holder::face)) putFaceDeltas(document.part<MocapLibrary>(), layerId, byPlace);
    if (has(lists, Holder::calibration)) putCalibrationDeltas(document.part<CalibrationPairs>(), layerId, byPlace);
}

}  // namespace quillo
