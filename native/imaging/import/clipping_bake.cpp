/*
 * Cuts clipped layers down to the coverage of their base. The base is first turned into a tree of
 * parts with document bounds, leaving out layers without pixels. For each row the tree is merged
 * from the bottom up into one line of coverage, and each merge also tells how far down that line
 * stays valid. Reduced layers use this to average whole blocks without visiting each document row.
 * The merge buffers belong to the coverage object, so one object must not serve two threads at
 * once.
 */
#include "native/imaging/import/clipping_bake.h"

#include <algorithm>
#include <limits>

#include "native/imaging/import/scale_byte.h"

namespace Vantor::Psd {

namespace {

// The greatest value, so that it drops out of every std::min with a real row.
constexpr std::int64_t kNoFurtherRow = std::numeric_limits<std::int64_t>::max();

std::uint8_t over(std::uint8_t upper, std::uint8_t lower) {
    return static_cast<std::uint8_t>(upper + scaleByte(lower, 255 - upper));
}

// The rounded mean coverage under each stored pixel of one row of a reduced layer.
void meanCoverage(ClipCoverage& coverage, const PsdLayerInfo& record, std::int32_t row, std::span<std::uint8_t> means) {
    // A layer smaller than the factor has no full block: at width 5 and factor 8 the block is 5
    // wide.
    const std::int64_t blockWidth = std::min(record.downsampleFactor, record.width);
    const std::int64_t blockHeight = std::min(record.downsampleFactor, record.height);
    const auto count = static_cast<std::uint64_t>(blockWidth * blockHeight);
    std::vector<std::uint8_t> covered(means.size() * blockWidth);
    std::vector<std::uint64_t> sums(means.size());
    std::int64_t y = record.y + std::int64_t{row} * record.downsampleFactor;
    const std::int64_t bottom = y + blockHeight;
    while (y < bottom) {
        // Coverage stays the same until `next`, so one line stands for several rows and is
        // weighted by their number. The limit to `bottom` also catches kNoFurtherRow.
        const std::int64_t next = std::min(coverage.row(record.x, y, covered), bottom);
        const std::uint8_t* byte = covered.data();
        for (std::uint64_t& sum : sums) {
            std::uint64_t across = 0;
            for (std::int64_t i = 0; i < blockWidth; ++i) across += *byte++;
            sum += across * static_cast<std::uint64_t>(next - y);
        }
        y = next;
    }
    // Adding half the count rounds to nearest: a 4 by 4 block with 8 pixels at 255 sums to 2040,
    // and (2040 + 8) / 16 gives 128.
    for (std::size_t i = 0; i < means.size(); ++i) means[i] = static_cast<std::uint8_t>((sums[i] + count / 2) / count);
}

}  // namespace

ClipCoverage::ClipCoverage(std::int32_t baseId, const LayerExtentTable& extents, const LayerPixelTable& pixels)
    : base_(partOf(baseId, extents, pixels)) {}

std::int64_t ClipCoverage::row(std::int64_t x, std::int64_t y, std::span<std::uint8_t> covered) {
    // Merging lays parts over what is there already and skips places that no part reaches, so the
    // row has to start at zero.
    std::fill(covered.begin(), covered.end(), 0);
    return base_ ? merge(*base_, x, y, covered, 0) : kNoFurtherRow;
}

// None when there are no pixels.
std::optional<ClipCoverage::Part> ClipCoverage::partOf(std::int32_t id, const LayerExtentTable& extents,
                                                       const LayerPixelTable& pixels) {
    const auto found = extents.find(id);
    if (found == extents.end()) return std::nullopt;
    const PsdLayerExtent& extent = found->second;
    if (!extent.isGroup) {
        if (!extent.hasPixelData) return std::nullopt;
        return Part{extent.x,
                    extent.y,
                    std::int64_t{extent.x} + extent.width,
                    std::int64_t{extent.y} + extent.height,
                    extent.downsampleFactor,
                    &pixels.at(id),
                    {}};
    }
    Part group;
    for (const std::int32_t childId : extent.childIds) {
        std::optional<Part> child = partOf(childId, extents, pixels);
        if (!child) continue;
        // The first child sets the bounds outright. Taking the minimum with the initial 0 would
        // stretch a group that starts at 100 back to the document's edge.
        const bool isFirst = group.children.empty();
        group.left = isFirst ? child->left : std::min(group.left, child->left);
        group.top = isFirst ? child->top : std::min(group.top, child->top);
        group.right = isFirst ? child->right : std::max(group.right, child->right);
        group.bottom = isFirst ? child->bottom : std::max(group.bottom, child->bottom);
        group.children.push_back(std::move(*child));
    }
    if (group.children.empty()) return std::nullopt;
    return group;
}

// Lays the part over what is covered already; returns the next row where it looks different.
std::int64_t ClipCoverage::merge(const Part& part, std::int64_t x, std::int64_t y, std::span<std::uint8_t> covered,
                                 std::size_t depth) {
    if (y >= part.bottom) return kNoFurtherRow;
    if (y < part.top) return part.top;
    const std::int64_t left = std::max(x, part.left);
    const std::int64_t right = std::min(x + static_cast<std::int64_t>(covered.size()), part.right);
    // Without shared columns the part adds nothing here; its bottom is an early but valid row to
    // look again.
    if (left >= right) return part.bottom;
    covered = covered.subspan(left - x, right - left);
    if (part.pixels) return mergeLayer(part, left, y, covered);

    if (groupRows_.size() <= depth) groupRows_.resize(depth + 1);
    // The buffer is moved out because deeper calls may resize groupRows_, which would leave a
    // reference into it dangling. Moving it back afterwards lets the next row reuse its memory.
    std::vector<std::uint8_t> group = std::move(groupRows_[depth]);
    group.assign(covered.size(), 0);
    std::int64_t next = part.bottom;
    // A group's row changes as soon as one of its children does, so the nearest change counts.
    for (const Part& child : part.children) next = std::min(next, merge(child, left, y, group, depth + 1));
    for (std::size_t i = 0; i < covered.size(); ++i) covered[i] = over(group[i], covered[i]);
    groupRows_[depth] = std::move(group);
    return next;
}

// The same for a single layer, which reaches over all of `covered`.
std::int64_t ClipCoverage::mergeLayer(const Part& layer, std::int64_t x, std::int64_t y,
                                      std::span<std::uint8_t> covered) {
    const LayerPixels& pixels = *layer.pixels;
    // Rows left over below the last full block belong to the last stored row. With 2 stored rows,
    // factor 4 and height 10, document row 9 gives 2 and is held at 1.
    const std::int64_t row = std::min<std::int64_t>((y - layer.top) / layer.factor, pixels.height - 1);
    const std::uint8_t* const alpha = pixels.bytes.get() + row * pixels.width * 4 + 3;
    if (layer.factor == 1) {
        const std::uint8_t* const first = alpha + (x - layer.left) * 4;
        for (std::size_t i = 0; i < covered.size(); ++i) covered[i] = over(first[i * 4], covered[i]);
        return y + 1;
    }
    // Each stored pixel covers a block of the document; the last one also what is left over beside it.
    std::int64_t column = std::min<std::int64_t>((x - layer.left) / layer.factor, pixels.width - 1);
    for (std::size_t i = 0; i < covered.size(); ++column) {
        const std::uint8_t upper = alpha[column * 4];
        // Counted from the start of `covered`, which may lie inside a block: with the layer at 0,
        // factor 4 and x at 6, column 1 ends after 2 bytes.
        const std::int64_t blockEnd = layer.left + (column + 1) * layer.factor - x;
        const std::size_t end =
            column + 1 == pixels.width ? covered.size() : std::min<std::size_t>(blockEnd, covered.size());
        for (; i < end; ++i) covered[i] = over(upper, covered[i]);
    }
    return row + 1 == pixels.height ? layer.bottom : layer.top + (row + 1) * layer.factor;
}

void bakeClipping(LayerPixels& pixels, const PsdLayerInfo& record, ClipCoverage& coverage) {
    std::vector<std::uint8_t> kept(pixels.width);
    for (std::int32_t row = 0; row < pixels.height; ++row) {
        if (record.downsampleFactor == 1) {
            coverage.row(record.x, std::int64_t{record.y} + row, kept);
        } else {
            meanCoverage(coverage, record, row, kept);
        }
        std::uint8_t* pixel = pixels.bytes.get() + static_cast<std::size_t>(row) * pixels.width * 4;
        for (const std::uint8_t by : kept) {
            // Colour is scaled along with alpha, so the four bytes keep their proportions apart
            // from rounding.
            for (int i = 0; i < 4; ++i, ++pixel) *pixel = scaleByte(*pixel, by);
        }
    }
}

}  // namespace Vantor::Psd
