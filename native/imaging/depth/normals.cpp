/*
 * Derives unit normals from depth and softens them within a mask. Slopes come from weighted
 * differences between rows and columns on either side of a pixel, are limited where steep, and are
 * joined with a fixed z before scaling to length 1. Flattening peels the mask ring by ring and
 * mixes in the viewer's direction, while blurring takes masked means from summed tables, so its
 * cost per pixel doesn't grow with the radius. Both change the map in place and do nothing when
 * its size doesn't match the mask's.
 */
#include "native/imaging/depth/normals.h"

#include <algorithm>
#include <cmath>

namespace Vantor::Depth {

namespace {

// Lower bound for divisors: a zero vector stays zero instead of becoming NaN.
constexpr float kShortestNormal = 0.000001f;

void normalise(float* normal) {
    const float length = std::sqrt(normal[0] * normal[0] + normal[1] * normal[1] + normal[2] * normal[2]);
    const float divisor = std::max(kShortestNormal, length);
    for (int c = 0; c < 3; ++c) normal[c] /= divisor;
}

bool fits(const NormalMap& normals, const DepthMask& mask) { return normals.size() == mask.bytes.size() * 3; }

// The smallest rectangle around the set pixels; empty when there are none.
struct Box {
    std::int32_t left = 0, top = 0, right = 0, bottom = 0;  // the last two lie outside

    std::int32_t width() const { return right - left; }
    std::int32_t height() const { return bottom - top; }
};

Box boxAround(const DepthMask& mask) {
    // Starts inside out, so that the first row with a set pixel replaces every side.
    Box box{mask.width, mask.height, 0, 0};
    for (std::int32_t y = 0; y < mask.height; ++y) {
        const auto row = mask.bytes.begin() + static_cast<std::ptrdiff_t>(y) * mask.width;
        const auto isSet = [](std::uint8_t byte) { return byte != 0; };
        const auto first = std::find_if(row, row + mask.width, isSet);
        if (first == row + mask.width) continue;
        const auto last =
            std::find_if(std::make_reverse_iterator(row + mask.width), std::make_reverse_iterator(row), isSet);
        box.left = std::min(box.left, static_cast<std::int32_t>(first - row));
        // The base of a reverse iterator lies one past the element it refers to, which is just the
        // outer right edge.
        box.right = std::max(box.right, static_cast<std::int32_t>(last.base() - row));
        box.top = std::min(box.top, y);
        box.bottom = y + 1;
    }
    // Any set pixel makes `right` at least 1, so 0 means that none was found.
    return box.right == 0 ? Box{} : box;
}

// Sums over any rectangle inside the box, from four corners.
template <class Sum>
class AreaSums {
public:
    // valueAt(x, y) in canvas pixels.
    template <class ValueAt>
    AreaSums(const Box& box, ValueAt valueAt)
        : box_(box),
          stride_(static_cast<std::size_t>(box.width()) + 1),
          sums_(stride_ * (static_cast<std::size_t>(box.height()) + 1)) {
        for (std::int32_t y = 0; y < box.height(); ++y) {
            // Entry (x, y) of the table holds the sum of everything above row y and left of column
            // x. The extra first row and column stay zero, so rectangles at the box's edge need no
            // special case.
            const Sum* above = &sums_[static_cast<std::size_t>(y) * stride_ + 1];
            Sum* out = &sums_[static_cast<std::size_t>(y + 1) * stride_ + 1];
            Sum row = 0;
            for (std::int32_t x = 0; x < box.width(); ++x) {
                row += valueAt(box.left + x, box.top + y);
                // `row` is the running sum of this line alone; adding the entry above brings in
                // all earlier lines.
                out[x] = above[x] + row;
            }
        }
    }

