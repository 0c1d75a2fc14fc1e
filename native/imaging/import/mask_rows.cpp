/*
 * Lays a mask over a layer's rows: the constructor places it relative to the layer and passes over
 * what lies above, then each cut() serves the next layer row, so it must be called once per row
 * from the top.
 */
#include "native/imaging/import/mask_rows.h"

#include "native/imaging/import/layer_mask.h"

namespace Vantor::Psd {

MaskRows::MaskRows(const LayeredView& view, const Layer& owner, const LayerPlace& place) : mask_(owner.mask.value()) {
    const Rect& rect = mask_.rect;
    if (rect.isEmpty()) return;  // a mask of one colour is stored without a rectangle
    maskLeft_ = std::int64_t{rect.left} - place.x;
    maskRowsLeft_ = rect.height();
    maskRows_.emplace(view.mask(owner), view.mask(owner), rect.width(), rect.height(), mask_.feather.value_or(0));
    maskSamples_.resize(rect.width());
    rowsAboveMask_ = std::int64_t{rect.top} - place.y;
    // Rows come only in order, so those above the layer are read and dropped. If the mask ends
    // before the layer begins, no rows are left and cut() uses the default colour alone.
    for (; rowsAboveMask_ < 0 && maskRowsLeft_ > 0; ++rowsAboveMask_) nextMaskRow();
}

void MaskRows::cut(std::span<std::uint8_t> alpha) {
    std::span<const std::uint8_t> samples;
    if (rowsAboveMask_ > 0) {
        --rowsAboveMask_;
    } else if (maskRowsLeft_ > 0) {
        nextMaskRow();
        samples = maskSamples_;
    }
    applyLayerMask(alpha, samples, maskLeft_, mask_.defaultColor, mask_.density);
}

void MaskRows::nextMaskRow() {
    --maskRowsLeft_;
    maskRows_->next(maskSamples_.data());
}

}  // namespace Vantor::Psd
