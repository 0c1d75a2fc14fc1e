/*
 * Bends keyframe weights by curves: one curve for a weight by itself, and more for a weight while
 * the input resembles another keyframe. The setters file curves by keyframe and keep two running
 * point totals, which share one limit, so a curve of either kind leaves less room for the other.
 * `apply` then reads both lists for each weight and blends the curves' answers by similarity. A
 * weight without curves only has negative values raised to 0.
 */
#include "native/core/kernel/transition_warps.h"

#include <algorithm>
#include <utility>

namespace Vantor::Core {
namespace {

// One curve of a small file can be set for every pair of its keyframes. This many points take 64 MB.
constexpr std::size_t kMostPoints = 8 << 20;

// What a curve takes, in points, with its place in the list.
std::size_t cost(const UnitCurve& curve) { return curve.size() + 8; }

// With fewer than two points there is nothing to interpolate, so the weight passes as it is.
float warp(const UnitCurve& curve, float weight) { return curve.size() < 2 ? weight : curve.valueAt(weight); }

}  // namespace

// `keyframe` must lie below `keyframeCount`, as the list is indexed right after it has grown. The
// list grows but never shrinks here.
bool TransitionWarps::setKeyframeWarp(std::size_t keyframe, std::size_t keyframeCount, UnitCurve curve) {
    if (keyframeWarps_.size() < keyframeCount) keyframeWarps_.resize(keyframeCount);
    // The old curve is taken off before the new one is added, so a replacement pays only for the
    // difference. The totals change only after the check: a refused curve leaves the earlier one
    // in force.
    const std::size_t points = keyframePoints_ - keyframeWarps_[keyframe].size() + curve.size();
    if (points + pairPoints_ > kMostPoints) return false;
    keyframePoints_ = points;
    keyframeWarps_[keyframe] = std::move(curve);
    return true;
}

bool TransitionWarps::setPairWarp(std::size_t keyframe, std::size_t source, std::size_t keyframeCount,
                                  UnitCurve curve) {
    if (pairWarps_.size() < keyframeCount) pairWarps_.resize(keyframeCount);
    std::vector<PairWarp>& warps = pairWarps_[keyframe];
    auto place = std::lower_bound(warps.begin(), warps.end(), source,
                                  [](const PairWarp& warp, std::size_t wanted) { return warp.source < wanted; });
    const bool known = place != warps.end() && place->source == source;
    // Replacing a curve of 10 points by one of 4 takes off 18 and adds 12. An empty curve adds
    // nothing, since its entry is erased below.
    const std::size_t points =
        pairPoints_ - (known ? cost(place->curve) : 0) + (curve.empty() ? 0 : cost(curve));
    if (points + keyframePoints_ > kMostPoints) return false;

    // Inserting at the lower bound keeps the sources ascending, which both this search and the
    // early exit in `apply` rely on.
    if (!curve.empty() && !known) place = warps.insert(place, {source, {}});
    if (!curve.empty())
        place->curve = std::move(curve);
    else if (known)
        warps.erase(place);
    pairPoints_ = points;
    return true;
}

void TransitionWarps::clearPairWarps() {
    pairWarps_.clear();
    pairPoints_ = 0;
}

void TransitionWarps::clear() {
    clearPairWarps();
    keyframeWarps_.clear();
    keyframePoints_ = 0;
}

void TransitionWarps::apply(std::span<float> weights, std::span<const float> similarities) const {
    for (std::size_t keyframe = 0; keyframe < weights.size(); ++keyframe) {
        const float weight = weights[keyframe];
        const bool hasOwn = keyframe < keyframeWarps_.size();
        const float own = hasOwn ? warp(keyframeWarps_[keyframe], weight) : weight;
        float warped = own;
        if (keyframe < pairWarps_.size() && !pairWarps_[keyframe].empty()) {
            float similar = 0, fromPairs = 0;
            for (const PairWarp& pair : pairWarps_[keyframe]) {
                // Sources ascend, so all later ones are out of range too.
                if (pair.source >= similarities.size()) break;
                similar += similarities[pair.source];
                fromPairs += similarities[pair.source] * warp(pair.curve, weight);
            }
            // Similarities of 0.2 and 0.3 leave half of the result to the keyframe's own curve. If
            // they sum to 1.5, the pairs are averaged instead and the own curve has no say. Both
            // forms agree at a sum of 1, so nothing jumps there.
            warped = similar > 1 ? fromPairs / similar : fromPairs + (1 - similar) * own;
        }
        weights[keyframe] = std::max(0.0f, warped);
    }
}

}  // namespace Vantor::Core