    Sum around(std::int32_t x, std::int32_t y, std::int32_t radius) const {
        // The window is clipped to the box, and the pixel must lie within it. For x = 3 and radius
        // 1 in a box from 0 to 10, columns 2 to 4 are wanted, giving left = 2 and right = 5.
        const auto left = static_cast<std::size_t>(std::max(x - radius - box_.left, 0));
        const auto right = static_cast<std::size_t>(std::min(x + radius + 1, box_.right) - box_.left);
        const std::size_t top = static_cast<std::size_t>(std::max(y - radius - box_.top, 0)) * stride_;
        const std::size_t bottom = static_cast<std::size_t>(std::min(y + radius + 1, box_.bottom) - box_.top) * stride_;
        // The top left part is taken off twice, once with the left strip and once with the top
        // one, so it is added back.
        return sums_[bottom + right] - sums_[bottom + left] - sums_[top + right] + sums_[top + left];
    }

private:
    Box box_;
    // Must stay declared before `sums_`, whose size is computed from it.
    std::size_t stride_;
    std::vector<Sum> sums_;
};

}  // namespace

NormalMap normalsFromDepth(const Field& depth, std::int32_t step, float scale, float normalZ, float knee, float limit) {
    const std::int32_t w = depth.width, h = depth.height;
    NormalMap normals(depth.values.size() * 3);
    if (normals.empty()) return normals;
    const std::int32_t reach = std::max(step, 1);
    // This also keeps `limit - knee`, a divisor further down, above zero.
    const bool compress = limit > knee && limit > 0;
    // How much a difference must grow that is taken over fewer pixels than others.
    const auto stretch = [reach](std::int32_t at, std::int32_t size) {
        // With reach 2 on 10 pixels, pixel 0 only spans 0 to 2, so its difference is doubled;
        // pixel 5 spans 3 to 7 and keeps a factor of 1. On a side of one pixel the slope is 0.
        const std::int32_t way = std::min(at + reach, size - 1) - std::max(at - reach, 0);
        return way > 0 ? static_cast<float>(2.0 * reach / way) : 0.0f;
    };
    std::vector<float> stretchX(static_cast<std::size_t>(w));
    for (std::int32_t x = 0; x < w; ++x) stretchX[x] = stretch(x, w);

    // A row that goes on beyond both ends.
    const auto widenedRow = [&](std::int32_t y, std::vector<float>& row) {
        const float* values = &depth.values[static_cast<std::size_t>(std::clamp(y, 0, h - 1)) * w];
        // Repeating the end values lets the slope loop read `reach` pixels to either side without
        // checks; `stretch` makes up for the shorter distance.
        std::fill_n(row.begin(), reach, values[0]);
        std::copy(values, values + w, row.begin() + reach);
        std::fill_n(row.begin() + reach + w, reach, values[w - 1]);
    };
    std::vector<float> above(static_cast<std::size_t>(w) + 2 * static_cast<std::size_t>(reach)), here = above, below = above;
    std::vector<float> slopeX(static_cast<std::size_t>(w)), slopeY = slopeX;
    float* out = normals.data();
    for (std::int32_t y = 0; y < h; ++y) {
        widenedRow(y - reach, above);
        widenedRow(y, here);
        widenedRow(y + reach, below);
        const float *a = above.data(), *m = here.data(), *b = below.data();
        const float stretchY = stretch(y, h);
        for (std::int32_t x = 0; x < w; ++x) {
            const std::int32_t centre = x + reach, right = centre + reach;
            // Left minus right, with the middle row counting double; the weights add up to 1 after
            // the 0.25. Where depth rises to the right, x is negative and the normal leans left.
            // In widened rows, index x is the pixel `reach` to the left.
            slopeX[x] = 0.25f * (a[x] + 2 * m[x] + b[x] - a[right] - 2 * m[right] - b[right]) * scale * stretchX[x];
            slopeY[x] = 0.25f * (a[x] + 2 * a[centre] + a[right] - b[x] - 2 * b[centre] - b[right]) * scale * stretchY;
        }
        for (std::int32_t x = 0; x < w; ++x) {
            float gx = slopeX[x], gy = slopeY[x];
            const float slope = std::sqrt(gx * gx + gy * gy);
            if (compress && slope > knee) {
                // Joins the uncompressed part without a step at `knee` and doesn't exceed `limit`.
                // With knee 1 and limit 2, a slope of 2 becomes 1 + tanh(1), about 1.76. Scaling
                // both parts alike keeps the direction.
                const float compressed = knee + (limit - knee) * std::tanh((slope - knee) / (limit - knee));
                gx *= compressed / slope;
                gy *= compressed / slope;
            }
            const float length = std::max(kShortestNormal, std::sqrt(gx * gx + gy * gy + normalZ * normalZ));
            *out++ = gx / length;
            *out++ = gy / length;
            *out++ = normalZ / length;
        }
    }
    return normals;
}

void flattenNormalsAtRim(NormalMap& normals, const DepthMask& mask, std::int32_t rings) {
    if (rings <= 0 || !fits(normals, mask)) return;
    const auto flatten = [&](std::size_t pixel, float weight) {
        float* normal = &normals[pixel * 3];
        normal[0] *= 1 - weight;
        normal[1] *= 1 - weight;
        // Mixes with (0, 0, 1): at weight 0.5, (0.6, 0, 0.8) becomes (0.3, 0, 0.9), which is then
        // brought back to length 1.
        normal[2] = (1 - weight) * normal[2] + weight;
        normalise(normal);
    };
    for (std::size_t i = 0; i < mask.bytes.size(); ++i) {
        if (!mask.bytes[i]) flatten(i, 1);
    }
    DepthMask inside = mask;
    for (std::int32_t ring = 1; ring <= rings; ++ring) {
        DepthMask eroded = erodeRim(inside);
        // For 4 rings the weights are 1, 0.75, 0.5 and 0.25, so the outermost set pixels face the
        // viewer fully.
        const float weight = 1 - static_cast<float>(ring - 1) / static_cast<float>(rings);
        for (std::size_t i = 0; i < mask.bytes.size(); ++i) {
            // The pixels that this erosion removed form the current ring.
            if (inside.bytes[i] && !eroded.bytes[i]) flatten(i, weight);
        }
        inside = std::move(eroded);
    }
}

void blurNormalsMasked(NormalMap& normals, const DepthMask& mask, std::int32_t radius) {
    if (radius < 1 || !fits(normals, mask)) return;
    // No set pixel lies outside the box, so limiting the tables to it changes no mean. An empty
    // mask gives an empty box, and nothing is written.
    const Box box = boxAround(mask);
    const auto pixelAt = [&](std::int32_t x, std::int32_t y) { return static_cast<std::size_t>(y) * mask.width + x; };
    const auto forEachSet = [&](auto&& change) {
        for (std::int32_t y = box.top; y < box.bottom; ++y) {
            for (std::int32_t x = box.left; x < box.right; ++x) {
                if (mask.bytes[pixelAt(x, y)]) change(x, y);
            }
        }
    };

    const AreaSums<std::int32_t> counts(
        box, [&](std::int32_t x, std::int32_t y) { return mask.bytes[pixelAt(x, y)] ? 1 : 0; });
    for (std::size_t c = 0; c < 3; ++c) {
        // The table is complete before any normal is written, so blurring in place still averages
        // the old values. Unset pixels add nothing here or to the counts.
        const AreaSums<double> sums(box, [&](std::int32_t x, std::int32_t y) {
            return mask.bytes[pixelAt(x, y)] ? normals[pixelAt(x, y) * 3 + c] : 0.0f;
        });
        forEachSet([&](std::int32_t x, std::int32_t y) {
            // The count is at least 1, because the set pixel is in its own window.
            normals[pixelAt(x, y) * 3 + c] =
                static_cast<float>(sums.around(x, y, radius) / counts.around(x, y, radius));
        });
    }
    // Means of differing unit vectors are shorter than 1. This has to wait until all three
    // components are done.
    forEachSet([&](std::int32_t x, std::int32_t y) { normalise(&normals[pixelAt(x, y) * 3]); });
}

}  // namespace Vantor::Depth
