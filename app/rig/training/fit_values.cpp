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
    const auto learned = FitValues::read(fit);
    if (!learned) return {};
    std::vector<float> left(fit.begin(), fit.begin() + kHead);
    for (std::size_t region = 0; region < learned->regions.size(); ++region) {
        const std::span<const float> values =
            hasPoints[region] && !learned->regions[region].empty() ? learned->regions[region] : kNothingLearned;
        left.insert(left.end(), values.begin(), values.end());
    }
    return left;
}

}  // namespace quillo
