#pragma once

#include <cstdint>
#include <vector>

namespace Vantor::Core {

// Some cage nodes that share one idea of how alike two tracked faces are.
//
// The distance of an input to a keyframe is the sum of its squared coordinate differences times
// e^(log weight - log scale); the keyframe's blend weight is the softmax of bias minus distance.
struct KernelRegionFit {
    std::vector<std::int32_t> nodes;
    std::vector<float> deltas;  // keyframe after keyframe: dx, dy of each of the nodes

    std::vector<std::int32_t> localPoints;  // the cloud points that the region looks at
    std::vector<float> localLogWeights;     // x, y, z of each local point
    std::vector<float> featureLogWeights;
    float localLogScale = 0;
    float featureLogScale = 0;
    std::vector<float> keyframeBias;
};

}  // namespace Vantor::Core
