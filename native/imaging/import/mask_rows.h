#pragma once

#include <optional>

#include "native/imaging/import/feathered_rows.h"
#include "native/imaging/import/layer_place.h"
#include "native/imaging/psd/layered_view.h"

namespace Vantor::Psd {

// A mask as it lies over the rows of a layer, from the layer's top.
class MaskRows {
public:
    // `owner` has the mask: the layer at `place` itself, or a group around it. Throws when the mask is damaged.
    MaskRows(const LayeredView& view, const Layer& owner, const LayerPlace& place);

    // Takes from the next row of the layer's alpha what the mask hides. Throws when the mask is damaged.
    void cut(std::span<std::uint8_t> alpha);

private:
    void nextMaskRow();

    PixelMask mask_;
    std::int64_t maskLeft_ = 0;  // counted from the layer's edge
    std::int64_t rowsAboveMask_ = 0;
    std::int64_t maskRowsLeft_ = 0;
    std::optional<FeatheredRows> maskRows_;
    std::vector<std::uint8_t> maskSamples_;  // one row
};

}  // namespace Vantor::Psd
