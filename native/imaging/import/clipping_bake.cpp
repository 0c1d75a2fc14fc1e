#include "native/imaging/import/clipping_bake.h"

#include "native/imaging/import/scale_byte.h"

namespace Vantor::Psd {

namespace {

// The rectangle around all pixels of a layer or group; none when it has none.
std::optional<Area> coverageBounds(std::int32_t id, const LayerExtentTable& extents) {
    const auto found = extents.find(id);
    if (found == extents.end()) return std::nullopt;
    const PsdLayerExtent& extent = found->second;
    if (!extent.isGroup) {
        if (!extent.hasPixelData) return std::nullopt;
        return Area{extent.x, extent.y, std::int64_t{extent.x} + extent.width,
                    std::int64_t{extent.y} + extent.height};
    }
    std::optional<Area> bounds;
    for (const std::int32_t child : extent.childIds) {
        const std::optional<Area> area = coverageBounds(child, extents);
        if (!area) continue;
        if (!bounds) bounds = area;
        bounds = Area{std::min(bounds->x0, area->x0), std::min(bounds->y0, area->y0), std::max(bounds->x1, area->x1),
                      std::max(bounds->y1, area->y1)};
    }
    return bounds;
}

// The alpha of the stored pixels, enlarged to document pixels.
void coverageFromPixels(const LayerPixels& pixels, const PsdLayerExtent& extent, ClipCoverage& coverage) {
    std::uint8_t* covered = coverage.bytes.data();
    const std::int64_t factor = extent.downsampleFactor;
    for (std::int64_t y = coverage.area.y0; y < coverage.area.y1; ++y) {
        const std::int64_t row = std::min<std::int64_t>((y - extent.y) / factor, pixels.height - 1);
        const std::uint8_t* alpha = pixels.bytes.get() + row * pixels.width * 4 + 3;
        for (std::int64_t x = coverage.area.x0; x < coverage.area.x1; ++x) {
            *covered++ = alpha[std::min<std::int64_t>((x - extent.x) / factor, pixels.width - 1) * 4];
        }
    }
}

void mergeCoverage(ClipCoverage& destination, const ClipCoverage& source) {
    const Area shared = destination.area.cutTo(source.area);
    for (std::int64_t y = shared.y0; y < shared.y1; ++y) {
        const auto rowOf = [&](auto& coverage) {
            const Area& area = coverage.area;
            return coverage.bytes.data() + (y - area.y0) * area.width() + shared.x0 - area.x0;
        };
        std::uint8_t* under = rowOf(destination);
        const std::uint8_t* over = rowOf(source);
        for (std::int64_t i = 0; i < shared.width(); ++i) {
            under[i] = static_cast<std::uint8_t>(over[i] + scaleByte(under[i], 255 - over[i]));
        }
    }
}

// The rounded mean coverage under each stored pixel of one row of a layer.
void coverageOfRow(const ClipCoverage& coverage, const PsdLayerInfo& record, std::int32_t row,
                   std::vector<std::uint8_t>& means) {
    const std::int64_t factor = record.downsampleFactor;
    const Area layer{0, 0, record.width, record.height};
    // The coverage as the layer's pixels lie.
    const Area covered{coverage.area.x0 - record.x, coverage.area.y0 - record.y, coverage.area.x1 - record.x,
                       coverage.area.y1 - record.y};
    const auto bytesOf = [&](std::int64_t y) {
        return coverage.bytes.data() + (y - covered.y0) * covered.width() - covered.x0;
    };
    std::fill(means.begin(), means.end(), 0);
    if (factor == 1) {
        const Area shared = covered.cutTo({0, row, record.width, row + std::int64_t{1}});
        if (!shared.isEmpty()) std::copy_n(bytesOf(row) + shared.x0, shared.width(), means.begin() + shared.x0);
        return;
    }
    for (std::size_t column = 0; column < means.size(); ++column) {
        const auto x = static_cast<std::int64_t>(column) * factor;
        const Area block = layer.cutTo({x, row * factor, x + factor, (row + 1) * factor});
        const Area shared = block.cutTo(covered);
        std::uint64_t sum = 0;
        for (std::int64_t y = shared.y0; y < shared.y1; ++y) {
            for (std::int64_t at = shared.x0; at < shared.x1; ++at) sum += bytesOf(y)[at];
        }
        const auto count = static_cast<std::uint64_t>(block.width() * block.height());
        means[column] = static_cast<std::uint8_t>((sum + count / 2) / count);
    }
}

}  // namespace

std::optional<ClipCoverage> buildClipCoverage(std::int32_t id, const Area& needed, const LayerExtentTable& extents,
                                              const LayerPixelTable& pixels) {
    const std::optional<Area> bounds = coverageBounds(id, extents);
    if (!bounds) return std::nullopt;
    // Layers far apart have a huge rectangle around them, of which only this part is ever asked for.
    ClipCoverage coverage{bounds->cutTo(needed), {}};
    if (coverage.area.isEmpty()) return coverage;
    coverage.bytes.resize(coverage.area.width() * coverage.area.height());

    const PsdLayerExtent& extent = extents.at(id);
    if (!extent.isGroup) {
        coverageFromPixels(pixels.at(id), extent, coverage);
        return coverage;
    }
    for (const std::int32_t child : extent.childIds) {
        const std::optional<ClipCoverage> part = buildClipCoverage(child, coverage.area, extents, pixels);
        if (part) mergeCoverage(coverage, *part);
    }
    return coverage;
}

void bakeClipping(LayerPixels& pixels, const PsdLayerInfo& record, const ClipCoverage& coverage) {
    std::vector<std::uint8_t> kept(pixels.width);
    for (std::int32_t row = 0; row < pixels.height; ++row) {
        coverageOfRow(coverage, record, row, kept);
        std::uint8_t* pixel = pixels.bytes.get() + static_cast<std::size_t>(row) * pixels.width * 4;
        for (const std::uint8_t by : kept) {
            for (int i = 0; i < 4; ++i, ++pixel) *pixel = scaleByte(*pixel, by);
        }
    }
}

}  // namespace Vantor::Psd
