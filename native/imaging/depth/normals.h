#pragma once

#include <cstdint>

#include "native/imaging/depth/depth_mask.h"
#include "native/imaging/depth/field.h"
#include "native/imaging/depth/pixels.h"

namespace Vantor::Depth {

// x, y, z of every pixel: x to the right, y down, z towards the viewer.
using NormalMap = Pixels<float>;

// Slopes are differences over `step` pixels to either side, times `scale`; at the canvas' edge they are those of the
// pixels that there are. Slopes above `knee` are compressed towards `limit`, unless that is the lower one.
NormalMap normalsFromDepth(const Field& depth, std::int32_t step, float scale, float normalZ, float knee, float limit);

// Turns the normals to the viewer at the mask's edge and outside, less and less over `rings` pixels inwards.
void flattenNormalsAtRim(NormalMap& normals, const DepthMask& mask, std::int32_t rings);

// Gives every set pixel the mean normal of the set pixels around it.
void blurNormalsMasked(NormalMap& normals, const DepthMask& mask, std::int32_t radius);

}  // namespace Vantor::Depth
