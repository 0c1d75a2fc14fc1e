// Curves that bend keyframe weights, so that the way from one expression into another can be authored.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "native/core/clip/unit_curve.h"

namespace Vantor::Core {

class TransitionWarps {
public:
    // Curves for a weight by itself, and for a weight while the input is like keyframe `source`. An empty
    // one removes the curve, one with a single point changes nothing. False when the curves would take
    // unreasonably much memory. Keyframes lie below `keyframeCount`.
    bool setKeyframeWarp(std::size_t keyframe, std::size_t keyframeCount, UnitCurve curve);
    bool setPairWarp(std::size_t keyframe, std::size_t source, std::size_t keyframeCount, UnitCurve curve);
    void clearPairWarps();
    void clear();

    bool empty() const { return keyframeWarps_.empty() && pairWarps_.empty(); }
    // In place; the weights no longer sum to 1.
    void apply(std::span<float> weights, std::span<const float> similarities) const;

private:
    struct PairWarp {
        std::size_t source = 0;
        UnitCurve curve;
    };

    std::vector<UnitCurve> keyframeWarps_;
    std::vector<std::vector<PairWarp>> pairWarps_;  // by keyframe; sources ascend
    std::size_t keyframePoints_ = 0;
    std::size_t pairPoints_ = 0;
};

}  // namespace Vantor::Core
