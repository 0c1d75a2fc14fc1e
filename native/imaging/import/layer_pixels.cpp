/*
 * Turns a layer's colour planes and masked alpha into premultiplied RGBA8, at full size or reduced
 * by averaging blocks. extractLayerPixels() opens the channels, gives the alpha to AlphaRows
 * together with the masks, and lets reducePixels() pull finished rows from PremultipliedRows. The
 * rows come strictly from top to bottom, each fetched at most once. The mean is taken after the
 * colours are multiplied by alpha, so transparent pixels add no colour to it.
 */
#include "native/imaging/import/layer_pixels.h"

#include <algorithm>
#include <limits>
#include <stdexcept>

#include "native/imaging/import/premultiply_row.h"

namespace Vantor::Psd {

namespace {

// Gives a layer's premultiplied pixels row by row.
class PremultipliedRows {
public:
    // Keeps references to both sources, so they must outlive this object. A copy has row buffers
    // of its own but goes on from the same place in the same sources.
    PremultipliedRows(LayerChannels& channels, AlphaRows& alphaRows, std::size_t width)
        : channels_(channels), alphaRows_(alphaRows), red_(width), green_(width), blue_(width), alpha_(width) {}

    // Moves all four sources on by one row together; leaving one out would shift its plane against
    // the others. `rgba` needs room for four bytes per pixel.
    void next(std::uint8_t* rgba) {
        channels_.red.next(red_.data());
        channels_.green.next(green_.data());
        channels_.blue.next(blue_.data());
        alphaRows_.next(alpha_);
        premultiplyRow(red_.data(), green_.data(), blue_.data(), alpha_.data(), alpha_.size(), rgba);
    }

private:
    LayerChannels& channels_;
    AlphaRows& alphaRows_;
    std::vector<std::uint8_t> red_;
    std::vector<std::uint8_t> green_;
    std::vector<std::uint8_t> blue_;
    std::vector<std::uint8_t> alpha_;
};

// Each stored pixel is the mean of a block of `factor` x `factor` source pixels. What is left over at the right and
// at the bottom is dropped, unless it is all there is.
template <class ColumnSum, class Sum>
void average(PremultipliedRows& rows, std::int32_t width, std::int32_t height, std::int32_t factor,
             LayerPixels& pixels) {
    // A layer smaller than the factor is one smaller block. At factor 8 a layer of 3 x 20 has
    // blocks of 3 x 8 and becomes 1 x 2 pixels; its last four rows are never fetched.
    const std::int32_t blockWidth = std::min(factor, width);
    const std::int32_t blockHeight = std::min(factor, height);
    // Both sides are widened before they are multiplied, so the product is formed in Sum.
    const Sum count = static_cast<Sum>(blockWidth) * static_cast<Sum>(blockHeight);
    std::vector<std::uint8_t> source(static_cast<std::size_t>(width) * 4);
    std::vector<ColumnSum> columns(source.size());  // of each column, the sum of the block's rows
    std::uint8_t* stored = pixels.bytes.get();
    for (std::int32_t row = 0; row < pixels.height; ++row) {
        std::fill(columns.begin(), columns.end(), 0);
        for (std::int32_t i = 0; i < blockHeight; ++i) {
            rows.next(source.data());
            for (std::size_t at = 0; at < source.size(); ++at) columns[at] += source[at];
        }
        // Runs on from block to block and stops after the last whole one: at width 10 and factor 4
        // two blocks use eight columns, and the last two stay unread.
        const ColumnSum* column = columns.data();
        for (std::int32_t block = 0; block < pixels.width; ++block) {
            Sum sums[4] = {};
            for (std::int32_t i = 0; i < blockWidth; ++i, column += 4) {
                for (int color = 0; color < 4; ++color) sums[color] += column[color];
            }
            // Rounds down for alpha as for the colours, so no colour can exceed its alpha in the
            // result.
            for (const Sum sum : sums) *stored++ = static_cast<std::uint8_t>(sum / count);
        }
    }
}

LayerPixels reducePixels(PremultipliedRows rows, const Layer& layer, std::int32_t factor) {
    const std::int32_t width = layer.rect.width();
    const std::int32_t height = layer.rect.height();
    LayerPixels pixels = reducedSize(layer, factor);
    // Tested before memory is taken. 23170 x 23170 pixels need 2147395600 bytes and just pass; one
    // more pixel on each side is too much.
    if (pixels.size() > std::numeric_limits<std::int32_t>::max()) {
        throw std::runtime_error("The layer is too large; import the file at a lower resolution");
    }
    pixels.bytes = quillo::platform::takeSystemMemory(pixels.size());
    // Without reduction the rows go straight to their final place, with no buffer for a whole
    // source row between.
    if (factor == 1) {
        for (std::int32_t row = 0; row < height; ++row) {
            rows.next(pixels.bytes.get() + static_cast<std::size_t>(row) * width * 4);
        }
    } else if (factor <= 256) {  // 255 * factor fits 16 bits
        // The total of a block fits 32 bits as well: 255 * 256 * 256 is 16711680.
        average<std::uint16_t, std::uint32_t>(rows, width, height, factor, pixels);
    } else {
        // Here a block's total can outgrow 32 bits: 255 * 5000 * 5000 is over six thousand
        // million.
        average<std::uint64_t, std::uint64_t>(rows, width, height, factor, pixels);
    }
    return pixels;
}

}  // namespace

// Smart objects and shapes with saved colours go on like images, with a line for the artist. The
// other kinds end here without channels.
std::optional<LayerChannels> readLayerChannels(const LayeredView& view, const Layer& layer, DeferredLines& lines) {
    switch (layer.kind) {
    case LayerKind::Image:
        break;
    case LayerKind::SmartObject:
        lines.report("Layer '", layer.name, "' is a smart object — extracting its rendered raster.");
        break;
    case LayerKind::Shape:
        // Tested here because a missing colour would otherwise throw below, and the artist would
        // get an error instead of this advice.
        if (!layer.findChannel(ChannelId::Red) || !layer.findChannel(ChannelId::Green) ||
            !layer.findChannel(ChannelId::Blue)) {
            lines.report("Layer '", layer.name,
                         "' is a shape layer without saved colour channels — no pixels extracted. Rasterize it in "
                         "Photoshop to import it.");
            return std::nullopt;
        }
        lines.report("Layer '", layer.name, "' is a shape layer — extracting the raster Photoshop saved with it.");
        break;
    default:
        lines.report("Layer '", layer.name,
                     "' has no raster data (fill/text/adjustment layer?) — no pixels extracted; it will be invisible "
                     "in Vantor. Rasterize it in Photoshop to import it.");
        return std::nullopt;
    }
    LayerChannels channels{view.channel(layer, ChannelId::Red),
                           view.channel(layer, ChannelId::Green),
                           view.channel(layer, ChannelId::Blue),
                           std::nullopt};
    if (layer.findChannel(ChannelId::Alpha)) {
        // Only alpha may fail without losing the layer: `channels.alpha` then stays empty, which
        // means opaque. A failure in a colour above goes on to the caller.
        try {
            channels.alpha = view.channel(layer, ChannelId::Alpha);
        } catch (const std::runtime_error& error) {
            lines.reportError("Layer '", layer.name, "' is taken as opaque: ", error.what());
        }
    }
    return channels;
}

std::optional<LayerPixels> extractLayerPixels(const LayeredView& view, const MaskedLayer& source, std::int32_t factor,
                                              DeferredLines& lines) {
    const Layer& layer = *source.layer;
    // Comes before the channels are opened, so an empty layer gives no line. reducedSize() would
    // make one pixel of it.
    if (layer.rect.isEmpty()) return std::nullopt;
    std::optional<LayerChannels> channels = readLayerChannels(view, layer, lines);
    if (!channels) return std::nullopt;
    // Only the alpha is moved away. The colours stay in `channels`, which PremultipliedRows refers
    // to until reducePixels() returns.
    AlphaRows alpha(view, source, std::move(channels->alpha), lines);
    return reducePixels(PremultipliedRows(*channels, alpha, layer.rect.width()), layer, factor);
}

LayerPixels reducedSize(const Layer& layer, std::int32_t factor) {
    // Must match the blocks that average() goes through: 10 / 4 gives 2 whole blocks, and 3 / 8 is
    // raised to 1.
    return {std::max(layer.rect.width() / factor, 1), std::max(layer.rect.height() / factor, 1), {}};
}

}  // namespace Vantor::Psd
