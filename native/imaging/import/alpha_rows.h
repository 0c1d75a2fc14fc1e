#pragma once

#include <optional>

#include "native/imaging/import/diagnostics.h"
#include "native/imaging/import/feathered_rows.h"
#include "native/imaging/psd/layered_view.h"

namespace Vantor::Psd {

// A layer's alpha, cut by its mask, row by row from the top.
class AlphaRows {
public:
    // `stored` is the layer's own alpha; without it the layer is opaque. Throws when the mask is damaged.
    // `lines` takes what there is to say, now and later.
    AlphaRows(const LayeredView& view, const Layer& layer, std::optional<ChannelRows> stored, DeferredLines& lines);

    void next(std::span<std::uint8_t> row);

private:
    void nextMaskRow();

    const std::string& name_;
    DeferredLines& lines_;
    std::optional<ChannelRows> stored_;
    std::optional<PixelMask> mask_;
    std::int64_t maskLeft_ = 0;  // counted from the layer's edge
    std::int64_t rowsAboveMask_ = 0;
    std::int64_t maskRowsLeft_ = 0;
    std::optional<FeatheredRows> maskRows_;
    std::vector<std::uint8_t> maskSamples_;  // one row
};

}  // namespace Vantor::Psd
