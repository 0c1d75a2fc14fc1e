#include "app/rig/training/fit_values.h"

#include <algorithm>
#include <array>

namespace quillo {

namespace {

// A fit begins with its version and its numbers of regions, features and faces; a region with its numbers of weights for
// cloud coordinates and of faces, and two scales. Then come those weights, one for each feature and one for each face.
constexpr std::size_t kHead = 4;
constexpr std::array<float, kHead> kNothingLearned{};

std::optional<std::size_t> countFrom(float value) {
    return value >= 0 && value < 1e6f ? std::optional(std::size_t(value)) : std::nullopt;
}

}  // namespace

std::optional<FitValues> FitValues::read(std::span<const float> values) {
    if (values.size() < kHead) return std::nullopt;
    const auto regions = countFrom(values[1]), features = countFrom(values[2]), faces = countFrom(values[3]);
    if (!regions || !features || !faces) return std::nullopt;
    FitValues fit{.faceCount = int(*faces)};
    for (values = values.subspan(kHead); fit.regions.size() < *regions;) {
        if (values.size() < kHead) return std::nullopt;
        const auto weights = countFrom(values[0]), biases = countFrom(values[1]);
        if (!weights || !biases) return std::nullopt;
        const std::size_t length = *biases > 0 ? kHead + *weights + *features + *biases : kHead;
        if (values.size() < length) return std::nullopt;
        fit.regions.push_back(*biases > 0 ? values.first(length) : std::span<const float>());
        values = values.subspan(length);
    }
    return fit;
}

std::vector<float> withoutRegions(std::span<const float> fit, const std::vector<bool>& hasPoints) {
    std::vector<int> regions(hasPoints.size());
    for (std::size_t region = 0; region < regions.size(); ++region) regions[region] = hasPoints[region] ? int(region) : -1;
    return ofRegions(fit, regions);
}

std::vector<float> ofRegions(std::span<const float> fit, std::span<const int> regions) {
    const auto learned = FitValues::read(fit);
    if (!learned) return {};
    std::vector<float> left(fit.begin(), fit.begin() + kHead);
    left[1] = float(regions.size());
    for (const int region : regions) {
        const bool hasLearned = region >= 0 && !learned->regions[std::size_t(region)].empty();
        const std::span<const float> values = hasLearned ? learned->regions[std::size_t(region)] : kNothingLearned;
        left.insert(left.end(), values.begin(), values.end());
    }
    return left;
}

}  // namespace quillo
