/*
 * Splits a layer's depth into a mask of pinned pixels, the model's estimate with a scale and
 * offset, and a coarse correction, then puts them together again for a given composite. The
 * constructor fits the estimate to the composite on the pinned pixels and continues the remaining
 * difference beyond them. `over` adds shape and correction and lastly writes the composite's own
 * values where the layer is pinned.
 */
#include "native/imaging/bake/layer_depth.h"

#include "native/imaging/depth/field_filters.h"
#include "native/imaging/depth/resample.h"

namespace Vantor::Depth {

LayerDepth::LayerDepth(const DepthMask& layer, const DepthMask& seen, const Field& composite,
                       const DepthBakeParams& params, const AskModel& askModel) {
    DepthMask pinned = erodeMask(seen, params.erodePasses);
    // A thin part can vanish in the erosion; its uneroded pixels are better than none to fit on.
    if (pinned.setCount() == 0) pinned = seen;
    pinned_ = pinned;

    // Pinned pixels are a part of the layer's, so equal counts mean equal masks.
    const bool isFullySeen = pinned_.setCount() == layer.setCount();
    if (!isFullySeen) own_ = askModel();
    // Must come before the fit: `ownScale_` is still 1 and 0, so this is the raw shape.
    Field residual = shape(composite.width, composite.height);
    if (!isFullySeen) ownScale_ = fitDepthAffine(residual, composite, pinned, kWorstShare);
    if (pinned_.setCount() == pinned.bytes.size()) return;  // nothing lies outside

    for (std::size_t i = 0; i < residual.values.size(); ++i) {
        // With scale 2 and offset 0.1, a raw 0.3 becomes 0.7; against a composite of 0.75 the
        // residual is 0.05. Without an estimate the raw shape is 0, and a fully seen layer leaves
        // the composite itself as residual.
        residual.values[i] = composite.values[i] - (ownScale_.scale * residual.values[i] + ownScale_.offset);
    }
    correction_ = continueOnCoarseGrid(residual, pinned, params.fillDownsample, params.fillRelaxPasses);
}

Field LayerDepth::over(const Field& composite) const {
    Field depth = shape(composite.width, composite.height);
    if (!correction_.empty()) {
        const Field correction = resizeField(correction_, composite.width, composite.height);
        for (std::size_t i = 0; i < depth.values.size(); ++i) depth.values[i] += correction.values[i];
    }
    // The composite must have the size of the mask, as both are read by the same index.
    const DepthMask pinned = pinned_.unpack();
    for (std::size_t i = 0; i < depth.values.size(); ++i) {
        if (pinned.bytes[i]) depth.values[i] = composite.values[i];
    }
    return depth;
}

// What the model says about the layer alone, on the composite's scale.
Field LayerDepth::shape(std::int32_t width, std::int32_t height) const {
    // Without an estimate the raw shape counts as 0, of which scaling leaves just the offset.
    if (!own_) return Field(width, height, ownScale_.offset);
    Field shape = own_->atPictureSize();
    if (!shape.hasSize(width, height)) shape = resizeField(shape, width, height);
    for (float& value : shape.values) value = ownScale_.scale * value + ownScale_.offset;
    return shape;
}

}  // namespace Vantor::Depth
