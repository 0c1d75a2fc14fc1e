#pragma once

#include <cstdint>

namespace Vantor::Depth {

// How one bake is tuned. Lengths are in pixels.
struct DepthBakeParams {
    std::int32_t erodePasses = 4;        // taken off a layer's visible part before its depth is pinned there
    std::int32_t fillDownsample = 4;     // cell of the grid on which depth continues under hidden parts
    std::int32_t fillRelaxPasses = 240;  // on that grid
    std::int32_t extendPasses = 12;      // how far a layer's depth reaches past its edge
    std::int32_t gradientStep = 8;       // distance over which slopes are measured
    float gradientScale = 3.0f;
    float normalZ = 0.12f;  // the smaller, the steeper the normals
    std::int32_t medianRadius = 2;
    float slopeKnee = 0.25f;  // slopes are compressed from here on
    float slopeLimit = 0.4f;  // and never get beyond this
    std::int32_t normalBlurRadius = 4;
    float fullLayerCoverage = 0.95f;  // share of the canvas from which a layer counts as a background
};

}  // namespace Vantor::Depth
