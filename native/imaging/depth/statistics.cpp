/*
 * Fits one depth field onto another with a straight line and reads percentiles from unsorted
 * values. fitDepthAffine gathers the masked pairs as doubles, fits them all, then may fit again on
 * those closest to the first line. The rank lookup behind that cut also serves percentileOf; it
 * reorders its input, so callers must not rely on positions afterwards.
 */
#include "native/imaging/depth/statistics.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Vantor::Depth {

namespace {

constexpr std::size_t kFewestPairs = 64;

double meanOf(std::span<const double> values) {
    return std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size());
}

// The value at `rank` (0 to count - 1) of the ascending order, interpolated between its neighbours.
template <class Value>
double valueAtRank(std::span<Value> values, double rank) {
    const auto below = values.begin() + static_cast<std::ptrdiff_t>(rank);
    std::nth_element(values.begin(), below, values.end());
    const double low = *below;
    // After nth_element nothing behind `below` is smaller than it, so the least of that tail is
    // the next value in order. For 1, 3, 5, 9 at rank 1.5 this gives 3 and 5, hence 4.
    const double high = below + 1 == values.end() ? low : *std::min_element(below + 1, values.end());
    return low + (high - low) * (rank - std::floor(rank));
}

}  // namespace

Line fitLeastSquares(std::span<const double> x, std::span<const double> y) {
    if (x.empty()) return {};
    const double meanX = meanOf(x), meanY = meanOf(y);
    double spread = 0, common = 0;
    for (std::size_t i = 0; i < x.size(); ++i) {
        spread += (x[i] - meanX) * (x[i] - meanX);
        common += (x[i] - meanX) * (y[i] - meanY);
    }
    // Nearly equal x would make the division below blow up, so only the shift between the means is
    // used.
    if (spread / static_cast<double>(x.size()) < 1e-12) return {1, meanY - meanX};
    const double slope = common / spread;
    return {slope, meanY - slope * meanX};
}

DepthAffine fitDepthAffine(const Field& x, const Field& y, const DepthMask& mask, float trim) {
    Pixels<double> xs, ys;
    const std::size_t count = mask.setCount();
    xs.reserve(count);
    ys.reserve(count);
    for (std::size_t i = 0; i < mask.bytes.size(); ++i) {
        if (!mask.bytes[i]) continue;
        xs.push_back(x.values[i]);
        ys.push_back(y.values[i]);
    }
    if (xs.size() < kFewestPairs) return {};
    // Taken before trimming, which overwrites the front of both arrays.
    const double meanShift = meanOf(ys) - meanOf(xs);

    Line line = fitLeastSquares(xs, ys);
    if (trim > 0) {
        const auto residual = [&](std::size_t i) { return std::abs(line.slope * xs[i] + line.offset - ys[i]); };
        Pixels<double> residuals(xs.size());
        for (std::size_t i = 0; i < xs.size(); ++i) residuals[i] = residual(i);
        // With 101 pairs and a trim of 0.25 the rank is 75, which keeps 76 pairs if no residuals
        // tie.
        const double rank = (1.0 - trim) * static_cast<double>(xs.size() - 1);
        const double limit = valueAtRank<double>(residuals, rank);
        std::size_t kept = 0;
        for (std::size_t i = 0; i < xs.size(); ++i) {
            // Residuals are computed anew because the ranking has shuffled the stored ones. `kept`
            // never passes `i`, so no pair is overwritten before it is read.
            if (residual(i) > limit) continue;
            xs[kept] = xs[i];
            ys[kept++] = ys[i];
        }
        if (kept >= kFewestPairs) line = fitLeastSquares({xs.data(), kept}, {ys.data(), kept});
    }
    if (line.slope <= 0) return {1, static_cast<float>(meanShift)};  // would turn the depth upside down
    return {static_cast<float>(line.slope), static_cast<float>(line.offset)};
}

float percentileOf(std::span<float> values, float percent) {
    if (values.empty()) return 0;
    return static_cast<float>(valueAtRank(values, percent / 100.0 * static_cast<double>(values.size() - 1)));
}

}  // namespace Vantor::Depth
