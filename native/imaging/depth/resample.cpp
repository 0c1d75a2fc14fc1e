/*
 * Resizes fields and RGB pictures in two passes, first along rows and then along columns. For each
 * direction a table is built beforehand that lists which source samples feed an output sample and
 * with what weight; the same table then serves every row or column. Fields use a tent kernel,
 * which stays within the range of its samples, and RGB uses a cubic one, which may overshoot and
 * is cut to the byte range.
 */
#include "native/imaging/depth/resample.h"

#include <algorithm>
#include <cmath>

namespace Vantor::Depth {

namespace {

// Which samples make up each output sample of one direction, and how much each counts.
struct Taps {
    struct Output {
        std::int32_t first = 0;
        std::int32_t count = 0;
        std::size_t weights = 0;  // where its weights begin
        // Sum of the weights used. Dividing by it makes up for samples that the kernel would reach
        // beyond the picture's edge.
        double total = 0;
    };
    std::vector<Output> outputs;
    std::vector<double> weights;
};

template <class Kernel>
Taps tapsFor(std::int32_t from, std::int32_t to, double kernelRadius, Kernel kernel) {
    Taps taps;
    taps.outputs.resize(static_cast<std::size_t>(to));
    const double scale = static_cast<double>(from) / to;
    // When shrinking, the kernel widens with the scale so that no source sample is skipped; when
    // enlarging, it keeps its own width.
    const double spread = std::max(scale, 1.0);
    for (std::int32_t i = 0; i < to; ++i) {
        // Sample centres lie at half positions. Going from 4 to 2 samples, output 0 has its centre
        // at 1.0 and a spread of 2; the tent gives samples 0 to 3 the weights 0.75, 0.75, 0.25 and
        // 0, and the last is trimmed below.
        const double centre = (i + 0.5) * scale;
        std::int32_t first = std::max(static_cast<std::int32_t>(std::floor(centre - kernelRadius * spread)), 0);
        std::int32_t last = std::min(static_cast<std::int32_t>(std::ceil(centre + kernelRadius * spread)), from - 1);
        const auto weight = [&](std::int32_t j) { return kernel(std::abs((j + 0.5 - centre) / spread)); };
        while (first < last && weight(first) == 0) ++first;
        while (last > first && weight(last) == 0) --last;

        Taps::Output& output = taps.outputs[static_cast<std::size_t>(i)];
        output = {first, last - first + 1, taps.weights.size(), 0};
        for (std::int32_t j = first; j <= last; ++j) {
            taps.weights.push_back(weight(j));
            output.total += taps.weights.back();
        }
    }
    return taps;
}

// The unnamed second parameter only selects the overload for the sample type.
float stored(double value, float) { return static_cast<float>(value); }

std::uint8_t stored(double value, std::uint8_t) {
    // Adding 0.5 before the cut rounds to nearest; the clamp catches cubic results below 0 or
    // above 255.
    return static_cast<std::uint8_t>(std::clamp(static_cast<float>(value) + 0.5f, 0.0f, 255.0f));
}

// Rows first, then columns; what lies between is kept in the samples' own type.
template <int channels, class Sample>
Pixels<Sample> resample(const Sample* source, std::int32_t height, std::int32_t width, const Taps& across,
                        const Taps& down) {
    const std::size_t newWidth = across.outputs.size(), rowLength = newWidth * channels;
    Pixels<Sample> rows(rowLength * static_cast<std::size_t>(height));
    for (std::int32_t y = 0; y < height; ++y) {
        const Sample* row = source + static_cast<std::size_t>(y) * width * channels;
        Sample* out = rows.data() + static_cast<std::size_t>(y) * rowLength;
        for (const Taps::Output& output : across.outputs) {
            const double* weights = across.weights.data() + output.weights;
            const Sample* samples = row + static_cast<std::size_t>(output.first) * channels;
            double sums[channels] = {};
            for (std::int32_t j = 0; j < output.count; ++j) {
                for (int c = 0; c < channels; ++c) sums[c] += weights[j] * samples[j * channels + c];
            }
            for (int c = 0; c < channels; ++c) *out++ = stored(sums[c] / output.total, Sample());
        }
    }

    Pixels<Sample> result(rowLength * down.outputs.size());
    std::vector<double> sums(rowLength);
    Sample* out = result.data();
    for (const Taps::Output& output : down.outputs) {
        for (std::int32_t j = 0; j < output.count; ++j) {
            const double weight = down.weights[output.weights + static_cast<std::size_t>(j)];
            const Sample* row = rows.data() + static_cast<std::size_t>(output.first + j) * rowLength;
            // The first row overwrites `sums`, which still holds the previous output row.
            if (j == 0) {
                for (std::size_t x = 0; x < rowLength; ++x) sums[x] = weight * row[x];
            } else {
                // Whole rows are added at a time, so memory is read in order rather than column by
                // column.
                for (std::size_t x = 0; x < rowLength; ++x) sums[x] += weight * row[x];
            }
        }
        for (std::size_t x = 0; x < rowLength; ++x) out[x] = stored(sums[x] / output.total, Sample());
        out += rowLength;
    }
    return result;
}

double tent(double t) { return std::max(0.0, 1.0 - t); }

// The Catmull-Rom kernel: 1 at distance 0, 0 at 1 and 2, and slightly negative between those two,
// such as -0.0625 at 1.5.
double cubic(double t) {
    if (t < 1) return (1.5 * t - 2.5) * t * t + 1;
    if (t < 2) return -0.5 * (((t - 5) * t + 8) * t - 4);
    return 0;
}

}  // namespace

Field resizeField(const Field& field, std::int32_t width, std::int32_t height) {
    if (field.hasSize(width, height)) return field;
    // Nothing to sample from or to: the answer is a zero field of the wanted size, with negative
    // sides taken as 0.
    if (field.empty() || width <= 0 || height <= 0) return Field(std::max(width, 0), std::max(height, 0));
    Field result;
    result.width = width;
    result.height = height;
    result.values = resample<1>(field.values.data(), field.height, field.width, tapsFor(field.width, width, 1, tent),
                                tapsFor(field.height, height, 1, tent));
    return result;
}

Pixels<std::uint8_t> resizeRgb8(std::span<const std::uint8_t> rgb, std::int32_t width, std::int32_t height,
                                std::int32_t newWidth, std::int32_t newHeight) {
    // Expects positive sizes and `width * height * 3` bytes in `rgb`, without padding between
    // rows.
    return resample<3>(rgb.data(), height, width, tapsFor(width, newWidth, 2, cubic),
                       tapsFor(height, newHeight, 2, cubic));
}

}  // namespace Vantor::Depth
