#pragma once

#include <span>

#include "native/imaging/depth/depth_mask.h"
#include "native/imaging/depth/field.h"

namespace Vantor::Depth {

// Grows the known values by one ring of pixels a pass; the canvas wraps around. A new pixel takes the mean of its known
// neighbours and becomes set.
void growFillMasked(Field& field, DepthMask& mask, std::int32_t passes);
// The same for three values a pixel.
void growFillMasked(std::span<float> triples, DepthMask& mask, std::int32_t passes);

// Means of `factor` x `factor` pixels; the columns and rows left over at the end are ignored.
Field boxDownsampleField(const Field& field, std::int32_t factor);

// Keeps the field where the mask is set and continues it smoothly everywhere else. The continuation is found on a grid
// `factor` times coarser.
Field fillOutsideMask(const Field& field, const DepthMask& mask, std::int32_t factor, std::int32_t passes);
// That continuation on its coarse grid, for `resizeField` to bring to size. The mask must have set pixels.
Field continueOnCoarseGrid(const Field& field, const DepthMask& mask, std::int32_t factor, std::int32_t passes);

// Median of the set pixels around each set pixel.
Field medianFilterMasked(const Field& field, const DepthMask& mask, std::int32_t radius);

}  // namespace Vantor::Depth
