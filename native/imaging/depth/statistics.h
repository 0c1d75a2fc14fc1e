#pragma once

#include <span>

#include "native/imaging/depth/depth_mask.h"
#include "native/imaging/depth/field.h"

namespace Vantor::Depth {

struct Line {
    double slope = 1;
    double offset = 0;
};

// The line through the points that leaves the least squares; slope 1 when all x are equal.
Line fitLeastSquares(std::span<const double> x, std::span<const double> y);

struct DepthAffine {
    float scale = 1;
    float offset = 0;
};

// Brings depth `x` onto the scale of `y` where the mask is set: y = scale * x + offset. The share `trim` of the pixels
// that fit worst is left out. The scale is always positive, and 1 with offset 0 when there are too few pixels.
DepthAffine fitDepthAffine(const Field& x, const Field& y, const DepthMask& mask, float trim);

// `percent` 0 is the least value, 100 the greatest, in between interpolated; 0 without values. Reorders them.
float percentileOf(std::span<float> values, float percent);

}  // namespace Vantor::Depth
