#pragma once

#include <optional>

#include "native/imaging/import/alpha_rows.h"
#include "native/imaging/import/diagnostics.h"
#include "native/imaging/import/psd_document.h"
#include "native/imaging/psd/layered_view.h"

namespace Vantor::Psd {

// They are unpacked only while pixels are put together, so that a layer never lies in memory twice.
struct LayerChannels {
    ChannelRows red;
    ChannelRows green;
    ChannelRows blue;
    std::optional<ChannelRows> alpha;  // none: opaque
};

// None, with a line that says why, for a layer that has no picture. Throws when a colour is missing or too short.
std::optional<LayerChannels> readLayerChannels(const LayeredView& view, const Layer& layer, DeferredLines& lines);

// The layer's pixels, cut by masks and reduced by `factor`; none for a layer without a picture. Throws when the picture
// is damaged. `lines` takes what there is to say.
std::optional<LayerPixels> extractLayerPixels(const LayeredView& view, const MaskedLayer& source, std::int32_t factor,
                                              DeferredLines& lines);

// The size that the layer's pixels will have, without bytes.
LayerPixels reducedSize(const Layer& layer, std::int32_t factor);

}  // namespace Vantor::Psd
