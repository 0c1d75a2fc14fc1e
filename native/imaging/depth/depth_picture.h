#pragma once

#include <cstdint>

#include "native/imaging/depth/bake_params.h"
#include "native/imaging/depth/depth_mask.h"
#include "native/imaging/depth/field.h"
#include "native/imaging/depth/normals.h"
#include "native/imaging/depth/pixels.h"

namespace Vantor::Depth {

enum class DepthPictureKind { Layer, Composite };

// `depth` relative to the range `low` to `high`, cut off at its ends.
Field normaliseDepth(Field depth, float low, float high);

// The picture that lighting reads: the normal in RGB, the depth between `low` and `high` in A. Where the layer's depth
// is `pinned` to a composite, and a little around it, the composite's normals are taken over; elsewhere they come from
// the layer's own depth.
Pixels<std::uint8_t> encodeDepthRgba(Field depth, const DepthMask& layer, const DepthMask& pinned,
                                     const NormalMap& compositeNormals, float low, float high,
                                     const DepthBakeParams& params, DepthPictureKind kind);

}  // namespace Vantor::Depth
