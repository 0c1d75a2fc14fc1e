#pragma once

#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include <QHashFunctions>

#include "app/animation/model/clips/animation_clip.h"

namespace quillo {

class ClipStore;
class EngineBindings;

/// Has the engine tell what a clip makes of a layer at one moment of it, in milliseconds of the clip. A clip is given to
/// the engine when it is first asked for, and again when its keys or its timing are others.
class ClipNativeCache {
public:
    explicit ClipNativeCache(const EngineBindings& engine) : engine_(engine) {}
    ~ClipNativeCache();
    ClipNativeCache(const ClipNativeCache&) = delete;
    ClipNativeCache& operator=(const ClipNativeCache&) = delete;

    /// x, y pairs, one for each point of the layer's cage; empty when the clip doesn't move it. Until the next call.
    std::span<const float> sampleDeltas(const AnimationClip& clip, int layer, double time);

    struct Appearance {
        std::optional<double> opacity;
        std::optional<bool> visible;
        std::optional<LayerBlendMode> blend;
    };
    Appearance sampleAppearance(const AnimationClip& clip, int layer, double time);

    /// The clips may be others from now on. Frees what the engine holds of those that are gone.
    void prune(const ClipStore& clips);

private:
    struct NativeClip {
        std::uint64_t id = 0;
        int nodeCount = 0;  // of every key
    };
    struct Entry {
        bool isChecked = false;
        std::vector<ClipKey> keys;  // as they were uploaded
        std::optional<TimingCurve> timing;
        std::unordered_map<int, NativeClip> layers;
    };

    const NativeClip* nativeOf(const AnimationClip& clip, int layer);
    void rebuild(Entry& entry, const AnimationClip& clip);
    void upload(NativeClip& native, const AnimationClip& clip, int layer);
    void destroy(Entry& entry);

    const EngineBindings& engine_;
    std::unordered_map<QString, Entry> entries_;
    std::vector<float> deltas_;
};

}  // namespace quillo
