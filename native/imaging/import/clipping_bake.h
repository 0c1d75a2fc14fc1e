#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "native/imaging/import/psd_document.h"

namespace Vantor::Psd {

// What the clipping needs to know of a layer that was walked through.
struct PsdLayerExtent {
    bool isGroup = false;
    bool hasPixelData = false;
    std::int32_t x = 0;
    std::int32_t y = 0;
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::int32_t downsampleFactor = 1;
    std::vector<std::int32_t> childIds;  // bottom-most first
};

using LayerExtentTable = std::unordered_map<std::int32_t, PsdLayerExtent>;  // by layer id

// How much of the document a clipping base covers: the alpha of a layer or, for a group, of everything in it, hidden
// layers included. It is put together row by row: at full size it can take far more memory than reduced pixels do.
class ClipCoverage {
public:
    // The entries of the tables must outlive the coverage.
    ClipCoverage(std::int32_t baseId, const LayerExtentTable& extents, const LayerPixelTable& pixels);

    // True when the base has no pixels at all.
    bool isEmpty() const { return !base_; }

    // Writes how much of row `y` is covered from `x` on: 0 not at all, 255 wholly. The rows below are the same up to
    // the one that is returned.
    std::int64_t row(std::int64_t x, std::int64_t y, std::span<std::uint8_t> covered);

private:
    // A layer's pixels, or those of the layers in a group.
    struct Part {
        // In document pixels; the last two lie outside.
        std::int64_t left = 0;
        std::int64_t top = 0;
        std::int64_t right = 0;
        std::int64_t bottom = 0;
        std::int32_t factor = 1;
        const LayerPixels* pixels = nullptr;
        std::vector<Part> children;  // bottom-most first
    };

    static std::optional<Part> partOf(std::int32_t id, const LayerExtentTable& extents, const LayerPixelTable& pixels);
    static std::int64_t mergeLayer(const Part& layer, std::int64_t x, std::int64_t y, std::span<std::uint8_t> covered);
    std::int64_t merge(const Part& part, std::int64_t x, std::int64_t y, std::span<std::uint8_t> covered,
                       std::size_t depth);

    std::optional<Part> base_;
    std::vector<std::vector<std::uint8_t>> groupRows_;  // by depth
};

// Takes from a clipped layer's pixels what the coverage leaves free. `record` is the layer they belong to.
void bakeClipping(LayerPixels& pixels, const PsdLayerInfo& record, ClipCoverage& coverage);

}  // namespace Vantor::Psd
