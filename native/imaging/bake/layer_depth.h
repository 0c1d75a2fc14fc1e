#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "native/imaging/bake/packed_mask.h"
#include "native/imaging/depth/bake_params.h"
#include "native/imaging/depth/field.h"
#include "native/imaging/depth/statistics.h"
#include "native/imaging/inference/depth_estimate.h"

namespace Vantor::Depth {

inline constexpr float kWorstShare = 0.1f;  // of the pixels, which every fit of a bake leaves out

// A layer's depth over the whole canvas. Where the layer is seen, it is the depth of a composite; elsewhere the layer's
// own shape, brought onto the composite's scale, and a smooth correction. Only these pieces are kept.
class LayerDepth {
public:
    using AskModel = std::function<std::shared_ptr<const DepthEstimate>()>;  // may answer null

    // A layer without pixels: depth 0 everywhere.
    explicit LayerDepth(const DepthMask& layer) : pinned_(layer) {}
    // `seen` is the part of the layer that the composite shows. The model is asked only about a layer that isn't fully
    // seen.
    LayerDepth(const DepthMask& layer, const DepthMask& seen, const Field& composite, const DepthBakeParams& params,
               const AskModel& askModel);

    // Where the depth is the composite's.
    const PackedMask& pinned() const { return pinned_; }
    Field over(const Field& composite) const;

private:
    Field shape(std::int32_t width, std::int32_t height) const;

    PackedMask pinned_;
    std::shared_ptr<const DepthEstimate> own_;
    DepthAffine ownScale_{1, 0};
    Field correction_;  // on a coarse grid
};

}  // namespace Vantor::Depth
