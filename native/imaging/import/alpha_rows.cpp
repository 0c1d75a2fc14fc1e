#include "native/imaging/import/alpha_rows.h"

#include <algorithm>
#include <stdexcept>

#include "native/imaging/import/layer_mask.h"
#include "native/imaging/import/layer_place.h"

namespace Vantor::Psd {

AlphaRows::AlphaRows(const LayeredView& view, const Layer& layer, std::optional<ChannelRows> stored,
                     DeferredLines& lines)
    : name_(layer.name), lines_(lines), stored_(std::move(stored)), mask_(layer.mask) {
    // A mask of one colour is stored without a rectangle.
    if (!mask_ || mask_->rect.isEmpty()) return;
    const Rect& rect = mask_->rect;
    const LayerPlace place = placeOf(layer.rect);
    maskLeft_ = std::int64_t{rect.left} - place.x;
    maskRowsLeft_ = rect.height();
    maskRows_.emplace(view.mask(layer), view.mask(layer), rect.width(), rect.height(), mask_->feather.value_or(0));
    maskSamples_.resize(rect.width());
    rowsAboveMask_ = std::int64_t{rect.top} - place.y;
    for (; rowsAboveMask_ < 0 && maskRowsLeft_ > 0; ++rowsAboveMask_) nextMaskRow();
}

void AlphaRows::next(std::span<std::uint8_t> row) {
    if (stored_) {
        try {
            stored_->next(row.data());
        } catch (const std::runtime_error& error) {
            lines_.reportError("Layer '", name_, "' is taken as opaque from here on: ", error.what());
            stored_.reset();
        }
    }
    if (!stored_) std::fill(row.begin(), row.end(), 255);
    if (!mask_) return;
    std::span<const std::uint8_t> samples;
    if (rowsAboveMask_ > 0) {
        --rowsAboveMask_;
    } else if (maskRowsLeft_ > 0) {
        nextMaskRow();
        samples = maskSamples_;
    }
    applyLayerMask(row, samples, maskLeft_, mask_->defaultColor, mask_->density);
}

void AlphaRows::nextMaskRow() {
    --maskRowsLeft_;
    maskRows_->next(maskSamples_.data());
}

}  // namespace Vantor::Psd
