/*
 * Produces a layer's alpha one row at a time: stored or opaque alpha first, then the layer's own
 * mask, then the masks of its groups. Rows must be asked for in order, since the readers advance
 * together. Damage in the stored alpha or a group's mask is reported and that source dropped,
 * while damage in the layer's own mask reaches the caller.
 */
#include "native/imaging/import/alpha_rows.h"

#include <algorithm>
#include <stdexcept>

namespace Vantor::Psd {

AlphaRows::AlphaRows(const LayeredView& view, const MaskedLayer& source, std::optional<ChannelRows> stored,
                     DeferredLines& lines)
    : name_(source.layer->name), lines_(lines), stored_(std::move(stored)) {
    const LayerPlace place = placeOf(source.layer->rect);
    if (source.layer->mask) mask_.emplace(view, *source.layer, place);
    for (const Layer* group : source.groups) {
        tryGroupMask([&] { groupMasks_.emplace_back(view, *group, place); });
    }
}

void AlphaRows::next(std::span<std::uint8_t> row) {
    if (stored_) {
        try {
            stored_->next(row.data());
        } catch (const std::runtime_error& error) {
            lines_.reportError("Layer '", name_, "' is taken as opaque from here on: ", error.what());
            // Dropping the reader keeps later rows from trying it again, and the fill below
            // replaces whatever the failed read left in this row.
            stored_.reset();
        }
    }
    if (!stored_) std::fill(row.begin(), row.end(), 255);
    if (mask_) mask_->cut(row);
    std::erase_if(groupMasks_, [&](MaskRows& mask) { return !tryGroupMask([&] { mask.cut(row); }); });
}

// A damaged mask must not take the pictures of a whole group.
template <class Cut>
bool AlphaRows::tryGroupMask(Cut cut) {
    try {
        cut();
        return true;
    } catch (const std::runtime_error& error) {
        lines_.reportError("Layer '", name_, "' is not cut by a group's mask from here on: ", error.what());
        return false;
    }
}

}  // namespace Vantor::Psd
