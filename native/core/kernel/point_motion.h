// Finds the cloud points that move along with something else from keyframe to keyframe.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace Vantor::Core {

class PointMotion {
public:
    // Coordinate after coordinate (x, y, z of the first point, ...): one value per keyframe.
    PointMotion(std::span<const float> cloudColumns, std::size_t keyframeCount);

    // The `count` points whose distance from their mean place correlates most with `motion` (one value
    // per keyframe), best first. The lower index wins a tie: stored fits rely on the order.
    std::vector<std::int32_t> mostAlike(std::span<const float> motion, std::size_t count) const;

private:
    std::size_t keyframeCount_;
    std::vector<float> travel_;  // point after point, each minus its mean
    std::vector<double> lengths_;
};

}  // namespace Vantor::Core
