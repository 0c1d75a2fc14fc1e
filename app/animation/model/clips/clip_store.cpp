/*
 * Keeps clips in one list per layer, finds them by id, and tells the listeners after changes.
 * Edits of a single clip are made on a copy that then replaces it, and a whole new set of clips is
 * built aside before restore() puts it in. Undo, clearing and loading all end in restore().
 * Lookups hand out pointers into the lists, which adding, removing or restoring can leave
 * dangling.
 */
#include "app/animation/model/clips/clip_store.h"

#include <algorithm>

namespace quillo {

namespace {

// The predicate refers to the id without copying it, so it must not outlive the id.
auto withId(const QString& id) {
    return [&id](const AnimationClip& clip) { return clip.id == id; };
}

}  // namespace

const std::vector<AnimationClip>& ClipStore::clipsOfLayer(int layerId) const {
    // Lasts as long as the program, since a reference is returned even for a layer without clips.
    static const std::vector<AnimationClip> none;
    const auto* clips = clips_.get(layerId);
    return clips ? *clips : none;
}

std::vector<const AnimationClip*> ClipStore::allClips() const {
    std::vector<const AnimationClip*> all;
    for (const auto& [layerId, clips] : clips_)
        for (const AnimationClip& clip : clips) all.push_back(&clip);
    return all;
}

std::vector<const AnimationClip*> ClipStore::clipsTouchingLayer(int layerId) const {
    std::vector<const AnimationClip*> clips = allClips();
    std::erase_if(clips, [&](const AnimationClip* clip) { return !clip->touchedLayers().contains(layerId); });
    return clips;
}

const AnimationClip* ClipStore::findById(const QString& clipId) const {
    for (const auto& [layerId, clips] : clips_)
        if (const auto found = std::find_if(clips.begin(), clips.end(), withId(clipId)); found != clips.end())
            return &*found;
    return nullptr;
}

void ClipStore::add(AnimationClip clip) {
    // The rest of the code relies on ascending times; duration(), for one, reads the last key.
    clip.sortKeys();
    const int layerId = clip.layerId;
    clips_[layerId].push_back(std::move(clip));
    notifyListeners();
}

bool ClipStore::remove(const QString& clipId) {
    for (auto& [layerId, clips] : clips_) {
        const auto found = std::find_if(clips.begin(), clips.end(), withId(clipId));
        if (found == clips.end()) continue;
        clips.erase(found);
        // A layer without clips keeps no entry. int() makes a copy, as layerId refers into the
        // entry being erased. The return below also ends the loop, whose iterators may no longer
        // hold.
        if (clips.empty()) clips_.erase(int(layerId));
        notifyListeners();
        return true;
    }
    return false;
}

bool ClipStore::update(const QString& clipId, const std::function<void(AnimationClip&)>& edit) {
    // The cast is allowed because this method isn't const, and so neither are the clips it
    // reaches.
    auto* clip = const_cast<AnimationClip*>(findById(clipId));
    if (!clip) return false;
    // If edit throws, the stored clip is still whole.
    AnimationClip edited = *clip;
    edit(edited);
    // Whatever edit did to them, id and layer are set back: the clip stays in the list of its
    // layer, and another layerId would contradict that.
    edited.id = clip->id;
    edited.layerId = clip->layerId;
    edited.sortKeys();
    *clip = std::move(edited);
    notifyListeners();
    return true;
}

void ClipStore::updateKeys(const std::function<bool(AnimationClip&, ClipKey&)>& edit) {
    bool isChanged = false;
    // The call stands to the left of ||, so that edit still sees the remaining keys after a first
    // change. Keys aren't sorted afterwards, so edit has to leave their times in order.
    for (auto& [layerId, clips] : clips_)
        for (AnimationClip& clip : clips)
            for (ClipKey& key : clip.keys) isChanged = edit(clip, key) || isChanged;
    if (isChanged) notifyListeners();
}

void ClipStore::restore(ClipsByLayer clips) {
    clips_ = std::move(clips);
    notifyListeners();
}

void ClipStore::pruneLayers(const OrderedSet<int>& layerIds) {
    // Whole lists go first, then what the keys of the remaining clips hold for other layers. A key
    // stays even if nothing is left in it.
    bool isChanged = retainLayers(clips_, layerIds);
    for (auto& [layerId, clips] : clips_) {
        for (AnimationClip& clip : clips) {
            for (ClipKey& key : clip.keys) {
                isChanged = retainLayers(key.deltas, layerIds) || isChanged;
                isChanged = retainLayers(key.appearance, layerIds) || isChanged;
            }
        }
    }
    if (isChanged) notifyListeners();
}

Json ClipStore::toJson() const { return madeJson(toLateJson()); }

LateJsonList ClipStore::toLateJson() const {
    std::vector<const AnimationClip*> clips = allClips();
    // Stable, so that the clips of one layer keep their order.
    std::stable_sort(clips.begin(), clips.end(), [](const auto* a, const auto* b) { return a->layerId < b->layerId; });
    LateJsonList list;
    // Each entry holds its own copy of the clip, so later edits don't reach JSON that is made
    // afterwards.
    for (const AnimationClip* clip : clips) list.push_back([clip = *clip] { return clipToJson(clip); });
    return list;
}

void ClipStore::replaceFromJson(const Json& list) {
    if (!list.is_array()) throwJsonType("a list of clips", list);
    // Filled aside, so that a record that throws leaves the store and its listeners untouched.
    ClipsByLayer clips;
    for (const Json& json : list) {
        AnimationClip clip = clipFromJson(json);
        const int layerId = clip.layerId;
        clips[layerId].push_back(std::move(clip));
    }
    restore(std::move(clips));
}

}  // namespace quillo
