/*
 * Fills, shrinks and smooths fields of which only the masked pixels hold usable values. Growing
 * works outwards in rings and leaves the mask larger, while the smooth continuation averages known
 * pixels into coarse cells, grows those over the grid as a first guess and then relaxes the guess
 * towards a smooth surface. The caller's known pixels are put back after that result has been
 * resized to full size. Growing and relaxing treat the canvas as wrapping around, but the median
 * stops at its edges. Field and mask must have the same size.
 */
#include "native/imaging/depth/field_filters.h"

#include <algorithm>
#include <array>
#include <utility>

#include "native/imaging/depth/resample.h"

namespace Vantor::Depth {

namespace {

// Must be 1, because finished masks keep this value as their ordinary set byte.
constexpr std::uint8_t kSet = 1;
constexpr std::uint8_t kNext = 2;  // gets its value in the next pass

// Above, below, left, right; the canvas wraps around.
std::array<std::size_t, 4> neighboursOf(std::size_t pixel, std::size_t w, std::size_t h) {
    const std::size_t x = pixel % w, y = pixel / w;
    // On a canvas 4 wide and 3 high, pixel 0 has the neighbours 8, 4, 3 and 1. Where a side is
    // only 1 long, a pixel is its own neighbour in that direction.
    return {y > 0 ? pixel - w : pixel + w * (h - 1), y + 1 < h ? pixel + w : x, x > 0 ? pixel - 1 : pixel + w - 1,
            x + 1 < w ? pixel + 1 : pixel + 1 - w};
}

// Only the pixels that a pass fills are looked at, so that a pass costs a ring and not the canvas.
template <int channels>
void growFill(float* values, DepthMask& mask, std::int32_t passes) {
    // Without passes the mask keeps its bytes as they are; otherwise every nonzero byte becomes
    // `kSet`.
    if (passes <= 0 || mask.bytes.empty()) return;
    const std::size_t w = static_cast<std::size_t>(mask.width), h = static_cast<std::size_t>(mask.height);
    Pixels<std::uint8_t>& state = mask.bytes;
    DepthMask clear(mask.width, mask.height);
    for (std::size_t i = 0; i < state.size(); ++i) {
        state[i] = state[i] ? kSet : 0;
        clear.bytes[i] = !state[i];
    }
    // The first ring is made of the unset pixels that this erosion takes away; the ones that
    // survive it are left for later passes.
    const DepthMask farFromSet = erodeMask(std::move(clear), 1);
    std::vector<std::size_t> ring, nextRing;
    for (std::size_t i = 0; i < state.size(); ++i) {
        if (state[i] || farFromSet.bytes[i]) continue;
        state[i] = kNext;
        ring.push_back(i);
    }

    std::vector<float> means;
    for (std::int32_t pass = 0; pass < passes && !ring.empty(); ++pass) {
        // The means of the whole ring are gathered before any is written, so the result doesn't
        // depend on the order of pixels within the ring.
        means.clear();
        for (const std::size_t pixel : ring) {
            float sums[channels] = {};
            float count = 0;
            for (const std::size_t neighbour : neighboursOf(pixel, w, h)) {
                // Skips ring pixels too: they are marked `kNext` and hold no valid value yet.
                if (state[neighbour] != kSet) continue;
                for (int c = 0; c < channels; ++c) sums[c] += values[neighbour * channels + c];
                ++count;
            }
            for (const float sum : sums) means.push_back(sum / count);
        }
        for (std::size_t i = 0; i < ring.size(); ++i) {
            state[ring[i]] = kSet;
            std::copy_n(&means[i * channels], channels, values + ring[i] * channels);
        }
        // The next ring is collected only after the current one is set. Each of its pixels thus
        // touches a set pixel, which keeps `count` above zero in the next pass.
        nextRing.clear();
        for (const std::size_t pixel : ring) {
            for (const std::size_t neighbour : neighboursOf(pixel, w, h)) {
                if (state[neighbour]) continue;
                // Marking at once keeps a pixel with several set neighbours from entering the ring
                // twice.
                state[neighbour] = kNext;
                nextRing.push_back(neighbour);
            }
        }
        ring.swap(nextRing);
    }
    // Pixels still waiting when the passes run out never got a value, so they go back to unset.
    for (const std::size_t pixel : ring) state[pixel] = 0;
}

template <class ValueAt>
Field boxDownsample(std::int32_t width, std::int32_t height, std::int32_t factor, ValueAt valueAt) {
    // Starts at zero, which the summing below relies on. A width of 10 with factor 4 gives 2
    // columns; the last 2 source columns are dropped.
    Field result(width / factor, height / factor);
    const float share = 1.0f / static_cast<float>(factor * factor);
    for (std::int32_t y = 0; y < result.height; ++y) {
        float* out = result.values.data() + static_cast<std::size_t>(y) * result.width;
        for (std::int32_t row = y * factor; row < (y + 1) * factor; ++row) {
            // Recomputed for each row, because the inner loops stop before any leftover columns.
            std::size_t pixel = static_cast<std::size_t>(row) * width;
            for (std::int32_t x = 0; x < result.width; ++x) {
                for (std::int32_t column = 0; column < factor; ++column) out[x] += valueAt(pixel++);
            }
        }
        for (std::int32_t x = 0; x < result.width; ++x) out[x] *= share;
    }
    return result;
}

// One step of every unknown value towards the mean of its neighbours.
void relax(const Field& current, const Field& known, const DepthMask& isKnown, Field& next) {
    const std::int32_t w = current.width, h = current.height;
    for (std::int32_t y = 0; y < h; ++y) {
        const auto offset = [&](std::int32_t row) { return static_cast<std::size_t>(row) * w; };
        const float* here = &current.values[offset(y)];
        const float* above = &current.values[offset(y > 0 ? y - 1 : h - 1)];
        const float* below = &current.values[offset(y + 1 < h ? y + 1 : 0)];
        const float* fixed = &known.values[offset(y)];
        const std::uint8_t* isFixed = &isKnown.bytes[offset(y)];
        // `next` must be a different field from `current`: every step reads old values only, and
        // `__restrict` promises the compiler that nothing overlaps.
        float* __restrict out = &next.values[offset(y)];
        const auto step = [&](std::int32_t x, std::int32_t left, std::int32_t right) {
            const float mean = 0.25f * (above[x] + below[x] + here[left] + here[right]), kept = fixed[x];
            out[x] = isFixed[x] ? kept : mean;
        };
        // The first and last columns are done apart, as their neighbours wrap around; the loop
        // between them needs no edge checks.
        step(0, w - 1, w > 1 ? 1 : 0);
        for (std::int32_t x = 1; x < w - 1; ++x) step(x, x - 1, x + 1);
        if (w > 1) step(w - 1, w - 2, 0);
    }
}

}  // namespace

void growFillMasked(Field& field, DepthMask& mask, std::int32_t passes) {
    growFill<1>(field.values.data(), mask, passes);
}

void growFillMasked(std::span<float> triples, DepthMask& mask, std::int32_t passes) {
    growFill<3>(triples.data(), mask, passes);
}

Field boxDownsampleField(const Field& field, std::int32_t factor) {
    return boxDownsample(field.width, field.height, factor, [&](std::size_t pixel) { return field.values[pixel]; });
}

Field continueOnCoarseGrid(const Field& field, const DepthMask& mask, std::int32_t factor, std::int32_t passes) {
    // A factor beyond the shorter side would leave a grid without cells. Both sides must be at
    // least 1 for the clamp itself to be valid.
    factor = std::clamp(factor, 1, std::min(field.width, field.height));
    Field coarse = boxDownsample(field.width, field.height, factor,
                                 [&](std::size_t i) { return mask.bytes[i] ? field.values[i] : 0.0f; });
    const Field coarseWeights =
        boxDownsample(field.width, field.height, factor, [&](std::size_t i) { return mask.bytes[i] ? 1.0f : 0.0f; });
    DepthMask known(coarse.width, coarse.height);
    for (std::size_t i = 0; i < coarse.values.size(); ++i) {
        const float weight = coarseWeights.values[i];
        // Dividing the mean by the share of set pixels leaves the mean of the set ones alone. With
        // factor 2 and set values 4 and 8, the cell holds 12 / 4 = 3, the weight is 0.5, and the
        // result is 6.
        coarse.values[i] = weight > 0 ? coarse.values[i] / std::max(0.000001f, weight) : 0.0f;
        // Just over half of a cell must be set for it to stay fixed: with factor 2, three pixels
        // of four.
        known.bytes[i] = weight > 0.5f;
    }

    Field current = coarse;
    // A copy, since growing sets further cells while `known` must go on naming only the fixed
    // ones.
    DepthMask grown = known;
    // With wrapping, no cell is more than half the width plus half the height away from another,
    // so this many passes reach the whole grid from any known cell.
    growFillMasked(current, grown, std::max(coarse.width, coarse.height));
    Field next(coarse.width, coarse.height);
    for (std::int32_t pass = 0; pass < passes; ++pass) {
        relax(current, coarse, known, next);
        // The newest values are in `current` after each swap, so zero passes return the grown
        // guess.
        std::swap(current, next);
    }
    return current;
}

Field fillOutsideMask(const Field& field, const DepthMask& mask, std::int32_t factor, std::int32_t passes) {
    const std::size_t known = mask.setCount();
    if (known == 0) return Field(field.width, field.height);
    if (known == mask.bytes.size()) return field;
    Field result = resizeField(continueOnCoarseGrid(field, mask, factor, passes), field.width, field.height);
    for (std::size_t i = 0; i < mask.bytes.size(); ++i) {
        // Resizing blends neighbouring cells, so the exact known values are restored here.
        if (mask.bytes[i]) result.values[i] = field.values[i];
    }
    return result;
}

Field medianFilterMasked(const Field& field, const DepthMask& mask, std::int32_t radius) {
    // Medians are read from `field` and written to this copy, so that filtered pixels don't feed
    // into later windows.
    Field result = field;
    if (radius <= 0) return result;
    std::vector<float> window;
    std::size_t pixel = 0;
    for (std::int32_t y = 0; y < field.height; ++y) {
        const std::int32_t top = std::max(y - radius, 0), bottom = std::min(y + radius, field.height - 1);
        for (std::int32_t x = 0; x < field.width; ++x, ++pixel) {
            if (!mask.bytes[pixel]) continue;
            const std::int32_t left = std::max(x - radius, 0), right = std::min(x + radius, field.width - 1);
            window.clear();
            for (std::int32_t row = top; row <= bottom; ++row) {
                const std::size_t start = static_cast<std::size_t>(row) * field.width;
                for (std::size_t i = start + left; i <= start + right; ++i) {
                    if (mask.bytes[i]) window.push_back(field.values[i]);
                }
            }
            // The window is never empty, as it includes the set pixel itself. For an even count
            // this is the upper middle: of 4 values, the third smallest.
            const auto middle = window.begin() + static_cast<std::ptrdiff_t>(window.size() / 2);
            std::nth_element(window.begin(), middle, window.end());
            result.values[pixel] = *middle;
        }
    }
    return result;
}

}  // namespace Vantor::Depth
