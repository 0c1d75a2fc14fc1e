/*
 * Builds and reshapes masks that tell which pixels of a layer count. Growing and shrinking share
 * one neighbour pass, which differs only in what it finds beyond the canvas and in how it joins
 * five pixels. The visible parts of stacked layers come from walking them from the top down while
 * a running mask collects what is already covered.
 */
#include "native/imaging/depth/depth_mask.h"

#include <algorithm>
#include <utility>

namespace Vantor::Depth {

namespace {

// An alpha of 7 counts as clear, 8 as set.
constexpr std::uint8_t kFaintestAlpha = 8;

// What a pixel at the canvas' edge finds beyond it.
enum class Beyond { OppositeEdge, Clear, Set };

// Gives every pixel what combine(pixel, above, below, left, right) answers, `passes` times.
template <Beyond beyond, class Combine>
DepthMask combineNeighbours(DepthMask mask, std::int32_t passes, Combine combine) {
    const std::int32_t w = mask.width, h = mask.height;
    // The code below reads the first pixel of a row without asking, so an empty mask has to leave
    // here.
    if (mask.bytes.empty()) return mask;
    constexpr bool wraps = beyond == Beyond::OppositeEdge;
    constexpr std::uint8_t outside = beyond == Beyond::Set;
    // Stands in for the row above the first and below the last one when the canvas does not wrap.
    const Pixels<std::uint8_t> outerRow(static_cast<std::size_t>(w), outside);
    Pixels<std::uint8_t> before(passes > 0 ? mask.bytes.size() : 0);
    for (std::int32_t pass = 0; pass < passes; ++pass) {
        // Each pass reads the previous result from one buffer and overwrites the other completely.
        // Working in place would let a change run on through the row within a single pass.
        before.swap(mask.bytes);
        for (std::int32_t y = 0; y < h; ++y) {
            const auto row = [&](std::int32_t at) { return before.data() + static_cast<std::size_t>(at) * w; };
            const std::uint8_t* here = row(y);
            const std::uint8_t* above = y > 0 ? row(y - 1) : wraps ? row(h - 1) : outerRow.data();
            const std::uint8_t* below = y + 1 < h ? row(y + 1) : wraps ? row(0) : outerRow.data();
            std::uint8_t* out = mask.bytes.data() + static_cast<std::size_t>(y) * w;

            const std::uint8_t leftOfRow = wraps ? here[w - 1] : outside, rightOfRow = wraps ? here[0] : outside;
            // The first and last columns are handled outside the loop, which keeps it free of edge
            // checks. In a canvas one pixel wide this line does both sides, with rightOfRow as the
            // right neighbour.
            out[0] = combine(here[0], above[0], below[0], leftOfRow, w > 1 ? here[1] : rightOfRow);
            for (std::int32_t x = 1; x < w - 1; ++x) {
                out[x] = combine(here[x], above[x], below[x], here[x - 1], here[x + 1]);
            }
            if (w > 1) out[w - 1] = combine(here[w - 1], above[w - 1], below[w - 1], here[w - 2], rightOfRow);
        }
    }
    return mask;
}

constexpr auto allSet = [](auto here, auto above, auto below, auto left, auto right) {
    return static_cast<std::uint8_t>((here != 0) & (above != 0) & (below != 0) & (left != 0) & (right != 0));
};

}  // namespace

// Counts the bytes that are not 0, so set pixels need not hold exactly 1.
std::size_t DepthMask::setCount() const {
    return bytes.size() - static_cast<std::size_t>(std::count(bytes.begin(), bytes.end(), 0));
}

DepthMask coverageOf(std::span<const std::uint8_t> rgba, std::int32_t width, std::int32_t height) {
    DepthMask mask(width, height);
    for (std::size_t i = 0; i < mask.bytes.size(); ++i) mask.bytes[i] = rgba[i * 4 + 3] >= kFaintestAlpha;
    return mask;
}

// Because of the wrapping a full mask stays full, and a band across the whole width loses its top
// and bottom rows but not its ends.
DepthMask erodeMask(DepthMask mask, std::int32_t passes) {
    return combineNeighbours<Beyond::OppositeEdge>(std::move(mask), passes, allSet);
}

DepthMask erodeRim(DepthMask mask) { return combineNeighbours<Beyond::Set>(std::move(mask), 1, allSet); }

DepthMask dilateMask(DepthMask mask, std::int32_t passes) {
    const auto anySet = [](auto here, auto above, auto below, auto left, auto right) {
        return static_cast<std::uint8_t>((here | above | below | left | right) != 0);
    };
    return combineNeighbours<Beyond::Clear>(std::move(mask), passes, anySet);
}

// Both masks must have the same size. The part is taken before `covered` is updated, otherwise a
// layer would hide itself. A set pixel on a free spot gives part 1 and covered 1; the next mask
// with that pixel set gets 0 there.
DepthMask takeVisiblePart(const DepthMask& mask, DepthMask& covered) {
    DepthMask part(mask.width, mask.height);
    for (std::size_t i = 0; i < mask.bytes.size(); ++i) {
        const std::uint8_t set = mask.bytes[i] != 0;
        part.bytes[i] = set & (covered.bytes[i] == 0);
        covered.bytes[i] |= set;
    }
    return part;
}

std::vector<DepthMask> visibleLayerParts(std::span<const DepthMask> masks) {
    std::vector<DepthMask> parts(masks.size());
    if (masks.empty()) return parts;
    // Takes its size from the first mask, so the others must match it.
    DepthMask covered(masks[0].width, masks[0].height);
    // Runs from the last mask, the topmost, down to the first, since a layer is hidden by those
    // after it.
    for (std::size_t i = masks.size(); i-- > 0;) parts[i] = takeVisiblePart(masks[i], covered);
    return parts;
}

}  // namespace Vantor::Depth
