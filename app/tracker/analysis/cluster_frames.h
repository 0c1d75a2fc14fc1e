#pragma once

#include <span>
#include <vector>

namespace quillo {

struct FrameClusters {
    std::vector<int> clusterOfSample{};
    std::vector<float> centroids{};  // a row for each cluster
};

/// Sorts samples, each a row of `features` values, into `clusters` groups of similar ones by k-means. The same samples
/// always give the same groups.
FrameClusters clusterFramesKMeans(std::span<const float> samples, std::size_t features, std::size_t clusters);

/// Squared.
double distanceBetween(std::span<const float> a, std::span<const float> b);

}  // namespace quillo
