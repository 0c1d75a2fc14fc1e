#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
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

// An area of the document; x1 and y1 lie outside.
struct Area {
    std::int64_t x0 = 0;
    std::int64_t y0 = 0;
    std::int64_t x1 = 0;
    std::int64_t y1 = 0;

    std::int64_t width() const { return std::max<std::int64_t>(x1 - x0, 0); }
    std::int64_t height() const { return std::max<std::int64_t>(y1 - y0, 0); }
    bool isEmpty() const { return x0 >= x1 || y0 >= y1; }
    bool contains(const Area& other) const {
        return x0 <= other.x0 && y0 <= other.y0 && x1 >= other.x1 && y1 >= other.y1;
    }
    Area cutTo(const Area& other) const {
        return {std::max(x0, other.x0), std::max(y0, other.y0), std::min(x1, other.x1), std::min(y1, other.y1)};
    }
};

// How much of each document pixel of an area is covered: 0 not at all, 255 wholly.
struct ClipCoverage {
    Area area;
    std::vector<std::uint8_t> bytes;  // rows top first
};

// The coverage of a layer or, for a group, of everything in it, hidden layers included, as far as it lies within
// `needed`. None when there are no pixels at all, inside `needed` or not.
std::optional<ClipCoverage> buildClipCoverage(std::int32_t id, const Area& needed, const LayerExtentTable& extents,
                                              const LayerPixelTable& pixels);

// Takes from a clipped layer's pixels what the coverage leaves free. `record` is the layer they belong to.
void bakeClipping(LayerPixels& pixels, const PsdLayerInfo& record, const ClipCoverage& coverage);

}  // namespace Vantor::Psd
