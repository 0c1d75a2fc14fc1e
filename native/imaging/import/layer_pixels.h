#pragma once

#include <optional>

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
std::optional<LayerChannels> readLayerChannels(const LayeredView& view, const Layer& layer);

// Puts the layer's pixels, cut by its mask and reduced by `downsampleFactor`, into `pixels` and notes that in its
// record. A layer without a picture is left alone. Throws when the picture is damaged.
void extractLayerPixels(const LayeredView& view, const Layer& layer, std::int32_t downsampleFactor,
                        PsdLayerInfo& record, LayerPixelTable& pixels);

}  // namespace Vantor::Psd
