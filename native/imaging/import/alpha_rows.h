#pragma once

#include <optional>
#include <span>
#include <vector>

#include "native/imaging/import/diagnostics.h"
#include "native/imaging/import/mask_rows.h"

namespace Vantor::Psd {

using MaskingGroups = std::vector<const Layer*>;

// A layer and the groups around it whose masks cut it, too.
struct MaskedLayer {
    const Layer* layer = nullptr;
    MaskingGroups groups;
};

// A layer's alpha, cut by its mask and those of its groups, row by row from the top.
class AlphaRows {
public:
    // `stored` is the layer's own alpha; without it the layer is opaque. Throws when the layer's mask is damaged.
    // `lines` takes what there is to say, now and later.
    AlphaRows(const LayeredView& view, const MaskedLayer& source, std::optional<ChannelRows> stored,
              DeferredLines& lines);

    void next(std::span<std::uint8_t> row);

private:
    template <class Cut>
    bool tryGroupMask(Cut cut);

    const std::string& name_;
    DeferredLines& lines_;
    std::optional<ChannelRows> stored_;
    std::optional<MaskRows> mask_;
    std::vector<MaskRows> groupMasks_;
};

}  // namespace Vantor::Psd
