// What one layer shows at a time of a clip.
#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "native/core/clip/unit_curve.h"

namespace Vantor::Core {

// What a clip says about a layer's looks; parts without a value are left to others.
struct ClipAppearanceSample {
    std::optional<float> opacity;
    std::optional<bool> visible;
    std::optional<std::int32_t> blendMode;

    friend bool operator==(const ClipAppearanceSample&, const ClipAppearanceSample&) = default;
};

struct ClipSamplerKey {
    float time = 0;             // ms from the clip's start
    std::int32_t easing = 3;    // of the way from this key to the next (easing.h)
    std::vector<float> deltas;  // x, y of each cage node's displacement
    ClipAppearanceSample appearance;
};

// Reading allocates nothing and may happen on several threads at once.
class ClipSampler {
public:
    // In any order; keys of the same time keep theirs, and the last of them counts from that time on.
    void setKeys(std::vector<ClipSamplerKey> keys);
    // From the fraction of the clip's time that has passed to the fraction that is shown. Empty for none.
    void setTiming(UnitCurve timing) { timing_ = std::move(timing); }

    bool empty() const { return keys_.empty(); }
    // Time of the last key; 0 without keys.
    float durationMs() const { return keys_.empty() ? 0 : keys_.back().time; }

    // Writes up to `capacity` points and returns how many. `out` may be null.
    std::int32_t sample(float timeMs, float* out, std::int32_t capacity) const;
    ClipAppearanceSample sampleAppearance(float timeMs) const;
    // The key reached with the eased fraction of the way to the next: 2.5 halfway from key 2 to key 3.
    float progressAt(float timeMs) const;

    // Nodes that some key puts elsewhere than the first key does, ascending. Returns how many there are;
    // up to `capacity` are written. `out` may be null.
    std::int32_t movedNodes(std::int32_t* out, std::int32_t capacity) const;

private:
    struct Segment {
        std::size_t key;
        std::optional<float> fraction;  // eased way to the next key; none while the key holds
    };

    float timingAt(float timeMs) const;
    Segment findSegment(float warpedMs) const;

    std::vector<ClipSamplerKey> keys_;  // ascending by time
    UnitCurve timing_;
};

}  // namespace Vantor::Core
