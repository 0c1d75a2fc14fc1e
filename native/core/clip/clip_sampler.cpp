/*
 * Turns a time into a layer's cage displacements and looks. A time is first warped by the timing
 * curve, then findSegment picks the key and the eased fraction towards the next, and each reader
 * blends with those. The keys must stay sorted as setKeys leaves them, because the search halves
 * its way through them.
 */
#include "native/core/clip/clip_sampler.h"

#include <Eigen/Core>
#include <algorithm>
#include <cmath>

#include "native/core/clip/easing.h"

namespace Vantor::Core {

namespace {

std::int32_t pointCount(const ClipSamplerKey& key) {
    return static_cast<std::int32_t>(key.deltas.size() / 2);
}

// Compares squared distances, so nodes count as apart from about 0.0001 on. Both keys must have
// the node.
bool differ(const ClipSamplerKey& one, const ClipSamplerKey& other, std::int32_t node) {
    constexpr float kSameSquared = 1e-8f;
    const float x = one.deltas[2 * node] - other.deltas[2 * node];
    const float y = one.deltas[2 * node + 1] - other.deltas[2 * node + 1];
    return x * x + y * y > kSameSquared;
}

}  // namespace

void ClipSampler::setKeys(std::vector<ClipSamplerKey> keys) {
    // A time that is no number goes last, where it is never reached.
    std::stable_sort(keys.begin(), keys.end(), [](const ClipSamplerKey& a, const ClipSamplerKey& b) {
        // The second half puts NaN after every number and keeps two NaN times equal, without which
        // the sort would have no valid order.
        return a.time < b.time || (std::isnan(b.time) && !std::isnan(a.time));
    });
    keys_ = std::move(keys);
}

std::int32_t ClipSampler::sample(float timeMs, float* out, std::int32_t capacity) const {
    if (keys_.empty() || !out || capacity < 1) return 0;
    const auto [index, fraction] = findSegment(timingAt(timeMs));
    const ClipSamplerKey& from = keys_[index];
    std::int32_t count = std::min(pointCount(from), capacity);
    if (!fraction) {
        std::copy_n(from.deltas.data(), 2 * std::size_t(count), out);
        return count;
    }
    // There is a next key whenever a fraction is set, as findSegment gives none for the last key.
    const ClipSamplerKey& to = keys_[index + 1];
    count = std::min(count, pointCount(to));
    using Floats = Eigen::Map<const Eigen::ArrayXf>;
    const Floats a(from.deltas.data(), 2 * Eigen::Index(count)), b(to.deltas.data(), 2 * Eigen::Index(count));
    Eigen::Map<Eigen::ArrayXf>(out, 2 * Eigen::Index(count)) = a + (b - a) * *fraction;
    return count;
}

ClipAppearanceSample ClipSampler::sampleAppearance(float timeMs) const {
    if (keys_.empty()) return {};
    const auto [index, fraction] = findSegment(timingAt(timeMs));
    ClipAppearanceSample appearance = keys_[index].appearance;
    if (fraction && appearance.opacity) {
        // If either key leaves the opacity out there is nothing to blend, and this key's own value
        // stands.
        if (const auto next = keys_[index + 1].appearance.opacity)
            *appearance.opacity += (*next - *appearance.opacity) * *fraction;
    }
    return appearance;
}

float ClipSampler::progressAt(float timeMs) const {
    if (keys_.size() < 2) return 0;
    const auto [index, fraction] = findSegment(timingAt(timeMs));
    // A holding key counts as 0 of the way. The limits leave room for easings that overshoot: 1.1
    // after key 0 stays 1.1.
    return float(index) + std::clamp(fraction.value_or(0), -1.0f, 2.0f);
}

std::int32_t ClipSampler::movedNodes(std::int32_t* out, std::int32_t capacity) const {
    if (keys_.size() < 2) return 0;
    const ClipSamplerKey& first = keys_.front();
    std::int32_t moved = 0;
    for (std::int32_t node = 0; node < pointCount(first); ++node) {
        if (std::none_of(keys_.begin() + 1, keys_.end(), [&](const ClipSamplerKey& key) {
                // Keys with fewer nodes say nothing about the missing ones.
                return node < pointCount(key) && differ(key, first, node);
            }))
            continue;
        if (out && moved < capacity) out[moved] = node;
        ++moved;
    }
    return moved;
}

float ClipSampler::timingAt(float timeMs) const {
    const float duration = durationMs();
    // Without a positive duration there is nothing to divide by, so the time is used as it is.
    if (timing_.empty() || !(duration > 0)) return timeMs;
    return timing_.valueAt(timeMs / duration) * duration;
}

// Of several keys at one time the last begins the segment; only at the very start does the first still show.
ClipSampler::Segment ClipSampler::findSegment(float warpedMs) const {
    // The negation also sends a NaN time to the first key.
    if (keys_.size() == 1 || !(warpedMs > keys_.front().time)) return {0, {}};
    if (warpedMs >= keys_.back().time) return {keys_.size() - 1, {}};
    const auto next = std::partition_point(keys_.begin(), keys_.end(),
                                           [&](const ClipSamplerKey& key) { return key.time <= warpedMs; });
    const auto from = next - 1;
    // The next key is later than `warpedMs`, so the divisor is not zero. If its time is NaN the
    // fraction is NaN as well and becomes 0 below, which holds the last key that has a real time.
    const float fraction = (warpedMs - from->time) / (next->time - from->time);
    return {std::size_t(from - keys_.begin()), easingValue(from->easing, fraction > 0 ? fraction : 0)};
}

}  // namespace Vantor::Core
