// Curves that bend keyframe weights, so that the way from one expression into another can be authored.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace Vantor::Core {

struct WarpPoint {
    float x = 0;
    float y = 0;
};
using WarpCurve = std::vector<WarpPoint>;

// Straight lines between the points and level beyond them. Fewer than two points change nothing.
float evaluateWarpCurve(const WarpCurve& curve, float x);

class TransitionWarps {
public:
    // Curves for a weight by itself, and for a weight while the input is like keyframe `source`. No
    // points remove the curve. False when the curves would take unreasonably much memory. Keyframes lie
    // below `keyframeCount`.
    bool setKeyframeWarp(std::size_t keyframe, std::size_t keyframeCount, WarpCurve curve);
    bool setPairWarp(std::size_t keyframe, std::size_t source, std::size_t keyframeCount, WarpCurve curve);
    void clearPairWarps();
    void clear();

    bool empty() const { return keyframeWarps_.empty() && pairWarps_.empty(); }
    // In place; the weights no longer sum to 1.
    void apply(std::span<float> weights, std::span<const float> similarities) const;

private:
    struct PairWarp {
        std::size_t source = 0;
        WarpCurve curve;
    };

    std::vector<WarpCurve> keyframeWarps_;
    std::vector<std::vector<PairWarp>> pairWarps_;  // by keyframe; sources ascend
    std::size_t keyframePoints_ = 0;
    std::size_t pairPoints_ = 0;
};

}  // namespace Vantor::Core
