/*
 * Holds a list of keyframes for each pose layer, finds keyframes by id or direction, edits them
 * and turns the lists into JSON and back. Edits end in markChanged(), which raises the generation,
 * stamps the layers concerned and notifies; those that span several layers gather the ids first
 * and call it once. An edit that finds no keyframe at its id or index returns before that. Lookups
 * hand out pointers and references into the lists, which the next edit may invalidate.
 */
#include "app/rig/model/poses/pose_keyframe_store.h"

#include <algorithm>
#include <cmath>

namespace quillo {

const std::vector<PoseKeyframe>& PoseKeyframeStore::keyframesOf(int poseLayerId) const {
    static const std::vector<PoseKeyframe> none;
    const auto* keyframes = lists_.get(poseLayerId);
    return keyframes ? *keyframes : none;
}

const PoseKeyframe* PoseKeyframeStore::findById(int poseLayerId, const QString& keyframeId) const {
    const auto& keyframes = keyframesOf(poseLayerId);
    const auto found = std::find_if(keyframes.begin(), keyframes.end(),
                                    [&](const PoseKeyframe& keyframe) { return keyframe.id == keyframeId; });
    return found == keyframes.end() ? nullptr : &*found;
}

// Takes the first match in list order, which need not be the nearest: with radius 0.05, a keyframe
// 0.04 away wins over a later one 0.01 away. The radius itself is outside.
const PoseKeyframe* PoseKeyframeStore::findNear(int poseLayerId, QPointF direction, double radius) const {
    const auto& keyframes = keyframesOf(poseLayerId);
    const auto found = std::find_if(keyframes.begin(), keyframes.end(), [&](const PoseKeyframe& keyframe) {
        const QPointF way = keyframe.dir - direction;
        return std::hypot(way.x(), way.y()) < radius;
    });
    return found == keyframes.end() ? nullptr : &*found;
}

// Counts the keyframes and doesn't look at their names; a layer without a list gets number 1.
QString PoseKeyframeStore::defaultName(int poseLayerId, const NumberedName& name) const {
    return name(qint64(keyframesOf(poseLayerId).size()) + 1);
}

void PoseKeyframeStore::setKeyframes(int poseLayerId, std::vector<PoseKeyframe> keyframes) {
    lists_.set(poseLayerId, std::move(keyframes));
    markChanged({poseLayerId});
}

void PoseKeyframeStore::add(int poseLayerId, PoseKeyframe keyframe) {
    lists_[poseLayerId].push_back(std::move(keyframe));
    markChanged({poseLayerId});
}

// The new record comes in whole, with its own id, unlike in update().
bool PoseKeyframeStore::replaceAt(int poseLayerId, int index, PoseKeyframe keyframe) {
    auto* keyframes = lists_.get(poseLayerId);
    if (!keyframes || index < 0 || index >= int(keyframes->size())) return false;
    (*keyframes)[index] = std::move(keyframe);
    markChanged({poseLayerId});
    return true;
}

// The layer keeps its entry in the map even when its last keyframe goes.
std::optional<PoseKeyframe> PoseKeyframeStore::removeAt(int poseLayerId, int index) {
    auto* keyframes = lists_.get(poseLayerId);
    if (!keyframes || index < 0 || index >= int(keyframes->size())) return std::nullopt;
    // Taken out before the erase, which moves the later keyframes down over this place.
    PoseKeyframe removed = std::move((*keyframes)[index]);
    keyframes->erase(keyframes->begin() + index);
    markChanged({poseLayerId});
    return removed;
}

bool PoseKeyframeStore::update(int poseLayerId, const QString& keyframeId,
                               const std::function<void(PoseKeyframe&)>& edit) {
    // The cast is sound because the keyframe lies in this object's own lists, and this method
    // isn't const.
    auto* keyframe = const_cast<PoseKeyframe*>(findById(poseLayerId, keyframeId));
    if (!keyframe) return false;
    // The edit works on a copy, so the stored keyframe stays whole if it throws, and still has the
    // id to put back afterwards.
    PoseKeyframe edited = *keyframe;
    edit(edited);
    edited.id = keyframe->id;
    *keyframe = std::move(edited);
    markChanged({poseLayerId});
    return true;
}

void PoseKeyframeStore::updateAll(const std::function<bool(int poseLayerId, PoseKeyframe&)>& edit) {
    std::vector<int> changed;
    for (auto& [poseLayerId, keyframes] : lists_) {
        bool isChanged = false;
        // The edit has to stand left of the ||: the other way round, keyframes after the first
        // changed one would never be offered.
        for (PoseKeyframe& keyframe : keyframes) isChanged = edit(poseLayerId, keyframe) || isChanged;
        if (isChanged) changed.push_back(poseLayerId);
    }
    if (!changed.empty()) markChanged(changed);
}

bool PoseKeyframeStore::setOverride(int poseLayerId, const QString& keyframeId, int childId,
                                    std::vector<QPointF> points) {
    // Moving the points is fine because update() calls the edit at most once.
    return update(poseLayerId, keyframeId,
                  [&](PoseKeyframe& keyframe) { keyframe.overrides.set(childId, std::move(points)); });
}

void PoseKeyframeStore::retainLayers(const OrderedSet<int>& layerIds) {
    std::vector<int> changed;
    for (auto& [poseLayerId, keyframes] : lists_) {
        // A layer that is about to go counts as changed, even if its keyframes lose nothing.
        bool isChanged = !layerIds.contains(poseLayerId);
        for (PoseKeyframe& keyframe : keyframes) {
            // The namespace is needed because this method hides the free functions of the same
            // name. The calls stand left of the || so that both maps are pruned in each keyframe.
            isChanged = quillo::retainLayers(keyframe.overrides, layerIds) || isChanged;
            isChanged = quillo::retainLayers(keyframe.appearance, layerIds) || isChanged;
        }
        if (isChanged) changed.push_back(poseLayerId);
    }
    // The stamps in changedAt_ stay, so changedAt() also tells when a forgotten layer went.
    quillo::retainLayers(lists_, layerIds);
    if (!changed.empty()) markChanged(changed);
}

void PoseKeyframeStore::clear() { retainLayers({}); }

Json PoseKeyframeStore::toJson() const { return madeJson(toLateJson()); }

LateJsonList PoseKeyframeStore::toLateJson() const {
    std::vector<int> layerIds;
    for (const auto& [poseLayerId, keyframes] : lists_) layerIds.push_back(poseLayerId);
    // The map has its own order; sorting makes the output depend on the ids alone.
    std::sort(layerIds.begin(), layerIds.end());
    // Each entry carries a copy of its keyframes, so edits made before the JSON is built don't get
    // into it.
    LateJsonList list;
    for (const int id : layerIds)
        list.push_back([id, keyframes = keyframesOf(id)] { return poseLayerKeyframesToJson(id, keyframes); });
    return list;
}

void PoseKeyframeStore::replaceFromJson(const Json& list) {
    if (!list.is_array()) throwJsonType("a list of pose layers", list);
    // Read aside first: if an entry throws, the lists in use are untouched. Where a layer is
    // listed twice, the later entry wins.
    Lists lists;
    for (const Json& entry : list) {
        const JsonRecord record(entry);
        lists.set(record.get<int>("poseLayerId"), record.get<std::vector<PoseKeyframe>>("keyframes"));
    }
    // Layers that vanish have changed as much as those that arrive. One that is in both gets the
    // same stamp twice, which does no harm.
    std::vector<int> changed;
    for (const auto& [poseLayerId, keyframes] : lists_) changed.push_back(poseLayerId);
    for (const auto& [poseLayerId, keyframes] : lists) changed.push_back(poseLayerId);
    lists_ = std::move(lists);
    markChanged(changed);
}

// One step of the generation serves the whole operation: at generation 4, an edit of layers 2 and
// 9 stamps both with 5. Listeners come last, so they read the new stamps.
void PoseKeyframeStore::markChanged(const std::vector<int>& poseLayerIds) {
    ++generation_;
    for (const int id : poseLayerIds) changedAt_.set(id, generation_);
    notifyListeners();
}

Json poseLayerKeyframesToJson(int poseLayerId, const std::vector<PoseKeyframe>& keyframes) {
    Json json = Json::object();
    json["poseLayerId"] = poseLayerId;
    Json& list = json["keyframes"] = Json::array();
    for (const PoseKeyframe& keyframe : keyframes) list.push_back(poseKeyframeToJson(keyframe));
    return json;
}

}  // namespace quillo
