/*
 * Keeps lists of eye keyframes by layer, finds and edits them by id, and turns them into JSON and
 * back. Changes end in one call that raises the generation and notifies the listeners; removing,
 * updating, extending and retaining skip it when nothing was touched, while setting, adding and
 * restoring don't compare.
 */
#include "app/rig/model/poses/eye_keyframe_store.h"

#include <algorithm>

namespace quillo {

namespace {

// The predicate refers to the id instead of copying it, so it must not outlive the caller's
// string.
auto withId(const QString& id) {
    return [&id](const EyeKeyframe& keyframe) { return keyframe.id == id; };
}

}  // namespace

const std::vector<EyeKeyframe>& EyeKeyframeStore::keyframesOf(int layerId) const {
    // One shared empty list lets a reference be returned for layers that have none.
    static const std::vector<EyeKeyframe> none;
    const auto* keyframes = lists_.get(layerId);
    return keyframes ? *keyframes : none;
}

// The pointer leads into the layer's list, so adding to or removing from that list can leave it
// dangling.
const EyeKeyframe* EyeKeyframeStore::findById(int layerId, const QString& keyframeId) const {
    const auto& keyframes = keyframesOf(layerId);
    const auto found = std::find_if(keyframes.begin(), keyframes.end(), withId(keyframeId));
    return found == keyframes.end() ? nullptr : &*found;
}

std::vector<int> EyeKeyframeStore::eyeKeyframeLayerIds() const {
    std::vector<int> ids;
    for (const auto& [layerId, keyframes] : lists_)
        if (!keyframes.empty()) ids.push_back(layerId);
    return ids;
}

void EyeKeyframeStore::setKeyframes(int layerId, std::vector<EyeKeyframe> keyframes) {
    lists_.set(layerId, std::move(keyframes));
    tellOfChange();
}

void EyeKeyframeStore::add(int layerId, EyeKeyframe keyframe) {
    lists_[layerId].push_back(std::move(keyframe));
    tellOfChange();
}

bool EyeKeyframeStore::remove(int layerId, const QString& keyframeId) {
    auto* keyframes = lists_.get(layerId);
    if (!keyframes) return false;
    const auto found = std::find_if(keyframes->begin(), keyframes->end(), withId(keyframeId));
    if (found == keyframes->end()) return false;
    keyframes->erase(found);
    // Removing the last keyframe leaves an empty list behind, which the layer ids and the JSON
    // pass over.
    tellOfChange();
    return true;
}

bool EyeKeyframeStore::update(int layerId, const QString& keyframeId, const std::function<void(EyeKeyframe&)>& edit) {
    // The list itself isn't const in this method, so casting the result of the const lookup is
    // allowed.
    auto* keyframe = const_cast<EyeKeyframe*>(findById(layerId, keyframeId));
    if (!keyframe) return false;
    // The edit works on a copy: if it throws, the keyframe stays as it was, and an id it may have
    // written is put back before the copy is stored.
    EyeKeyframe edited = *keyframe;
    edit(edited);
    edited.id = keyframe->id;
    *keyframe = std::move(edited);
    tellOfChange();
    return true;
}

void EyeKeyframeStore::extendDeltas(int layerId, int count, std::span<const QPointF> points) {
    auto* keyframes = lists_.get(layerId);
    if (!keyframes) return;
    bool isChanged = false;
    for (EyeKeyframe& keyframe : *keyframes) {
        // With a count of 4 and five new points, a list of 4 becomes 9 and one of 3 stays.
        // `points` must not lie in one of these lists, as inserting a vector's own elements into
        // it is undefined.
        if (int(keyframe.deltas.size()) != count) continue;
        keyframe.deltas.insert(keyframe.deltas.end(), points.begin(), points.end());
        isChanged = true;
    }
    if (isChanged) tellOfChange();
}

void EyeKeyframeStore::restore(Lists lists) {
    lists_ = std::move(lists);
    tellOfChange();
}

void EyeKeyframeStore::retainLayers(const OrderedSet<int>& layerIds) {
    // The qualified name is needed because the method hides the free function of the same name.
    if (quillo::retainLayers(lists_, layerIds)) tellOfChange();
}

void EyeKeyframeStore::clear() { retainLayers({}); }

Json EyeKeyframeStore::toJson() const {
    std::vector<int> layerIds = eyeKeyframeLayerIds();
    std::sort(layerIds.begin(), layerIds.end());
    Json list = Json::array();
    for (const int id : layerIds) {
        Json& entry = list.emplace_back(Json::object());
        entry["layerId"] = id;
        Json& keyframes = entry["keyframes"] = Json::array();
        for (const EyeKeyframe& keyframe : keyframesOf(id)) keyframes.push_back(eyeKeyframeToJson(keyframe));
    }
    return list;
}

void EyeKeyframeStore::replaceFromJson(const Json& list) {
    if (!list.is_array()) throwJsonType("a list of eye layers", list);
    Lists lists;
    for (const Json& entry : list) {
        const JsonRecord record(entry);
        // When a layer is listed twice, the later list replaces the earlier one.
        lists.set(record.get<int>("layerId"), record.get<std::vector<EyeKeyframe>>("keyframes"));
    }
    restore(std::move(lists));
}

}  // namespace quillo
