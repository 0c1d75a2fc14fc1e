/*
 * Keeps a native clip in the engine for each layer that a clip touches, and samples point offsets
 * and looks from it. Both kinds of sampling go through nativeOf(), which uploads again when keys
 * or timing differ from the copies kept at the last upload. That comparison is made once per clip
 * and then skipped until prune() clears the mark. So prune() has to follow a change of the store,
 * or a clip already sampled goes on giving its old values. The bindings must outlive the cache,
 * since its destructor still calls them.
 */
#include "app/animation/clips/clip_native_cache.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "app/animation/model/clips/clip_store.h"
#include "app/base/enum_names.h"
#include "app/engine/bindings/engine_bindings.h"

namespace quillo {

namespace {

constexpr int kNotSaid = -1;  // of a key that leaves a look alone

// The largest number of points in a key of this layer: keys with 12, none and 8 points give 12. A
// layer whose keys hold looks alone gives 0.
int movedNodes(const AnimationClip& clip, int layer) {
    std::size_t count = 0;
    for (const ClipKey& key : clip.keys)
        if (const auto* deltas = key.deltas.get(layer)) count = std::max(count, deltas->size());
    return int(count);
}

}  // namespace

ClipNativeCache::~ClipNativeCache() {
    for (auto& [id, entry] : entries_) destroy(entry);
}

void ClipNativeCache::destroy(Entry& entry) {
    for (const auto& [layer, native] : entry.layers) engine_.Clip_Destroy(native.id);
    entry.layers.clear();
}

void ClipNativeCache::prune(const ClipStore& clips) {
    for (auto entry = entries_.begin(); entry != entries_.end();) {
        // A clip that is still there keeps its native clips and is compared again at the next
        // sampling. erase() already returns the next entry, so that branch doesn't advance by
        // itself.
        if (clips.findById(entry->first)) {
            entry->second.isChecked = false;
            ++entry;
        } else {
            destroy(entry->second);
            entry = entries_.erase(entry);
        }
    }
}

// Null when no key touches the layer. The pointer leads into the entry's map and holds until a
// rebuild or prune() drops that layer.
const ClipNativeCache::NativeClip* ClipNativeCache::nativeOf(const AnimationClip& clip, int layer) {
    Entry& entry = entries_[clip.id];
    if (!entry.isChecked) {
        if (entry.keys != clip.keys || entry.timing != clip.timing) rebuild(entry, clip);
        entry.isChecked = true;
    }
    const auto found = entry.layers.find(layer);
    return found == entry.layers.end() ? nullptr : &found->second;
}

void ClipNativeCache::rebuild(Entry& entry, const AnimationClip& clip) {
    OrderedSet<int> touched;
    for (const ClipKey& key : clip.keys) touched.insertAll(key.touchedLayers());
    // Layers that no key touches any more are freed in the engine before their ids are lost with
    // the map item.
    std::erase_if(entry.layers, [&](const auto& item) {
        if (touched.contains(item.first)) return false;
        engine_.Clip_Destroy(item.second.id);
        return true;
    });
    for (const int layer : touched) {
        NativeClip& native = entry.layers[layer];
        // Id 0 means not created yet. An existing native clip keeps its id and takes the new keys
        // in place.
        if (!native.id) native.id = engine_.Clip_Create();
        upload(native, clip, layer);
    }
    // Kept for the next comparison in nativeOf().
    entry.keys = clip.keys;
    entry.timing = clip.timing;
}

void ClipNativeCache::upload(NativeClip& native, const AnimationClip& clip, int layer) {
    const std::size_t count = clip.keys.size();
    native.nodeCount = movedNodes(clip, layer);
    // The engine gets the same number of points for each key, so that the offsets form an even
    // grid: with 4 points, key 1 starts at float 8.
    const std::vector<int> nodeCounts(count, native.nodeCount);
    std::vector<float> times, opacities;
    std::vector<int> easings, visibles, blends;
    std::vector<float> deltas(2 * count * std::size_t(native.nodeCount));  // keys with fewer points leave the rest at 0
    for (std::size_t i = 0; i < count; ++i) {
        const ClipKey& key = clip.keys[i];
        times.push_back(float(key.t));
        easings.push_back(int(key.easing));
        const double* const opacity = key.appearance.opacity.get(layer);
        // NaN stands for an opacity that the key leaves alone, as 0 is a real value; the other
        // looks use -1.
        opacities.push_back(opacity ? float(*opacity) : std::numeric_limits<float>::quiet_NaN());
        const bool* const visible = key.appearance.visibility.get(layer);
        visibles.push_back(visible ? int(*visible) : kNotSaid);
        const LayerBlendMode* const blend = key.appearance.blendMode.get(layer);
        blends.push_back(blend ? int(*blend) : kNotSaid);
        if (const auto* points = key.deltas.get(layer)) {
            float* out = deltas.data() + 2 * i * std::size_t(native.nodeCount);
            for (const QPointF point : *points) {
                *out++ = float(point.x());
                *out++ = float(point.y());
            }
        }
    }
    engine_.Clip_SetKeys(native.id, int(count), times.data(), easings.data(), nodeCounts.data(), deltas.data(),
                         opacities.data(), visibles.data(), blends.data());

    std::vector<float> timing;
    if (clip.timing)
        for (const QPointF stop : clip.timing->stops) timing.insert(timing.end(), {float(stop.x()), float(stop.y())});
    // A clip without a curve, or with one that has no stops, passes null and a count of 0.
    engine_.Clip_SetTiming(native.id, timing.empty() ? nullptr : timing.data(), int(timing.size() / 2));
}

std::span<const float> ClipNativeCache::sampleDeltas(const AnimationClip& clip, int layer, double time) {
    const NativeClip* const native = nativeOf(clip, layer);
    if (!native || native->nodeCount == 0) return {};
    deltas_.resize(2 * std::size_t(native->nodeCount));
    const int written = engine_.Clip_Sample(native->id, float(time), deltas_.data(), native->nodeCount);
    // The engine's count is held between 0 and the buffer's size, so a negative one gives an empty
    // span. The buffer is shared by all clips and layers.
    return std::span<const float>(deltas_).first(2 * std::size_t(std::clamp(written, 0, native->nodeCount)));
}

ClipNativeCache::Appearance ClipNativeCache::sampleAppearance(const AnimationClip& clip, int layer, double time) {
    const NativeClip* const native = nativeOf(clip, layer);
    float opacity = 0;
    int visible = kNotSaid, blend = kNotSaid;
    if (!native || !engine_.Clip_SampleAppearance(native->id, float(time), &opacity, &visible, &blend)) return {};
    Appearance result;
    if (!std::isnan(opacity)) result.opacity = opacity;
    // 0 means hidden and 1 visible; -1 leaves the field empty, so the caller keeps its own value.
    if (visible >= 0) result.visible = visible > 0;
    // The range is checked before the cast, so a number outside the enum counts as not said.
    if (blend >= 0 && blend < int(kEnumCount<LayerBlendMode>)) result.blend = LayerBlendMode(blend);
    return result;
}

}  // namespace quillo
