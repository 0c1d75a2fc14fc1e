#include "native/imaging/import/layer_pixels.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>
#include <stdexcept>

#include "native/imaging/import/alpha_rows.h"
#include "native/imaging/import/diagnostics.h"
#include "native/imaging/import/scale_byte.h"

namespace Vantor::Psd {

namespace {

// Gives a layer's premultiplied pixels row by row.
class PremultipliedRows {
public:
    PremultipliedRows(LayerChannels& channels, AlphaRows& alphaRows, std::size_t width)
        : channels_(channels), alphaRows_(alphaRows), red_(width), green_(width), blue_(width), alpha_(width) {}

    void next(std::uint8_t* rgba) {
        channels_.red.next(red_.data());
        channels_.green.next(green_.data());
        channels_.blue.next(blue_.data());
        alphaRows_.next(alpha_);
        join(red_.data(), green_.data(), blue_.data(), alpha_.data(), alpha_.size(), rgba);
    }

private:
    // Pixels are put together as whole numbers: single bytes would be written one by one.
    static void join(const std::uint8_t* __restrict red, const std::uint8_t* __restrict green,
                     const std::uint8_t* __restrict blue, const std::uint8_t* __restrict alpha, std::size_t width,
                     std::uint8_t* __restrict rgba) {
        static_assert(std::endian::native == std::endian::little);
        for (std::size_t i = 0; i < width; ++i) {
            const std::uint32_t pixel = scaleByte(red[i], alpha[i]) | scaleByte(green[i], alpha[i]) << 8 |
                                        scaleByte(blue[i], alpha[i]) << 16 | std::uint32_t{alpha[i]} << 24;
            std::memcpy(rgba + i * 4, &pixel, 4);
        }
    }

    LayerChannels& channels_;
    AlphaRows& alphaRows_;
    std::vector<std::uint8_t> red_;
    std::vector<std::uint8_t> green_;
    std::vector<std::uint8_t> blue_;
    std::vector<std::uint8_t> alpha_;
};

// Each stored pixel is the mean of a block of `factor` x `factor` source pixels. What is left over at the right and
// at the bottom is dropped, unless it is all there is.
template <class Sum>
void average(PremultipliedRows& rows, std::int32_t width, std::int32_t height, std::int32_t factor,
             LayerPixels& pixels) {
    const std::int32_t blockWidth = std::min(factor, width);
    const std::int32_t blockHeight = std::min(factor, height);
    const Sum count = static_cast<Sum>(blockWidth) * static_cast<Sum>(blockHeight);
    const std::size_t rowSize = static_cast<std::size_t>(pixels.width) * 4;
    std::vector<std::uint8_t> source(static_cast<std::size_t>(width) * 4);
    std::vector<Sum> sums(rowSize);
    std::uint8_t* stored = pixels.bytes.get();
    for (std::int32_t row = 0; row < pixels.height; ++row) {
        std::fill(sums.begin(), sums.end(), 0);
        for (std::int32_t i = 0; i < blockHeight; ++i) {
            rows.next(source.data());
            const std::uint8_t* pixel = source.data();
            for (std::size_t at = 0; at < rowSize; at += 4) {
                for (std::int32_t column = 0; column < blockWidth; ++column, pixel += 4) {
                    for (int colour = 0; colour < 4; ++colour) sums[at + colour] += pixel[colour];
                }
            }
        }
        for (const Sum sum : sums) *stored++ = static_cast<std::uint8_t>(sum / count);
    }
}

LayerPixels reducePixels(PremultipliedRows rows, std::int32_t width, std::int32_t height, std::int32_t factor) {
    LayerPixels pixels{std::max(width / factor, 1), std::max(height / factor, 1), {}};
    if (pixels.size() > std::numeric_limits<std::int32_t>::max()) {
        throw std::runtime_error("The layer is too large; import the file at a lower resolution");
    }
    pixels.bytes = std::make_unique_for_overwrite<std::uint8_t[]>(pixels.size());
    if (factor == 1) {
        for (std::int32_t row = 0; row < height; ++row) {
            rows.next(pixels.bytes.get() + static_cast<std::size_t>(row) * width * 4);
        }
    } else if (factor <= 4096) {  // 255 * factor^2 stays below 2^32
        average<std::uint32_t>(rows, width, height, factor, pixels);
    } else {
        average<std::uint64_t>(rows, width, height, factor, pixels);
    }
    return pixels;
}

}  // namespace

std::optional<LayerChannels> readLayerChannels(const LayeredView& view, const Layer& layer) {
    switch (layer.kind) {
    case LayerKind::Image:
        break;
    case LayerKind::SmartObject:
        report("Layer '", layer.name, "' is a smart object — extracting its rendered raster.");
        break;
    case LayerKind::Shape:
        if (!layer.findChannel(ChannelId::Red) || !layer.findChannel(ChannelId::Green) ||
            !layer.findChannel(ChannelId::Blue)) {
            report("Layer '", layer.name,
                   "' is a shape layer without saved colour channels — no pixels extracted. Rasterize it in "
                   "Photoshop to import it.");
            return std::nullopt;
        }
        report("Layer '", layer.name, "' is a shape layer — extracting the raster Photoshop saved with it.");
        break;
    default:
        report("Layer '", layer.name,
               "' has no raster data (fill/text/adjustment layer?) — no pixels extracted; it will be invisible in "
               "Vantor. Rasterize it in Photoshop to import it.");
        return std::nullopt;
    }
    LayerChannels channels{view.channel(layer, ChannelId::Red),
                           view.channel(layer, ChannelId::Green),
                           view.channel(layer, ChannelId::Blue),
                           std::nullopt};
    if (layer.findChannel(ChannelId::Alpha)) {
        try {
            channels.alpha = view.channel(layer, ChannelId::Alpha);
        } catch (const std::runtime_error& error) {
            reportError("Layer '", layer.name, "' is taken as opaque: ", error.what());
        }
    }
    return channels;
}

void extractLayerPixels(const LayeredView& view, const Layer& layer, std::int32_t downsampleFactor,
                        PsdLayerInfo& record, LayerPixelTable& pixels) {
    if (record.width <= 0 || record.height <= 0) return;
    std::optional<LayerChannels> channels = readLayerChannels(view, layer);
    if (!channels) return;
    AlphaRows alpha(view, layer, record, std::move(channels->alpha));
    const std::int32_t factor = std::max(downsampleFactor, 1);
    LayerPixels reduced =
        reducePixels(PremultipliedRows(*channels, alpha, record.width), record.width, record.height, factor);
    const std::int32_t width = reduced.width;
    const std::int32_t height = reduced.height;
    pixels[record.id] = std::move(reduced);
    record.downsampleFactor = factor;
    record.hasPixelData = true;
    report("Extracted ", record.name, " at 1/", factor, " res (", width, "x", height, ")");
}

}  // namespace Vantor::Psd
